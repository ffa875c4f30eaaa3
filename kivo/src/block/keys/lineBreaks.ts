import { besideFormats } from '../../inline/formats/cutFormats'
import { rangeOf } from '../../inline/formats/tokenRanges'
import { withoutHardBreak } from '../../inline/oneLine'
import { isLoneImage } from '../../state/blockBoundaries'
import { emptyStates } from '../../state/blockState'
import { isBlank } from '../../utils/markdown/blanks'
import { lineBounds } from '../../utils/range'
import { edited, textChange } from '../../utils/textChange'
import { createBlock } from '../base/blockTypes'
import type { Content } from '../base/content'
import type { Format } from '../content/formattedText'
import { beforeKey, rememberSplit } from '../writing/takenBack'
import { remember } from '../writing/writing'
import { withoutEmptyEnd } from './emptyEnds'

/** Returns the text of the new paragraph. */
export function splitToParagraph(
  content: Format,
  event: KeyboardEvent,
  head: string,
  tail: string,
): Content | null {
  event.preventDefault()
  const { kivo, block } = content
  kivo.editor.history.markInputBoundary('insertParagraph', '\n')
  const above = withoutEmptyEnd(head)
  rememberSplit(content, above, tail)
  content.edit(textChange(content.text, above))
  const paragraph = createBlock(kivo, { ...emptyStates.paragraph, text: tail })
  block.parent?.insertAfter(paragraph, block)
  paragraph.content?.setCursor(0, 0, true)
  return paragraph.content
}

/** Puts a line break into the paragraph, in the place of the selection. */
export function insertSoftBreak(content: Format, event: KeyboardEvent): void {
  event.preventDefault()
  const cursor = content.getCursor()
  if (!cursor) return
  content.kivo.editor.history.markInputBoundary('insertLineBreak', '\n')
  const before = beforeKey(content, cursor.end.offset)
  const left = content.textWithout(rangeOf(cursor))
  const start = besideFormats(content.parse(left.text), left.start)
  const lineBreak = `\n${indentationAt(left.text, start)}`
  const caret = start + lineBreak.length
  const changes = [{ start, end: start, insert: lineBreak }]
  const tag = left.text.indexOf('<img') + '<img'.length
  // On one line, it would begin a block of HTML, and take in the lines below.
  if (isLoneImage(left.text.slice(0, start))) changes.unshift({ start: tag, end: tag + 1, insert: '\n' })
  content.take(edited(left, changes, caret))
  content.kivo.editor.undecidedText.leaveAsText(content)
  content.setCursor(caret, caret, true)
  // Nothing is cut there, but a break mark at the end of a line.
  const whole = cursor.isCollapsed ? before : { text: left.text, place: left.start, closers: [] }
  remember(content, { written: { before: whole, caret } })
}

/**
 * How far a line is set in that is broken off at a place, or begun above one that is set in: other programs may know by that
 * what it belongs to. The first line of a text stands where its block does.
 */
export function indentationAt(text: string, place: number): string {
  const [start, end] = lineBounds(text, place)
  const own = start > 0 ? indentationOf(text.slice(start, place)) : ''
  const isAtEnd = isBlank(text.slice(place, end))
  const below = isAtEnd && end < text.length ? indentationOf(text.slice(end + 1)) : ''
  return below.startsWith(own) ? below : own
}

const indentationOf = (line: string): string => /^[ \t]*/.exec(line)?.[0] ?? ''

/** Removes the line break before the caret, with the mark that made it a hard one, when only blanks follow it. */
export function dropSoftBreak(content: Format): boolean {
  const { text } = content
  const cursor = content.getCursor()
  if (!cursor) return false
  // Behind the marks with which a line begins, the caret is at its start as well.
  const start = cursor.isCollapsed ? besideFormats(content.parse(), cursor.start.offset) : cursor.start.offset
  const before = /^([\s\S]*)\n[ \t]*$/.exec(text.slice(0, start))?.[1]
  if (before === undefined) return false
  content.kivo.editor.history.markInputBoundary('insertParagraph', '\n')
  const { length: place } = withoutHardBreak(before)
  const end = cursor.isCollapsed ? start : cursor.end.offset
  const [below = ''] = /^[ \t]*\n/.exec(text.slice(end)) ?? []
  content.edit({ start: place, end: end + below.length, insert: '' })
  // Enter takes the text apart there.
  remember(content, { begun: { text, place: cursor.end.offset, closers: [] } })
  content.setCursor(place, place, true)
  return true
}
