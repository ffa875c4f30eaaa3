import diff from 'fast-diff'
import { commonStart, diffText } from '../utils/textDiff'

/** Digits are not among them: lists may be numbered anew. */
const isLetter = (code: number): boolean => code > 0xa0 || ((code | 0x20) >= 0x61 && (code | 0x20) <= 0x7a)

/**
 * The offset in `source` of the spot between `before` and `after`, which are the same document as the engine writes it.
 * The two forms differ in marks and blanks but hold the same letters: counting these finds the spot without reading any
 * Markdown.
 */
export function sameSpot(before: string, after: string, source: string): number {
  const common = commonStart(before, source, Math.min(before.length, source.length))
  if (common === before.length && source[common] === after[0]) return common
  let letters = 0
  let inBefore = common
  for (let index = common; index < before.length; index++) {
    if (!isLetter(before.charCodeAt(index))) continue
    letters++
    inBefore = index + 1
  }
  let inSource = common
  for (; letters > 0 && inSource < source.length; inSource++)
    if (isLetter(source.charCodeAt(inSource))) letters--

  const changes = diffText(before.slice(inBefore) + upToLetter(after), upToLetter(source.slice(inSource)))
  const isBeforeText = /^\s?\S$/.test(before.slice(-1) + after.charAt(0))
  return inSource + offsetAfter(changes, before.length - inBefore, isBeforeText)
}

function upToLetter(text: string): string {
  let end = 0
  while (end < text.length && !isLetter(text.charCodeAt(end))) end++
  return text.slice(0, end)
}

/** Where an offset comes to lie by the changes. What is inserted right at it comes first if it is to stay with the text behind. */
function offsetAfter(changes: readonly diff.Diff[], offset: number, isBeforeText: boolean): number {
  let [before, after] = [0, 0]
  for (const [kind, text] of changes) {
    if (before === offset && (kind === diff.EQUAL || !isBeforeText)) break
    const length = kind === diff.INSERT ? text.length : Math.min(text.length, offset - before)
    if (kind !== diff.INSERT) before += length
    if (kind !== diff.DELETE) after += length
    if (kind === diff.EQUAL && length < text.length) break
  }
  return after
}
