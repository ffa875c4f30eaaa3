/*
 * Tells tables and their cells from other blocks by block name, turns two corner cells into the
 * rectangle between them, and reads its cells from the table row by row.
 */
import type { Table } from '../block/gfm/table/table'
import type { TableBodyCell } from '../block/gfm/table/tableCell'
import type { BlockNode } from '../engine'
import type { CellPoint } from './types'

export const isTable = (block: BlockNode | null | undefined): block is Table => block?.blockName === 'table'

export const isTableCell = (block: BlockNode | null | undefined): block is TableBodyCell =>
  block?.blockName === 'table.cell'

/** A rectangle of cells, both corners included. */
export interface CellRange {
  readonly startRow: number
  readonly endRow: number
  readonly startColumn: number
  readonly endColumn: number
}

/**
 * The corners may come in either order: row 2, column 0 and row 0, column 1 give rows 0 to 2 and
 * columns 0 to 1.
 */
export const rangeBetween = (a: CellPoint, b: CellPoint): CellRange => ({
  startRow: Math.min(a.row, b.row),
  endRow: Math.max(a.row, b.row),
  startColumn: Math.min(a.column, b.column),
  endColumn: Math.max(a.column, b.column),
})

/** The cells of a rectangle, by rows. */
export const cellsIn = (table: Table, range: CellRange): (readonly TableBodyCell[])[] =>
  table.rows
    .slice(range.startRow, range.endRow + 1)
    .map(({ children }) => children.slice(range.startColumn, range.endColumn + 1))
