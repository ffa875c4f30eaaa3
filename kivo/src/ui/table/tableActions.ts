import type { Content } from '../../block/base/content'
import type { Table } from '../../block/gfm/table/table'
import type { TableBodyCell } from '../../block/gfm/table/tableCell'
import { isRightToLeft } from '../../utils/dom'

/** What can be done to a table at one of its cells, by the name that the user reads. Each returns where the caret goes. */
const ACTIONS = {
  'Insert Row Above': (table, { rowOffset }) => table.insertRow(rowOffset),
  'Insert Row Below': (table, { rowOffset }) => table.insertRow(rowOffset + 1),
  'Remove Row': (table, { rowOffset }) => table.removeRow(rowOffset),
  'Insert Column Left': (table, { columnOffset }) =>
    table.insertColumn(columnOffset + (isRightToLeft(table.domNode) ? 1 : 0)),
  'Insert Column Right': (table, { columnOffset }) =>
    table.insertColumn(columnOffset + (isRightToLeft(table.domNode) ? 0 : 1)),
  'Remove Column': (table, { columnOffset }) => table.removeColumn(columnOffset),
} satisfies Record<string, (table: Table, cell: TableBodyCell) => Content | null>

export type TableAction = keyof typeof ACTIONS

export function runTableAction(cell: TableBodyCell, action: TableAction): void {
  const { table, kivo } = cell
  if (table?.outMostBlock) kivo.transact(() => ACTIONS[action](table, cell)?.setCursor(0, 0, true))
}
