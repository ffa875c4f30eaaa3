import type { Engine } from '../engine'
import type { TableSelectionContext } from '../selection/resolved'

/** Empties the selected cells, or takes them out when they are empty already. A table selected whole goes with its texts. */
export function cutCells(kivo: Engine, selected: TableSelectionContext): void {
  const { table } = kivo.editor.selection
  const rows = table.getStateForCopy()?.children ?? []
  const isEmpty = rows.every(({ children }) => children.every(({ text }) => text === ''))
  const { hasAllRows, hasAllColumns } = extentOf(selected)
  if (!(isEmpty || (hasAllRows && hasAllColumns)) || !removeCells(kivo, selected)) table.clearSelectedCells()
}

/** What Backspace and Delete do: the first press empties the cells, which stay selected for the next one. */
export function deleteCells(kivo: Engine, selected: TableSelectionContext): void {
  const { table } = kivo.editor.selection
  if (!table.emptySelectedCells() && !removeCells(kivo, selected)) table.clear()
}

/** Takes out whole rows or whole columns; false when the cells are neither. */
function removeCells(kivo: Engine, selected: TableSelectionContext): boolean {
  const { table, range } = selected
  const { hasAllRows, hasAllColumns } = extentOf(selected)
  if (!hasAllRows && !hasAllColumns) return false
  kivo.editor.selection.clear()
  const caret = hasAllColumns
    ? table.removeRow(range.startRow, range.endRow - range.startRow + 1)
    : table.removeColumn(range.startColumn, range.endColumn - range.startColumn + 1)
  caret?.setCursor(0, 0, true)
  return true
}

const extentOf = ({ table, range }: TableSelectionContext) => ({
  hasAllRows: range.startRow === 0 && range.endRow === table.rowCount - 1,
  hasAllColumns: range.startColumn === 0 && range.endColumn === table.columnCount - 1,
})
