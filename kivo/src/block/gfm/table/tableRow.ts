/*
 * Shows a table row as a tr; create loads its cells from the state, and getState asks the cells
 * for theirs, as the row keeps no copy of them.
 */
import type { Engine } from '../../../engine'
import type { TableRowState } from '../../../state/blockState'
import { Block } from '../../base/block'
import type { TableBodyCell } from './tableCell'

export class TableRow extends Block<TableBodyCell> {
  static readonly blockName = 'table.row'

  static create(kivo: Engine, state: TableRowState): TableRow {
    const row = new TableRow(kivo, 'tr', 'pk-table-row')
    row.loadChildren(state.children)
    return row
  }

  override getState(): TableRowState {
    return { name: 'table.row', children: this.map((cell) => cell.getState()) }
  }
}
