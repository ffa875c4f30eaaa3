import type { Content } from '../block/base/content'
import { isTableCell } from '../selection/tableBlocks'
import type { TableState } from '../state/blockState'

/**
 * Fills the cells of a table from the caret on. The table grows if it has to. From a page, whose rows are often copied with the start of
 * the next, empty cells replace only what is selected.
 */
export function pasteCells(block: Content, { children: rows }: TableState, isFromPage: boolean): void {
  const cell = block.closestBlock('table.cell')
  const table = isTableCell(cell) ? cell.table : null
  if (!isTableCell(cell) || !table) return
  const { rowOffset, columnOffset } = cell
  const { endRow = -1, endColumn = -1 } = block.kivo.editor.selection.tableContext?.range ?? {}
  const texts = rows.map(({ children }, row) =>
    children.map(({ text }, column) => {
      const isSelected = rowOffset + row <= endRow && columnOffset + column <= endColumn
      const before = table.cellAt(rowOffset + row, columnOffset + column)?.firstChild?.text
      return text || (isFromPage && !isSelected && before) || ''
    }),
  )
  table.fill(rowOffset, columnOffset, texts)
  const lastColumn = columnOffset + (texts.at(-1)?.length ?? 1) - 1
  const last = table.cellAt(rowOffset + texts.length - 1, lastColumn)?.firstChild
  last?.setCursor(last.text.length, last.text.length, true)
}
