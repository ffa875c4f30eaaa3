import type { FormatType } from '../../config/actions'
import type { MarkPair } from '../../config/inlineFormats'
import { type EditedText, edited } from '../../utils/textChange'
import { tokenEvents } from '../projections'
import type { InlineToken, SourceRange } from '../token'
import type { FormattedText } from './cutFormats'
import { isInlineFormat, isOfType } from './formatsInRange'
import { MARKERS, marksFor } from './markerPairs'
import { contentOf } from './tokenRanges'

/** A text, and what is selected in it. */
export interface Selected extends SourceRange {
  readonly text: string
}

/** The text after a command that ends the format in which the caret writes; null where it ends none. */
export const switchedAtCaret = (
  source: FormattedText,
  caret: number,
  type: Exclude<FormatType, 'clear'>,
): EditedText | null => leaveFormat(source, caret, type) ?? switchEmptyMarks(source, caret, type)

/** The caret leaves the format that it has written in. Blanks behind the last word go along: marks behind them mean nothing. */
export function leaveFormat(
  source: FormattedText,
  caret: number,
  type: Exclude<FormatType, 'clear'>,
): (EditedText & { readonly goingOn: readonly MarkPair[] }) | null {
  const { text } = source
  const end = text.slice(0, caret).trimEnd().length
  const blanks = text.slice(end, caret)
  const written = text.slice(0, end) + text.slice(caret)
  let marksEnd = end
  while (MARKERS.includes(written[marksEnd] ?? ' ')) marksEnd++
  const spaced = written.slice(0, marksEnd) + blanks + written.slice(marksEnd)
  const ending = (read: string): InlineToken | null => formatEndingAt(source.parse(read), end, type)
  // Between a colon and a letter, marks end nothing: there the blanks make them do so.
  const token = ending(written) ?? (blanks ? ending(spaced) : null)
  if (!token) return null
  const goingOn = begunWithin(written, token, end)
  // In "***a***" either format may end first.
  const isMarkNext = goingOn.length === 0 && 'marker' in token && written.startsWith(token.marker, end)
  const behind = isMarkNext ? end + token.marker.length : token.range.end
  const trimmed = edited(source, [{ start: end, end: caret, insert: '' }], end)
  const left = edited(trimmed, [{ start: behind, end: behind, insert: blanks }], behind + blanks.length)
  return { ...left, goingOn }
}

function formatEndingAt(
  tokens: readonly InlineToken[],
  place: number,
  type: Exclude<FormatType, 'clear'>,
): InlineToken | null {
  for (const { token, exiting } of tokenEvents(tokens))
    if (!exiting && isOfType(token, type) && endsAt(token, place)) return token
  return null
}

/** The marks of the formats in which a place stands and that were begun in another one, after its start: from the outside in. */
function begunWithin(text: string, token: InlineToken, place: number, isLater = false): readonly MarkPair[] {
  const { start, end } = contentOf(token)
  const last = place < end && 'children' in token ? token.children.at(-1) : undefined
  if (!last || !isInlineFormat(last)) return []
  const isBegunLater = isLater || last.range.start > start
  const inner = contentOf(last)
  const marks: MarkPair = [text.slice(last.range.start, inner.start), text.slice(inner.end, last.range.end)]
  return [...(isBegunLater ? [marks] : []), ...begunWithin(text, last, place, isBegunLater)]
}

/** Whether only marks follow between a place and the end of a format, and there is something before it. */
function endsAt(token: InlineToken, place: number): boolean {
  const { start, end } = contentOf(token)
  // Behind the text of a link stands its address.
  const isAddressed = token.type === 'link' || token.type === 'reference_link'
  if (place >= end) return start < end && place < token.range.end && !(isAddressed && place > end)
  const last = 'children' in token ? token.children.at(-1) : undefined
  return last !== undefined && last.type !== 'text' && endsAt(last, place)
}

/** Between marks that have nothing between them yet, a format is switched by its own marks. */
function switchEmptyMarks(
  source: FormattedText,
  caret: number,
  type: Exclude<FormatType, 'clear'>,
): EditedText | null {
  const { text } = source
  const [[marker, closer]] = marksFor(type)
  const mark = text[caret - 1] ?? ''
  let length = 0
  while (text[caret - 1 - length] === mark && text[caret + length] === mark) length++
  if (marker !== closer || !MARKERS.includes(mark) || length === 0 || isInMarks(source.parse(), caret))
    return null
  const isOn = mark === marker[0] && (type === 'em' ? length % 2 === 1 : length >= marker.length)
  const start = isOn ? caret - marker.length : caret + marker.length
  const added = { start: caret, end: caret, insert: marker }
  return edited(source, isOn ? [{ start, end: caret + marker.length, insert: '' }] : [added, added], start)
}

/** Whether a place lies between the marks of formats that have a text, and not between two that have none yet. */
function isInMarks(tokens: readonly InlineToken[], place: number): boolean {
  const isMark = (offset: number): boolean => {
    for (const { token } of tokenEvents(tokens)) {
      const { start, end } = contentOf(token)
      const isInRange = offset >= token.range.start && offset < token.range.end
      if (isInlineFormat(token) && isInRange && (offset < start || offset >= end)) return true
    }
    return false
  }
  return isMark(place - 1) && isMark(place)
}
