import type { Content } from '../block/base/content'
import { isTableCell } from '../selection/tableBlocks'
import type { TableState } from '../state/blockState'

/** Fills the cells of a table from the caret on, but for those that get nothing. The table grows if it has to. */
export function pasteCells(block: Content, { children: rows }: TableState): void {
  const cell = block.closestBlock('table.cell')
  const table = isTableCell(cell) ? cell.table : null
  if (!isTableCell(cell) || !table) return
  const { rowOffset, columnOffset } = cell
  const texts = rows.map(({ children }, row) =>
    children.map(
      ({ text }, column) =>
        text || (table.cellAt(rowOffset + row, columnOffset + column)?.firstChild?.text ?? ''),
    ),
  )
  table.fill(rowOffset, columnOffset, texts)
  const lastColumn = columnOffset + (texts.at(-1)?.length ?? 1) - 1
  const last = table.cellAt(rowOffset + texts.length - 1, lastColumn)?.firstChild
  last?.setCursor(last.text.length, last.text.length, true)
}
