import diff from 'fast-diff'
import type { TextOp } from 'ot-text-unicode'

/** Beyond this many pairs of characters to compare, a changed stretch counts as replaced. */
const MAX_COMPARISONS = 4_000_000

export const isHighSurrogate = (code: number): boolean => code >= 0xd800 && code <= 0xdbff
export const isLowSurrogate = (code: number): boolean => code >= 0xdc00 && code <= 0xdfff

/** What to keep, delete and insert to make `after` out of `before`. */
export function diffText(before: string, after: string): diff.Diff[] {
  const shorter = Math.min(before.length, after.length)
  let start = commonStart(before, after, shorter)
  if (start > 0 && isHighSurrogate(before.charCodeAt(start - 1))) start--
  let tail = commonEnd(before, after, shorter - start)
  if (tail > 0 && isLowSurrogate(before.charCodeAt(before.length - tail))) tail--

  const removed = before.slice(start, before.length - tail)
  const inserted = after.slice(start, after.length - tail)
  const changes: diff.Diff[] =
    removed.length * inserted.length > MAX_COMPARISONS
      ? [
          [diff.DELETE, removed],
          [diff.INSERT, inserted],
        ]
      : diff(removed, inserted)
  const runs: diff.Diff[] = [
    [diff.EQUAL, before.slice(0, start)],
    ...changes,
    [diff.EQUAL, before.slice(before.length - tail)],
  ]
  return runs.filter(([, text]) => text !== '')
}

/** Comparing stretches of this length takes a hundredth of the time that comparing their characters takes. */
const STRETCH = 4096

/** How many characters, at most `limit`, two texts have in common at their start. */
export function commonStart(a: string, b: string, limit: number): number {
  let length = 0
  while (length + STRETCH <= limit && a.slice(length, length + STRETCH) === b.slice(length, length + STRETCH))
    length += STRETCH
  while (length < limit && a.charCodeAt(length) === b.charCodeAt(length)) length++
  return length
}

/** How many characters, at most `limit`, two texts have in common at their end. */
export function commonEnd(a: string, b: string, limit: number): number {
  let length = 0
  const stretch = (text: string): string => text.slice(text.length - length - STRETCH, text.length - length)
  while (length + STRETCH <= limit && stretch(a) === stretch(b)) length += STRETCH
  while (length < limit && a.charCodeAt(a.length - 1 - length) === b.charCodeAt(b.length - 1 - length))
    length++
  return length
}

/** Length in code points as text operations count them: whatever follows a surrogate belongs to it. */
export function codePointLength(text: string): number {
  if (!/[\ud800-\udfff]/.test(text)) return text.length
  let count = 0
  for (let index = 0; index < text.length; index++) {
    const code = text.charCodeAt(index)
    if (isHighSurrogate(code) || isLowSurrogate(code)) index++
    count++
  }
  return count
}

/** The text operation that does what a diff says. */
export function diffToTextOp(diffs: readonly diff.Diff[]): TextOp {
  const operation: TextOp = diffs.map(([kind, text]) => {
    if (kind === diff.EQUAL) return codePointLength(text)
    return kind === diff.INSERT ? text : { d: text }
  })
  while (typeof operation.at(-1) === 'number') operation.pop()
  return operation
}
