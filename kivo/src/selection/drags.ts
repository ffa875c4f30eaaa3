import type { Content } from '../block/base/content'
import type { Engine, SelectionEndpoint } from '../engine'
import { findContentDOM } from '../inline/pagePosition'
import { getBlock } from '../page/getBlock'
import { hiddenSourceAround, isOnScrollBar, nearestText, placeInText } from './besideText'
import { placeAtPoint } from './dom'
import { isBehindPreview, textBeside } from './passSources'
import { comparePaths, contentPath } from './state'
import type { TextSelection } from './textSelection'

/** In pixels: a shorter way is a click of an unsteady hand. */
export const LEAST_DRAG = 4

/** What is drawn in the place of a source. */
const DRAWING = '[contenteditable="false"]'

/** With Shift, the browser extends no selection to these. */
const UNEXTENDED = 'a, img'

/** A press of the button, until it is up again. */
interface Press {
  readonly x: number
  readonly y: number
  /** The drawing that it is on. */
  readonly drawing: Element | null
  /** Where the selection begins; null where the browser knows it, as with words. */
  start: SelectionEndpoint | null
  /** Whether the selection begins with a letter, not with a word or a line. */
  readonly isExact: boolean
  isDragged: boolean
  /** Whether something has been selected from there. */
  hasSelected: boolean
}

/**
 * Where the pointer is not on a text, the browser ends a selection at the start of the next block, or in a drawing, where no
 * key reaches it; and it forgets a start that is beside a text or at hidden marks. What it shows then is not what it selects.
 * So both ends of what the mouse selects are led into the texts. It has to listen before those who read the selection.
 */
export function keepDragsInText(kivo: Engine, text: TextSelection): void {
  const { eventCenter, domNode } = kivo
  let press: Press | null = null
  let pointer = { x: 0, y: 0 }

  const extend = (): void => {
    const { image, tableContext } = kivo.editor.selection
    if (!press?.isDragged || !document.getSelection()?.focusNode || image || tableContext) return
    const from = press.start ?? text.start
    const { x, y } = pointer
    const target = document.elementFromPoint(x, y)
    if (!from || !kivo.isBlockInDocument(from.block) || press.drawing?.contains(target)) return
    // The browser keeps a selection that begins in a drawing within it.
    const isDrawn = press.drawing !== null || target?.closest(DRAWING)
    const inText = press.isExact || isDrawn ? placeAtPoint(document, x, y) : text.end
    const to = findContentDOM(target) ? inText : placeBetween(kivo, from, x, y)
    const start = to && besideDrawing(from, to, press.drawing !== null)
    const end = start && besideDrawing(to, start)
    if (!end) return
    text.extend(start, end)
    press.hasSelected = true
  }

  eventCenter.attachDOMEvent(domNode, 'mousedown', (event: MouseEvent) => {
    const { button, target, clientX: x, clientY: y, detail, shiftKey } = event
    press = null
    if (button !== 0 || kivo.isReadOnly || event.defaultPrevented || isOnScrollBar(event)) return
    if (!(target instanceof Element) || target.closest('input, button')) return
    const drawing = shiftKey ? null : target.closest(DRAWING)
    const drawn = findContentDOM(drawing)
      ? placeAtPoint(document, x, y)
      : drawing && placeInText(nearestText(domNode, x, y), x, y)
    const start = shiftKey ? text.start : drawn
    if (shiftKey && target.closest(UNEXTENDED)) event.preventDefault()
    press = { x, y, drawing, start, isExact: detail <= 1, isDragged: shiftKey, hasSelected: false }
    pointer = { x, y }
  })
  eventCenter.attachDOMEvent(
    document,
    'mousemove',
    ({ buttons, clientX: x, clientY: y }) => {
      if (buttons === 0) press = null
      if (!press) return
      // By now the press has put the caret there.
      if (press.isExact && text.isCaret) press.start ??= text.start
      press.isDragged ||= Math.hypot(x - press.x, y - press.y) >= LEAST_DRAG
      pointer = { x, y }
      extend()
    },
    true,
  )
  eventCenter.attachDOMEvent(document, 'selectionchange', extend)
  // Beside the texts, the browser takes a press for one on what has been selected since, and would drag that away.
  eventCenter.attachDOMEvent(domNode, 'dragstart', (event: DragEvent) => {
    if (press?.hasSelected) event.preventDefault()
  })
  eventCenter.attachDOMEvent(
    document,
    'mouseup',
    () => {
      extend()
      press = null
    },
    true,
  )
}

/** Where a selection ends beside the texts: in the line beside the pointer, or, between two blocks, in the one that it has reached. */
function placeBetween(kivo: Engine, from: SelectionEndpoint, x: number, y: number): SelectionEndpoint | null {
  const view = kivo.domNode.getBoundingClientRect()
  const height = Math.min(Math.max(y, view.top + 1), view.bottom - 1)
  const near = getBlock(nearestText(kivo.domNode, x, height))
  if (!near?.isContent()) return null
  const isForward = comparePaths(from.path, contentPath(near)) < 0
  for (let text: Content | null = near; text; text = textBeside(text, !isForward, true)) {
    const source = hiddenSourceAround(text)
    const { top, bottom } = (source ?? text.domNode.parentElement ?? text.domNode).getBoundingClientRect()
    if (text !== from.block && (isForward ? height < top : height > bottom)) continue
    return source ? edgeOf(text, isForward && height > bottom) : placeInText(text.domNode, x, height)
  }
  return null
}

const edgeOf = (block: Content, isEnd: boolean): SelectionEndpoint => ({
  block,
  path: contentPath(block),
  offset: isEnd ? block.text.length : block.firstPlace,
})

/**
 * Nobody sees where in the source of a drawing a selection ends. One that goes on to the end of the source takes in the drawing,
 * and shows that; any other end there is led to the text beside it.
 */
function besideDrawing(
  end: SelectionEndpoint,
  other: SelectionEndpoint,
  isOn = false,
): SelectionEndpoint | null {
  if (!isBehindPreview(end.block)) return end
  if (end.block === other.block) return hiddenSourceAround(end.block) ? null : end
  const isFirst = comparePaths(end.path, other.path) < 0
  if (!isFirst && !isOn && end.offset === end.block.text.length) return end
  let block: Content | null = end.block
  while (block && block !== other.block && isBehindPreview(block)) block = textBeside(block, isFirst, true)
  return block && !isBehindPreview(block) ? edgeOf(block, !isFirst) : null
}
