import { INLINE_FORMATS, markCharacters } from '../../config/inlineFormats'
import { changedText, type EditedText, edited, type TextChange } from '../../utils/textChange'
import { tokenEvents } from '../projections'
import { type InlineToken, isFormatToken, isImageToken, type SourceRange } from '../token'
import { joinTexts } from './joinTexts'
import {
  isElement,
  isTouching,
  readsAlike,
  seenOf,
  touchedBy,
  withMarks,
  withWholeMarks,
} from './tokenRanges'

const FORMAT_TAG = /^<(?:u|su[bp]|mark|span style="[^"]*")>$/
const MARK = new RegExp(`[${markCharacters()}]`)

/** A text that can be read anew after a change. */
export interface FormattedText {
  readonly text: string
  parse(text?: string): readonly InlineToken[]
}

/** The same source with another text. */
export const withText = (source: FormattedText, text: string): FormattedText => ({
  text,
  parse: (written = text) => source.parse(written),
})

/** A format, and what is seen of it. */
interface Cut {
  readonly type: InlineToken['type']
  readonly range: SourceRange
  readonly seen: SourceRange
}

/** The formats whose text a place stands in or beside, from the inside out. */
export function formatsAround(tokens: readonly InlineToken[], offset: number): readonly Cut[] {
  const place = { start: offset, end: offset }
  const formats: Cut[] = []
  for (const { token, exiting } of tokenEvents(touchedBy(tokens, place), ({ range }) =>
    isTouching(range, place),
  )) {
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

/**
 * What stands before a place when the rest is gone: the text up to a `start`, and more. A format that ends there gets its closing
 * marks, or goes when nothing of it is left.
 */
function endOfHead(text: string, offset: number, formats: readonly Cut[]): Omit<TextChange, 'end'> {
  let [end, closers] = [offset, '']
  for (const { range, seen } of formats)
    if (end === seen.start) end = range.start
    else closers += text.slice(seen.end, range.end)
  const head = text.slice(0, end)
  // Blanks before closing marks would undo them.
  const start = closers ? blanksAtEnd(head) : end
  return { start, insert: closers + head.slice(start) }
}

function headOf(text: string, offset: number, formats: readonly Cut[]): string {
  const { start, insert } = endOfHead(text, offset, formats)
  return text.slice(0, start) + insert
}

/** Where the blanks at the end of a text begin, with the backslashes that break its lines. */
export function blanksAtEnd(text: string): number {
  let end = text.trimEnd().length
  while (text[end] === '\n' && text[end - 1] === '\\' && text[end - 2] !== '\\')
    end = text.slice(0, end - 1).trimEnd().length
  return end
}

/** The same for what stands behind a place: it goes on with the text from an `end` on. */
function startOfTail(text: string, offset: number, formats: readonly Cut[]): Omit<TextChange, 'start'> {
  let [start, openers] = [offset, '']
  for (const { range, seen } of formats)
    if (start === seen.end) start = range.end
    else openers = text.slice(range.start, seen.start) + openers
  const end = openers ? start + text.slice(start).search(/\S|$/) : start
  return { end, insert: text.slice(start, end) + openers }
}

function tailOf(text: string, offset: number, formats: readonly Cut[]): string {
  const { end, insert } = startOfTail(text, offset, formats)
  return insert + text.slice(end)
}

/**
 * A place, or the one beside the format in whose mark it stands: half a mark would be text, or begin a list. Of a picture all
 * is mark.
 */
export function besideMark(tokens: readonly InlineToken[], offset: number): number {
  const place = { start: offset, end: offset }
  for (const { token } of tokenEvents(touchedBy(tokens, place), ({ range }) => isTouching(range, place))) {
    const { start, end } = token.range
    if ((isImageToken(token) || token.type === 'reference_image') && start < offset && offset < end)
      return end
    const seen = token.type === 'backlash' ? null : seenOf(token)
    if (!seen) continue
    if (start < offset && offset < seen.start) return start
    if (seen.end < offset && offset < end) return end
  }
  return offset
}

/** A place in a format, or beside it if nothing but blanks stands between the two: marks need more than these. */
function besideBlanks(text: string, tokens: readonly InlineToken[], offset: number): number {
  let place = offset
  for (const { range, seen } of formatsAround(tokens, offset)) {
    if (place < seen.end && !text.slice(place, seen.end).trim()) place = range.end
    else if (seen.start < place && !text.slice(seen.start, place).trim()) place = range.start
  }
  return place
}

/** The texts before and behind a range. Each keeps the formats that it stands in, and no marks without a text. */
export function splitText(
  source: FormattedText,
  range: SourceRange,
): { readonly head: string; readonly tail: string } {
  const { text } = source
  const word = text.slice(0, range.start).trimEnd()
  const isBeforeMark = word.length < range.start && MARK.test(text.charAt(range.end))
  if (range.start === range.end && isBeforeMark && !beginsFormat(source.parse(), range.end)) {
    // A blank before closing marks undoes them, as while the next word is still to come.
    const { start: from, end: to } = linkAround(source.parse(), { start: word.length, end: range.end }) ?? {
      start: 0,
      end: text.length,
    }
    const written = text.slice(from, word.length) + text.slice(range.end, to)
    const place = word.length - from
    const { head, tail } = splitAt(written, source.parse(written), { start: place, end: place })
    return {
      head: text.slice(0, from) + head + text.slice(word.length, range.start),
      tail: tail + text.slice(to),
    }
  }
  const { text: divisible, start, end } = withDivisibleLinks(text, source.parse(), range)
  return splitAt(divisible, source.parse(divisible), { start, end })
}

/** The link that a range lies in: what changes there bears on nothing outside of it. */
const linkAround = (tokens: readonly InlineToken[], { start, end }: SourceRange): SourceRange | undefined =>
  touchedBy(tokens, { start, end }).find(
    ({ type, range }) => type === 'link' && range.start < start && end < range.end,
  )?.range

function beginsFormat(tokens: readonly InlineToken[], offset: number): boolean {
  for (const { token } of tokenEvents(touchedBy(tokens, { start: offset, end: offset })))
    if (isFormatToken(token) && token.range.start === offset) return true
  return false
}

/**
 * The text with links whose parts mean the same as the whole: half an address between brackets is none, and half the name
 * of a reference names another one or nothing.
 */
function withDivisibleLinks(
  text: string,
  tokens: readonly InlineToken[],
  { start, end }: SourceRange,
): SourceRange & { readonly text: string } {
  const divided = { text, start, end }
  const replace = (from: number, to: number, by: string): void => {
    const moved = (place: number): number =>
      place >= to ? place + by.length - (to - from) : Math.min(place, from)
    divided.text = divided.text.slice(0, from) + by + divided.text.slice(to)
    divided.start = moved(divided.start)
    divided.end = moved(divided.end)
  }
  // From the last to the first, so that the offsets of those before stay.
  for (const { token, exiting } of [...tokenEvents(touchedBy(tokens, { start, end }))].toReversed()) {
    const isLink = token.type === 'auto_link' || (token.type === 'reference_link' && !token.isFullLink)
    const seen = isLink && !exiting ? seenOf(token) : null
    if (!seen || ![start, end].some((place) => seen.start < place && place < seen.end)) continue
    const { range } = token
    if (token.type === 'reference_link') {
      replace(seen.end, range.end, `][${token.label}]`)
    } else {
      replace(seen.end, range.end, '')
      replace(range.start, seen.start, '')
    }
  }
  return divided
}

function splitAt(
  text: string,
  tokens: readonly InlineToken[],
  range: SourceRange,
): { readonly head: string; readonly tail: string } {
  const whole = withWholeMarks(tokens, range)
  const [start, end] = [whole.start, whole.end].map((place) =>
    besideBlanks(text, tokens, besideMark(tokens, place)),
  ) as [number, number]
  return {
    head: headOf(text, start, formatsAround(tokens, start)),
    tail: tailOf(text, end, formatsAround(tokens, end)),
  }
}

/** The text without a range, and where that was. Marks stay with the text that they belong to, and go with the last of it. */
export function cutText(source: FormattedText, range: SourceRange): EditedText {
  const { text } = source
  const tokens = source.parse()
  const { start, end } = withMarks(tokens, range)
  const rest = withoutFirstWord(source, { start, end })
  if (rest) return rest
  const { atStart, atEnd } = cutBy(tokens, { start, end })
  const [head, tail] = [endOfHead(text, start, atStart), startOfTail(text, end, atEnd)]
  const joint = head.start + head.insert.length
  const cut = edited(source, [{ ...head, ...tail, insert: head.insert + tail.insert }], joint)
  const left = joinTexts(source, cut.text.slice(0, joint), cut.text.slice(joint))
  const closers = atStart.map(({ range, seen }) => text.slice(seen.end, range.end)).join('')
  const openers = atEnd.map(({ range, seen }) => text.slice(range.start, seen.start)).reverse()
  // Two formats of a kind become one, and marks that are cut by themselves are meant to go.
  return (closers && closers === openers.join('')) || cut.text.length === text.length
    ? edited(source, [{ start, end, insert: '' }], start)
    : { ...left, steps: [...cut.steps, ...left.steps] }
}

/**
 * What ends the formats at the ends of a range and begins them anew, so that another can hold the range and nothing else;
 * nothing where their marks would be text.
 */
export function partFormats(source: FormattedText, range: SourceRange): readonly TextChange[] {
  const { text } = source
  const tokens = source.parse()
  const partAt = (offset: number, formats: readonly Cut[]): TextChange => {
    const [head, tail] = [endOfHead(text, offset, formats), startOfTail(text, offset, formats)]
    return { ...head, ...tail, insert: head.insert + tail.insert }
  }
  const { atStart, atEnd } = cutBy(tokens, range)
  const changes = [partAt(range.start, atStart), partAt(range.end, atEnd)].filter(
    ({ start, end, insert }) => insert !== text.slice(start, end),
  )
  // Two links or names in the place of one would be more than a format.
  const isDivisible = [...atStart, ...atEnd].every(
    ({ type, range, seen }) => type in INLINE_FORMATS || FORMAT_TAG.test(text.slice(range.start, seen.start)),
  )
  const isRead = () => readsAlike(source.parse(changedText(text, changes)), tokens)
  return changes.length > 0 && isDivisible && isRead() ? changes : []
}

/**
 * The text without a range with which an emphasis begins. The blank behind it goes before the marks, which it would undo.
 * Null for any other range.
 */
export function withoutFirstWord(source: FormattedText, { start, end }: SourceRange): EditedText | null {
  const { text } = source
  const tokens = source.parse()
  const begun = start < end && /\s/.test(text.charAt(end)) ? emphasisBegun(tokens, { start, end }) : []
  const outermost = begun.at(-1)
  if (!outermost) return null
  const place = outermost.range.start
  const { atEnd } = cutBy(tokens, { start, end })
  return edited(source, [{ start: place, ...startOfTail(text, end, [...atEnd, ...begun]) }], place)
}

/** The emphasis whose text begins with a range and goes on behind it, from the inside out. */
function emphasisBegun(tokens: readonly InlineToken[], { start, end }: SourceRange): readonly Cut[] {
  let place = start
  return formatsAround(tokens, start).filter(({ type, range, seen }) => {
    const begins = type in INLINE_FORMATS && seen.start === place && end < seen.end
    if (begins) place = range.start
    return begins
  })
}

/**
 * Where a text goes that is typed at an offset. Between the two characters of a mark it would undo the format, and so would a
 * blank at the start of one. Behind the mark of a line break, where the line ends, it would undo that.
 */
export function placeForTyped(tokens: readonly InlineToken[], offset: number, typed: string): number {
  const around = touchedBy(tokens, { start: offset, end: offset })
  for (const { token } of tokenEvents(around, ({ range }) => range.start < offset && offset < range.end)) {
    const { range } = token
    if (token.type === 'hard_line_break') {
      if (range.start < offset && offset <= range.start + token.marker.length) return range.start
      continue
    }
    if (!isFormatToken(token) && token.type !== 'inline_code' && token.type !== 'inline_math') continue
    // The blanks at the ends of code are no marks.
    const { marker } = token
    if (range.start < offset && offset < range.start + marker.length) return range.start
    if (range.end - marker.length < offset && offset < range.end) return range.end
  }
  const begun = typed === ' ' ? emphasisBegun(tokens, { start: offset, end: offset }) : []
  return begun.at(-1)?.range.start ?? offset
}

/**
 * The marks of the emphasis whose text ends at a place; null where some of it has begun before the rest, unless only the
 * `innermost` is asked for.
 */
export function marksEndingAt(
  tokens: readonly InlineToken[],
  place: number,
  innermost = false,
): { readonly open: SourceRange; readonly close: SourceRange } | null {
  const ended = formatsEndingAt(tokens, place, (type) => type in INLINE_FORMATS)
  const [inner, outer] = [ended[0], ended.at(innermost ? 0 : -1)]
  if (!inner || !outer) return null
  const open = { start: outer.range.start, end: inner.seen.start }
  const close = { start: place, end: outer.range.end }
  return open.end - open.start === close.end - place ? { open, close } : null
}

/** The formats whose texts end at a place, with nothing but their closing marks behind it, from the inside out. */
export function formatsEndingAt(
  tokens: readonly InlineToken[],
  place: number,
  isMeant: (type: InlineToken['type']) => boolean,
): readonly Cut[] {
  let end = place
  return formatsAround(tokens, place).filter(({ type, range, seen }) => {
    const isEnd = isMeant(type) && seen.end === end
    if (isEnd) end = range.end
    return isEnd
  })
}

/** Where the text ends whose closing marks stand before a place, or begins whose opening ones stand behind it. */
export function placeAcrossMarks(tokens: readonly InlineToken[], place: number, isBackward: boolean): number {
  const beside = { start: place, end: place }
  for (const { token } of tokenEvents(touchedBy(tokens, beside), ({ range }) => isTouching(range, beside))) {
    const { start, end } = token.range
    const text = isPaired(token) && (isBackward ? end : start) === place ? seenOf(token) : null
    if (text && text.start < text.end)
      return placeAcrossMarks(tokens, isBackward ? text.end : text.start, isBackward)
  }
  return place
}

const isPaired = (token: InlineToken): boolean =>
  isFormatToken(token) || token.type === 'inline_code' || isElement(token)

/** The text of the formats and links of which a range holds all text, but nothing more; null where there are none. */
export function textOfEmptied(tokens: readonly InlineToken[], range: SourceRange): SourceRange | null {
  const whole = withMarks(tokens, range)
  let emptied: SourceRange | null = null
  for (const { token, exiting } of tokenEvents(touchedBy(tokens, range), (holder) =>
    isTouching(holder.range, range),
  )) {
    const { start, end } = emptied ?? whole
    const seen = exiting || token.type === 'backlash' ? null : seenOf(token)
    // Around anything but an address, brackets would make a tag.
    if (seen && token.range.start === start && token.range.end === end && seen.start < seen.end)
      emptied = token.type === 'auto_link' ? token.range : seen
  }
  return emptied
}

/** The place outside the formats at whose edge an offset stands: a line break there would undo them. */
export function besideFormats(tokens: readonly InlineToken[], offset: number): number {
  let place = besideMark(tokens, offset)
  for (const { range, seen } of formatsAround(tokens, place))
    if (place === seen.end) place = range.end
    else if (place === seen.start) place = range.start
  return place
}

/**
 * The text of a range, with the marks of formats of which it holds a part. A part of one format is plain text. Marks by
 * themselves are taken as they are: they may hold an address.
 */
export function takeText(source: FormattedText, range: SourceRange): string {
  const { text } = source
  const tokens = source.parse()
  const { start, end } = withWholeMarks(tokens, range)
  const { atStart, atEnd } = cutBy(tokens, { start, end })
  return tailOf(headOf(text, end, atEnd), start, atStart) || text.slice(start, end)
}

/** Whether a range ends within a format that goes on outside it: without it, marks would be left that mean nothing. */
export function cutsFormats(tokens: readonly InlineToken[], range: SourceRange): boolean {
  const { start, end } = withWholeMarks(tokens, range)
  const { atStart, atEnd } = cutBy(tokens, range)
  return atStart.length + atEnd.length > 0 || start !== range.start || end !== range.end
}
