import type { ResolvedTextSelection } from '../engine'
import { comparePaths, contentPath } from '../selection/state'
import type { TextPoint } from '../selection/types'
import type { SearchMatch } from './documentMatches'

/** Below zero when `a` comes first in the document. */
export const comparePoints = (a: TextPoint, b: TextPoint): number =>
  comparePaths(a.path, b.path) || a.offset - b.offset

export const startOf = ({ block, start }: SearchMatch): TextPoint => ({
  path: contentPath(block),
  offset: start,
})
export const endOf = ({ block, end }: SearchMatch): TextPoint => ({ path: contentPath(block), offset: end })

/** How many of the matches, which are in order, lie before some place; `isBefore` decides that for one match. */
export function countBefore(
  matches: readonly SearchMatch[],
  isBefore: (match: SearchMatch) => boolean,
): number {
  let low = 0
  let high = matches.length
  while (low < high) {
    const middle = (low + high) >> 1
    const match = matches[middle]
    if (match && isBefore(match)) low = middle + 1
    else high = middle
  }
  return low
}

export const isSameMatch = (a: SearchMatch | undefined, b: SearchMatch | undefined): boolean =>
  a !== undefined && a.block === b?.block && a.start === b.start && a.end === b.end

export function isSelected(
  match: SearchMatch | undefined,
  { anchor, focus }: ResolvedTextSelection,
): boolean {
  if (match?.block !== anchor.block || match.block !== focus.block) return false
  const [start, end] = [anchor.offset, focus.offset].sort((a, b) => a - b)
  return match.start === start && match.end === end
}
