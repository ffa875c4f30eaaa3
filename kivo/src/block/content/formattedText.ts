import type { FormatType } from '../../config/actions'
import { EVENT_KEYS } from '../../config/constants'
import type { BlockCursor, SearchHighlight } from '../../engine'
import { type ColorFormat, formatColor } from '../../inline/formats/colorFormat'
import { cutText, placeForTyped, splitText, takeText } from '../../inline/formats/cutFormats'
import { type FormatsInRange, formatsInRange } from '../../inline/formats/formatsInRange'
import { insertText } from '../../inline/formats/joinedFormats'
import { joinAtComma, joinTexts, starsBeside } from '../../inline/formats/joinTexts'
import { MARKERS } from '../../inline/formats/markerPairs'
import { rangeOf, withMarks } from '../../inline/formats/tokenRanges'
import { withoutFormats } from '../../inline/formats/unmarkedText'
import type { ImageInfo } from '../../inline/imageInfo'
import { withoutBreakMark, withoutHardBreak } from '../../inline/oneLine'
import { getTextContent, type PagePosition } from '../../inline/pagePosition'
import { parseInline, profileForBlock } from '../../inline/parseInline'
import { tokenEvents } from '../../inline/projections'
import type { InlineToken, SourceRange } from '../../inline/token'
import { stepToLineEdge } from '../../selection/characterSteps'
import { markedText } from '../../selection/markedText'
import type { BlockState } from '../../state/blockState'
import { lineBounds } from '../../utils/range'
import { type EditedText, edited, type TextChange, textChange } from '../../utils/textChange'
import { Block } from '../base/block'
import { Content } from '../base/content'
import type { TreeNode } from '../base/treeNode'
import { closeEmojiPicker, offerEmoji, setEmoji } from '../formatting/emoji'
import { type ImageAttributes, replaceImage, updateImage } from '../formatting/inlineImage'
import { switchFormat } from '../formatting/switchFormat'
import { offerFootnote, selectSourceOfPreview } from '../formatting/syntaxClicks'
import { awaitAddress, awaitClosingMarks, rememberPlace, takeInput } from '../formatting/typedFormats'
import { deleteBackward, deleteForward } from '../keys/deletion'
import { dropEmptyEnds } from '../keys/emptyEnds'
import { keepSetIn } from '../keys/indentedText'
import { dropSoftBreak, insertSoftBreak, splitToParagraph } from '../keys/lineBreaks'
import { convertIfNeeded, convertLine, convertToParagraph, divideAtGaps } from '../typed/convertLines'
import { blocksReadIn, blocksWithLine, readAnew } from '../typed/leftText'
import { completeDate } from '../typed/typedDate'
import { beginAboveText } from '../typed/typedFrontMatter'
import { completeTypedLine } from '../typed/typedLine'
import { inputOf } from '../writing/autoPair'
import { withdrawOffer } from '../writing/offeredLine'
import { joinDividedText, rejoin, waitBelow } from '../writing/takenBack'
import { beginTyping, closersIn, endTyping, takeLastEdit, typedBefore, typeOver } from '../writing/writing'
import { textAfter } from './inputRules'

/**
 * Text with inline Markdown: paragraphs, headings, rules and table cells. The syntax around the caret is shown as it is
 * written, all other syntax as what it means. The browser does the typing, and what it wrote is read back.
 */
export abstract class Format extends Content {
  override get autoPairType(): string {
    return 'format'
  }

  override getAnchor(): TreeNode | null {
    return this.parent
  }

  override offsetAt(position: PagePosition): number {
    return this.kivo.editor.inlineEngine.offsetAt(this, position)
  }

  /** The block whose text this is. */
  get block(): Block {
    if (this.parent instanceof Block) return this.parent
    throw new Error(`${this.blockName} is in no block`)
  }

  /** The inline syntax of the text, or of one that could take its place. It is shared, so never write to it. */
  parse(text = this.text): readonly InlineToken[] {
    const { inlineEngine } = this.kivo.editor
    if (text === this.text) return inlineEngine.tokensOf(this)
    const { labels } = inlineEngine
    return parseInline(text, { profile: profileForBlock(this.blockName), labels, options: this.kivo.options })
  }

  override syntaxOf(text: string): readonly InlineToken[] {
    return this.parse(text)
  }

  override rangeToCut(range: SourceRange): SourceRange {
    return withMarks(this.parse(), range)
  }

  override partOf(range: SourceRange): string {
    return takeText(this, range)
  }

  override textWithout(range: SourceRange): EditedText {
    return cutText(this, range)
  }

  override textAround(range: SourceRange): { readonly head: string; readonly tail: string } {
    const { start, end } = range
    if (start < end || this.text[end] !== '\n') return splitText(this, range)
    // The mark of a line break stays with that.
    const { length: place } = withoutHardBreak(this.text.slice(0, end))
    return splitText(this, { start: place, end: place })
  }

  override textWith(range: SourceRange, added: string): EditedText {
    const { start, end } = range
    if (start < end || this.text[end] !== '\n') return insertText(this, range, added)
    // The same here, but blanks may be meant.
    const { length: place } = withoutBreakMark(this.text.slice(0, end))
    return insertText(this, { start: place, end: place }, added)
  }

  override append(added: string): number {
    const place = rejoin(this, added)
    if (place !== null) return place
    const [{ length: end }, insert] = [this.text, this.fitText(added)]
    const joined = joinTexts(this, this.text, insert)
    this.edit({ start: end, end, insert })
    this.take(joined)
    const { start } = joined
    // A blank that is typed between two formulas is the one that keeps them apart.
    if (joined.text.length > end + insert.length) rememberPlace(this, { start, end: start + 1 }, joined)
    return start
  }

  /** Switches an inline format on or off where the selection is. */
  format(type: FormatType): void {
    switchFormat(this, type)
  }

  /** Colours the selected text. It loses its colour with null, and with the one that it has. */
  formatColor(type: ColorFormat, value: string | null): void {
    formatColor(this, type, value)
  }

  getFormatsInRange(cursor: BlockCursor | null = this.getCursor()): FormatsInRange {
    return cursor ? formatsInRange(this, rangeOf(cursor)) : { formats: [], neighbors: [], tokens: [] }
  }

  /** Completes the emoji whose name is being typed. */
  setEmoji(name: string): void {
    setEmoji(this, name)
  }

  replaceImage(image: ImageInfo, attributes: ImageAttributes): void {
    replaceImage(this, image, attributes)
  }

  /** Sets an attribute of an image, such as its width, and selects the image. */
  updateImage(image: ImageInfo, attribute: string, value: string): void {
    updateImage(this, image, attribute, value)
  }

  /** Takes a link away from its text. */
  unlink({ range }: { readonly range?: SourceRange | null }): void {
    const tokens = this.parse()
    const isLink = ({ start, end }: SourceRange): boolean => start === range?.start && end === range.end
    const link = [...tokenEvents(tokens)].find(({ token }) => isLink(token.range))?.token
    if (!link) return
    const { end: place } = link.range
    const left = withoutFormats({ text: this.text, tokens }, { start: place, end: place }, [link])
    this.take(left)
    this.setCursor(left.end, left.end, true)
    this.kivo.eventCenter.emit('kivo-link-tools', { reference: null })
  }

  /**
   * Turns the block into the one whose syntax its text holds now. `before` is the text from before it was typed in: some
   * syntax counts only when it is new.
   */
  override checkInlineUpdate(before?: string): void {
    convertIfNeeded(this, before)
  }

  override leaveLine(line: number): void {
    const text = this.text.split('\n')[line]
    if (text?.trim()) convertLine(this, line)
    else {
      divideAtGaps(this)
      if (this.outMostBlock) dropEmptyEnds(this)
    }
  }

  override leaveText(): void {
    dropEmptyEnds(this)
    readAnew(this)
  }

  protected override blocksWhenLeft(state: BlockState): readonly BlockState[] | null {
    return blocksWithLine(this, state) ?? blocksReadIn(this, state)
  }

  /** Makes the block a paragraph again. Unless forced, a setext heading stays what it is. */
  convertToParagraph(force = false): void {
    convertToParagraph(this, force)
  }

  override inputHandler(event: InputEvent | CompositionEvent): void {
    const cursor = this.getCursor()
    if (this.isComposed || !cursor) return
    const { inputType, data } = inputOf(event)
    const { text: before } = this
    const { inlineEngine, history, closers } = this.kivo.editor
    const range = rangeOf(cursor)
    const text = inlineEngine.shownTextOf(this)
    const change = textChange(before, text, range.end)
    const inserted = change.start === change.end && change.insert === data ? change : null
    const typed = textAfter(this, { inputType, data, shown: { text, ...range, steps: [[change]] }, inserted })
    const start = typed.start - (data?.length ?? 0)
    history.markInputBoundary(inputType, data)
    if (inputType === 'insertText' && data) {
      beginTyping(this, { start, end: start + before.length + data.length - text.length })
      if (typed.text === before) typeOver(this, start)
    }
    takeInput(this, typed)
    if (inputType === 'deleteWordBackward')
      closers.set(this, awaitClosingMarks(this, typed.text, typed.start, closersIn(this)))
    if (data) awaitAddress(this, before, start, typed.start)
    this.setCursor(typed.start, typed.end, true)
    if (inputType !== 'insertFromPaste' && inputType !== 'deleteByCut') offerEmoji(this)
  }

  override keyupHandler({ key }: KeyboardEvent): void {
    // What a letter has written is drawn by now. Any other key may have moved the caret, also one that was held with a letter.
    if (key.length > 1) this.showSyntaxAtCaret()
    closeEmojiPicker(this)
  }

  override clickHandler(event: MouseEvent): void {
    if (selectSourceOfPreview(this, event)) return
    offerFootnote(this, event)
    endTyping(this)
    super.clickHandler(event)
  }

  override blurHandler(): void {
    super.blurHandler()
    // Whoever comes back begins something else: that has no format which was deleted there, and marks are no longer new.
    takeLastEdit(this, 'emptied')
    endTyping(this)
    withdrawOffer(this)
    if (this.isComposed) {
      // A click elsewhere accepts what is being composed, and the browser reports it when the caret has gone.
      this.forgetComposition()
      this.edit(textChange(this.text, getTextContent(this.domNode)))
    }
    // One that has left the document is drawn when it comes back.
    if (this.outMostBlock) this.update()
    else this.showPlain()
  }

  /** Wherever the caret is put, the syntax around it is shown. */
  override setCursor(begin: number, end: number, _render?: boolean): void {
    super.setCursor(begin, end, true)
  }

  override showText(): void {
    if (this.isNear || this.isComposed) this.update()
    else this.showPlain()
  }

  override showWindow(): void {
    if (this.hasElement) this.kivo.editor.inlineEngine.showWindow(this)
  }

  protected override render(cursor?: BlockCursor | null, highlights?: readonly SearchHighlight[]): void {
    this.kivo.editor.inlineEngine.patch(this, cursor, highlights)
  }

  protected override beforeKeydown(event: KeyboardEvent): boolean {
    if (event.key === EVENT_KEYS.Enter && !event.shiftKey) {
      if (beginAboveText(this, event)) return true
      completeTypedLine(this)
    }
    if (completeDate(this, event)) {
      this.kivo.editor.activeContentBlock?.keydownHandler(event)
      return true
    }
    return stepToLineEdge(this, event) || joinDividedText(this, event) || this.decideLine(event)
  }

  /** Enter leaves a line, which may be an item by now: then it makes the next one. Before its text, it only moves the line. */
  private decideLine(event: KeyboardEvent): boolean {
    const { editor } = this.kivo
    if (event.key !== EVENT_KEYS.Enter || this.isBeforeLine() || !editor.undecidedText.decide(this))
      return false
    editor.activeContentBlock?.keydownHandler(event)
    return true
  }

  private isBeforeLine(): boolean {
    const cursor = this.getCursor()
    if (!cursor?.isCollapsed) return false
    const { offset } = cursor.end
    const [start, end] = lineBounds(this.text, offset)
    return !this.text.slice(start, offset).trim() && this.text.slice(offset, end).trim() !== ''
  }

  protected override enterHandler(event: KeyboardEvent): void {
    const cursor = this.getCursor()
    if (!cursor) return
    const { head, tail } = this.textAround(rangeOf(cursor))
    this.splitToParagraph(event, head, tail)
  }

  /** Leaves `head` here and puts `tail` into a new paragraph below, with the caret at its start. */
  protected splitToParagraph(event: KeyboardEvent, head: string, tail: string): void {
    const below = splitToParagraph(this, event, head, tail)
    if (!(below instanceof Format)) return
    if (this.blockName !== 'paragraph.content' || !keepSetIn(below, head)) waitBelow(below, this)
  }

  /** Puts a line break in the place of the selection. */
  protected shiftEnterHandler(event: KeyboardEvent): void {
    insertSoftBreak(this, event)
  }

  /** Removes the line break before the caret when nothing but blanks stands between them; true when it did. */
  protected dropSoftBreakBeforeCursor(): boolean {
    return dropSoftBreak(this)
  }

  protected override backspaceHandler(event: KeyboardEvent): void {
    deleteBackward(this, event)
  }

  protected override deleteHandler(event: KeyboardEvent): void {
    deleteForward(this, event)
  }

  protected override arrowHandler(event: KeyboardEvent): void {
    // A key that is held moves the caret on and on before it is released.
    if (event.repeat) this.showSyntaxAtCaret()
    super.arrowHandler(event)
  }

  /** What comes of something that was typed where it would undo a format; null for anything else. */
  besideMarks({ start: caret, insert }: TextChange): EditedText | null {
    if (MARKERS.includes(insert) && this.text[caret - 1] !== '\\') return null
    const { closers } = this.kivo.editor
    const start = insert === ' ' ? closers.startOfMarks(this, caret) : caret
    if (start < caret) return edited(this, [{ start, end: start, insert }], caret + insert.length)
    // A closer that the engine has added ends nothing before its author types it.
    const isBeforeCloser = closersIn(this).some(({ close }) => close.start === caret)
    // A mark that has just been typed may be meant as text.
    if (isBeforeCloser || typedBefore(this, caret) !== null) return null
    const starred = edited(this, starsBeside(this.parse(), caret, insert), caret)
    if (starred.text !== this.text)
      return edited(starred, [{ start: caret, end: caret, insert }], caret + insert.length)
    // A sign at the end of a format would undo it, as in "*l'*automne".
    const [head, tail] = [this.text.slice(0, caret), insert + this.text.slice(caret)]
    const atSign = /[\p{P}\p{S}][*_~=]+[\p{L}\p{N}]$/u.test(head.slice(-9) + insert)
      ? joinAtComma(this, head, tail)
      : null
    if (atSign) {
      const [typed, end] = [{ start: caret, end: caret, insert }, caret + insert.length]
      return { ...atSign, start: end, end, steps: [[typed], ...atSign.steps] }
    }
    const place = placeForTyped(this.parse(), caret, insert)
    return place === caret
      ? null
      : edited(this, [{ start: place, end: place, insert }], place + insert.length)
  }

  private showSyntaxAtCaret(): void {
    // The mouse may have marked something that is no text of the document, to copy it.
    const cursor = this.isComposed || markedText(this.kivo) ? null : this.getCursor()
    if (cursor) this.setCursor(cursor.anchor.offset, cursor.focus.offset)
  }
}
