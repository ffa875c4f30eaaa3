import {
  FORMAT_BY_MARK,
  INLINE_FORMATS,
  type InlineFormatName,
  markCharacters,
} from '../../config/inlineFormats'
import { formatsAround } from '../../inline/formats/cutFormats'
import { readablyMarked } from '../../inline/formats/markedText'
import { contentOf, seenOf } from '../../inline/formats/tokenRanges'
import { tokenEvents } from '../../inline/projections'
import type { InlineToken, SourceRange } from '../../inline/token'
import type { AddedCloser } from '../../selection/types'
import { lineBounds } from '../../utils/range'
import { changedText, type EditedText, placeAfter, type TextChange } from '../../utils/textChange'
import type { Content } from '../base/content'
import { isOfFormat, signBefore } from './writing'

/** Marks that close a format only right behind its text: "**bold **" is not bold, while "<u>text </u>" is underlined. */
const BESIDE_TEXT = new RegExp(`^[${markCharacters()}$]`)

type Closers = readonly AddedCloser[]

/**
 * The line by which an author has ended a source, such as "```", or the part of it behind the text `before`. It goes, with the
 * break before it, when the caret leaves the block.
 */
export function lastLineOf(text: string, before = ''): AddedCloser {
  const [start, end] = lineBounds(text, text.length)
  const from = before ? text.lastIndexOf(before) + before.length : Math.max(0, start - 1)
  return { open: null, close: { start: from, end }, kind: 'last line' }
}

/**
 * What is left of a text without some of its closers: `stay` are those that it still has, and `moved` tells where a place
 * of the old text is in it.
 */
interface LeftText extends Pick<EditedText, 'text' | 'steps'> {
  readonly stay: Closers
  readonly moved: (offset: number) => number
}

/**
 * What a line becomes when the caret leaves it: closers that nobody has typed go, so that "(see)" is "(see" again. The
 * marks of a command stay around their text where they are read; who was right before the closing ones is behind them then.
 */
export function withoutUnused(content: Content, closers: Closers): LeftText {
  const { text } = content
  const waiting = closers
    .filter(({ kind }) => kind !== 'accepted')
    .toSorted((a, b) => a.close.start - b.close.start)
  for (let kept = waiting.filter((closer) => isOfFormat(closer) && holdsText(closer, waiting)); ; ) {
    const edits = editsFor(content, waiting, kept)
    const left = changedText(text, edits)
    const tokens = (kept.length > 0 && content.syntaxOf(left)) || []
    const idle = kept.find((pair) => !endsFormat(tokens, marksIn(edits, pair.close), startIn(edits, pair)))
    if (!idle)
      return withLostFormats(content, waiting, {
        text: left,
        steps: [edits],
        stay: kept,
        moved: (offset) => placeAfter(edits, offset),
      })
    kept = kept.filter((closer) => closer !== idle)
  }
}

/**
 * A command may have written its marks where they are not read, as in "a**(b)**c". These are gone from the text that is
 * `left`. What stood between them is marked anew, as if it had been selected for the command.
 */
function withLostFormats(content: Content, closers: Closers, left: LeftText): LeftText {
  let known = left
  for (const { open, close, kind } of closers) {
    const type = open && FORMAT_BY_MARK.get(content.text.slice(open.start, open.end))
    const stays = left.stay.some((pair) => pair.close.start === close.start)
    if (!type || kind !== 'format' || stays) continue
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
  // The author may go on with a letter, beside which the marks have to be read as well.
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

/**
 * Whether anything but other marks stands between the two of a pair. Marks without a text can look like the end of a format
 * around them.
 */
function holdsText({ open, close }: AddedCloser, all: Closers): boolean {
  const marks = all.flatMap((other) => [other.close, other.open ?? other.close])
  for (let place = open?.end ?? 0; place < close.start; place++)
    if (!marks.some(({ start, end }) => start <= place && place < end)) return true
  return false
}

/** The author's own marks stay as they are, unless the text between them is gone or begins with a blank now. */
const isOldAroundText = (text: string, { open, close, kind }: AddedCloser): boolean =>
  kind === 'old format' && open !== null && /^\S/.test(text.slice(open.end, close.start))

/**
 * The changes after which a text has only the closers that are `kept`. Blanks go out of formats that they would undo:
 * "**bold **" becomes "**bold** ".
 */
function editsFor(content: Content, closers: Closers, kept: Closers): readonly TextChange[] {
  const { text } = content
  const gone = closers
    .filter((closer) => !kept.includes(closer) && !isOldAroundText(text, closer))
    .flatMap((closer) => (isOfFormat(closer) && closer.open ? [closer.open, closer.close] : [closer.close]))
  const closing = kept.map(({ close }) => close)
  const ends = runsOf(text, closing).map((run) => {
    const edit = beforeBlanks(text, run, gone)
    return gone.some(({ start }) => start === edit.end) ? edit : withMarksBehind(content, edit)
  })
  const opening = kept.flatMap(({ open }) => open ?? [])
  const starts = runsOf(text, opening)
    .flatMap((run) => behindBlanks(text, run) ?? [])
    .filter(({ start, end }) => ends.every((edit) => end < edit.start || edit.end <= start))
  const signs = kept.flatMap((closer) => signBefore(text, closer) ?? [])
  const moves = [...starts, ...signs, ...ends]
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

/** If an older format ends at the same place, the blanks also go out of that: "*a **b ***" becomes "*a **b*** ". */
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

/**
 * Joins marks that stand beside each other, such as "**" and "*" in "***": a blank has to go past all of them, or it would
 * still stand beside one.
 */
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

/** Where a pair begins after the edits. Of opening marks that go past blanks, this is the place before the blanks. */
function startIn(edits: readonly TextChange[], { open, kind }: AddedCloser): number {
  if (!open || kind === 'old format') return 0
  const before = edits.filter(({ end }) => end <= open.start)
  return placeAfter(before, open.start)
}

/**
 * Whether closing marks are read as the end of formats that hold a text. A format that begins before `from` does not count.
 */
export function endsFormat(tokens: readonly InlineToken[], { start, end }: SourceRange, from = 0): boolean {
  let known = start
  for (const { token, exiting } of tokenEvents(tokens)) {
    const content = (token.type === 'auto_link' && seenOf(token)) || contentOf(token)
    const isEnd = exiting && content.end <= known && known < token.range.end && from <= content.start
    if (isEnd && content.start < content.end) known = token.range.end
  }
  return known >= end
}
