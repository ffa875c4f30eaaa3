import type { Path } from '../engine'
import type { SourceRange } from '../inline/token'

export const SelectionType = { TEXT: 'text', TABLE: 'table', IMAGE: 'image' } as const
export type SelectionType = (typeof SelectionType)[keyof typeof SelectionType]

export const SelectionDirection = { NONE: 'none', FORWARD: 'forward', BACKWARD: 'backward' } as const
export type SelectionDirection = (typeof SelectionDirection)[keyof typeof SelectionDirection]

/** A place in a content block's text, in UTF-16 units, never inside a surrogate pair. */
export interface TextPoint {
  path: Path
  offset: number
}

export interface CellPoint {
  row: number
  column: number
}

/** A closing mark that waits to be typed over, with what it closes: null once that is gone. */
export interface AddedCloser {
  readonly open: SourceRange | null
  readonly close: SourceRange
  /**
   * How it came, which decides whether it stays:
   * - "added": its author has typed the opening mark. It goes when the caret leaves the two.
   * - "accepted": like that, but the caret has stepped over it, or Enter has given it a line of its own. It stays.
   * - "format": a command has written both. They stay around a text, where they are read.
   * - "old format": both are the author's own, and wait like those of a command for the next word of their format.
   * - "last line": the author has typed what ends the block, such as the line "```". It goes once the block is left.
   */
  readonly kind: 'added' | 'accepted' | 'format' | 'old format' | 'last line'
}

/** The closers of a text that wait to be typed over. */
export interface AddedClosersState {
  readonly path: Path
  readonly closers: readonly AddedCloser[]
}

export interface TextSelectionState {
  kind: 'text'
  anchor: TextPoint
  focus: TextPoint
  /** Only undo and redo bring them back. */
  closers?: AddedClosersState
}

export interface ImageSelectionState {
  kind: 'image'
  path: Path
  range: { start: number; end: number }
  raw: string
}

export interface TableSelectionState {
  kind: 'table'
  tablePath: Path
  anchor: CellPoint
  focus: CellPoint
}

/**
 * The one form in which a selection leaves the engine: plain data that survives JSON, is checked before every use and
 * fails quietly when the document no longer fits it.
 */
export type SelectionState = TextSelectionState | ImageSelectionState | TableSelectionState
