import type { Content } from '../block/base/content'
import { isTableCell } from '../selection/tableBlocks'
import type { TableState } from '../state/blockState'

/** Fills the cells of a table from the caret on. The table grows if it has to. */
export function pasteCells(block: Content, { children: rows }: TableState): void {
  const cell = block.closestBlock('table.cell')
  const table = isTableCell(cell) ? cell.table : null
  if (!isTableCell(cell) || !table) return
  const { rowOffset, columnOffset } = cell
  const columns = Math.max(...rows.map(({ children }) => children.length))
  while (table.rowCount < rowOffset + rows.length) table.insertRow(table.rowCount)
  while (table.columnCount < columnOffset + columns) table.insertColumn(table.columnCount)

  let last = block
  for (const [row, { children }] of rows.entries())
    for (const [column, { text }] of children.entries()) {
      const target = table.cellAt(rowOffset + row, columnOffset + column)?.firstChild
      if (!target) continue
      target.text = text
      target.update()
      last = target
    }
  last.setCursor(last.text.length, last.text.length, true)
}
