import { isBlankParagraph } from './blockBoundaries'
import type { BlockState } from './blockState'

/** Blocks in a new segment. Insertions may double it before it is cut. */
const SEGMENT_LENGTH = 32

/** Neighbouring top-level blocks and their Markdown. */
interface Segment {
  readonly states: readonly BlockState[]
  /** The block above, which decides how the first one is set off. */
  readonly previous: BlockState | undefined
  /** The last block that is more than an empty line. */
  readonly last: BlockState | undefined
  readonly text: string
}

type WriteBlock = (state: BlockState, previous: BlockState | undefined) => string

/**
 * Keeps the Markdown of documents in segments, for as long as their records live. After an edit only the segment of the
 * changed record is written again; the others are known by the identity of theirs.
 */
export class WrittenSegments {
  private readonly byFirstState = new WeakMap<BlockState, Segment>()

  /** The texts of the segments that have any, in order. */
  textsOf(states: readonly BlockState[], write: WriteBlock): string[] {
    const texts: string[] = []
    let previous: BlockState | undefined
    for (let start = 0; start < states.length; ) {
      const segment = this.segmentAt(states, start, previous, write)
      if (segment.text) texts.push(segment.text)
      previous = segment.last
      start += segment.states.length
    }
    return texts
  }

  private segmentAt(
    states: readonly BlockState[],
    start: number,
    previous: BlockState | undefined,
    write: WriteBlock,
  ): Segment {
    const first = states[start]
    const known = first && this.byFirstState.get(first)
    if (
      known?.previous === previous &&
      known?.states.every((state, index) => state === states[start + index])
    )
      return known

    const longest = start + (known ? 2 * SEGMENT_LENGTH : SEGMENT_LENGTH)
    let end = start + 1
    while (end < Math.min(longest, states.length) && !this.beginsSegment(states[end])) end++
    const segment = writeSegment(states.slice(start, end), previous, write)
    if (first) this.byFirstState.set(first, segment)
    return segment
  }

  private readonly beginsSegment = (state: BlockState | undefined) =>
    state !== undefined && this.byFirstState.has(state)
}

function writeSegment(
  states: readonly BlockState[],
  previous: BlockState | undefined,
  write: WriteBlock,
): Segment {
  let last = previous
  let text = ''
  for (const state of states) {
    // An empty paragraph would only add to the blank lines around it.
    if (isBlankParagraph(state)) continue
    text += write(state, last)
    last = state
  }
  return { states, previous, last, text }
}
