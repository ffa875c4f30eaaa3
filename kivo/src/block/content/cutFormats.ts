import { tokenEvents } from '../../inline/projections'
import type { InlineToken, SourceRange } from '../../inline/token'
import { isTouching, seenOf, withMarks, withWholeMarks } from './tokenRanges'

/** A format, and what is seen of it. */
interface Cut {
  readonly type: InlineToken['type']
  readonly range: SourceRange
  readonly seen: SourceRange
}

/** The formats whose text a place stands in or beside, from the inside out. */
function formatsAround(tokens: readonly InlineToken[], offset: number): readonly Cut[] {
  const place = { start: offset, end: offset }
  const formats: Cut[] = []
  for (const { token, exiting } of tokenEvents(tokens, ({ range }) => isTouching(range, place))) {
    const seen = exiting && token.type !== 'backlash' ? seenOf(token) : null
    if (seen && isTouching(seen, place)) formats.push({ type: token.type, range: token.range, seen })
  }
  return formats
}

/** The formats that begin before a range and end in it, and those that begin in it and end behind it. */
const cutBy = (tokens: readonly InlineToken[], { start, end }: SourceRange) => ({
  atStart: formatsAround(tokens, start).filter(({ range }) => range.end <= end),
  atEnd: formatsAround(tokens, end).filter(({ range }) => range.start >= start),
})

/** The text before a place. A format that ends there gets its closing marks, or goes when nothing of it is left. */
function headOf(text: string, offset: number, formats: readonly Cut[]): string {
  let [end, closers] = [offset, '']
  for (const { range, seen } of formats)
    if (end === seen.start) end = range.start
    else closers += text.slice(seen.end, range.end)
  const head = text.slice(0, end)
  // Blanks before closing marks would undo them.
  const last = closers ? head.search(/(?:(?<!\\)\\\n|\s)*$/) : end
  return head.slice(0, last) + closers + head.slice(last)
}

/** The text behind a place, in the same way. */
function tailOf(text: string, offset: number, formats: readonly Cut[]): string {
  let [start, openers] = [offset, '']
  for (const { range, seen } of formats)
    if (start === seen.end) start = range.end
    else openers = text.slice(range.start, seen.start) + openers
  const tail = text.slice(start)
  const first = openers ? tail.search(/\S|$/) : 0
  return tail.slice(0, first) + openers + tail.slice(first)
}

/** A place, or the one beside the format in whose mark it stands: half a mark would be text, or begin a list. */
function besideMark(tokens: readonly InlineToken[], offset: number): number {
  const place = { start: offset, end: offset }
  for (const { token } of tokenEvents(tokens, ({ range }) => isTouching(range, place))) {
    const seen = token.type === 'backlash' ? null : seenOf(token)
    if (!seen) continue
    const { start, end } = token.range
    if (start < offset && offset < seen.start) return start
    if (seen.end < offset && offset < end) return end
  }
  return offset
}

/** The texts before and behind a range. Each keeps the formats that it stands in, and no marks without a text. */
export function splitText(
  text: string,
  tokens: readonly InlineToken[],
  range: SourceRange,
): { readonly head: string; readonly tail: string } {
  const whole = withWholeMarks(tokens, range)
  const [start, end] = [besideMark(tokens, whole.start), besideMark(tokens, whole.end)]
  return {
    head: headOf(text, start, formatsAround(tokens, start)),
    tail: tailOf(text, end, formatsAround(tokens, end)),
  }
}

/** The text without a range, and where that was. Marks stay with the text that they belong to, and go with the last of it. */
export function cutText(
  text: string,
  tokens: readonly InlineToken[],
  range: SourceRange,
): { readonly text: string; readonly start: number } {
  const { start, end } = withMarks(tokens, range)
  const rest = withoutFirstWord(text, tokens, { start, end })
  if (rest) return rest
  const { atStart, atEnd } = cutBy(tokens, { start, end })
  const head = headOf(text, start, atStart)
  const left = head + tailOf(text, end, atEnd)
  const closers = atStart.map(({ range, seen }) => text.slice(seen.end, range.end)).join('')
  const openers = atEnd.map(({ range, seen }) => text.slice(range.start, seen.start)).reverse()
  // Two formats of a kind become one, and marks that are cut by themselves are meant to go.
  return closers === openers.join('') || left.length === text.length
    ? { text: text.slice(0, start) + text.slice(end), start }
    : { text: left, start: head.length }
}

const EMPHASIS: ReadonlySet<InlineToken['type']> = new Set(['strong', 'em', 'del', 'mark'])

/**
 * The text without a range with which an emphasis begins. The blank behind it goes before the marks, which it would undo.
 * Null for any other range.
 */
export function withoutFirstWord(
  text: string,
  tokens: readonly InlineToken[],
  { start, end }: SourceRange,
): { readonly text: string; readonly start: number } | null {
  const begun = start < end && /\s/.test(text.charAt(end)) ? emphasisBegun(tokens, { start, end }) : []
  const outermost = begun.at(-1)
  if (!outermost) return null
  const place = outermost.range.start
  const { atEnd } = cutBy(tokens, { start, end })
  return { text: text.slice(0, place) + tailOf(text, end, [...atEnd, ...begun]), start: place }
}

/** The emphasis whose text begins with a range and goes on behind it, from the inside out. */
function emphasisBegun(tokens: readonly InlineToken[], { start, end }: SourceRange): readonly Cut[] {
  let place = start
  return formatsAround(tokens, start).filter(({ type, range, seen }) => {
    const begins = EMPHASIS.has(type) && seen.start === place && end < seen.end
    if (begins) place = range.start
    return begins
  })
}

/** Where a blank goes that is typed at an offset: at the start of an emphasis it would undo that, and goes before its marks. */
export const placeForBlank = (tokens: readonly InlineToken[], offset: number): number =>
  emphasisBegun(tokens, { start: offset, end: offset }).at(-1)?.range.start ?? offset

/** The place outside the formats at whose edge an offset stands: a line break there would undo them. */
export function besideFormats(tokens: readonly InlineToken[], offset: number): number {
  let place = besideMark(tokens, offset)
  for (const { range, seen } of formatsAround(tokens, place))
    if (place === seen.end) place = range.end
    else if (place === seen.start) place = range.start
  return place
}

/** A text with its syntax. */
interface ParsedText {
  readonly text: string
  readonly tokens: readonly InlineToken[]
}

/** Two texts as one, and where they meet. Formats of a kind that meet there become one, as their marks would run together. */
export function joinTexts(
  head: ParsedText,
  tail: ParsedText,
): { readonly text: string; readonly joint: number } {
  let [end, start] = [head.text.length, 0]
  let [last, first] = [head.tokens.at(-1), tail.tokens[0]]
  while (last?.range.end === end && first?.range.start === start) {
    const [before, behind] = [seenOf(last), seenOf(first)]
    if (!before || !behind || head.text.slice(before.end, end) !== tail.text.slice(start, behind.start)) break
    ;[end, start] = [before.end, behind.start]
    last = 'children' in last ? last.children.at(-1) : undefined
    first = 'children' in first ? first.children[0] : undefined
  }
  return { text: head.text.slice(0, end) + tail.text.slice(start), joint: end }
}

/**
 * A text with another in the place of a range, and where that stands. Formats that hold there are not begun again, as their
 * marks would end them.
 */
export function insertText(
  host: ParsedText,
  { start, end }: SourceRange,
  added: string,
  parse: (text: string) => readonly InlineToken[],
): SourceRange & { readonly text: string } {
  const { text, tokens } = host
  const around = formatsAround(tokens, start).filter(({ seen }) => end <= seen.end)
  if (around.length === 0) {
    const parsed = (source: string): ParsedText => ({ text: source, tokens: parse(source) })
    const head = joinTexts(parsed(text.slice(0, start)), parsed(added))
    const whole = joinTexts(parsed(head.text), parsed(text.slice(end)))
    return { text: whole.text, start: head.joint, end: whole.joint }
  }
  const marks = new Set(around.map(({ range, seen }) => text.slice(range.start, seen.start)))
  const isVerbatim = [...marks].some((mark) => /^[`$]/.test(mark))
  const inside = isVerbatim ? added : withoutMarks({ text: added, tokens: parse(added) }, marks)
  let [from, to] = [start, end]
  for (const { range, seen } of isVerbatim ? [] : around) {
    if (seen.start === from) from = range.start
    if (seen.end === to) to = range.end
  }
  // Blanks beside the marks would undo them.
  const last = to > end ? inside.trimEnd().length : inside.length
  const first = from < start ? inside.slice(0, last).search(/\S|$/) : 0
  const head =
    text.slice(0, from) + inside.slice(0, first) + text.slice(from, start) + inside.slice(first, last)
  const placed = head + text.slice(end, to) + inside.slice(last)
  return {
    text: placed + text.slice(to),
    start: first > 0 ? from : start,
    end: last < inside.length ? placed.length : head.length,
  }
}

/** The text without the formats that begin with one of the marks. */
function withoutMarks({ text, tokens }: ParsedText, marks: ReadonlySet<string>): string {
  let [bare, position] = ['', 0]
  const drop = (start: number, end: number): void => {
    bare += text.slice(position, start)
    position = end
  }
  for (const { token, exiting } of tokenEvents(tokens)) {
    const seen = token.type === 'backlash' ? null : seenOf(token)
    if (!seen || !marks.has(text.slice(token.range.start, seen.start))) continue
    if (exiting) drop(seen.end, token.range.end)
    else drop(token.range.start, seen.start)
  }
  return bare + text.slice(position)
}

/** The text of a range, with the marks of formats of which it holds a part. A part of one format is plain text. */
export function takeText(text: string, tokens: readonly InlineToken[], range: SourceRange): string {
  const { start, end } = withWholeMarks(tokens, range)
  const { atStart, atEnd } = cutBy(tokens, { start, end })
  return tailOf(headOf(text, end, atEnd), start, atStart)
}

/** Whether a range ends within a format that goes on outside it: without it, marks would be left that mean nothing. */
export function cutsFormats(tokens: readonly InlineToken[], range: SourceRange): boolean {
  const { start, end } = withWholeMarks(tokens, range)
  const { atStart, atEnd } = cutBy(tokens, range)
  return atStart.length + atEnd.length > 0 || start !== range.start || end !== range.end
}
