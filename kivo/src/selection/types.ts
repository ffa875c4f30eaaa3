import type { Path } from '../engine'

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

export interface TextSelectionState {
  kind: 'text'
  anchor: TextPoint
  focus: TextPoint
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
