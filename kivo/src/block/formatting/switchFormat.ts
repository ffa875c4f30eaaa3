import type { FormatType } from '../../config/actions'
import { FORMAT_BY_MARK, type MarkPair } from '../../config/inlineFormats'
import { leaveFormat, type Selected } from '../../inline/formats/caretFormat'
import { marksEndingAt, withText } from '../../inline/formats/cutFormats'
import { formatsInRange, isOfType } from '../../inline/formats/formatsInRange'
import { toggled } from '../../inline/formats/inlineFormat'
import { marksFor } from '../../inline/formats/markerPairs'
import { rangeOf } from '../../inline/formats/tokenRanges'
import { tokenEvents } from '../../inline/projections'
import type { SourceRange } from '../../inline/token'
import type { AddedCloser } from '../../selection/types'
import { changedText, type EditedText, placeAfter } from '../../utils/textChange'
import type { Format } from '../content/formattedText'
import { emptyPairsAt } from '../writing/addedClosers'
import { takeBack } from '../writing/takenBack'
import { endsFormat, marksAgain } from '../writing/unusedClosers'
import {
  closersIn,
  endTyping,
  isOfFormat,
  keepSign,
  lastEdit,
  remember,
  type WrittenText,
} from '../writing/writing'
import { offerEmptyImage } from './inlineImage'

/** Switches an inline format on or off where the selection is. At a caret, the same command again takes that back. */
export function switchFormat(content: Format, type: FormatType): void {
  const sign = keepSign(content)
  if (sign !== null) content.setCursor(sign, sign)
  // Marks that still wait for a word would stand in the way of others.
  if (content.getCursor()?.isCollapsed === false) content.kivo.editor.closers.leave()
  const cursor = content.getCursor()
  if (!cursor) return
  const { start: place } = rangeOf(cursor)
  if (!cursor.isCollapsed) {
    const after = toggled(content, rangeOf(cursor), type)
    if (!after) return
    takeAround(content, after)
    endTyping(content)
    if (type === 'image') offerEmptyImage(content)
    return
  }
  const last = lastEdit(content, 'switched')
  const isLast = last?.type === type && last.caret === place
  if (!isLast) putInside(content, type, place)
  const before = { text: content.text, place, closers: closersIn(content) }
  if (isLast) takeBack(content, last.before)
  else if (!switchAtCaret(content, before, type)) return
  endTyping(content)
  remember(content, { switched: { type, before, caret: content.getCursor()?.start.offset ?? place } })
}

function take(content: Format, after: EditedText): void {
  content.take(after)
  content.setCursor(after.start, after.end, true)
}

/**
 * Does that where marks have come around a text, or gone from there: the closers in that text are its author's from now on.
 */
function takeAround(content: Format, after: EditedText): void {
  take(content, after)
  const marks = after.steps.at(-1) ?? []
  const [start, end] = [marks[0]?.start ?? 0, placeAfter(marks, marks.at(-1)?.end ?? 0)]
  const others = closersIn(content).filter(({ close }) => close.end <= start || end <= close.start)
  content.kivo.editor.closers.set(content, others)
}

/** False where the format can neither begin nor end. */
function switchAtCaret(content: Format, written: WrittenText, type: FormatType): boolean {
  const { text, place, closers } = written
  const before = { text, start: place, end: place }
  const left = leaveOuterFormat(content, before, type, closers)
  if (left) {
    take(content, left.after)
    content.kivo.editor.closers.set(content, left.closers)
    return true
  }
  if (
    switchWithinBegun(content, before, type) ||
    passUnread(content, before, type) ||
    dropUnread(content, before, type)
  )
    return true
  const after = toggled(content, before, type)
  if (!after) return false
  if (type === 'link' || type === 'image') {
    takeAround(content, after)
    if (type === 'image') offerEmptyImage(content)
  } else {
    take(content, after)
    awaitMarks(content, written, after)
  }
  return true
}

/** Of formats that were begun together, any may end first: the one that does is put inside the others. */
function putInside(content: Format, type: FormatType, caret: number): void {
  const { text, kivo } = content
  const { closers } = kivo.editor
  const waiting = closersIn(content)
  const start = waiting.find((pair) => isOfFormat(pair) && pair.close.start === caret)?.open?.end
  const inside = text.slice(start, caret)
  if (start === undefined || type === 'clear' || !inside.trim()) return
  const together = emptyPairsAt(waiting, start, caret)
  const { open, close } = together.at(-1) ?? {}
  const [[opener]] = marksFor(type)
  const isLeft = ([mark]: MarkPair): boolean => mark === opener
  const pairs = together.map((pair): MarkPair => [slice(text, pair.open), slice(text, pair.close)])
  if (!open || !close || pairs.findIndex(isLeft) < 1) return
  const marks = pairs.toReversed().sort((a, b) => Number(isLeft(a)) - Number(isLeft(b)))
  const around = (part: string): string =>
    text.slice(0, open.start) + written(marks, part) + text.slice(close.end)
  // In the middle of a word, not every order is read.
  const end = start + inside.trim().length
  const isRead = endsFormat(content.parse(around(inside.trim())), {
    start: end,
    end: end + close.end - caret,
  })
  if (!isRead) return
  content.edit({ start: open.start, end: close.end, insert: written(marks, inside) })
  closers.set(content, [
    ...waiting.filter((pair) => !together.includes(pair)),
    ...pairsOf(marks, start, caret),
  ])
}

/**
 * Leaves a format, but not those that were begun in it: their marks stand anew behind it, for what comes next. Null where there
 * are none, or the format is not left.
 */
function leaveOuterFormat(
  content: Format,
  { text, start: caret }: Selected,
  type: FormatType,
  waiting: readonly AddedCloser[],
): { readonly after: EditedText; readonly closers: readonly AddedCloser[] } | null {
  const pair = begunAround(content, caret, type)
  if (type === 'clear' || (pair && isTakenForOther(content, caret, pair))) return null
  const empty = emptyPairsAt(waiting, caret)
  const begun = empty.at(-1)
  const [start, end] = [begun?.open?.start ?? caret, begun?.close.end ?? caret]
  const left = leaveFormat(withText(content, text.slice(0, start) + text.slice(end)), start, type)
  if (!left || (empty.length === 0 && left.goingOn.length === 0)) return null
  const all: readonly MarkPair[] = [
    ...left.goingOn,
    ...empty.toReversed().map(({ open, close }): MarkPair => [slice(text, open), slice(text, close)]),
  ]
  const marks = areReadBehind(content, left, type, all) ? all : []
  const openers = marks.map(([opener]) => opener).join('')
  const closers = marks.map(([, closer]) => closer).reverse()
  const begunAgain = { start: left.start, end: left.start, insert: openers + closers.join('') }
  const place = left.start + openers.length
  const by = left.text.length + openers.length + closers.join('').length - text.length
  return {
    after: {
      text: changedText(left.text, [begunAgain]),
      start: place,
      end: place,
      steps: [[{ start, end, insert: '' }], ...left.steps, [begunAgain]],
    },
    closers: [
      ...pairsOf(marks, place),
      // Whoever leaves a format has accepted its marks.
      ...waiting
        .filter((closer) => !empty.includes(closer) && closer.close.start >= end + left.start - start)
        .map((closer) => ({
          ...closer,
          close: { start: closer.close.start + by, end: closer.close.end + by },
        })),
    ],
  }
}

/**
 * Switches a format between marks that hold nothing yet, and that can be read as something else so far: they are taken out
 * and begun anew. False anywhere else.
 */
function switchWithinBegun(content: Format, { text, start: caret }: Selected, type: FormatType): boolean {
  const empty = emptyPairsAt(closersIn(content), caret)
  const { open, close } = empty.at(-1) ?? {}
  if (!open || !close || type === 'clear' || type === 'link' || type === 'image') return false
  const begun = empty.toReversed().map((pair): MarkPair => [slice(text, pair.open), slice(text, pair.close)])
  const [added] = marksFor(type)
  const others = begun.filter(([opener]) => opener !== added[0])
  content.edit({ start: open.start, end: close.end, insert: '' })
  const place = { start: open.start, end: open.start }
  const isAround = formatsInRange(content, place).formats.some((token) => isOfType(token, type))
  const left = isAround ? toggled(content, place, type) : null
  if (left) content.take(left)
  const isBegun = !isAround && others.length === begun.length
  const marks = [...others, ...(isBegun ? [added] : [])].sort(([a], [b]) => depthOf(a) - depthOf(b))
  begin(content, marks, left?.start ?? open.start)
  return true
}

/** In the middle of a word, marks mean nothing right beside a tag within them. In code, those of other formats would be letters. */
const depthOf = (opener: string): number => (opener.startsWith('<') ? 0 : opener === '`' ? 2 : 1)

/**
 * Leads the caret behind marks that do not end their format yet, but will once a blank follows, as between the colon and
 * the letter of "**Note:**x". False anywhere else.
 */
function passUnread(content: Format, { text, start: caret }: Selected, type: FormatType): boolean {
  const { open, close } = begunAround(content, caret, type) ?? {}
  if (!open || close?.start !== caret) return false
  const isText = [...tokenEvents(content.parse(text))].some(
    ({ token: { type: kind, range } }) =>
      kind === 'text' && range.start <= close.start && close.end <= range.end,
  )
  const spaced = `${text.slice(0, close.end)} ${text.slice(close.end)}`
  if (!isText || !endsFormat(content.parse(spaced), close, open.start)) return false
  content.setCursor(close.end, close.end, true)
  return true
}

/**
 * Takes out the marks of a format that was begun where they are not read, as in the middle of a word before those of another
 * one, if the command would take away others in their place, or add some. False anywhere else.
 */
function dropUnread(content: Format, { text, start: caret }: Selected, type: FormatType): boolean {
  const pair = begunAround(content, caret, type)
  const other = pair && toggled(content, { start: caret, end: caret }, type)?.text
  if (!pair?.open || !other) return false
  const { open, close } = pair
  const isAround = other.startsWith(text.slice(0, open.start)) && other.endsWith(text.slice(close.end))
  if (isAround && other.length <= text.length && !isTakenForOther(content, caret, pair)) return false
  content.edit([
    { ...open, insert: '' },
    { ...close, insert: '' },
  ])
  const place = caret - (open.end - open.start)
  const name = FORMAT_BY_MARK.get(slice(text, open))
  const marked = name && marksAgain(content, content.text, { start: open.start, end: place }, name)
  if (marked) content.take(marked)
  const end = marked?.moved(place) ?? place
  content.setCursor(end, end, true)
  return true
}

/** The marks of a command between which the caret has written. */
function begunAround(content: Format, caret: number, type: FormatType): AddedCloser | undefined {
  if (type === 'clear') return undefined
  const [[opener]] = marksFor(type)
  return closersIn(content).find(
    ({ open, close, kind }) =>
      kind === 'format' &&
      slice(content.text, open) === opener &&
      (open?.end ?? caret) < caret &&
      caret <= close.start,
  )
}

/** Whether closing marks end a format that has begun before their own opening ones. */
function isTakenForOther(content: Format, caret: number, { open, close }: AddedCloser): boolean {
  const { text } = content
  if (!open) return false
  const end = text.slice(0, caret).trimEnd().length
  const tokens = content.parse(text.slice(0, end) + text.slice(caret))
  const marks = { start: close.start - caret + end, end: close.end - caret + end }
  return endsFormat(tokens, marks) && !endsFormat(tokens, marks, open.start)
}

/** Writes marks around a place, given from the outside in. */
function begin(content: Format, marks: readonly MarkPair[], start: number): void {
  const { closers } = content.kivo.editor
  const openers = marks.map(([opener]) => opener).join('')
  const ends = marks.map(([, closer]) => closer).reverse()
  const place = start + openers.length
  content.edit({ start, end: start, insert: openers + ends.join('') })
  closers.set(content, [...closersIn(content), ...pairsOf(marks, place)])
  content.setCursor(place, place, true)
}

/** Whether a format still ends where it is left when others begin right there: in the middle of a word, marks can run together. */
function areReadBehind(
  content: Format,
  { text, start }: Selected,
  type: FormatType,
  marks: readonly MarkPair[],
): boolean {
  const begun = written(marks, 'x')
  const end = text.slice(0, start).trimEnd().length
  const tokens = content.parse(text.slice(0, start) + begun + text.slice(start))
  return [...tokenEvents(tokens)].some(({ token }) => token.range.end === end && isOfType(token, type))
}

const slice = (text: string, range: SourceRange | null): string =>
  range ? text.slice(range.start, range.end) : ''

/** A text within marks that are given from the outside in. */
const written = (marks: readonly MarkPair[], text: string): string =>
  marks.reduceRight((inner, [opener, closer]) => opener + inner + closer, text)

/** Where marks stand around a part of a text, given from the outside in. */
function pairsOf(marks: readonly MarkPair[], from: number, to = from): readonly AddedCloser[] {
  let [start, end] = [from, to]
  return marks.toReversed().map(([opener, closer]) => {
    const open = { start: start - opener.length, end: start }
    const close = { start: end, end: end + closer.length }
    start = open.start
    end = close.end
    return { open, close, kind: 'format' }
  })
}

/**
 * Marks that a command has put before and behind the caret can be typed over like those that typing has brought. So can those of
 * an older format that ends there: what comes between them may end with a blank, which would undo it.
 */
function awaitMarks(
  content: Format,
  { text, place }: WrittenText,
  { steps, start: caret }: EditedText,
): void {
  const [marks = [], ...others] = steps.filter(({ length }) => length > 0)
  const [opening, closing] = marks
  if (others.length > 0 || !opening?.insert || !closing?.insert) return
  const open = { start: opening.start, end: opening.start + opening.insert.length }
  const start = closing.start + opening.insert.length
  const end = start + closing.insert.length
  if (open.end === caret && caret < start) return
  const { closers } = content.kivo.editor
  const isWaiting = closersIn(content).some(({ close }) => close.start === end)
  closers.add(content, { open, close: { start, end }, kind: 'format' })
  const older = start === caret && !isWaiting ? marksEndingAt(content.parse(text), place) : null
  if (!older) return
  const close = { start: end, end: end + older.close.end - place }
  closers.add(content, { open: older.open, close, kind: 'old format' })
}
