import diff from 'fast-diff'
import { commonEnd, commonStart, diffText, isHighSurrogate, isLowSurrogate } from './textDiff'

/** A stretch of a text, and what comes into its place. Several stand in their order, with the places in the text before them. */
export interface TextChange {
  readonly start: number
  readonly end: number
  readonly insert: string
}

/** A text after changes. */
export function changedText(text: string, changes: readonly TextChange[]): string {
  let result = ''
  let position = 0
  for (const { start, end, insert } of changes) {
    result += text.slice(position, start) + insert
    position = end
  }
  return result + text.slice(position)
}

/** Where a place is after changes: behind what comes around it or right there, but `isBefore` an insertion. */
export function placeAfter(changes: readonly TextChange[], offset: number, isBefore = false): number {
  let growth = 0
  let isIn = false
  for (const { start, end, insert } of changes) {
    if (offset < start || (offset === start && (isBefore || (isIn && start < end)))) break
    growth += insert.length - (Math.min(offset, end) - start)
    isIn = offset <= end
  }
  return offset + growth
}

/** What makes one text another, for those who know no more than both. */
export function differences(before: string, after: string): readonly TextChange[] {
  let place = 0
  return diffText(before, after).flatMap(([kind, part]) => {
    const start = place
    if (kind !== diff.INSERT) place += part.length
    return kind === diff.EQUAL ? [] : { start, end: place, insert: kind === diff.INSERT ? part : '' }
  })
}

/** What an input has changed. Among equal characters, only the caret behind it tells which these were. */
export function inputChange(before: string, after: string, caret: number): TextChange {
  const shorter = Math.min(before.length, after.length)
  const behind = commonEnd(before, after, Math.min(shorter, after.length - caret))
  let start = commonStart(before, after, shorter - behind)
  if (start > 0 && isHighSurrogate(before.charCodeAt(start - 1))) start--
  let tail = commonEnd(before, after, shorter - start)
  if (tail > 0 && isLowSurrogate(before.charCodeAt(before.length - tail))) tail--
  return { start, end: before.length - tail, insert: after.slice(start, after.length - tail) }
}
