/*
 * Turns a press on selected text into a drag that the engine carries out with its own mouse and
 * key listeners. The press records the source, a far enough move creates the preview, and from
 * then on each move or key change repaints the preview, cursor and drop caret. The release ends
 * the drag first and then drops the text, or places the caret if the pointer hardly moved. The
 * recorded source is the shared state that move, key and release handling depend on, and clearing
 * it makes later events of the same press pass by untouched.
 */
import { CLASS_NAMES } from '../config/classNames'
import type { Engine } from '../engine'
import type { PageEvents, PageListener } from '../event/engineEvents'
import { caretAt, findContentDOM } from '../inline/pagePosition'
import { element } from '../inline/renderer/element'
import { resolveEndpoint } from '../selection/dom'
import { caretBesideMarks } from '../selection/hiddenMarks'
import { createTextSelectionState, inOrder } from '../selection/state'
import { isOsx } from '../utils/platform'
import { canDropText, dropText, isTextPlace, type TextDragSource, type TextDropPlace } from './textDrop'

/** Pixels that the pointer moves before a press becomes a drag. */
const THRESHOLD = 4
const PREVIEW_LENGTH = 100
const PREVIEW_DISTANCE = 14
const MIN_CARET_HEIGHT = 16

/** No text can be dropped into these. */
const CLOSED = `img, input, textarea, button, [contenteditable="false"], .${CLASS_NAMES.PK_MATH_RENDER}, .${CLASS_NAMES.PK_RUBY_RENDER}`

interface DropTarget extends TextDropPlace {
  readonly caret: DOMRect
}

interface Point {
  readonly x: number
  readonly y: number
}

/**
 * Selected text is dragged to another place by the engine itself: the clipboard is not involved, the document does not
 * scroll, and the browser cannot tear blocks apart.
 */
export class TextDrag {
  /** Set from the press on selected text until the button is released. */
  private source: TextDragSource | null = null
  /**
   * Stays null until the pointer has passed the threshold, and so also tells a drag from a mere
   * press.
   */
  private preview: HTMLElement | null = null
  private readonly caret = element('div', 'pk-text-drop-caret')
  private origin: Point = { x: 0, y: 0 }
  private point: Point = { x: 0, y: 0 }
  private isCopy = false
  /** The browser sends a click after a drag, which must not move the caret. */
  private ignoresClick = false
  /**
   * The inline cursor style from before the press, which is put back when the drag ends.
   */
  private cursor = ''
  private scroll = { top: 0, left: 0 }

  constructor(private readonly kivo: Engine) {
    const { eventCenter, domNode } = kivo
    const listen = <Name extends keyof PageEvents>(name: Name, listener: PageListener<Name>): void => {
      eventCenter.attachDOMEvent(document, name, listener, true)
    }
    listen('mousedown', (event) => this.press(event))
    listen('mousemove', (event) => this.move(event))
    listen('mouseup', (event) => this.release(event))
    listen('keydown', (event) => this.onKey(event))
    listen('keyup', (event) => this.onKey(event))
    listen('click', (event) => {
      if (this.ignoresClick) take(event)
      this.ignoresClick = false
    })
    listen('blur', () => this.cancel())
    eventCenter.attachDOMEvent(window, 'blur', () => this.cancel())
    eventCenter.attachDOMEvent(domNode, 'scroll', () => this.holdScroll())
    eventCenter.attachDOMEvent(domNode, 'dragstart', (event: DragEvent) => {
      if (event.target instanceof Node && findContentDOM(event.target)) event.preventDefault()
    })
    eventCenter.on('read-only-changed', () => this.cancel())
    // The recorded offsets fit only the text as it was at the press, so a change of the document
    // ends the drag. The old selection is not restored, as it could overwrite the one that the
    // change has set.
    eventCenter.on('json-change', () => this.cancel(false))
  }

  get isDragging(): boolean {
    return this.preview !== null
  }

  /** Ends a drag; what was selected is selected again if it is still there. */
  cancel(restore = true): void {
    const { source, kivo } = this
    if (!source) return
    this.source = null
    this.preview?.remove()
    this.preview = null
    this.caret.remove()
    delete kivo.domNode.dataset.textDragging
    kivo.domNode.style.cursor = this.cursor
    // Offsets of the old selection mean something only while the block is still in the document
    // with the very text it had at the press.
    if (restore && source.block.text === source.original && kivo.isBlockInDocument(source.block))
      kivo.editor.selection.setSelection(source.selection)
  }

  private press(event: MouseEvent): void {
    this.ignoresClick = false
    // A drag whose release never arrived may still be open; it must not survive into the new
    // press.
    this.cancel(false)
    const { kivo } = this
    // The second press of a double click and a press with Shift have selection behaviour of their
    // own, so they are left alone.
    const isPlain = event.button === 0 && event.detail <= 1 && !event.shiftKey
    const source = isPlain ? this.sourceAt(event) : null
    if (!source) return
    take(event)
    const { scrollTop: top, scrollLeft: left } = kivo.domNode
    this.scroll = { top, left }
    // A change that is committed later would end the drag.
    kivo.editor.transactions.flush()
    // Assigned only after the flush: a change event from it calls cancel, which does nothing while
    // there is no source.
    this.source = source
    this.holdScroll()
    this.origin = { x: event.clientX, y: event.clientY }
    this.point = this.origin
    this.cursor = kivo.domNode.style.cursor
  }

  /** The selected text under the pointer. */
  private sourceAt({ clientX, clientY, target }: MouseEvent): TextDragSource | null {
    const { kivo } = this
    const selection =
      kivo.isReadOnly || kivo.editor.isComposing ? null : kivo.editor.selection.getTextSelection()
    if (!selection || selection.isCollapsed || !selection.isSelectionInSameBlock) return null
    const { anchor, focus } = selection
    // The browser's range has separate rectangles for its pieces, such as the lines of wrapped
    // text. Testing these instead of one bounding box keeps a press beside a short last line from
    // counting as a press on the selection.
    const shown = document.getSelection()
    const isUnderPointer =
      target instanceof Node &&
      findContentDOM(target) === anchor.block.domNode &&
      shown !== null &&
      shown.rangeCount > 0 &&
      [...shown.getRangeAt(0).getClientRects()].some(
        ({ left, right, top, bottom }) =>
          left <= clientX && clientX <= right && top <= clientY && clientY <= bottom,
      )
    if (!isUnderPointer || !isTextPlace(anchor) || !isTextPlace(focus)) return null
    // A selection made backwards has its focus before its anchor. The range to cut needs them in
    // text order, while the stored selection keeps its direction for restoring.
    const [start, end] = inOrder(selection)
    return {
      block: anchor.block,
      ...anchor.block.rangeToCut({ start: start.offset, end: end.offset }),
      original: anchor.block.text,
      selection: createTextSelectionState(anchor, focus),
    }
  }

  private move(event: MouseEvent): void {
    const { source, origin, kivo } = this
    if (!source) return
    take(event)
    if (event.buttons === 0) {
      // The button was released outside the page.
      this.cancel()
      return
    }
    this.point = { x: event.clientX, y: event.clientY }
    this.isCopy = copies(event)
    if (!this.preview) {
      // The straight distance counts: 3 pixels across and 2 down make about 3.6 and remain a
      // press, while 4 across start a drag. The test is skipped once there is a preview, so
      // returning to the origin does not turn the drag back into a click.
      if (Math.hypot(this.point.x - origin.x, this.point.y - origin.y) < THRESHOLD) return
      kivo.domNode.dataset.textDragging = 'true'
      kivo.ui.hideAllFloatTools()
      this.preview = element('div', 'pk-text-drag-preview', [
        source.original.slice(source.start, source.end).slice(0, PREVIEW_LENGTH),
      ])
      for (const overlay of [this.preview, this.caret]) {
        overlay.ariaHidden = 'true'
        document.body.append(overlay)
      }
    }
    this.paint(source, this.preview)
  }

  private onKey(event: KeyboardEvent): void {
    const { source, preview } = this
    if (!source) return
    if (event.key === 'Escape') {
      take(event)
      // The mouse button is still down, and the click that follows its release would move the
      // caret. The next press resets this.
      this.ignoresClick = true
      this.cancel()
      return
    }
    // Runs for keys going down and up, so the drag switches between move and copy while the
    // pointer rests. Before the threshold there is no preview to repaint.
    this.isCopy = copies(event)
    if (preview) this.paint(source, preview)
  }

  private paint(source: TextDragSource, preview: HTMLElement): void {
    const { kivo, point, isCopy } = this
    this.holdScroll()
    const target = this.targetAt(point)
    const isAllowed = target !== null && canDropText(kivo, source, target, isCopy)
    kivo.domNode.style.cursor = isAllowed ? (isCopy ? 'copy' : 'grabbing') : 'not-allowed'
    preview.dataset.operation = isCopy ? 'copy' : 'move'
    preview.style.left = `${point.x + PREVIEW_DISTANCE}px`
    preview.style.top = `${point.y + PREVIEW_DISTANCE}px`
    // Hidden before the early return below, so that no caret stays at the last place when the
    // pointer leaves the text.
    this.caret.hidden = !isAllowed
    if (!target) return
    const { left, top, height } = target.caret
    Object.assign(this.caret.style, {
      left: `${left}px`,
      top: `${top}px`,
      height: `${Math.max(MIN_CARET_HEIGHT, height)}px`,
    })
  }

  private release(event: MouseEvent): void {
    // Both are read before cancel, which clears the source and removes the preview.
    const { source, isDragging } = this
    if (!source || event.button !== 0) return
    take(event)
    this.holdScroll()
    const target = this.targetAt({ x: event.clientX, y: event.clientY })
    this.ignoresClick = isDragging
    // Ending the drag before the drop restores the old selection, and the change event of the drop
    // then finds no drag to cancel.
    this.cancel()
    if (!target) return
    // The keys held at the release decide between copy and move. Without a drag this was a click,
    // and since the press suppressed the browser's own handling, the caret is placed here.
    if (isDragging) dropText(this.kivo, source, target, copies(event))
    else target.block.setCursor(target.offset, target.offset, true)
  }

  private targetAt({ x, y }: Point): DropTarget | null {
    const content = findContentDOM(document.elementFromPoint(x, y))
    const isClosed = document.elementFromPoint(x, y)?.closest(CLOSED)
    const position =
      content && !isClosed && this.kivo.domNode.contains(content) ? caretAt(document, x, y) : null
    const place = position && resolveEndpoint(position.node, position.offset)
    // The position nearest to the pointer may resolve to a different block than the one under it;
    // such a place is refused.
    if (!content || !position || place?.block.domNode !== content) return null
    // A collapsed range gives the rectangle of the caret. It can have none, as in an empty text,
    // and then the box of the whole content stands in.
    const range = document.createRange()
    range.setStart(position.node, position.offset)
    const { block } = place
    return {
      block,
      offset: caretBesideMarks(block, place.offset),
      caret: range.getClientRects()[0] ?? content.getBoundingClientRect(),
    }
  }

  /** The browser scrolls towards the pointer when it nears an edge. */
  private holdScroll(): void {
    // Scrolling is pinned only while a press is held; afterwards the saved position must not be
    // forced on the editor.
    if (!this.source) return
    this.kivo.domNode.scrollTop = this.scroll.top
    this.kivo.domNode.scrollLeft = this.scroll.left
  }
}

/** Whether the key is held that copies what is dragged. */
const copies = ({ altKey, ctrlKey }: MouseEvent | KeyboardEvent): boolean => (isOsx ? altKey : ctrlKey)

/**
 * Also keeps listeners added later to the same target from seeing the event.
 */
function take(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}
