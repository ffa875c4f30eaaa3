import type { BlockCursor, Engine, SearchHighlight } from '../../engine'
import { rangeOf } from '../../inline/formats/tokenRanges'
import { keepSelection } from '../../inline/keepSelection'
import { getNodeAndOffset, getTextContent, type PagePosition } from '../../inline/pagePosition'
import type { SourceRange } from '../../inline/token'
import { focusRects } from '../../selection/cursorCoords'
import { showCaret } from '../../selection/showCaret'
import { isIndentedCode } from '../../state/blockBoundaries'
import type { BlockState } from '../../state/blockState'
import { languageOfInfo } from '../../utils/highlight/languages'
import { lineBounds } from '../../utils/range'
import { type EditedText, textChange } from '../../utils/textChange'
import type { Block } from '../base/block'
import { Content } from '../base/content'
import { CodeView } from '../commonMark/code/codeView'
import { breakLine, expandTag, leaveCode, unwrapCode } from '../keys/codeBlockContentKeys'
import { insertTab } from '../keys/tabEdit'
import { blocksReadInSource, readSourceAnew } from '../typed/leftText'
import { leaveEndedSource, takeSource } from '../typed/typedEnds'
import { completeTyping, inputOf, type TypedText } from '../writing/autoPair'
import { joinDividedText } from '../writing/takenBack'
import { isLeftToPage, readInput } from './codeBlockContentInput'

/** The block whose source a text is. */
export interface SourceOwner extends Block {
  readonly content: CodeBlockContent | null
  /** An info string that names the language of the source. */
  readonly lang: string
  /** Called with the source each time it may have changed. */
  showSource?(text: string): void
}

/**
 * Source text: of code blocks, front matter, HTML, formulas and diagrams. The browser types letters by
 * itself, and lets input methods write; all other input goes into the text first and is drawn from there, as
 * the browser edits wrongly across the pieces of a long code.
 */
export class CodeBlockContent extends Content {
  private view: CodeView | null = null
  private listener = ''
  /** What the text will be once the browser has typed a letter. */
  private typed: TypedText | null = null
  /** An input method has written into the element. */
  private hasPageText = false

  constructor(
    kivo: Engine,
    text: string,
    readonly owner: SourceOwner,
  ) {
    super(kivo, text, 'codeblock.content', 'pk-codeblock-content')
    this.domNode.setAttribute('frontMatter', kivo.i18n.t('Input Front Matter...'))
    this.domNode.setAttribute('math', kivo.i18n.t('Input Mathematical Formula...'))
  }

  override getAnchor(): Block {
    return this.owner
  }

  /** Where authors set levels in further than the engine, some of their blanks stand before all of indented code. */
  get margin(): string {
    const [margin = ''] = isIndentedCode(this.owner.getState()) ? (/^ {0,3}/.exec(this.text) ?? []) : []
    const isCommon = this.text.split('\n').every((line) => !line.trim() || line.startsWith(margin))
    return isCommon ? margin : ''
  }

  /** Where what is written in the place of a range begins: a margin stays. */
  startIn({ start, end }: SourceRange): number {
    const { text, margin } = this
    const isWhole = start === lineBounds(text, start)[0] && end - start >= margin.length
    return isWhole && text.startsWith(margin, start) ? start + margin.length : start
  }

  override textWith(range: SourceRange, added: string): EditedText {
    const lines = added.replace(/\n(?=[^\n])/g, `\n${this.margin}`)
    return super.textWith({ start: this.startIn(range), end: range.end }, lines)
  }

  override offsetAt(position: PagePosition): number {
    return this.view?.offsetAt(position) ?? super.offsetAt(position)
  }

  /** Takes over a text with the selection in it, and shows the caret. */
  apply(typed: TypedText, inputType?: string): void {
    takeSource(this, typed, inputType)
    this.setCursor(typed.start, typed.end, true)
    showCaret(this)
    this.showColumn()
  }

  override leaveText(): void {
    readSourceAnew(this)
  }

  protected override blocksWhenLeft(state: BlockState): readonly BlockState[] | null {
    return blocksReadInSource(this, state)
  }

  override focusHandler(): void {
    super.focusHandler()
    const { eventCenter, domNode } = this.kivo
    this.listener = eventCenter.attachDOMEvent(domNode, 'beforeinput', (event: InputEvent) =>
      this.beforeInput(event),
    )
  }

  override blurHandler(): void {
    super.blurHandler()
    this.kivo.eventCenter.detachDOMEvent(this.listener)
    if (!this.isComposed) return
    // A click elsewhere accepts what is being composed, and the browser reports it when the caret has gone.
    this.forgetComposition()
    this.edit(textChange(this.text, this.takePageText()))
    this.update()
  }

  override discardPageEdits(): void {
    super.discardPageEdits()
    this.hasPageText = true
  }

  override composeHandler(event: CompositionEvent): void {
    if (event.type === 'compositionstart') {
      this.hideSelectedText()
      this.hasPageText = true
    }
    super.composeHandler(event)
  }

  override inputHandler(event: InputEvent | CompositionEvent): void {
    const { typed } = this
    this.typed = null
    const cursor = this.isComposed || typed ? null : this.getCursor()
    if (!typed && !cursor) return
    this.kivo.editor.history.markInputBoundary('insertText', event.data)
    if (typed) {
      takeSource(this, typed, 'insertText')
      this.setCursor(typed.start, typed.end, true)
    } else if (cursor) {
      const text = this.takePageText()
      const range = rangeOf(cursor)
      const shown = { text, ...range, steps: [[textChange(this.text, text, range.end)]] }
      const input = inputOf(event)
      this.apply(completeTyping(this, input, shown), input.inputType)
    }
  }

  /** The browser has moved the caret; the engine's record of it follows. */
  override keyupHandler(): void {
    const cursor = this.isComposed ? null : this.getCursor()
    const { anchorBlock, anchor, focus } = this.kivo.editor.selection
    const isKnown =
      anchorBlock === this &&
      anchor?.offset === cursor?.anchor.offset &&
      focus?.offset === cursor?.focus.offset
    if (cursor && !isKnown) this.setCursor(cursor.anchor.offset, cursor.focus.offset)
  }

  protected override render(_cursor?: BlockCursor | null, highlights?: readonly SearchHighlight[]): void {
    if (this.isComposed) return
    const draw = (): void =>
      this.draw(this.text, highlights ?? this.kivo.editor.searchModule.renderedHighlights(this))
    // The first drawing takes the place of the plain text, in which a selection may end.
    if (this.view) draw()
    else keepSelection(this.domNode, draw)
    this.owner.showSource?.(this.text)
  }

  protected override enterHandler(event: KeyboardEvent): void {
    event.preventDefault()
    if (event.shiftKey) leaveCode(this)
    else if (!leaveEndedSource(this)) breakLine(this)
  }

  protected override tabHandler(event: KeyboardEvent): void {
    event.preventDefault()
    if (event.shiftKey || !expandTag(this)) insertTab(this, event.shiftKey)
  }

  protected override backspaceHandler(event: KeyboardEvent): void {
    if (joinDividedText(this, event)) return
    const cursor = this.getCursor()
    if (!cursor?.isCollapsed || cursor.start.offset > 0) return
    event.preventDefault()
    unwrapCode(this)
  }

  protected override arrowHandler(event: KeyboardEvent): void {
    super.arrowHandler(event)
    if (event.defaultPrevented && this.getCursor()) this.showColumn()
  }

  private beforeInput(event: InputEvent): void {
    this.typed = null
    const cursor = this.isComposed || event.defaultPrevented || !event.cancelable ? null : this.getCursor()
    const typed = cursor && readInput(this, event, cursor)
    if (!typed) return
    if (isLeftToPage(event, cursor, this.text, typed)) {
      this.typed = typed
      return
    }
    event.preventDefault()
    this.kivo.editor.transact(() => {
      this.kivo.editor.history.markInputBoundary(event.inputType, event.data)
      this.apply(typed, event.inputType)
    })
  }

  /** Scrolls a long line sideways as far as it takes to see the caret. */
  private showColumn(): void {
    const scroller = this.domNode.parentElement
    const caret = focusRects().at(-1)
    if (!scroller || !caret || scroller.scrollWidth === scroller.clientWidth) return
    const { left, right } = scroller.getBoundingClientRect()
    const margin = 2 * caret.height
    scroller.scrollLeft += Math.min(0, caret.left - left - margin) + Math.max(0, caret.right - right + margin)
  }

  private draw(text: string, highlights: readonly SearchHighlight[]): void {
    this.view ??= new CodeView(this.domNode, () => this.isComposed)
    if (this.hasPageText) this.view.restore()
    this.hasPageText = false
    this.view.draw(text, languageOfInfo(this.owner.lang), highlights)
  }

  /** For an input method the browser would delete the selected text and line feeds that are not selected. */
  private hideSelectedText(): void {
    const cursor = this.getCursor()
    if (!cursor || cursor.isCollapsed) return
    const { start, end } = cursor
    this.draw(this.text.slice(0, start.offset) + this.text.slice(end.offset), [])
    const { node, offset } = getNodeAndOffset(this.domNode, start.offset)
    document.getSelection()?.collapse(node, offset)
  }

  /** The text with what the browser has written into the element, which will be drawn anew. */
  private takePageText(): string {
    this.hasPageText = true
    return getTextContent(this.domNode)
  }
}
