import { INLINE_FORMATS } from '../../config/inlineFormats'
import {
  formatsAround,
  formatsEndingAt,
  marksEndingAt,
  textOfEmptied,
  withoutFirstWord,
} from '../../inline/formats/cutFormats'
import { withMarks } from '../../inline/formats/tokenRanges'
import type { SourceRange } from '../../inline/token'
import type { AddedCloser } from '../../selection/types'
import { commonEnd, commonStart } from '../../utils/textDiff'
import type { Content } from '../base/content'
import { type TypedText, takeTyped } from './autoPair'
import { lastEdit, remember, takeLastEdit, type Writing } from './lastEdit'
import { endsFormat } from './unusedClosers'

/** What ends with the signs that it begins with. */
const CLOSED: ReadonlySet<string> = new Set([...Object.keys(INLINE_FORMATS), 'inline_code', 'inline_math'])

interface TypingPlace {
  readonly head: string
  /** What stood there. */
  readonly replaced: string
  readonly tail: string
  /** The old text's own marks that the author has typed over, from the first to the last. */
  readonly typedOver?: readonly TypedOver[]
}

/** The text, which stays the same, the place before the mark, and what waited to be typed over there. */
interface TypedOver extends Writing {
  readonly closers: readonly AddedCloser[]
}

/** What the author has typed without a pause. */
interface Typed extends SourceRange {
  readonly replaced: string
}

/** What stood around the place where the author is typing when that began. */
const typingPlaces = new WeakMap<Content, TypingPlace>()

/** A selected text is about to be replaced, with the marks that keys have put around it: these were the beginning of what is typed. */
export function beginTypingOver(content: Content, selected: SourceRange, around: SourceRange): void {
  const { text } = content
  typingPlaces.set(content, {
    head: text.slice(0, around.start),
    replaced: text.slice(selected.start, selected.end),
    tail: text.slice(around.end),
  })
}

/**
 * Follows a letter that was typed at a place of `before`, or over a part of it, and has left `after`. Added closers may stand
 * between that and the old text.
 */
export function followTyping(
  content: Content,
  [before, after]: readonly [string, string],
  { start, end }: SourceRange,
  closers: readonly AddedCloser[],
): void {
  const last = typingPlaces.get(content)
  const [head, tail] = [before.slice(0, start), before.slice(end)]
  const isAdded = (_: string, index: number): boolean =>
    closers.some(({ close }) => close.start <= end + index && end + index < close.end)
  const goesOn =
    last &&
    last.head.length <= head.length &&
    last.tail.length <= tail.length &&
    // Searching a long text for its start takes much longer.
    commonStart(head, last.head, last.head.length) === last.head.length &&
    commonEnd(tail, last.tail, last.tail.length) === last.tail.length &&
    tail
      .slice(0, tail.length - last.tail.length)
      .split('')
      .every(isAdded)
  const place = goesOn ? last : { head, replaced: before.slice(start, end), tail }
  // A mark that waited to be typed over may have stood in the old text. It is the author's new one now.
  const isOverOld = start === end && before === after && place.tail.length === tail.length
  const typedOver = [...(place.typedOver ?? []), { text: after, place: start, closers }]
  typingPlaces.set(content, isOverOld ? { ...place, tail: tail.slice(1), typedOver } : place)
}

/** Takes back a key that has typed over a mark of the old text, which stays. False where the last one was another. */
export function takeMarkBack(content: Content, caret: number): boolean {
  const typing = typingPlaces.get(content)
  const last = typing?.typedOver?.at(-1)
  const { text, kivo } = content
  if (!typing || last?.text !== text || last.place !== caret - 1) return false
  const { place, closers } = last
  typingPlaces.set(content, {
    ...typing,
    tail: text.charAt(place) + typing.tail,
    typedOver: typing.typedOver?.slice(0, -1) ?? [],
  })
  kivo.editor.closers.set(content, closers)
  content.setCursor(place, place, true)
  return true
}

/** What is typed next belongs to nothing that was typed before. */
export function endTyping(content: Content): void {
  typingPlaces.delete(content)
}

/** What stood in a text from `start` on is the text of another block now. */
export function moveTyping(content: Content, from: Content, start: number): void {
  const place = typingPlaces.get(from)
  if (place && place.head.length >= start)
    typingPlaces.set(content, { ...place, head: place.head.slice(start) })
}

/** Whether the author has just typed what stands before a place. Closers that the engine has added may follow. */
export function isTyped(content: Content, end: number): boolean {
  const { head, tail } = typingPlaces.get(content) ?? {}
  if (head === undefined || tail === undefined || head.length >= end) return false
  const { text, kivo } = content
  const { closers } = kivo.editor
  if (closers.of(content).some(({ close }) => close.start < end && end <= close.end)) return false
  const added = closers.lengthIn(content)
  return text.startsWith(head) && text.endsWith(tail) && text.length - tail.length - end <= added
}

/** What the author has typed up to a place since the caret came there; null when that is nothing, or ends elsewhere. */
export function typedBefore(content: Content, end: number): Typed | null {
  const place = typingPlaces.get(content)
  const { text } = content
  const start = place?.head.length ?? end
  const isThere = start < end && place?.head === text.slice(0, start) && place.tail === text.slice(end)
  return isThere ? { start, end, replaced: place.replaced } : null
}

/**
 * Makes what an input has left of a text the text of its block. A format that ends with a blank now waits for its next word: if
 * none comes, its marks go before the blank, which would undo them, like those that the engine has added.
 */
export function takeInput(content: Content, input: TypedText): void {
  const waiting = closerBehindBlank(content, input)
  takeTyped(content, input)
  const { closers } = content.kivo.editor
  if (waiting && !closers.of(content).some(({ close }) => close.end > input.start))
    closers.add(content, waiting)
}

function closerBehindBlank(content: Content, { text, start: caret }: TypedText): AddedCloser | null {
  if (!/\s/.test(text.charAt(caret - 1))) return null
  const { text: before } = content
  const growth = text.length - before.length
  const place = caret - growth
  const typed = typedBefore(content, place)
  // Marks that have just been typed may be meant as text, and so may those between which there was no format until then.
  const marks = typed ? marksAround(content, typed) : marksEndingAt(content.syntaxOf(before) ?? [], place)
  if (!marks) return null
  const { open, close } = marks
  // Beside another mark of its kind, it may be a part of a longer one that the author is still writing.
  const isPart = before[open.start - 1] === before[open.start] || before[close.end] === before[close.end - 1]
  if (isPart) return null
  const isLeft = text.slice(open.end, caret).trim() && text.startsWith(before.slice(0, open.end))
  // Both marks belong to the text between them, like those of a command.
  return isLeft && text.endsWith(before.slice(close.start))
    ? { open, close: { start: caret, end: close.end + growth }, isOfCommand: true, isOld: true }
    : null
}

/** The marks of the older format that ends behind what was typed, of which typed ones beside them may be read as a part. */
function marksAround(content: Content, { start, end, replaced }: Typed): ReturnType<typeof marksEndingAt> {
  const { text } = content
  const before = text.slice(0, start) + replaced + text.slice(end)
  const marks = marksEndingAt(content.syntaxOf(before) ?? [], start + replaced.length)
  if (!marks) return null
  const close = { start: end, end: end + marks.close.end - marks.close.start }
  return endsFormat(content.syntaxOf(text) ?? [], close) ? { open: marks.open, close } : null
}

/**
 * Something has been typed at `place`. If it has replaced an address between brackets, these wait for another one: they would
 * make a tag of any other text.
 */
export function awaitAddress(content: Content, before: string, place: number, end: number): void {
  const { text, kivo } = content
  if (before[place - 1] !== '<' || text[end] !== '>') return
  const isReplaced = formatsAround(content.syntaxOf(before) ?? [], place).some(
    ({ type, seen }) =>
      type === 'auto_link' && seen.start === place && before.slice(seen.end) === text.slice(end),
  )
  const [open, close] = [
    { start: place - 1, end: place },
    { start: end, end: end + 1 },
  ]
  if (isReplaced) kivo.editor.closers.add(content, { open, close, isOfCommand: true })
}

/** A format has just lost its last letter, with its marks, or its first word, with its place. */
export function rememberPlace(
  content: Content,
  before: string,
  { start, end }: SourceRange,
  left: Pick<TypedText, 'text' | 'start'>,
): void {
  // A blank may have come before the marks. Where marks without a text have gone first, the places of the others are not known.
  const blanks = before.length - content.text.length
  const place = left.start - blanks
  const closers = content.kivo.editor.closers.of(content)
  const emptied = {
    text: left.text,
    place: left.start,
    head: before.slice(0, start),
    tail: before.slice(end),
    lost: end - start,
    closers: blanks < 0 ? null : closersAround(closers, { start: place, end: place }, blanks),
  }
  remember(content, { emptied })
}

/**
 * The text without the blank behind the first word that a format has just lost: what is typed next begins the format, like that
 * word. Null anywhere else.
 */
export function withoutBlankInFormat(
  content: Content,
  { start, end }: SourceRange,
): Pick<TypedText, 'text' | 'start'> | null {
  const emptied = lastEdit(content, 'emptied')
  const blank = content.text.slice(start, end)
  if (emptied?.text !== content.text || emptied.place !== start || !/^\s$/.test(blank)) return null
  const { head, tail } = emptied
  return tail.startsWith(blank) ? { text: head + tail.slice(1), start: head.length } : null
}

/**
 * A blank typed over all text of a format, or over its first word, goes before the marks, which it would undo. The next letter
 * has the format. Null for any other input.
 */
export function typeBlankOver(
  content: Content,
  { data }: InputEvent | CompositionEvent,
  { text: shown, end: caret }: TypedText,
): TypedText | null {
  const { text } = content
  const range = { start: caret - 1, end: caret + text.length - shown.length }
  const tokens = data === ' ' && range.start < range.end ? content.syntaxOf(text) : null
  const emptied = tokens && textOfEmptied(tokens, range)
  // Of marks that were typed just now, a blank makes a bullet or signs of arithmetic.
  const isNew = content.kivo.editor.closers
    .of(content)
    .some(({ open, isOfCommand }) => !isOfCommand && open?.end === range.start)
  if (!tokens || isNew) return null
  const { start, end } = withMarks(tokens, range)
  const rest = emptied
    ? { text: text.slice(0, start) + text.slice(end), start }
    : withoutFirstWord({ text, parse: () => tokens }, range)
  if (!rest) return null
  const place = rest.start + 1
  const withBlank = (source: string): string => `${source.slice(0, rest.start)} ${source.slice(rest.start)}`
  const left = { text: withBlank(rest.text), start: place, end: place }
  const replaced = emptied ?? range
  rememberPlace(content, withBlank(text), { start: replaced.start + 1, end: replaced.end + 1 }, left)
  return left
}

/** A letter typed in the place of what a format has just lost has that format; null for any other input. */
export function refillFormat(
  content: Content,
  { data }: InputEvent | CompositionEvent,
  shown: TypedText,
): TypedText | null {
  const emptied = takeLastEdit(content, 'emptied')
  if (!data || !/^[\p{L}\p{N}]/u.test(data) || emptied?.text !== content.text) return null
  const { text, place } = emptied
  // Instead of a text that was selected since, it would come beside that.
  const isInserted = shown.text === text.slice(0, place) + data + text.slice(place)
  if (!isInserted || shown.end !== place + data.length) return null
  const head = emptied.head + data
  const range = { start: emptied.head.length, end: emptied.head.length + emptied.lost }
  const refilled = { text: head + emptied.tail, start: head.length, end: head.length }
  if (!emptied.closers) return refilled
  const closers = closersAround(emptied.closers, range, data.length)
  return { ...refilled, closers: awaitEnd(content, refilled.text, head.length, closers) }
}

/**
 * What waits in a text whose author goes on with the formats that end at a place, and may type their closing marks once
 * more.
 */
export function awaitEnd(
  content: Content,
  text: string,
  place: number,
  closers: readonly AddedCloser[],
): readonly AddedCloser[] {
  if (closers.some(({ close }) => close.start === place)) return closers
  const ended = formatsEndingAt(content.syntaxOf(text) ?? [], place, (type) => CLOSED.has(type))
  const marks = ended.map(
    ({ range, seen }): AddedCloser => ({
      open: { start: range.start, end: seen.start },
      close: { start: seen.end, end: range.end },
      isOfCommand: true,
      isOld: true,
    }),
  )
  return [...closers, ...marks]
}

/** The closers of a text in which a range has another length now. */
function closersAround(
  closers: readonly AddedCloser[],
  { start, end }: SourceRange,
  length: number,
): readonly AddedCloser[] {
  const by = start + length - end
  const moved = (mark: SourceRange): SourceRange | null => {
    if (mark.start >= end) return { start: mark.start + by, end: mark.end + by }
    return mark.end <= start ? mark : null
  }
  return closers.flatMap((closer) => {
    const close = moved(closer.close)
    return close ? { ...closer, open: closer.open && moved(closer.open), close } : []
  })
}
