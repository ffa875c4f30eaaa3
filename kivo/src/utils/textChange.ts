import { commonEnd, commonStart, isHighSurrogate, isLowSurrogate } from './textDiff'

/** A stretch of a text, and what comes into its place. Several stand in their order, with the places in the text before them. */
export interface TextChange {
  readonly start: number
  readonly end: number
  readonly insert: string
}

/** A text after an edit, with what is selected in it. */
export interface EditedText {
  readonly text: string
  readonly start: number
  readonly end: number
  /** What has made it that: each step goes on with the text that the one before has left. */
  readonly steps: readonly (readonly TextChange[])[]
}

/** A text after changes, or after more of them, with the caret at a place. */
export const edited = (
  { text, steps = [] }: Pick<EditedText, 'text'> & Partial<EditedText>,
  changes: readonly TextChange[],
  caret: number,
): EditedText => ({
  text: changedText(text, changes),
  start: caret,
  end: caret,
  steps: [...steps, changes],
})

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

/** What has changed a text, for those who know no more than both. Among equal characters, a caret behind the change tells which. */
export function textChange(before: string, after: string, caret = after.length): TextChange {
  const behind = commonEnd(before, after, Math.min(before.length, after.length - caret))
  const end = before.length - behind
  return narrowed(before, { start: 0, end, insert: after.slice(0, after.length - behind) })
}

/**
 * A change without what stays the same at its ends. The text may be shorter than its author knows: marks that the engine had
 * added can have gone since.
 */
export function narrowed(text: string, { insert, ...range }: TextChange): TextChange {
  const [start, end] = [Math.min(range.start, text.length), Math.min(range.end, text.length)]
  const removed = text.slice(start, end)
  const shorter = Math.min(removed.length, insert.length)
  let head = commonStart(removed, insert, shorter)
  if (head > 0 && isHighSurrogate(removed.charCodeAt(head - 1))) head--
  let tail = commonEnd(removed, insert, shorter - head)
  if (tail > 0 && isLowSurrogate(removed.charCodeAt(removed.length - tail))) tail--
  return { start: start + head, end: end - tail, insert: insert.slice(head, insert.length - tail) }
}
