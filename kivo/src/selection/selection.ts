import type { Content } from '../block/base/content'
import type { Engine, ResolvedTextSelection, SelectionAccess, TextBlock } from '../engine'
import type { PageEvents, PageListener } from '../event/engineEvents'
import { canHoldCaret } from '../inline/pagePosition'
import type { InlineToken, SourceRange } from '../inline/token'
import type { BlockState } from '../state/blockState'
import { isModifier } from '../utils/events'
import { isOsx } from '../utils/platform'
import { isOnScrollBar, leadClicksIntoText } from './besideText'
import { keepDragsInText } from './drags'
import { textSelectionOf } from './followSelection'
import { offsetsBesideMarks } from './hiddenMarks'
import { ImageSelection } from './imageSelection'
import { markedText } from './markedText'
import { keepAimOfClicks } from './multiClick'
import { keepOutsideFocus, returnByTab } from './outsideFocus'
import { passSources } from './passSources'
import {
  type ImageSelectionContext,
  type ResolvedImageSelection,
  type ResolvedSelection,
  relate,
  resolveSelection,
  type TableSelectionContext,
} from './resolved'
import { getCellText, getSelectedText } from './selectedText'
import { showCaret } from './showCaret'
import {
  contentPath,
  copySelectionState,
  createTextSelectionState,
  isSelectionState,
  resolveContent,
  resolveTextSelectionEndpoints,
} from './state'
import { isTableCell } from './tableBlocks'
import { TableRectSelection } from './tableSelection'
import { TextSelection } from './textSelection'
import { SelectionDirection, type SelectionState, type SelectionType } from './types'

/** Keys by which the caret leaves a selection at its start, and at its end. */
const BACKWARD: ReadonlySet<string> = new Set(['ArrowLeft', 'ArrowUp', 'Home', 'PageUp'])
const FORWARD: ReadonlySet<string> = new Set(['ArrowRight', 'ArrowDown', 'End', 'PageDown'])

/** Where the caret stands, with all that decides what is around it. */
interface Caret {
  readonly block: Content
  readonly offset: number
  readonly records: readonly BlockState[]
  readonly view: number | undefined
}

/**
 * The one selection of an engine, of whatever kind. It follows the browser's own text selection, and keeps
 * the last one while the browser has none: a command from a menu still finds what it is meant for.
 */
export class Selection implements SelectionAccess {
  readonly table: TableRectSelection
  private readonly text: TextSelection
  private readonly picture: ImageSelection
  private state: SelectionState | null = null
  private frame = 0
  private windowFrame = 0
  private docChanged = false
  /** The browser's selection may have come by the mouse, which can select in a preview to copy from it. */
  private isClicked = false
  /** The signature of the selection in the last "selection-change". */
  private published = ''
  /** The caret when `published` was read, and the document; null for any other selection. */
  private publishedCaret: Caret | null = null

  constructor(private readonly kivo: Engine) {
    this.text = new TextSelection(kivo)
    this.picture = new ImageSelection(kivo, this)
    this.table = new TableRectSelection(kivo, this)
    leadClicksIntoText(kivo)
    keepDragsInText(kivo, this.text)
    keepAimOfClicks(kivo)
    passSources(kivo)
    returnByTab(kivo)
    const { eventCenter, domNode } = kivo
    eventCenter.attachDOMEvent(document, 'selectionchange', () => this.followPage())
    eventCenter.attachDOMEvent(document, 'mouseup', () => this.release())
    eventCenter.attachDOMEvent(domNode, 'mousedown', (event: MouseEvent) => {
      this.isClicked = true
      if (event.button === 0 && !event.defaultPrevented && !isOnScrollBar(event)) this.text.press(event)
    })
    const listenFirst = <Name extends keyof PageEvents>(name: Name, listener: PageListener<Name>): void => {
      eventCenter.attachDOMEvent(domNode, name, listener, true)
    }
    listenFirst('keydown', (event) => {
      if (isWriting(event) && this.isMarkedToCopy) {
        event.preventDefault()
        event.stopImmediatePropagation()
        return
      }
      this.returnToText()
      if (!isStepping(event)) this.stepOverMarks()
      if (event.shiftKey && (BACKWARD.has(event.key) || FORWARD.has(event.key)))
        kivo.editor.closers.dropBegun()
      this.leaveImage(event)
      this.leaveLongSelection(event)
      if (isModifier(event)) return
      // An input method counts the letters that are laid out: more of them would have it write elsewhere.
      const isComposing = event.isComposing || event.keyCode === 229
      if (!isComposing && !(isLetter(event) && this.text.isCaret)) this.text.layOutBesideEnds()
      this.text.layOutEnds()
    })
    listenFirst('keyup', (event) => {
      this.returnToText()
      if (!isStepping(event)) this.stepOverMarks()
    })
    // A click into a selection puts the caret there only after the button is up.
    listenFirst('click', () => {
      this.stepOverMarks()
      this.stepIntoTitle()
    })
    listenFirst('contextmenu', () => this.followRightClick())
    // The key may have taken the caret elsewhere by now.
    listenFirst('beforeinput', () => this.text.layOutEnds())
    listenFirst('compositionstart', () => this.text.layOutEnds())
    eventCenter.attachDOMEvent(domNode, 'contentvisibilityautostatechange', ({ skipped }) => {
      if (!skipped) this.followWindowSoon()
    })
  }

  get type(): SelectionType | null {
    return this.state?.kind ?? null
  }

  /** Whether the browser has less of the text selection than is selected. */
  get isPartial(): boolean {
    return this.text.isPartial
  }

  /** Whether the browser has its caret elsewhere: of a long selection, only the part near the window. */
  get isFocusFar(): boolean {
    return this.text.isFocusFar
  }

  /** The ends of the text selection that the engine set last; the browser's moves since are not in them. */
  get anchor(): { readonly offset: number } | null {
    return this.text.recorded?.anchor ?? null
  }

  get focus(): { readonly offset: number } | null {
    return this.text.recorded?.focus ?? null
  }

  get anchorBlock(): Content | null {
    return this.text.recorded?.anchor.block ?? null
  }

  get focusBlock(): Content | null {
    return this.text.recorded?.focus.block ?? null
  }

  get isSelectionInSameBlock(): boolean {
    return this.anchorBlock !== null && this.anchorBlock === this.focusBlock
  }

  /** The selected image. */
  get image(): ImageSelectionContext | null {
    return this.getImageSelection()?.context ?? null
  }

  /** The table whose cells are selected. */
  get tableContext(): TableSelectionContext | null {
    const selection = this.state?.kind === 'table' ? resolveSelection(this.kivo, this.state) : null
    return selection?.kind === 'table' ? selection.context : null
  }

  getSelectionState(): SelectionState | null {
    this.readPage()
    const state = copySelectionState(this.state)
    const closers = this.kivo.editor.closers.state
    return state?.kind === 'text' && closers ? { ...state, closers } : state
  }

  /** What is selected, with its surroundings; null when nothing is, or when the document no longer fits it. */
  getSelection(): ResolvedSelection | null {
    this.readPage()
    return this.state && resolveSelection(this.kivo, this.state)
  }

  getTextSelection(): ResolvedTextSelection | null {
    const shown = this.readPage()
    if (shown) return shown
    const ends = resolveTextSelectionEndpoints(this.kivo, this.state, { validateOffsets: false })
    return ends && relate(ends.anchor, ends.focus)
  }

  getImageSelection(): ResolvedImageSelection | null {
    const selection = this.state?.kind === 'image' ? resolveSelection(this.kivo, this.state) : null
    return selection?.kind === 'image' ? selection : null
  }

  /** Where the selected image stands, if it stands in this text. */
  selectedImageIn(block: TextBlock): SourceRange | null {
    if (this.state?.kind !== 'image') return null
    return resolveContent(this.kivo, this.state.path) === block ? this.state.range : null
  }

  setSelection(state: SelectionState | null): boolean {
    if (state !== null && !this.fits(state)) return false
    this.apply(copySelectionState(state))
    this.notify()
    return true
  }

  /** Raises "selection-change" also for the image that is selected already, so that its tools come back. */
  selectImage({ block, token: { range, raw } }: { block: Content; token: InlineToken }): void {
    this.published = ''
    this.setSelection({ kind: 'image', path: contentPath(block), range: { ...range }, raw })
  }

  clear(): void {
    this.setSelection(null)
  }

  clearImage(): void {
    if (this.state?.kind === 'image') this.leaveObject()
  }

  /** In place of a picture or of cells, the caret: without one, keys would lead nowhere. The focus stays where it is. */
  leaveObject(): void {
    const { state, kivo } = this
    if (!state || state.kind === 'text') return
    const caret = textSelectionOf(state, kivo.editor.transactions.candidateState)
    keepOutsideFocus(kivo.domNode, () => this.setSelection(caret) || this.clear())
  }

  /** The source of what is selected; nothing for an image. */
  getSelectedText(): string {
    const { tableContext } = this
    if (tableContext) return getCellText(tableContext)
    const selection = this.state?.kind === 'image' ? null : this.getTextSelection()
    return selection ? getSelectedText(selection) : ''
  }

  followWindow(): void {
    this.text.followWindow()
    const { tableContext } = this
    if (tableContext) this.table.mark(tableContext)
  }

  /** Selects the text around the caret; called again, the whole document. In a table the cell and the table come first. */
  selectAll(): void {
    if (this.type === 'image') {
      this.selectDocument()
      return
    }
    if (this.table.hasSelection && !this.kivo.isReadOnly) {
      if (this.table.isWholeTableSelected()) this.selectDocument()
      else this.table.selectWholeTable()
      return
    }
    const selection = this.kivo.isReadOnly ? null : this.getTextSelection()
    const block = selection?.isSelectionInSameBlock ? selection.anchor.block : null
    if (!selection || !block) {
      this.selectDocument()
      return
    }
    const cell = block.closestBlock('table.cell')
    const selected = Math.abs(selection.anchor.offset - selection.focus.offset)
    if (isTableCell(cell)) this.table.selectSingleCell(cell)
    else if (selected < block.text.length) this.selectText(block, 0, block, block.text.length)
    else this.selectDocument()
  }

  /**
   * Raises "selection-change" if anything has changed. Nothing is raised during a transaction, an update or a
   * composition, so whoever ends one calls this.
   */
  notify({ docChanged = false } = {}): void {
    this.docChanged ||= docChanged
    this.flush()
  }

  flush(): void {
    const { transactions, isUpdating, isComposing } = this.kivo.editor
    if (transactions.isActive || isUpdating || isComposing) return
    cancelAnimationFrame(this.frame)
    this.frame = 0
    this.kivo.editor.closers.followCaret()
    this.kivo.editor.undecidedText.followCaret()
    if (!this.docChanged && this.isCaretPublished()) return
    let selection = this.getSelection()
    // The text or the image that was selected is gone.
    if (!selection && this.state) {
      this.stayNear(this.state)
      selection = this.getSelection()
    }
    const signature = signatureOf(selection)
    const { docChanged } = this
    this.publishedCaret = this.caret
    if (!docChanged && signature === this.published) return
    this.docChanged = false
    this.published = signature
    this.kivo.eventCenter.emit('selection-change', { selection, docChanged })
  }

  /** Drops a pending "selection-change"; the next one is raised even if the selection is the same. */
  cancel(): void {
    cancelAnimationFrame(this.frame)
    this.frame = 0
    this.docChanged = false
    this.published = ''
  }

  private get caret(): Caret | null {
    const shown = this.readPage()
    const { transactions, scrollPage } = this.kivo.editor
    if (!shown?.isCollapsed) return null
    const { block, offset } = shown.anchor
    return { block, offset, records: transactions.candidateState, view: scrollPage?.viewRevision }
  }

  /** Spares a look at what surrounds the caret: a key that writes comes here some five times. */
  private isCaretPublished(): boolean {
    const { caret, publishedCaret: known } = this
    if (!caret || !known || this.published === '') return false
    return (
      caret.block === known.block &&
      caret.offset === known.offset &&
      caret.records === known.records &&
      caret.view === known.view
    )
  }

  private fits(state: SelectionState): boolean {
    if (!isSelectionState(state)) return false
    return state.kind === 'text'
      ? resolveTextSelectionEndpoints(this.kivo, state) !== null
      : resolveSelection(this.kivo, state) !== null
  }

  /** What was selected is gone. */
  private stayNear(state: SelectionState): void {
    const { editor, isReadOnly, domNode } = this.kivo
    const { path, offset } = textSelectionOf(state, editor.transactions.candidateState).focus
    const block =
      resolveContent(this.kivo, path) ??
      editor.scrollPage?.queryBlock(path.slice(0, 1)) ??
      editor.scrollPage?.lastContentInDescendant()
    const content = block?.isParent() ? block.lastContentInDescendant() : block
    if (isReadOnly || !content?.isContent()) {
      this.apply(null)
      return
    }
    const caret = { block: content, offset: Math.min(offset, content.text.length) }
    keepOutsideFocus(domNode, () => this.apply(createTextSelectionState(caret, caret)))
  }

  private apply(state: SelectionState | null): void {
    const before = this.type
    this.state = state
    if (before === 'image') this.picture.unmark()
    if (before === 'table') this.table.unmark()
    const { editor, domNode } = this.kivo
    const ends = resolveTextSelectionEndpoints(this.kivo, state)
    // The marks in the text that is left would go from under a drag, and other cells come there.
    if (!this.table.isDragged)
      editor.activeContentBlock =
        ends?.anchor.block === ends?.focus.block ? (ends?.anchor.block ?? null) : null
    if (ends) {
      // The browser would lay out all of a preview that appears within the selection.
      if (!editor.activeContentBlock) editor.scrollPage?.settleActiveBlocks()
      this.text.show(ends.anchor, ends.focus)
      return
    }
    this.text.hide()
    // Without a text selection, keys reach the editor only while it has the focus.
    if (state) domNode.focus({ preventScroll: true })
    const { image, tableContext } = this
    if (image) this.picture.mark(image)
    if (tableContext) this.table.mark(tableContext)
  }

  /** Takes over what the browser selects now. An image or cells stay selected whatever the browser does. */
  private readPage(): ResolvedTextSelection | null {
    if (this.state && this.state.kind !== 'text') return null
    const shown = this.isFieldFocused() ? null : this.text.read()
    if (!shown) return null
    this.state = createTextSelectionState(shown.anchor, shown.focus)
    this.text.recorded ??= shown
    return shown
  }

  /** Whether the user types into a field beside the editor, such as that of a search. */
  private isFieldFocused(): boolean {
    const focused = document.activeElement
    const isField = focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement
    return isField && !this.kivo.isReadOnly && !this.kivo.domNode.contains(focused)
  }

  private followPage(): void {
    const shown = this.readPage()
    if (!shown) return
    this.text.holdStart(shown.anchor)
    if (shown.isCollapsed) this.text.joinEnds()
    else this.text.followWindow()
    // After a typed letter the change has been published already, and a frame of its own would paint much again.
    if (!this.frame && !this.isCaretPublished() && signatureOf(this.getSelection()) !== this.published)
      this.frame = requestAnimationFrame(() => this.flush())
  }

  /** Many groups can come near at once. */
  private followWindowSoon(): void {
    this.windowFrame ||= requestAnimationFrame(() => {
      this.windowFrame = 0
      this.followWindow()
    })
  }

  /** Words of a preview are marked, which can be copied only. */
  private get isMarkedToCopy(): boolean {
    const marked = this.isClicked && !this.kivo.isReadOnly ? markedText(this.kivo) : null
    return marked !== null && 'range' in marked
  }

  /** The end of a drag, or of a click with Shift. */
  private release(): void {
    if (this.type === 'table') this.kivo.editor.activeContentBlock = null
    if (this.kivo.hasFocus()) this.stepOverMarks()
    // What was selected before is no longer shown: no command is meant for it.
    if (this.isMarkedToCopy && this.state?.kind === 'text')
      this.state = { ...this.state, anchor: this.state.focus }
    const shown = this.kivo.isReadOnly ? null : this.readPage()
    if (shown && !shown.isSelectionInSameBlock && !this.table.selectBetween(shown))
      this.selectText(shown.anchor.block, shown.anchor.offset, shown.focus.block, shown.focus.offset)
    this.flush()
  }

  /** The right button moves the caret without a click, and the commands of its menu are meant for the new place. */
  private followRightClick(): void {
    this.stepOverMarks()
    const shown = this.kivo.isReadOnly ? null : this.readPage()
    if (shown) this.kivo.editor.activeContentBlock = shown.isSelectionInSameBlock ? shown.anchor.block : null
  }

  /**
   * A key can lead the browser's selection out of all texts, such as between code and a table. What is typed
   * next would be lost there, or take the table with it.
   */
  private returnToText(): void {
    const { state, kivo } = this
    if (state?.kind !== 'text' || kivo.isReadOnly || kivo.editor.isComposing) return
    if (document.activeElement !== kivo.domNode) return
    if (!this.text.isOutside) this.isClicked = false
    else if (!this.isClicked) this.apply(state)
  }

  /** Takes the ends of the browser's selection out of the marks that are not seen. */
  private stepOverMarks(): void {
    const { isReadOnly, editor } = this.kivo
    const shown = isReadOnly || editor.isComposing ? null : this.readPage()
    if (!shown) return
    const { anchor, focus } = shown
    const [from, to] = offsetsBesideMarks(shown)
    if (from === anchor.offset && to === focus.offset) return
    if (shown.isSelectionInSameBlock) anchor.block.setCursor(from, to, true)
    else this.selectText(anchor.block, from, focus.block, to)
  }

  /**
   * Above a heading or left of it, a click leaves the caret before hidden marks, where a letter would undo the heading, and a
   * double click selects one of them.
   */
  private stepIntoTitle(): void {
    const shown = this.kivo.isReadOnly ? null : this.readPage()
    if (!shown?.isSelectionInSameBlock) return
    const { anchor, focus } = shown
    const { block } = anchor
    if (Math.max(anchor.offset, focus.offset) < block.firstPlace && !canHoldCaret(block.domNode.firstChild))
      block.setCursor(block.firstPlace, block.firstPlace, true)
  }

  /** The caret moves on from beside the image: one that stays selected out of sight would fall to the next letter. */
  private leaveImage({ key, shiftKey }: KeyboardEvent): void {
    const isSideways = key === 'ArrowLeft' || key === 'ArrowRight'
    const isMove = !isSideways && (BACKWARD.has(key) || FORWARD.has(key))
    const image = isMove && !this.kivo.isReadOnly ? this.image : null
    if (!image) return
    const { start, end } = image.imageInfo.token.range
    // With Shift the image stays in what is selected.
    const offset = BACKWARD.has(key) === shiftKey ? end : start
    image.block.setCursor(offset, offset, true)
  }

  /** The browser moves the caret from its own ends of the selection, which may be those of a part. */
  private leaveLongSelection(event: KeyboardEvent): void {
    const { key, shiftKey, altKey } = event
    const isMove = (BACKWARD.has(key) || FORWARD.has(key)) && (!altKey || isOsx)
    const selection = isMove && this.text.isPartial ? this.getTextSelection() : null
    if (!selection) return
    const isSideways = key === 'ArrowLeft' || key === 'ArrowRight'
    // Only macOS goes up from the start and down from the end, whichever of them is the focus.
    const startsAtFocus = !isSideways && !isOsx
    if (shiftKey || (startsAtFocus && this.kivo.isReadOnly)) {
      this.text.showFocus()
    } else if (!this.kivo.isReadOnly) {
      const isAnchorFirst = selection.direction === SelectionDirection.FORWARD
      const isAnchor = !startsAtFocus && BACKWARD.has(key) === isAnchorFirst
      const { block, offset } = isAnchor ? selection.anchor : selection.focus
      block.setCursor(offset, offset, true)
      showCaret(block)
      // All others go on from there.
      if (!isSideways) return
      event.preventDefault()
      event.stopPropagation()
    }
  }

  private selectDocument(): void {
    const { scrollPage } = this.kivo.editor
    const [first, last] = [scrollPage?.firstContentInDescendant(), scrollPage?.lastContentInDescendant()]
    if (first && last) this.selectText(first, 0, last, last.text.length)
  }

  private selectText(anchor: Content, anchorOffset: number, focus: Content, focusOffset: number): void {
    this.setSelection(
      createTextSelectionState(
        { block: anchor, offset: anchorOffset },
        { block: focus, offset: focusOffset },
      ),
    )
  }
}

const isWriting = (event: KeyboardEvent): boolean =>
  isLetter(event) || ['Backspace', 'Delete', 'Enter', 'Tab'].includes(event.key)

/** At a caret such a key leads nowhere and deletes nothing. */
const isLetter = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean =>
  key.length === 1 && !ctrlKey && !altKey && !metaKey

/** A selection that is extended letter by letter must be able to enter the marks. */
const isStepping = ({ key, shiftKey }: KeyboardEvent): boolean =>
  shiftKey && (key === 'ArrowLeft' || key === 'ArrowRight')

/** Scrolling moves a selection, but does not make it another one. */
function signatureOf(selection: ResolvedSelection | null): string {
  const formats =
    selection?.kind === 'text' ? selection.context.formats.map(({ type, raw }) => [type, raw]) : []
  return JSON.stringify([copySelectionState(selection), formats])
}
