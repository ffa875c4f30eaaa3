/*
 * Shows one table cell as a td with a single text in it, and keeps its meta, from which the
 * alignment goes to the element as a data attribute. The state enters through create and is read
 * back by getState; in between, followProperties takes over a new meta while the cell and its text
 * stay. Row, table and offsets are looked up through the parents at each call, so they follow the
 * cell when rows or columns move.
 */
import type { CellAlignment } from '../../../config/blockKinds'
import type { Engine } from '../../../engine'
import { isTable } from '../../../selection/tableBlocks'
import type { BlockState, TableCellState } from '../../../state/blockState'
import { Block } from '../../base/block'
import { TableCellContent } from '../../content/tableCellContent'
import type { Table } from './table'
import { TableRow } from './tableRow'

export class TableBodyCell extends Block<TableCellContent> {
  static readonly blockName = 'table.cell'

  static create(kivo: Engine, state: TableCellState): TableBodyCell {
    const cell = new TableBodyCell(kivo, state.meta)
    cell.append(new TableCellContent(kivo, state.text))
    return cell
  }

  private meta: TableCellState['meta']

  constructor(kivo: Engine, meta: TableCellState['meta']) {
    super(kivo, 'td', 'pk-table-cell')
    this.meta = meta
  }

  /** Null, like the table, once the cell has been removed. */
  get row(): TableRow | null {
    return this.parent instanceof TableRow ? this.parent : null
  }

  get table(): Table | null {
    const table = this.closestBlock('table')
    return isTable(table) ? table : null
  }

  get rowOffset(): number {
    // A cell without a row, or a row without a parent, gives -1, so callers must not use the
    // result as an index unchecked.
    return this.row?.parent?.offset(this.row) ?? -1
  }

  get columnOffset(): number {
    return this.row?.offset(this) ?? -1
  }

  get align(): CellAlignment {
    return this.meta.align
  }

  override getState(): TableCellState {
    return { name: 'table.cell', meta: this.meta, text: this.firstChild?.text ?? '' }
  }

  protected override followProperties(state: BlockState): boolean {
    if (state.name !== 'table.cell') return false
    this.showAlignment(state.meta)
    return true
  }

  private showAlignment(meta: TableCellState['meta']): void {
    this.meta = meta
    // A cell that has no element yet only keeps the meta; fillElement writes the alignment from it
    // later.
    if (this.hasElement) this.domNode.dataset.align = meta.align
  }

  protected override fillElement(element: HTMLElement): void {
    element.dataset.align = this.align
    super.fillElement(element)
  }
}
