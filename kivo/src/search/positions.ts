/*
 * Turns the ends of a search match into points that can be put in document order, and tells
 * whether two matches, or a match and a selection, cover the same characters.
 */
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

export const isSameMatch = (a: SearchMatch | undefined, b: SearchMatch | undefined): boolean =>
  a !== undefined && a.block === b?.block && a.start === b.start && a.end === b.end

export function isSelected(
  match: SearchMatch | undefined,
  { anchor, focus }: ResolvedTextSelection,
): boolean {
  if (match?.block !== anchor.block || match.block !== focus.block) return false
  // A selection made backwards has its focus before its anchor: anchor 5 and focus 2 become 2 and
  // 5, which is how a match is written.
  const [start, end] = [anchor.offset, focus.offset].sort((a, b) => a - b)
  return match.start === start && match.end === end
}
