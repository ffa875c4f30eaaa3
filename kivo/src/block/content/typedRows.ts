import { emptyStates } from '../../state/blockState'
import { takeKey } from '../../utils/events'
import { alignmentsIn, columnsOf, tableCells } from '../../utils/markdown/tables'
import type { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import type { Table } from '../gfm/table/table'
import { isTable, isTableCell } from '../gfm/table/tableKinds'
import type { ParagraphContent } from './paragraphContent'
import type { TableCellContent } from './tableCellContent'

// Who goes on typing a table as it stands in a file gets that table: the line of dashes aligns its columns, and each line of
// cells is a row.

/** Enter behind a line that was typed into an empty row; false for any other text. */
export function takeRow(content: TableCellContent, event: KeyboardEvent): boolean {
  const { table, text, kivo, parent: cell } = content
  const place = isTableCell(cell) ? cell.rowOffset : -1
  const isAlone = table.rows[place]?.children.every(({ firstChild }, column) =>
    column === 0 ? firstChild === content : !firstChild?.text,
  )
  if (!isAlone || !isRow(text)) return false
  takeKey(event)
  kivo.editor.transactions.isolate()
  const alignment = place === 1 && table.rowCount === 2 ? alignmentsIn(text) : null
  if (alignment?.length === table.columnCount) {
    table.fill(place, 0, [['']])
    for (const [column, align] of alignment.entries())
      if (table.cellAt(0, column)?.align !== align) table.alignColumn(column, align)
    table.cellAt(place, 0)?.firstChild?.setCursor(0, 0, true)
  } else {
    table.fill(place, 0, [cellsOf(table, text)])
    goOnBelow(table, place)
  }
  return true
}

/** The same for a line right below a table that has its columns: it adds a row. */
export function addRow({ block, text, kivo }: ParagraphContent, event: KeyboardEvent): boolean {
  const { prev: table } = block
  if (!isTable(table) || !isRow(text) || columnsOf(text) > table.columnCount) return false
  takeKey(event)
  kivo.editor.transactions.isolate()
  table.fill(table.rowCount, 0, [cellsOf(table, text)])
  block.remove()
  goOnBelow(table, table.rowCount - 1)
  return true
}

const isRow = (text: string): boolean => /^ {0,3}\|(?:\\[^\n]|[^\\\n])*\|[ \t]*$/.test(text)

const cellsOf = (table: Table, line: string): readonly string[] =>
  tableCells(line, table.columnCount).map(({ text }) => text)

/** In the next row, or in a paragraph of its own. */
function goOnBelow(table: Table, row: number): void {
  const below = table.cellAt(row + 1, 0) ?? paragraphBelow(table)
  below?.firstContentInDescendant()?.setCursor(0, 0, true)
}

const paragraphBelow = (table: Table): Block | undefined =>
  table.parent?.insertAfter(createBlock(table.kivo, emptyStates.paragraph), table)
