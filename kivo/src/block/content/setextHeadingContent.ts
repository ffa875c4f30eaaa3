import { EVENT_KEYS } from '../../config/constants'
import type { Engine } from '../../engine'
import { takeKey } from '../../utils/events'
import { lineBounds } from '../../utils/range'
import { textChange } from '../../utils/textChange'
import { isSetextHeading } from '../base/nodeKinds'
import { lastEdit } from '../writing/writing'
import { HeadingContent } from './headingContent'

/** The lines of a heading above its underline. */
export class SetextHeadingContent extends HeadingContent {
  /** The text of the heading as long as somebody types the line below it. */
  private underlined: string | null = null

  constructor(kivo: Engine, text: string) {
    super(kivo, text, 'setextheading.content', 'pk-setextheading-content')
  }

  /** An empty line would end the heading. */
  override fitText(text: string): string {
    return text.replace(/\n(?:[ \t]*\n)+/g, '\n')
  }

  protected override beforeKeydown(event: KeyboardEvent): boolean {
    return this.typeUnderline(event) || super.beforeKeydown(event)
  }

  /**
   * The third mark below a text has made it a heading. Who goes on with them means a longer underline, also when something else
   * has been typed and taken back.
   */
  private typeUnderline(event: KeyboardEvent): boolean {
    const { parent: heading, kivo, text } = this
    const { state } = lastEdit(this, 'divided') ?? {}
    const isMade = state && 'text' in state && /\n {0,3}(?:==|--)$/.test(state.text)
    if (isMade) this.underlined = text
    const isTyping = event.key.length === 1 || event.key === EVENT_KEYS.Backspace
    if (!isTyping || event.ctrlKey || event.altKey || event.metaKey) this.underlined = null
    if (this.underlined !== text || !isSetextHeading(heading)) return false
    const { underline } = heading
    const isMore = event.key === underline.at(-1)
    const isLess = isMade && event.key === EVENT_KEYS.Backspace && /[=-]{4}$/.test(underline)
    if (!isMore && !isLess) return false
    takeKey(event)
    kivo.editor.history.markInputBoundary('insertText', event.key)
    heading.underline = isMore ? underline + event.key : underline.slice(0, -1)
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
      if (!this.text.trim()) this.convertToParagraph(true)
    }
  }

  protected override backspaceHandler(event: KeyboardEvent): void {
    if (this.getCursor()?.end.offset === 0) this.becomeParagraph(event)
    else super.backspaceHandler(event)
  }

  override blurHandler(): void {
    super.blurHandler()
    this.underlined = null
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
    const placeOf = ({ offset }: { readonly offset: number }) => this.fitText(text.slice(0, offset)).length
    this.edit(textChange(text, fitting))
    if (cursor) this.setCursor(placeOf(cursor.anchor), placeOf(cursor.focus), true)
  }

  private becomeParagraph(event: KeyboardEvent): void {
    takeKey(event)
    this.kivo.editor.history.cutoff()
    this.dropEmptyLines()
    this.convertToParagraph(true)
  }
}
