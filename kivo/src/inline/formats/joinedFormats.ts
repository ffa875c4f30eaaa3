import { type EditedText, edited } from '../../utils/textChange'
import { tokenEvents } from '../projections'
import type { InlineToken, SourceRange } from '../token'
import { type FormattedText, formatsAround, splitText, withText } from './cutFormats'
import { joinTexts } from './joinTexts'
import { seenOf } from './tokenRanges'

/**
 * A text with another in the place of a range, and where that stands. Formats that hold there are not begun again, as their
 * marks would end them.
 */
export function insertText(source: FormattedText, { start, end }: SourceRange, added: string): EditedText {
  const { text } = source
  const around = formatsAround(source.parse(), start).filter(({ seen }) => end <= seen.end)
  const address = around.find(
    ({ type, seen }) => type === 'auto_link' && seen.start === start && seen.end === end,
  )
  if (address && source.parse(`<${added}>`)[0]?.type !== 'auto_link')
    return insertText(source, address.range, added)
  const [inner] = around
  if (!inner) {
    const head = joinTexts(source, text.slice(0, start), added)
    const whole = joinTexts(source, head.text, text.slice(end))
    const steps = [[{ start, end, insert: added }], ...head.steps, ...whole.steps]
    return { text: whole.text, start: head.start, end: whole.start, steps }
  }
  const marks = new Set(around.map(({ range, seen }) => markOf(text, range, seen)))
  if ([...marks].some((mark) => /^[`$]/.test(mark)))
    return { ...edited(source, [{ start, end, insert: added }], start), end: start + added.length }
  const link = start === end ? around.find(isLink) : undefined
  if (link && [...tokenEvents(source.parse(added))].some(({ token }) => isLink(token))) {
    // Within another link it would lose its address.
    const parted = partLink(source, link.range, start)
    const whole = insertText(withText(source, parted.text), parted, added)
    return { ...whole, steps: [...parted.steps, ...whole.steps] }
  }
  const { seen } = inner
  let [from, to] = [seen.start, seen.end]
  for (const format of around) {
    if (start === seen.start && format.seen.start === from) from = format.range.start
    if (end === seen.end && format.seen.end === to) to = format.range.end
  }
  const inside = withoutMarks(added, source.parse(added), marks)
  // Blanks beside the marks would undo them.
  const last = to > seen.end ? inside.trimEnd().length : inside.length
  const first = from < seen.start ? inside.slice(0, last).search(/\S|$/) : 0
  const content = insertText(
    withText(source, text.slice(seen.start, seen.end)),
    { start: start - seen.start, end: end - seen.start },
    inside.slice(first, last),
  )
  const head = text.slice(0, from) + inside.slice(0, first) + text.slice(from, seen.start)
  const placed = head + content.text + text.slice(seen.end, to) + inside.slice(last)
  return {
    ...edited(source, [{ start: from, end: to, insert: placed.slice(from) }], from),
    start: first > 0 ? from : head.length + content.start,
    end: last < inside.length ? placed.length : head.length + content.end,
  }
}

/** How a format begins whose text is `seen`. Both marks of an emphasis mean the same. */
const markOf = (text: string, range: SourceRange, seen: SourceRange): string =>
  text.slice(range.start, seen.start).replaceAll('_', '*')

const isLink = ({ type }: Pick<InlineToken, 'type'>): boolean => type === 'link' || type === 'reference_link'

/** The text with two links in the place of one, and the caret where they meet. */
function partLink(source: FormattedText, link: SourceRange, offset: number): EditedText {
  const { text } = source
  const place = offset - link.start
  const whole = withText(source, text.slice(link.start, link.end))
  const { head, tail } = splitText(whole, { start: place, end: place })
  return edited(source, [{ ...link, insert: head + tail }], link.start + head.length)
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
    if (!seen || !marks.has(markOf(text, token.range, seen))) continue
    if (exiting) drop(seen.end, token.range.end)
    else drop(token.range.start, seen.start)
  }
  return bare + text.slice(position)
}
