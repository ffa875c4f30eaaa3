import type { FormatType } from '../../config/actions'
import type { Engine } from '../../engine'
import { rangeOf } from '../../inline/formats/tokenRanges'
import { onOneLine } from '../../inline/oneLine'
import { takeKey } from '../../utils/events'
import { type EditedText, edited, type TextChange, textChange } from '../../utils/textChange'
import { createBlock } from '../base/blockTypes'
import { isAtxHeading } from '../base/nodeKinds'
import type { AtxHeading } from '../commonMark/atxHeading'
import {
  asTitle,
  atxHeadingBody,
  atxHeadingBodyRange,
  atxHeadingPrefixLength,
  splitAtxHeading,
} from '../commonMark/headingLine'
import { sectionOf } from '../folding'
import { insertBreakTag } from '../keys/breakTag'
import { rejoin } from '../writing/takenBack'
import { HeadingContent } from './headingContent'

/** Keys that write more than a blank, also by way of an input method or an accent. */
const WRITING_KEY = /^(?:\S|Process|Dead)$/u
/** Typed at the start of the line and with a blank behind it, it puts the heading into a list or a quote, or changes its level. */
const MARKER = /^(?:[-+*>]|#{1,6})$/

/** A heading's whole line, with its "#" marks. */
export class AtxHeadingContent extends HeadingContent {
  /** What stands at the start of the title was typed before the marks. */
  private isAtLineStart = false

  constructor(kivo: Engine, text: string) {
    super(kivo, text, 'atxheading.content', 'pk-atxheading-content')
  }

  /** A heading is one line. */
  override fitText(text: string): string {
    return onOneLine(text, ' ')
  }

  /** Before the marks, the first letter typed would undo the heading. */
  override get firstPlace(): number {
    return atxHeadingPrefixLength(this.text)
  }

  /** Marks that close the line stay at its end. */
  override append(text: string): number {
    const { end } = atxHeadingBodyRange(this.text)
    const closing = this.text.slice(end)
    const place = rejoin(this, text)
    if (place !== null) return place
    if (!closing.trim()) return super.append(asTitle(text))
    this.edit({ start: end, end: end + closing.length, insert: '' })
    const joint = super.append(text)
    const { length } = this.text
    this.edit({ start: length, end: length, insert: closing })
    return joint
  }

  private get heading(): AtxHeading {
    if (isAtxHeading(this.parent)) return this.parent
    throw new Error(`${this.blockName} is in no heading`)
  }

  /** Keeps what is written out of the marks, and folds and unfolds the section. */
  protected override beforeKeydown(event: KeyboardEvent): boolean {
    const { key, code, shiftKey, ctrlKey, metaKey, altKey } = event
    if (WRITING_KEY.test(key) && !ctrlKey && !metaKey) this.stepIntoTitle(key)
    const isBracket = key === '[' || code === 'BracketLeft'
    if (!isBracket || !shiftKey || altKey || !(ctrlKey || metaKey)) return super.beforeKeydown(event)
    takeKey(event)
    this.heading.toggleFold()
    return true
  }

  override format(type: FormatType): void {
    this.stepIntoTitle()
    super.format(type)
  }

  private stepIntoTitle(key = ''): void {
    const { firstPlace } = this
    const cursor = this.getCursor()
    const isBefore = cursor?.isCollapsed === true && this.isBeforeTitle(cursor.start.offset, key)
    if (isBefore) this.setCursor(firstPlace, firstPlace, true)
    if (isBefore || cursor?.start.offset === firstPlace) this.isAtLineStart = isBefore
  }

  /**
   * The keys that lead to the start of a line leave the caret before its marks. Behind them it stays where it is: the blanks
   * there may be those of a first word that was deleted. Between the marks, another one changes the level.
   */
  private isBeforeTitle(offset: number, written: string): boolean {
    const mark = written === '#' ? /#/ : /#\s/
    return offset < this.firstPlace && !mark.test(this.text.slice(0, offset))
  }

  /** Emoji from their panel and dictated words come without a key, and go into the title too. */
  override besideMarks(change: TextChange): EditedText | null {
    const { firstPlace, text } = this
    const { start, insert } = change
    const marker = text.slice(firstPlace, start)
    if (insert === ' ' && this.isAtLineStart && MARKER.test(marker)) {
      const moved = { start: 0, end: marker.startsWith('#') ? firstPlace : 0, insert: `${marker} ` }
      return edited(this, [moved, { start: firstPlace, end: start, insert: '' }], moved.insert.length)
    }
    return insert.trim() && this.isBeforeTitle(start, insert)
      ? edited(this, [{ start: firstPlace, end: firstPlace, insert }], firstPlace + insert.length)
      : super.besideMarks(change)
  }

  protected override enterHandler(event: KeyboardEvent): void {
    this.kivo.editor.closers.leave()
    const cursor = this.getCursor()
    if (!cursor) return
    const { text, heading } = this
    const titleStart = atxHeadingPrefixLength(text)
    const { head, tail } = this.textAround(rangeOf(cursor))
    if (event.shiftKey) {
      insertBreakTag(this, event, titleStart)
    } else if (!heading.folded && !atxHeadingBody(text)) {
      this.becomeText(event)
    } else if (cursor.isCollapsed && head.length <= titleStart) {
      this.insertParagraphAbove(event)
    } else {
      const { suffix } = splitAtxHeading(text, cursor.start.offset, cursor.end.offset)
      if (heading.folded) this.continueBelowSection(event, head + suffix, tail)
      else this.splitToParagraph(event, head + suffix, tail.slice(0, tail.length - suffix.length))
    }
  }

  protected override backspaceHandler(event: KeyboardEvent): void {
    if (!this.isAtTitle()) {
      super.backspaceHandler(event)
      return
    }
    this.setCursor(0, 0)
    this.becomeText(event)
  }

  /** Before the heading's marks, or before its first letter, where they are out of sight. */
  private isAtTitle(): boolean {
    const cursor = this.getCursor()
    if (!cursor?.isCollapsed || cursor.end.offset === 0) return cursor?.end.offset === 0
    // Of several blanks, only the first is out of sight with the marks.
    const isBehindMarks = /\S[ \t]$/.test(this.text.slice(0, cursor.end.offset))
    return cursor.end.offset === this.firstPlace && isBehindMarks && atxHeadingBody(this.text) !== ''
  }

  protected override deleteHandler(event: KeyboardEvent): void {
    const cursor = this.getCursor()
    if (cursor?.isCollapsed && cursor.end.offset === this.text.length) this.heading.toggleFold(false)
    super.deleteHandler(event)
  }

  /** Leaves nothing but the title: a paragraph, or what its own syntax makes of it. */
  private becomeText(event: KeyboardEvent): void {
    takeKey(event)
    this.kivo.editor.history.cutoff()
    const { text } = this
    const { start, end } = atxHeadingBodyRange(text)
    this.edit([
      { start: 0, end: start, insert: '' },
      { start: end, end: text.length, insert: '' },
    ])
    // A heading that this very key has made is not seen to change.
    this.checkInlineUpdate(text)
  }

  /** Below a folded heading goes another one: a paragraph would belong to what is hidden. */
  private continueBelowSection(event: KeyboardEvent, text: string, title: string): void {
    takeKey(event)
    this.kivo.editor.history.markInputBoundary('insertParagraph', '\n')
    const { heading, kivo } = this
    const marks = this.text.slice(0, atxHeadingPrefixLength(this.text))
    const next = createBlock(kivo, { name: 'atx-heading', meta: heading.meta, text: marks + title })
    heading.parent?.insertAfter(next, sectionOf(heading).at(-1) ?? heading)
    this.edit(textChange(this.text, text))
    this.update()
    next.content?.setCursor(marks.length, marks.length, true)
  }
}
