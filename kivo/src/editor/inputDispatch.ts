import type { Content } from '../block/base/content'
import { isLineKey, moveSelectionByLine } from '../block/base/lineMoves'
import { replaceSurrounded } from '../block/writing/surroundedText'
import { CLASS_NAMES } from '../config/classNames'
import type { EditorCore, Engine } from '../engine'
import type { PageEvents } from '../event/engineEvents'
import { findContentDOM, fromRange, getNodeAndOffset, type PagePosition } from '../inline/pagePosition'
import { getBlock } from '../page/getBlock'
import { extendAsBegun } from '../selection/characterSteps'
import { resolveEndpoint } from '../selection/dom'
import { layOutAround } from '../selection/farEnds'
import { showCaret } from '../selection/showCaret'
import { createTextSelectionState } from '../selection/state'
import type { SelectionState } from '../selection/types'
import { isKeyboardEvent, isModifier } from '../utils/events'
import { meetInGrapheme } from '../utils/grapheme'
import { isOsx } from '../utils/platform'
import { moveToDocumentEdge } from './documentEdge'
import { handleIndentation, isIndentationKey } from './indentation'
import { InsertedLines } from './insertedLines'
import { isPageMove, moveByPage } from './pageKeys'

/** Keys that act on the selection, in whichever blocks it is. Each returns whether the key was its own. */
const SELECTION_KEYS = [moveToDocumentEdge, moveByPage, handleIndentation, extendAsBegun]

const PAGE_STRUCTURE = /^(format|history|insert(Paragraph|OrderedList|UnorderedList|HorizontalRule|Link)$)/

/** Whether the browser may do it itself: anything else would change elements without their blocks knowing. */
function changesOneText(event: InputEvent): boolean {
  if (PAGE_STRUCTURE.test(event.inputType)) return false
  const isDeletion = event.inputType.startsWith('delete')
  return event.getTargetRanges().every(
    ({ startContainer, endContainer, collapsed }) =>
      // With nothing to delete beside the caret, the browser would join the text to the one next to it.
      !(isDeletion && collapsed) && findContentDOM(startContainer) === findContentDOM(endContainer),
  )
}

/**
 * Keys that cannot be left to the browser: it has nothing to redo, as it never undoes anything itself, and it
 * loses a selection that begins or ends at a preview.
 */
function commandOf(event: KeyboardEvent): 'undo' | 'redo' | 'selectAll' | null {
  const { ctrlKey, metaKey, shiftKey, altKey } = event
  if (altKey || (isOsx ? !metaKey || ctrlKey : !ctrlKey || metaKey)) return null
  const key = event.key.toLowerCase()
  if (key === 'z') return shiftKey ? 'redo' : 'undo'
  if (key === 'a' && !shiftKey) return 'selectAll'
  return key === 'y' && !isOsx ? 'redo' : null
}

const RENDERED_SYNTAX = `.${CLASS_NAMES.PK_MATH_RENDER}, .${CLASS_NAMES.PK_RUBY_RENDER}`

/** What an element holds behind a place. */
const textBehind = (element: Element, { node, offset }: PagePosition): string =>
  fromRange((range) => {
    range.setStart(node, offset)
    range.setEnd(element, element.childNodes.length)
    return range.toString()
  })

/** Brings the browser's events to the text that holds the caret, each inside one edit transaction. */
export class InputDispatch {
  /** The text in which an input method composes. */
  private composed: Content | null = null
  /** Where in that text the composition begins. */
  private composedFrom = 0
  /** What stood behind it then. */
  private behindComposed = ''
  /** An input method goes on behind the text of a selected cell. So much of it goes when the composition has ended. */
  private replacedLength = 0
  /** The selection from before the running input: when the browser reports the input, it has moved. */
  private selectionBefore: SelectionState | null | undefined

  private readonly lines: InsertedLines

  constructor(private readonly kivo: Engine) {
    this.lines = new InsertedLines(kivo)
  }

  get isComposing(): boolean {
    return this.composed?.isComposed === true
  }

  private get editor(): EditorCore {
    return this.kivo.editor
  }

  attach(): void {
    const { domNode, eventCenter } = this.kivo
    eventCenter.attachDOMEvent(domNode, 'beforeinput', (event: InputEvent) => this.beforeInput(event), true)
    // The last to hear of it: others may know better what to delete.
    eventCenter.attachDOMEvent(document, 'beforeinput', (event: InputEvent) => {
      const isOurs = event.target === domNode && event.cancelable && !event.defaultPrevented
      if (!isOurs || this.isComposing) return
      this.deleteText(event)
      this.insertText(event)
    })

    const route = <Name extends keyof PageEvents>(
      name: Name,
      deliver: (content: Content, event: PageEvents[Name]) => void,
    ): void => {
      eventCenter.attachDOMEvent(domNode, name, (event) =>
        this.receive(event, (content) => deliver(content, event)),
      )
    }
    route('click', (content, event) => content.clickHandler(event))
    eventCenter.attachDOMEvent(domNode, 'keydown', (event: KeyboardEvent) => this.command(event), true)
    route('keydown', (content, event) => {
      if (!isModifier(event)) content.keydownHandler(event)
    })
    route('keyup', (content, event) => content.keyupHandler(event))
    route('input', (content, event) => content.inputHandler(event))
    route('compositionstart', (content, event) => content.composeHandler(event))
    route('compositionend', (content, event) => content.composeHandler(event))
  }

  /** Takes what is composed into the document, as if the user had accepted it. */
  acceptComposition(): void {
    if (!this.isComposing) return
    const { domNode } = this.kivo
    domNode.blur()
    domNode.focus({ preventScroll: true })
    this.forgetInput()
  }

  /** Forgets what is under way. */
  forgetInput(): void {
    this.composed?.forgetComposition()
    this.composed = null
    this.selectionBefore = undefined
  }

  private beforeInput(event: InputEvent): void {
    const { inputType } = event
    this.showCaretsBlock()
    // A shortcut for a format comes without word of the composition, which goes on.
    if (changesOneText(event)) this.noticeLostComposition(event)
    else event.preventDefault()
    if (inputType.startsWith('format')) event.stopImmediatePropagation()
    if (inputType === 'historyUndo') this.editor.undo()
    if (inputType === 'historyRedo') this.editor.redo()
    if (this.kivo.isReadOnly || this.isComposing) return
    this.editor.transactions.flush()
    this.selectionBefore = this.editor.selection.getSelectionState()
    replaceSurrounded(this.editor.activeContentBlock)
    // While an image or cells are selected, the browser has its caret somewhere else.
    if (this.selectionBefore?.kind !== 'text') event.preventDefault()
  }

  /**
   * Takes a text out of the page in the browser's place: that would also delete the elements that this leaves empty, up to a
   * table, without their blocks knowing.
   */
  private deleteText(event: InputEvent): void {
    const { inputType } = event
    const [deleted] = event.getTargetRanges()
    if (!deleted || !inputType.startsWith('delete')) return
    event.preventDefault()
    const { startContainer, startOffset, endContainer, endOffset } = deleted
    fromRange((range) => {
      range.setStart(startContainer, startOffset)
      range.setEnd(endContainer, endOffset)
      range.deleteContents()
    })
    document.getSelection()?.collapse(startContainer, startOffset)
    this.kivo.domNode.dispatchEvent(new InputEvent('input', { inputType, bubbles: true }))
  }

  /**
   * Does the same for a letter that joins with those behind the caret, as in Hindi: the browser would put the next one behind
   * all of them.
   */
  private insertText(event: InputEvent): void {
    const { inputType, data } = event
    const caret = document.getSelection()
    const { anchorNode: node, anchorOffset: offset = 0 } = caret ?? {}
    if (inputType !== 'insertText' || !data || !caret?.isCollapsed || !(node instanceof Text)) return
    const [before, behind] = [node.data.slice(0, offset), node.data.slice(offset)]
    if (!meetInGrapheme(before, behind) && !meetInGrapheme(before + data, behind)) return
    event.preventDefault()
    node.insertData(offset, data)
    caret.collapse(node, offset + data.length)
    this.kivo.domNode.dispatchEvent(new InputEvent('input', { inputType, data, bubbles: true }))
  }

  /** When the element in which it composes is drawn anew, the browser drops a composition without an event. */
  private noticeLostComposition(event: InputEvent | KeyboardEvent): void {
    if (this.isComposing && !event.isComposing) this.forgetInput()
  }

  /** While a source is still hidden behind its preview, the browser would lead the caret out of it with the first letter. */
  private showCaretsBlock(): void {
    this.editor.scrollPage?.showCaretsSource()
  }

  private command(event: KeyboardEvent): void {
    this.showCaretsBlock()
    this.noticeLostComposition(event)
    const command = commandOf(event)
    if (!command) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (command === 'selectAll') this.editor.selection.selectAll()
    else this.editor[command]()
  }

  private receive(event: Event, deliver: (content: Content) => void): void {
    if (event.type === 'compositionstart') {
      this.selectionBefore = this.editor.selection.getSelectionState()
      replaceSurrounded(this.editor.activeContentBlock)
      const { start, end } = this.editor.selection.table.enterText()
      this.replacedLength = end - start
      this.composed = this.editor.selection.getTextSelection()?.anchor.block ?? null
      this.composedFrom = this.composed?.getCursor()?.start.offset ?? 0
      this.lines.startComposition(this.composed)
      this.prepareCaret()
    }
    if (event instanceof InputEvent && this.isComposing) {
      this.returnLetters(event)
      this.keepCaretInComposition(event)
    }
    const endsInput = event.type === 'input' || event.type === 'compositionend'
    try {
      if (!this.takesLines(event))
        this.editor.transact(
          () => {
            this.dispatch(event, deliver)
            if (event instanceof CompositionEvent && event.type === 'compositionend') this.replaceCell(event)
          },
          isIndentationKey(event),
          endsInput ? this.selectionBefore : undefined,
        )
    } finally {
      if (event.type === 'compositionend') this.composed = null
      if (endsInput && !this.isComposing) {
        this.selectionBefore = undefined
        this.editor.selection.notify()
      }
    }
    // The browser scrolls only for its own moves of the caret. A view that a key has chosen stays.
    const { activeContentBlock } = this.editor
    const isAnswered = isKeyboardEvent(event) && event.type === 'keydown' && event.defaultPrevented
    if (isAnswered && activeContentBlock && !isPageMove(event)) showCaret(activeContentBlock)
  }

  /** The browser would not compose in a source that it has not laid out yet, nor beside its letters. */
  private prepareCaret(): void {
    const caret = document.getSelection()
    if (!this.composed || !caret?.anchorNode) return
    const { endContainer, endOffset } = caret.getRangeAt(0)
    this.behindComposed = textBehind(this.composed.domNode, { node: endContainer, offset: endOffset })
    layOutAround(caret.anchorNode)
    if (!caret.isCollapsed || caret.anchorNode instanceof Text) return
    const { node, offset } = getNodeAndOffset(this.composed.domNode, this.composedFrom)
    if (node instanceof Text) caret.collapse(node, offset)
  }

  /**
   * The browser counts the letters from where the selection began before there was room for the composition,
   * and by what it showed then. So the caret can land in the block above, such as a rule, and the next letter
   * would go there.
   */
  private keepCaretInComposition({ data }: InputEvent): void {
    const { composed, composedFrom: start } = this
    const caret = document.getSelection()
    if (!composed || !caret?.anchorNode) return
    const end = start + (data?.length ?? 0)
    const place = resolveEndpoint(caret.anchorNode, caret.anchorOffset)
    if (place?.block === composed && start <= place.offset && place.offset <= end) return
    const { node, offset } = getNodeAndOffset(composed.domNode, end)
    caret.collapse(node, offset)
  }

  /**
   * In scripts such as that of Hindi, letters join with those behind them. The browser then takes these for a part of the
   * composition, and replaces them with its next stage.
   */
  private returnLetters({ data }: InputEvent): void {
    const { composed, composedFrom, behindComposed } = this
    if (!composed || !data) return
    const at = (offset: number) => getNodeAndOffset(composed.domNode, composedFrom + offset)
    const { node, offset } = at(data.length)
    const left = textBehind(composed.domNode, { node, offset })
    const lost = behindComposed.slice(0, behindComposed.length - left.length)
    const isThere = textBehind(composed.domNode, at(0)) === data + left
    if (!lost || !isThere || lost + left !== behindComposed || !(node instanceof Text)) return
    node.insertData(offset, lost)
    document.getSelection()?.collapse(node, offset)
  }

  private replaceCell({ data }: CompositionEvent): void {
    const { composed, replacedLength } = this
    this.replacedLength = 0
    if (!composed || !data || replacedLength === 0) return
    composed.edit({ start: 0, end: replacedLength, insert: '' })
    composed.setCursor(composed.text.length, composed.text.length, true)
  }

  private takesLines(event: Event): boolean {
    if (event instanceof CompositionEvent)
      return event.type === 'compositionend' && this.lines.endComposition(event)
    const isUnannounced = this.selectionBefore === undefined && !this.isComposing
    return event instanceof InputEvent && isUnannounced && this.lines.takeScripted(event)
  }

  private dispatch(event: Event, deliver: (content: Content) => void): void {
    const { kivo, editor } = this
    if (kivo.isReadOnly || !(event.target instanceof Element)) return
    const content = getBlock(findContentDOM(event.target))
    if (event.target !== kivo.domNode && !content) return

    if (event.type === 'click' && event.target.closest(RENDERED_SYNTAX) && content?.isContent()) {
      editor.activeContentBlock = content
      deliver(content)
      return
    }
    const selection = editor.selection.getTextSelection()
    if (isKeyboardEvent(event) && selection && !this.isComposing)
      if (SELECTION_KEYS.some((handle) => handle(kivo, event, selection))) return

    if (selection?.isSelectionInSameBlock) {
      const { block } = selection.anchor
      // A text that loses the caret while it is composed in takes over by itself what stands there.
      editor.activeContentBlock = block
      if (event.type !== 'compositionend' || !this.composed || this.composed === block) deliver(block)
      return
    }
    editor.activeContentBlock = null
    if (selection && isKeyboardEvent(event) && event.type === 'keydown' && isLineKey(event))
      moveSelectionByLine(event, selection.focus)
    // Keeps a selection that the keyboard has extended across blocks.
    if (selection && event.type === 'keyup')
      editor.selection.setSelection(createTextSelectionState(selection.anchor, selection.focus))
  }
}
