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
import { changedText, type EditedText, edited, type TextChange, textChange } from '../../utils/textChange'
import type { Content } from '../base/content'
import type { WrittenInput } from '../content/inputRules'
import { type TypedText, takeTyped } from '../writing/autoPair'
import { endsFormat } from '../writing/unusedClosers'
import {
  closersAfter,
  closersIn,
  isOfFormat,
  keepSign,
  lastEdit,
  remember,
  takeLastEdit,
  takeMarkBack,
  typedBefore,
} from '../writing/writing'

// Who goes on where a format ends, or in the place of its text, goes on in that format.

/** What ends with the signs that it begins with. */
const CLOSED: ReadonlySet<string> = new Set([...Object.keys(INLINE_FORMATS), 'inline_code', 'inline_math'])

const LETTER = /^[\p{L}\p{N}]/u

/**
 * Makes what an input has left of a text the text of its block. A format that ends with a blank now waits for its next word: if
 * none comes, its marks go before the blank, which would undo them, like those that the engine has added.
 */
export function takeInput(content: Content, input: TypedText): void {
  const waiting = closerBehindBlank(content, input)
  takeTyped(content, input)
  if (waiting && !closersIn(content).some(({ close }) => close.end > input.start))
    content.kivo.editor.closers.add(content, waiting)
}

function closerBehindBlank(content: Content, { text, start: caret }: TypedText): AddedCloser | null {
  if (!/\s/.test(text.charAt(caret - 1))) return null
  const { text: before } = content
  const growth = text.length - before.length
  const marks = olderMarks(content, caret - growth)
  if (!marks) return null
  const { open, close } = marks
  // Beside another mark of its kind, it may be a part of a longer one that the author is still writing.
  const around = formatsAround(content.syntaxOf(before) ?? [], open.end)
  const isPart =
    before[open.start - 1] === before[open.start] ||
    (before[close.end] === before[close.end - 1] && !around.some(({ seen }) => seen.end === close.end))
  if (isPart) return null
  const isLeft = text.slice(open.end, caret).trim() && text.startsWith(before.slice(0, open.end))
  // Both marks belong to the text between them, like those of a command.
  return isLeft && text.endsWith(before.slice(close.start))
    ? { open, close: { start: caret, end: close.end + growth }, kind: 'old format' }
    : null
}

/**
 * The marks of the format that ends at a place, and was there before the text that has just been typed: marks in that may be
 * meant as text, or be read as a part of those beside them.
 */
function olderMarks(content: Content, place: number): ReturnType<typeof marksEndingAt> {
  const { text } = content
  const { start, end, replaced } = typedBefore(content, place) ?? { start: place, end: place, replaced: '' }
  const before = changedText(text, [{ start, end, insert: replaced }])
  const [tokens, last] = [content.syntaxOf(before) ?? [], start + replaced.length]
  const marks = marksEndingAt(tokens, last) ?? marksEndingAt(tokens, last, true)
  if (!marks) return null
  const close = { start: end, end: end + marks.close.end - marks.close.start }
  return endsFormat(content.syntaxOf(text) ?? [], close) ? { open: marks.open, close } : null
}

/**
 * Something has been typed at `place`. If it has replaced an address between brackets, these wait for another one: they would
 * make a tag of any other text.
 */
export function awaitAddress(content: Content, before: string, place: number, end: number): void {
  if (before[place - 1] !== '<') return
  const isReplaced = formatsAround(content.syntaxOf(before) ?? [], place).some(
    ({ type, seen }) =>
      type === 'auto_link' && seen.start === place && before.slice(seen.end) === content.text.slice(end),
  )
  if (!isReplaced) return
  const open = { start: place - 1, end: place }
  const close = { start: end, end: end + 1 }
  content.kivo.editor.closers.add(content, { open, close, kind: 'format' })
}

/**
 * What waits in a text whose author goes on with the formats that end at a place, and may type their closing marks once
 * more.
 */
export function awaitClosingMarks(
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
      kind: 'old format',
    }),
  )
  return [...closers, ...marks]
}

/**
 * A format is about to lose a part of its text: the last letter, with its marks, or the first word, with its place. `first` is
 * what changes before that.
 */
export function rememberPlace(
  content: Content,
  range: SourceRange,
  left: EditedText,
  first: readonly TextChange[] = [],
): void {
  const text = changedText(content.text, first)
  const closers = closersAfter(closersIn(content), first)
  remember(content, { emptied: { ...range, text, closers, caret: left.start } }, left.text)
}

/**
 * The text without the blank behind the first word that a format has just lost: what is typed next begins the format, like that
 * word. Null anywhere else.
 */
export function withoutBlankInFormat(content: Content, range: SourceRange): EditedText | null {
  const { text = '', start = 0, end = 0, caret } = lastEdit(content, 'emptied') ?? {}
  const blank = content.text.slice(range.start, range.end)
  return caret === range.start && /^\s$/.test(blank) && text.startsWith(blank, end)
    ? restored(content, changedText(text, [{ start, end: end + 1, insert: '' }]), start)
    : null
}

/**
 * A blank typed over all text of a format, or over its first word, goes before the marks, which it would undo. The next letter
 * has the format. Null for any other input.
 */
export function typeBlankOver(
  content: Content,
  { data, shown: { text: shown, end: caret } }: WrittenInput,
): EditedText | null {
  const { text } = content
  const range = { start: caret - 1, end: caret + text.length - shown.length }
  const tokens = data === ' ' && range.start < range.end ? content.syntaxOf(text) : null
  const emptied = tokens && textOfEmptied(tokens, range)
  // Of marks that were typed just now, a blank makes a bullet or signs of arithmetic.
  const isNew = closersIn(content).some(({ open, kind }) => kind === 'added' && open?.end === range.start)
  if (!tokens || isNew) return null
  const whole = withMarks(tokens, range)
  const rest = emptied
    ? edited(content, [{ ...whole, insert: '' }], whole.start)
    : withoutFirstWord({ text, parse: () => tokens }, range)
  if (!rest) return null
  const blank = { start: rest.start, end: rest.start, insert: ' ' }
  const left = edited(rest, [blank], rest.start + 1)
  const { start, end } = emptied ?? range
  rememberPlace(content, { start: start + 1, end: end + 1 }, left, [blank])
  return left
}

/**
 * A letter typed in the place of what a format has just lost has that format, and a blank typed where one was deleted is that
 * one; null for any other input.
 */
export function refillFormat(content: Content, { inserted }: WrittenInput): TypedText | null {
  const emptied = takeLastEdit(content, 'emptied')
  if (!emptied || inserted?.start !== emptied.caret) return null
  const { text, start, end } = emptied
  const { insert } = inserted
  // Signs begin a formula and code as well as letters do.
  const isInSource = /[$`]\S/.test(text.charAt(start - 1) + insert) && insert !== text.charAt(start - 1)
  if (!LETTER.test(insert) && !isInSource && insert !== text.slice(start, end)) return null
  const refill = [{ start, end, insert }]
  const refilled = restored(content, changedText(text, refill), start + insert.length)
  const closers = closersAfter(emptied.closers, refill)
  return { ...refilled, closers: awaitClosingMarks(content, refilled.text, refilled.start, closers) }
}

/** Half of a "**", typed over the closing marks of a format, is a sign if the other half does not follow. */
export function typeBehindHalf(content: Content, { inserted }: WrittenInput): EditedText | null {
  const { start = 0, insert = '' } = inserted ?? {}
  const isEnd = !insert || LETTER.test(insert) || insert === content.text[start]
  const caret = isEnd || !typedBefore(content, start) ? null : keepSign(content)
  return caret === null
    ? null
    : edited(content, [{ start: caret, end: caret, insert }], caret + insert.length)
}

/**
 * A letter behind a mark that was typed over the closing one of a format may show that it closes nothing, as in "max_depth". Then it
 * is text, and the closing one goes on waiting.
 */
export function typeBehindMark(content: Content, { shown, inserted }: WrittenInput): EditedText | null {
  if (!inserted || !LETTER.test(inserted.insert)) return null
  const { start: end } = inserted
  const { place, closers = [] } = typedBefore(content, end)?.typedOver.at(-1) ?? {}
  const format = closers.find((closer) => isOfFormat(closer) && closer.close.start === place)
  if (!format?.open || place !== end - 1) return null
  const formats = formatsAround(content.syntaxOf(shown.text) ?? [], format.open.end)
  if (formats.some(({ range }) => range.end === end)) return null
  let start = end
  while (takeMarkBack(content, start)) start--
  content.edit({ start, end: start, insert: content.text.slice(start, end) })
  return edited(content, [inserted], shown.start)
}

/** A text that was there before, or nearly so. */
const restored = (content: Content, text: string, caret: number): EditedText =>
  edited(content, [textChange(content.text, text)], caret)
