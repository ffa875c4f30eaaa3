import {
  FORMAT_BY_MARK,
  INLINE_FORMATS,
  type InlineFormatName,
  markCharacters,
} from '../../config/inlineFormats'
import { formatsAround } from '../../inline/formats/cutFormats'
import { readablyMarked } from '../../inline/formats/markedText'
import { contentOf, seenOf } from '../../inline/formats/tokenRanges'
import { tokenEvents, tokensToPlainText } from '../../inline/projections'
import type { InlineToken, SourceRange } from '../../inline/token'
import type { AddedCloser } from '../../selection/types'
import { lineBounds } from '../../utils/range'
import { changedText, type EditedText, placeAfter, type TextChange } from '../../utils/textChange'
import type { Content } from '../base/content'

const DOUBLED_MARK = new RegExp(`^[${markCharacters()}]{2}`)
/** Blanks before these would undo them. */
const BESIDE_TEXT = new RegExp(`^[${markCharacters()}$]`)

type Closers = readonly AddedCloser[]

/** Enter between two brackets puts the closing one on a line of its own, where it stays. */
export const isSetApart = (text: string, { open, close }: AddedCloser): boolean =>
  open !== null && /[}\])]/.test(text[close.start] ?? '') && text.slice(open.end, close.start).includes('\n')

/** The last line of a source, with the break before it, as what goes once the block is left. */
export function lastLineOf(text: string): AddedCloser {
  const [start, end] = lineBounds(text, text.length)
  return { open: null, close: { start: Math.max(0, start - 1), end }, isOfCommand: false, endsBlock: true }
}

/** A text without some closers: how it becomes that, the closers that stay, and where each place is then. */
interface LeftText extends Pick<EditedText, 'text' | 'steps'> {
  readonly stay: Closers
  readonly moved: (offset: number) => number
}

/**
 * The text of a line that its author has left, without the closers that nobody has typed. Doubled marks and those of a
 * command stay with their text, as long as they make a format of it that the author has not closed further on. `moved` tells
 * where a place is then; one right before marks that stay is behind them.
 */
export function withoutUnused(content: Content, closers: Closers): LeftText {
  const { text } = content
  const unused = sideBySide(
    text,
    closers.filter((closer) => !isSetApart(text, closer)),
  )
  const canStay = (closer: AddedCloser): boolean =>
    isMeant(text, closer)
      ? holdsText(closer, unused) && !isSign(text, closer) && !isBehindRow(text, closer)
      : canEndLink(text, closer)
  for (let kept = unused.filter(canStay); ; ) {
    const edits = editsFor(content, unused, kept)
    const left = changedText(text, edits)
    const tokens = (kept.length > 0 && content.syntaxOf(left)) || []
    const idle =
      kept.find((pair) => !endsFormat(tokens, marksIn(edits, pair.close), startIn(text, edits, pair))) ??
      closedFurtherOn(content, unused, kept)
    if (!idle)
      return withLostFormats(content, closers, {
        text: left,
        steps: [edits],
        stay: kept,
        moved: (offset) => placeAfter(edits, offset),
      })
    kept = kept.filter((closer) => closer !== idle)
  }
}

/** Where the marks of a command would mean nothing, its format gets them where they are read, as for a selected text. */
function withLostFormats(content: Content, closers: Closers, left: LeftText): LeftText {
  let known = left
  for (const { open, close, isOfCommand, isOld } of closers) {
    const type = open && FORMAT_BY_MARK.get(content.text.slice(open.start, open.end))
    const stays = left.stay.some((pair) => pair.close.start === close.start)
    if (!type || !isOfCommand || isOld || stays) continue
    const { text, steps, moved } = known
    const marked = marksAgain(content, text, { start: moved(open.end), end: moved(close.start) }, type)
    if (marked)
      known = {
        text: marked.text,
        steps: [...steps, ...marked.steps],
        stay: left.stay,
        moved: (offset) => marked.moved(moved(offset)),
      }
  }
  return known
}

/** Puts the marks of a format around a part of a text, where they are read; null where they would not be. */
export function marksAgain(
  content: Content,
  text: string,
  range: SourceRange,
  type: InlineFormatName,
): Omit<LeftText, 'stay'> | null {
  // A letter may come to stand behind the last one.
  const next = range.end === text.length ? 'x' : ''
  const whole = text + next
  const parse = (source = whole): readonly InlineToken[] => content.syntaxOf(source) ?? []
  const marked = text.slice(range.start, range.end).trim()
    ? readablyMarked({ text: whole, parse }, { text: whole, tokens: parse() }, range, type)
    : null
  if (!marked) return null
  const { part, steps } = marked
  return {
    text: marked.text.slice(0, marked.text.length - next.length),
    steps,
    moved: (offset) => (offset > part.start ? placeAfter(steps.flat(), offset) : offset),
  }
}

/** Added marks whose format the author's own end further on. Behind the added ones, readers would see those as text. */
function closedFurtherOn(content: Content, unused: Closers, kept: Closers): AddedCloser | undefined {
  const { text } = content
  const lengthSeen = (closers: Closers): number =>
    tokensToPlainText(content.syntaxOf(changedText(text, editsFor(content, unused, closers))) ?? []).length
  return kept.find((closer) => {
    const [marks] = DOUBLED_MARK.exec(text.slice(closer.close.start, closer.close.end)) ?? []
    if (closer.isOfCommand || !marks || !canEndFormat(text.slice(closer.close.end), marks)) return false
    return lengthSeen(kept.filter((other) => other !== closer)) < lengthSeen(kept)
  })
}

/** Whether a text has marks that its author can have meant as the end of a format: not those of a path or a power. */
const canEndFormat = (text: string, marks: string): boolean =>
  text
    .split(marks)
    .some(
      (behind, index, parts) =>
        index > 0 && !/[\s/]$/.test(parts[index - 1] ?? '') && !/^[\p{L}\p{N}/]/u.test(behind),
    )

/** Doubled marks and those of a command, each as one. */
export const wholeClosers = (text: string, closers: Closers): Closers =>
  sideBySide(text, closers).filter((closer) => isMeant(text, closer))

/** Equal marks that stand beside each other on both sides of a text are one. */
function sideBySide(text: string, closers: Closers): Closers {
  const joined: AddedCloser[] = []
  for (const closer of closers.toSorted((a, b) => a.close.start - b.close.start)) {
    const inner = joined.at(-1)
    const isBeside =
      inner?.open &&
      closer.open?.end === inner.open.start &&
      closer.close.start === inner.close.end &&
      text[closer.close.start] === text[inner.close.start]
    if (isBeside && closer.open && !inner.isOfCommand && !closer.isOfCommand)
      joined[joined.length - 1] = {
        open: { start: closer.open.start, end: inner.open.end },
        close: { start: inner.close.start, end: closer.close.end },
        isOfCommand: false,
      }
    else joined.push(closer)
  }
  return joined
}

/** A single mark may be a pattern, a path or a note. */
const isMeant = (text: string, { close, isOfCommand, endsBlock }: AddedCloser): boolean =>
  isOfCommand || (!endsBlock && DOUBLED_MARK.test(text.slice(close.start, close.end)))

/** Whether marks have anything but others between them. Within another format, they can look like the end of that. */
function holdsText({ open, close }: AddedCloser, all: Closers): boolean {
  const marks = all.flatMap((other) => [other.close, other.open ?? other.close])
  for (let place = open?.end ?? 0; place < close.start; place++)
    if (!marks.some(({ start, end }) => start <= place && place < end)) return true
  return false
}

/** Right before a comma or the like, marks are those of a note or a hotel: "**) see below", "a ***, b". */
const isSign = (text: string, { open, close, isOfCommand }: AddedCloser): boolean =>
  !isOfCommand && open !== null && /^[.,;:!?)\]}]+(?:\s|$)/.test(text.slice(open.end, close.start))

/** Behind the last bar of a table's row, they end nothing: what they belong to stands in one of its cells. */
const isBehindRow = (text: string, { close }: AddedCloser): boolean =>
  /^[ >]*\|.*\|[ \t]*[^\s|]*$/.test(text.slice(lineBounds(text, close.start)[0], close.start))

const canEndLink = (text: string, { close }: AddedCloser): boolean => /[)\]]/.test(text.charAt(close.start))

/** The author's own marks stay as they are, unless the text between them is gone or begins with a blank now. */
const isOldAroundText = (text: string, { open, close, isOld }: AddedCloser): boolean =>
  isOld === true && open !== null && /^\S/.test(text.slice(open.end, close.start))

/** What turns a text into the one that keeps only the given closers. Blanks leave the formats that they would undo. */
function editsFor(content: Content, closers: Closers, kept: Closers): readonly TextChange[] {
  const { text } = content
  const gone = closers
    .filter((closer) => !kept.includes(closer) && !isOldAroundText(text, closer))
    .flatMap(({ open, close, isOfCommand }) => (isOfCommand && open ? [open, close] : [close]))
  const closing = kept.map(({ close }) => close)
  const ends = runsOf(text, closing).map((run) => {
    const edit = beforeBlanks(text, run, gone)
    return gone.some(({ start }) => start === edit.end) ? edit : withMarksBehind(content, edit)
  })
  const opening = kept.flatMap(({ open }) => open ?? [])
  const starts = runsOf(text, opening)
    .flatMap((run) => behindBlanks(text, run) ?? [])
    .filter(({ start, end }) => ends.every((edit) => end < edit.start || edit.end <= start))
  const moves = [...starts, ...ends]
  const cuts = gone.filter(({ start }) => !moves.some((move) => move.start <= start && start < move.end))
  return [...moves, ...cuts.map((range) => ({ ...range, insert: '' }))].sort((a, b) => a.start - b.start)
}

function beforeBlanks(text: string, closing: SourceRange, gone: readonly SourceRange[]): TextChange {
  const marks = text.slice(closing.start, closing.end)
  const canFollowBlank = !BESIDE_TEXT.test(marks)
  let { start } = closing
  let blanks = ''
  for (; start > 0; start--) {
    const isGone = gone.some((range) => range.start < start && start <= range.end)
    const character = text[start - 1] ?? ''
    if (!isGone && (canFollowBlank || !/\s/.test(character))) break
    if (!isGone) blanks = character + blanks
  }
  return { start, end: closing.end, insert: marks + blanks }
}

/** The blanks also pass the marks of older formats that end there. */
function withMarksBehind(content: Content, edit: TextChange): TextChange {
  const { text } = content
  const { start, end, insert } = edit
  const marks = insert.trimEnd()
  if (marks === insert || !BESIDE_TEXT.test(text.slice(end))) return edit
  const place = start + marks.length
  const tokens = content.syntaxOf(text.slice(0, start) + marks + text.slice(end)) ?? []
  const last = formatsAround(tokens, place).reduce(
    (known, { type, range, seen }) => (type in INLINE_FORMATS && seen.end === known ? range.end : known),
    place,
  )
  const length = last - place
  const behind = text.slice(end, end + length)
  return { start, end: end + length, insert: marks + behind + insert.slice(marks.length) }
}

function behindBlanks(text: string, { start, end }: SourceRange): TextChange | null {
  const marks = text.slice(start, end)
  const [blanks = ''] = /^\s*/.exec(text.slice(end)) ?? []
  return blanks && BESIDE_TEXT.test(marks)
    ? { start, end: end + blanks.length, insert: blanks + marks }
    : null
}

/** Marks that stand beside each other go past a blank together: one by itself would still have it at its side. */
function runsOf(text: string, marks: readonly SourceRange[]): readonly SourceRange[] {
  const runs: SourceRange[] = []
  for (const range of marks.toSorted((a, b) => a.start - b.start)) {
    const last = runs.at(-1)
    const isBeside = [last, range].every((run) => run && BESIDE_TEXT.test(text.slice(run.start, run.end)))
    if (last?.end === range.start && isBeside) runs[runs.length - 1] = { start: last.start, end: range.end }
    else runs.push(range)
  }
  return runs
}

/** Where closing marks that stay are after the edits. */
function marksIn(edits: readonly TextChange[], close: SourceRange): SourceRange {
  const move = edits.find(({ start, end }) => start <= close.start && close.end <= end)
  const { end: last, insert } = move ?? { end: close.end, insert: '' }
  const blanks = insert.length - insert.trimEnd().length
  const end = placeAfter(edits, close.end) - blanks - (last - close.end)
  return { start: end - (close.end - close.start), end }
}

/** Where a pair begins after the edits, or before the blanks that it has gone past. A link has begun before its address. */
function startIn(text: string, edits: readonly TextChange[], closer: AddedCloser): number {
  const { open, isOld } = closer
  if (!open || isOld || canEndLink(text, closer)) return 0
  const before = edits.filter(({ end }) => end <= open.start)
  return placeAfter(before, open.start)
}

/** Whether marks are those that end formats with a text, none of which has begun before `from`. */
export function endsFormat(tokens: readonly InlineToken[], { start, end }: SourceRange, from = 0): boolean {
  let known = start
  for (const { token, exiting } of tokenEvents(tokens)) {
    const content = (token.type === 'auto_link' && seenOf(token)) || contentOf(token)
    const isEnd = exiting && content.end <= known && known < token.range.end && from <= content.start
    if (isEnd && content.start < content.end) known = token.range.end
  }
  return known >= end
}
