import { isUnwritten } from './blockBoundaries'
import type { BlockState } from './blockState'

/** Blocks in a new segment. Insertions may double it before it is cut. */
const SEGMENT_LENGTH = 32
/** A block with so much text is a segment by itself, so that edits beside it do not write it again. */
const LONG = 10_000

/** Markdown in pieces: a short text is one, and a long one has a piece for each of its segments. */
export type Pieces = readonly string[]

/** Neighbouring blocks and their Markdown. */
interface Segment {
  readonly states: readonly BlockState[]
  /** The block above, which decides how the first one is set off. */
  readonly previous: BlockState | undefined
  /** What else decides how the blocks are written. */
  readonly place: string
  /** The last block that is more than an empty line. */
  readonly last: BlockState | undefined
  readonly pieces: Pieces
}

/** `index` is the block's place in its sequence. */
type WriteBlock = (state: BlockState, previous: BlockState | undefined, index: number) => Pieces

/** The same Markdown behind `start`. */
export function writtenBehind(start: string, pieces: Pieces): Pieces {
  if (!start) return pieces
  const [first = ''] = pieces
  return pieces.length > 1 ? [start + first, ...pieces.slice(1)] : [start + first]
}

/**
 * Keeps the Markdown of documents in segments, for as long as their records live. After an edit only the segment of the
 * changed record is written again, at each level down to it; the others are known by the identity of theirs.
 */
export class WrittenSegments {
  private readonly byFirstState = new WeakMap<BlockState, Segment>()

  /** `areJoint` says whether how a block is written depends on the one below it: the two stand in one segment then. */
  constructor(private readonly areJoint: (state: BlockState, next: BlockState) => boolean = () => false) {}

  /**
   * The Markdown of a sequence of blocks, without pieces that are empty. `placeAt` names all that decides how the blocks
   * from an index on are written, apart from the blocks themselves.
   */
  piecesOf(
    states: readonly BlockState[],
    write: WriteBlock,
    placeAt: (index: number) => string = () => '',
  ): Pieces {
    const pieces: string[] = []
    let previous: BlockState | undefined
    for (let start = 0; start < states.length; ) {
      const segment = this.segmentAt(states, start, previous, write, placeAt(start))
      for (const piece of segment.pieces) pieces.push(piece)
      previous = segment.last
      start += segment.states.length
    }
    return pieces
  }

  /** The same for a part of a block. Only what is long is worth remembering. */
  piecesOfPart(states: readonly BlockState[], write: WriteBlock, placeAt: (index: number) => string): Pieces {
    return states.length > SEGMENT_LENGTH
      ? this.piecesOf(states, write, placeAt)
      : writeSegment(states, 0, undefined, write, '').pieces
  }

  private segmentAt(
    states: readonly BlockState[],
    start: number,
    previous: BlockState | undefined,
    write: WriteBlock,
    place: string,
  ): Segment {
    const first = states[start]
    const known = first && this.byFirstState.get(first)
    if (
      known?.previous === previous &&
      known?.place === place &&
      known.states.every((state, index) => state === states[start + index]) &&
      !this.isJointBelow(states, start + known.states.length)
    )
      return known

    const longest = start + (known ? 2 * SEGMENT_LENGTH : SEGMENT_LENGTH)
    let end = start + 1
    while (
      this.isJointBelow(states, end) ||
      (end < Math.min(longest, states.length) && !isLong(states[end - 1]) && !this.beginsSegment(states[end]))
    )
      end++
    const segment = writeSegment(states.slice(start, end), start, previous, write, place)
    if (first) this.byFirstState.set(first, segment)
    return segment
  }

  private isJointBelow(states: readonly BlockState[], index: number): boolean {
    const [above, state] = [states[index - 1], states[index]]
    return above !== undefined && state !== undefined && this.areJoint(above, state)
  }

  private readonly beginsSegment = (state: BlockState | undefined) =>
    state !== undefined && (isLong(state) || this.byFirstState.has(state))
}

const isLong = (state: BlockState | undefined): boolean =>
  state !== undefined && 'text' in state && state.text.length > LONG

function writeSegment(
  states: readonly BlockState[],
  start: number,
  previous: BlockState | undefined,
  write: WriteBlock,
  place: string,
): Segment {
  let last = previous
  let texts: string[] = []
  const pieces: string[] = []
  const endPiece = () => {
    // If they were added up with `+`, the browser would keep all of them for as long as the sum.
    if (texts.length > 0) pieces.push(texts.join(''))
    texts = []
  }
  for (const [index, state] of states.entries()) {
    // An empty paragraph would only add to the blank lines around it.
    if (isUnwritten(state)) continue
    const written = write(state, last, start + index)
    last = state
    const [text] = written
    if (written.length < 2) {
      if (text) texts.push(text)
      continue
    }
    endPiece()
    for (const piece of written) if (piece) pieces.push(piece)
  }
  endPiece()
  return { states, previous, place, last, pieces }
}
