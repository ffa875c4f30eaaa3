import { tokenEvents } from '../projections'
import type { InlineToken, SourceRange } from '../token'
import { type FormattedText, formatsAround } from './cutFormats'
import { joinTexts } from './joinTexts'
import { seenOf } from './tokenRanges'

/**
 * A text with another in the place of a range, and where that stands. Formats that hold there are not begun again, as their
 * marks would end them.
 */
export function insertText(
  source: FormattedText,
  { start, end }: SourceRange,
  added: string,
): SourceRange & { readonly text: string } {
  const { text } = source
  const around = formatsAround(source.parse(), start).filter(({ seen }) => end <= seen.end)
  const address = around.find(
    ({ type, seen }) => type === 'auto_link' && seen.start === start && seen.end === end,
  )
  if (address && source.parse(`<${added}>`)[0]?.type !== 'auto_link')
    return insertText(source, address.range, added)
  if (around.length === 0) {
    const head = joinTexts(source, text.slice(0, start), added)
    const whole = joinTexts(source, head.text, text.slice(end))
    return { text: whole.text, start: head.joint, end: whole.joint }
  }
  const marks = new Set(around.map(({ range, seen }) => text.slice(range.start, seen.start)))
  const isVerbatim = [...marks].some((mark) => /^[`$]/.test(mark))
  const inside = isVerbatim ? added : withoutMarks(added, source.parse(added), marks)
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
function withoutMarks(text: string, tokens: readonly InlineToken[], marks: ReadonlySet<string>): string {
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
