import type { Content } from '../block/base/content'
import type { ResolvedTextSelection } from '../engine'
import { contentOf, overlap, seenOf, touchedBy } from '../inline/formats/tokenRanges'
import { tokenEvents } from '../inline/projections'
import type { InlineToken, SourceRange } from '../inline/token'
import { lineBounds } from '../utils/range'
import { type TextSpan, wordAt } from './dom'
import { SelectionDirection } from './types'

/*
 * Marks that take no room make several offsets look like one place. The browser picks the one beside the
 * letters, between the marks; an edit there would part an opening mark from its closing one. These are the
 * offsets that the user means.
 */

/** Syntax whose marks are out of sight, with what is seen between them. */
interface Marked {
  readonly range: SourceRange
  readonly seen: SourceRange
  /** What is seen is drawn in the place of its source, and is no text to select in. */
  readonly isWhole: boolean
}

const LINE_END = /^(?:[ \t]*(?:#+[ \t]*)?$|[ \t]*\\?\n|<br *\/?>)/i
const LINE_START = /(?:^(?: {0,3}#{1,6}[ \t]+)?|\n[ \t]*|<br *\/?>)$/i

/** The offsets of the anchor and the focus. */
export function offsetsBesideMarks({
  anchor,
  focus,
  direction,
  isCollapsed,
  isSelectionInSameBlock,
}: ResolvedTextSelection): [number, number] {
  if (isCollapsed) {
    const caret = caretBesideMarks(anchor.block, anchor.offset)
    return [caret, caret]
  }
  const isBackward = direction === SelectionDirection.BACKWARD
  const [first, last] = isBackward ? [focus, anchor] : [anchor, focus]
  const { start, end } = isSelectionInSameBlock
    ? rangeBesideMarks(first.block, { start: first.offset, end: last.offset })
    : {
        start: rangeBesideMarks(first.block, { start: first.offset, end: Infinity }).start,
        end: rangeBesideMarks(last.block, { start: -Infinity, end: last.offset }).end,
      }
  return isBackward ? [end, start] : [start, end]
}

/** At the start and the end of a line, the caret stands outside the marks. */
export function caretBesideMarks(block: Content, offset: number): number {
  const marked = markedAround(block, { start: offset, end: offset })
  const { start, end } = samePlace(marked, offset)
  if (start === end) return offset
  if (LINE_END.test(block.text.slice(end))) return end
  if (LINE_START.test(block.text.slice(0, start))) return start
  const mark = marksOf(marked).find((range) => range.start < offset && offset < range.end)
  return mark ? end : offset
}

/**
 * The first letter of a line for a place in the blanks before it, which are seen only around the caret. In code, they are text.
 */
export function behindIndentation(block: Content, offset: number): number {
  const [start, end] = lineBounds(block.text, offset)
  const [indentation = ''] = /^[ \t]*/.exec(block.text.slice(start, end)) ?? []
  return start > 0 && block.syntaxOf('') ? Math.max(offset, start + indentation.length) : offset
}

/**
 * A selection takes both marks of a format or neither: both when it holds all of the format's text and more. An end in
 * another block is infinitely far away.
 */
function rangeBesideMarks(block: Content, selected: SourceRange): SourceRange {
  const marked = markedAround(block, selected)
  const seen = { start: samePlace(marked, selected.start).end, end: samePlace(marked, selected.end).start }
  if (seen.start >= seen.end) {
    // Nothing but marks, as after a click of an unsteady hand.
    const caret = caretBesideMarks(block, selected.start)
    return { start: caret, end: caret }
  }
  let { start, end } = seen
  for (const { range, seen: text, isWhole } of marked) {
    const holdsText =
      seen.start <= samePlace(marked, text.start).end && seen.end >= samePlace(marked, text.end).start
    const holdsMore = seen.start < range.start || seen.end > range.end
    const holdsMarks = selected.start <= range.start && selected.end >= range.end
    if (!holdsText || !(holdsMore || holdsMarks || isWhole)) continue
    start = Math.min(start, range.start)
    end = Math.max(end, range.end)
  }
  return { start, end }
}

/** A word without the marks around it: to the browser, "_" is a letter. In place of a hidden mark, what stands behind it. */
export function wordBesideMarks({ block, start, end }: TextSpan): TextSpan {
  const behind = samePlace(markedAround(block, { start, end: start }), start).end
  if (start < end && end <= behind) return wordBesideMarks(wordAt(block, behind))
  let word = { start, end }
  for (const { token } of tokenEvents(block.kivo.editor.inlineEngine.drawnTokensOf(block))) {
    const seen = seenOf(token)
    if (seen && 'marker' in token) word = overlap(word, seen) ?? word
  }
  return { block, ...word }
}

/** The syntax at the ends of a range whose marks are out of sight. */
function markedAround(block: Content, { start, end }: SourceRange): Marked[] {
  const { inlineEngine } = block.kivo.editor
  const tokens = inlineEngine.drawnTokensOf(block)
  const marked: Marked[] = []
  for (const token of new Set([start, end].flatMap((offset) => syntaxAt(tokens, offset)))) {
    const seen = seenOf(token)
    // A backslash is the mark of the character behind it.
    const range = token.type === 'backlash' ? { ...token.range, end: token.range.end + 1 } : token.range
    if (!seen || inlineEngine.showsMarksOf(block, token)) continue
    marked.push({ range, seen, isWhole: token.type === 'inline_math' || token.type === 'backlash' })
  }
  return marked
}

/** The syntax at an offset, and what stands right beside it. One format may hold tens of thousands of others. */
function syntaxAt(tokens: readonly InlineToken[], offset: number): InlineToken[] {
  const touched = touchedBy(tokens, { start: offset, end: offset })
  const near = new Set(touched.flatMap(({ range }) => touchedBy(tokens, range)))
  return [...near].flatMap((token) => {
    const { start, end } = contentOf(token)
    const inside = Math.min(Math.max(start, offset), end)
    return 'children' in token ? [token, ...syntaxAt(token.children, inside)] : [token]
  })
}

const marksOf = (marked: readonly Marked[]): SourceRange[] =>
  marked.flatMap(({ range, seen }) => [
    { start: range.start, end: seen.start },
    { start: seen.end, end: range.end },
  ])

/** The offsets between which nothing is seen. */
function samePlace(marked: readonly Marked[], offset: number): SourceRange {
  const marks = marksOf(marked).sort((a, b) => a.start - b.start)
  const place = { start: offset, end: offset }
  for (const { start, end } of marks) if (start <= place.end && place.end < end) place.end = end
  for (const { start, end } of marks.toReversed())
    if (start < place.start && place.start <= end) place.start = start
  return place
}
