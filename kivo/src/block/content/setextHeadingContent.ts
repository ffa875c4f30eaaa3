/*
 * Keeps the lines of a heading whose underline is stored on the parent block. Keys pass first
 * through the check for an underline still being typed, which may lengthen it, shorten it or turn
 * the heading back into text. Enter and Backspace then choose between splitting the heading and
 * making it a paragraph. Both ways lean on one rule: no empty line stays in the text, apart from
 * one that the caret is waiting in.
 */
import { EVENT_KEYS } from '../../config/constants'
import type { Engine } from '../../engine'
import { takeKey } from '../../utils/events'
import { lineBounds } from '../../utils/range'
import { textChange } from '../../utils/textChange'
import { isSetextHeading } from '../base/nodeKinds'
import { joinDivided } from '../writing/takenBack'
import { lastEdit } from '../writing/writing'
import { HeadingContent } from './headingContent'

/** The lines of a heading above its underline. */
export class SetextHeadingContent extends HeadingContent {
  constructor(kivo: Engine, text: string) {
    super(kivo, text, 'setextheading.content', 'pk-setextheading-content')
  }

  /** An empty line would end the heading. */
  override fitText(text: string): string {
    // Lines of spaces or tabs count as empty: 'a\n \n\nb' becomes 'a\nb'. A single break at the
    // start or end stays.
    return text.replace(/\n(?:[ \t]*\n)+/g, '\n')
  }

  protected override beforeKeydown(event: KeyboardEvent): boolean {
    return this.typeUnderline(event) || super.beforeKeydown(event)
  }

  /**
   * The third mark below a text has made it a heading. More marks mean a longer underline, and anything else that the line is
   * text.
   */
  private typeUnderline(event: KeyboardEvent): boolean {
    const { parent: heading, kivo } = this
    const { state, place } = lastEdit(this, 'divided') ?? {}
    // True where the text before the edit ended, at the caret, in a line of just two marks, so
    // that the key after them made the heading.
    const isMade = state && 'text' in state && /\n {0,3}(?:==|--)$/.test(state.text.slice(0, place))
    const { key } = event
    if (!isMade || !isSetextHeading(heading) || event.ctrlKey || event.altKey || event.metaKey) return false
    const { underline } = heading
    const isLess = key === EVENT_KEYS.Backspace && underline.trimStart().length > 3
    if (!isLess && [...key].length > 1) return false
    takeKey(event)
    kivo.editor.history.markInputBoundary('insertText', key)
    if (isLess || key === ' ' || key === underline.trim().at(-1)) {
      heading.underline = isLess ? underline.slice(0, -1) : underline + key
      return true
    }
    const text = joinDivided(this)
    const caret = text?.getCursor()?.end.offset ?? 0
    // The text from before the heading already holds two marks, so they are cut off here:
    // underline '---' and key 'x' insert '-x'.
    const typed = underline.trimStart().slice(2) + key
    text?.edit({ start: caret, end: caret, insert: typed })
    text?.setCursor(caret + typed.length, caret + typed.length, true)
    return true
  }

  protected override enterHandler(event: KeyboardEvent): void {
    this.kivo.editor.closers.leave()
    if (event.shiftKey && !this.dropSoftBreakBeforeCursor()) {
      this.shiftEnterHandler(event)
      return
    }
    if (!this.text) {
      this.becomeParagraph(event)
    } else if (this.getCursor()?.end.offset === 0) {
      this.insertParagraphAbove(event)
    } else {
      super.enterHandler(event)
      // After the split this part may hold nothing but spaces, which makes no heading.
      if (!this.text.trim()) this.convertToParagraph(true)
    }
  }

  protected override backspaceHandler(event: KeyboardEvent): void {
    if (this.getCursor()?.end.offset === 0) this.becomeParagraph(event)
    else super.backspaceHandler(event)
  }

  override leaveLine(line: number): void {
    super.leaveLine(line)
    if (this.outMostBlock) this.dropEmptyLines()
  }

  /** Takes out what is no part of the heading, and would part a paragraph. The line with the caret waits for its text. */
  dropEmptyLines(): void {
    const { text } = this
    const cursor = this.getCursor()
    const isWaiting = cursor && !text.slice(...lineBounds(text, cursor.focus.offset)).trim()
    const fitting = this.fitText(text)
    if (isWaiting || fitting === text) return
    // Fitting the text before a point tells where the point lands: in 'a\n\nb', offset 3 becomes
    // 2, still before 'b'.
    const placeOf = ({ offset }: { readonly offset: number }) => this.fitText(text.slice(0, offset)).length
    this.edit(textChange(text, fitting))
    if (cursor) this.setCursor(placeOf(cursor.anchor), placeOf(cursor.focus), true)
  }

  private becomeParagraph(event: KeyboardEvent): void {
    takeKey(event)
    this.kivo.editor.history.cutoff()
    // Has to come before the conversion, as an empty line would part the paragraph.
    this.dropEmptyLines()
    this.convertToParagraph(true)
  }
}
