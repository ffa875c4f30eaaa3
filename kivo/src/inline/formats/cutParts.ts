import { countBefore } from '@quirelle/primitives'
import { INLINE_FORMATS } from '../../config/inlineFormats'
import {
  changedText,
  type EditedText,
  edited,
  placeAfter,
  type TextChange,
  textChange,
} from '../../utils/textChange'
import type { InlineToken, SourceRange } from '../token'
import {
  blanksAtEnd,
  cutText,
  type FormattedText,
  formatsAround,
  formatsEndingAt,
  withText,
} from './cutFormats'
import { touchedBy, withMarks } from './tokenRanges'

/** A part of a text that means by itself what it means there, with the changes in it. */
interface Part extends SourceRange {
  readonly changes: readonly TextChange[]
}

/** A blank at the edge of a format would undo its marks. */
const hasBlankEdge = ({ insert }: TextChange): boolean => insert === '' || insert !== insert.trim()

/**
 * The same changes, but what leaves nothing takes the marks of its formats along, as when somebody deletes it, and blanks stay
 * outside of them. A long text may have thousands of changes, so that each is read with no more than the words around it.
 */
export function withoutEmptyFormats(
  source: FormattedText,
  changes: readonly TextChange[],
): readonly TextChange[] {
  if (!changes.some(hasBlankEdge)) return changes
  const tokens = source.parse()
  const parts: Part[] = []
  for (const change of joined(changes)) {
    let part: Part = { ...partAround(source.text, tokens, change), changes: [change] }
    for (let last = parts.at(-1); last && last.end > part.start; last = parts.at(-1)) {
      const [start, end] = [Math.min(last.start, part.start), Math.max(last.end, part.end)]
      part = { start, end, changes: [...last.changes, ...part.changes] }
      parts.pop()
    }
    parts.push(part)
  }
  return parts.map((part) => changeOf(source, part))
}

/** What goes right behind another part goes with it. */
function joined(changes: readonly TextChange[]): readonly TextChange[] {
  const all: TextChange[] = []
  for (const change of changes) {
    const last = all.at(-1)
    if (last?.end === change.start && !last.insert && !change.insert)
      all[all.length - 1] = { ...last, end: change.end }
    else all.push(change)
  }
  return all
}

function changeOf(source: FormattedText, { start, end, changes }: Part): TextChange {
  const [only] = changes
  if (only?.start === start && only.end === end) return only
  const before = source.text.slice(start, end)
  let text = before
  let open = changes.map((change) => ({ ...change, start: change.start - start, end: change.end - start }))
  // From the last to the first, so that those before it stay where they are, but for the marks around them.
  for (let change = open.pop(); change; change = open.pop()) {
    const { insert } = change
    const left = insert.trim()
      ? withBlanksOutside(withText(source, text), change)
      : cutForGood(withText(source, text), change)
    text = insert.trim() ? left.text : changedText(left.text, [{ ...left, end: left.start, insert }])
    for (const step of left.steps)
      open = open.map((other) => ({
        ...other,
        start: placeAfter(step, other.start),
        end: placeAfter(step, other.end, true),
      }))
    open = open.filter((other) => other.start < other.end)
  }
  const change = textChange(before, text)
  return { ...change, start: start + change.start, end: start + change.end }
}

function withBlanksOutside(source: FormattedText, { start, end, insert }: TextChange): EditedText {
  const tokens = source.parse()
  const outside = (place: number, edge: 'start' | 'end'): number =>
    formatsAround(tokens, place).reduce(
      (at, { type, range, seen }) => (type in INLINE_FORMATS && seen[edge] === at ? range[edge] : at),
      place,
    )
  const [first, last] = [outside(start, 'start'), outside(end, 'end')]
  const word = insert.trim()
  const [before, behind] = insert.split(word, 2)
  const changes = [
    { start: first, end: first, insert: before ?? '' },
    { start, end, insert: word },
    { start: last, end: last, insert: behind ?? '' },
  ]
  return edited(source, changes, 0)
}

/** Nobody goes on in a format that ends with a blank now: its marks, which that would undo, go before it. */
function cutForGood(source: FormattedText, range: SourceRange): EditedText {
  const { text } = source
  const tokens = source.parse()
  const { start, end } = withMarks(tokens, range)
  const ended = formatsEndingAt(tokens, end, (type) => type in INLINE_FORMATS)
  const blanks = text.slice(blanksAtEnd(text.slice(0, start)), start)
  const [inner, outer] = [ended[0], ended.at(-1)]
  if (!blanks || !inner || !outer || start - blanks.length <= inner.seen.start) return cutText(source, range)
  const place = outer.range.end
  const changes = [
    { start: start - blanks.length, end, insert: '' },
    { start: place, end: place, insert: blanks },
  ]
  return edited(source, changes, start + place - end)
}

/** What a change can bear on: nothing else within a text, else the formats that it touches, and the words around these. */
function partAround(text: string, tokens: readonly InlineToken[], change: TextChange): SourceRange {
  const { start, end } = change
  if (!hasBlankEdge(change) || isWithinText(tokens, change)) return { start, end }
  let first = countBefore(tokens, ({ range }) => range.end < start)
  let last = countBefore(tokens, ({ range }) => range.start <= end) - 1
  while (first > 0 && tokens[first]?.type !== 'text') first--
  while (last < tokens.length - 1 && tokens[last]?.type !== 'text') last++
  return { start: lastWordStart(text, tokens[first], start), end: firstWordEnd(text, tokens[last], end) }
}

function lastWordStart(text: string, token: InlineToken | undefined, place: number): number {
  const { start, end } = token?.range ?? { start: place, end: place }
  return token?.type === 'text'
    ? start + text.slice(start, Math.min(end, place)).lastIndexOf(' ') + 1
    : Math.min(start, place)
}

function firstWordEnd(text: string, token: InlineToken | undefined, place: number): number {
  const { start, end } = token?.range ?? { start: place, end: place }
  const from = Math.max(start, place)
  const blank = token?.type === 'text' ? text.slice(from, end).indexOf(' ') : -1
  return blank < 0 ? Math.max(end, place) : from + blank + 1
}

/** Whether some text is left on both sides of a range, in the same formats. */
function isWithinText(tokens: readonly InlineToken[], { start, end }: SourceRange): boolean {
  const [token] = touchedBy(tokens, { start, end })
  if (!token || start <= token.range.start || token.range.end <= end) return false
  return token.type === 'text' || ('children' in token && isWithinText(token.children, { start, end }))
}
