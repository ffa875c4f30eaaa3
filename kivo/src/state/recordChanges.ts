import { sharedEnds } from '../utils/sharedEnds'
import type { BlockState } from './blockState'

/**
 * One difference between two lists of records: a record that leaves (`before` alone), one that comes (`after` alone) or
 * one that gives its place to another.
 */
interface RecordChange {
  /** Where it happens in a list to which all earlier changes have been applied. */
  readonly position: number
  readonly before?: BlockState
  readonly after?: BlockState
}

/** The changes that turn `before` into `after`. A record that did not change is the same object in both. */
export function* recordChanges(
  before: readonly BlockState[],
  after: readonly BlockState[],
): Generator<RecordChange> {
  const { start, tail } = sharedEnds(before, after)
  const [end, newEnd] = [before.length - tail, after.length - tail]
  const known = new Set(before.slice(start, end))
  const wanted = new Set(after.slice(start, newEnd))
  for (let old = start, position = start; old < end || position < newEnd; ) {
    const leaving = old < end ? before[old] : undefined
    const coming = position < newEnd ? after[position] : undefined
    if (leaving === coming) {
      old++
      position++
    } else if (leaving && coming && !wanted.has(leaving) && !known.has(coming)) {
      yield { position, before: leaving, after: coming }
      old++
      position++
    } else if (coming && !(leaving && known.has(coming))) {
      yield { position, after: coming }
      position++
    } else if (leaving) {
      yield { position, before: leaving }
      known.delete(leaving)
      old++
    }
  }
}
