import type { CellAlignment } from '../../../config/blockKinds'
import type { Engine } from '../../../engine'
import {
  type BlockState,
  emptyStates,
  type TableCellState,
  type TableRowState,
  type TableState,
} from '../../../state/blockState'
import { namespace } from '../../../utils/logger'
import { Block, followRecords } from '../../base/block'
import { recordsAt } from '../../base/blockMoves'
import { createBlock } from '../../base/blockTypes'
import type { Content } from '../../base/content'
import type { Parent } from '../../base/parent'
import type { TableBodyCell } from './tableCell'
import { TableInner } from './tableInner'
import { TableRow } from './tableRow'

const log = namespace('table:')

const emptyCell = (align: CellAlignment): TableCellState => ({
  name: 'table.cell',
  meta: { align },
  text: '',
})

/**
 * A table, whose first row is the header. What adds or removes rows and columns returns the text in which the caret goes
 * on; null where nothing was changed.
 */
export class Table extends Block<TableInner> {
  static readonly blockName = 'table'

  static create(kivo: Engine, state: TableState): Table {
    const table = new Table(kivo)
    table.inner.loadChildren(state.children)
    return table
  }

  private readonly inner: TableInner

  constructor(kivo: Engine) {
    super(kivo, 'figure', 'pk-table')
    this.inner = new TableInner(kivo)
    this.append(this.inner)
  }

  get rows(): readonly TableRow[] {
    return this.inner.children
  }

  get rowCount(): number {
    return this.rows.length
  }

  get columnCount(): number {
    return this.rows[0]?.length() ?? 0
  }

  cellAt(row: number, column: number): TableBodyCell | null {
    return this.rows[row]?.find(column) ?? null
  }

  isEmpty(): boolean {
    return this.rows.every((row) => row.children.every((cell) => cell.firstChild?.text === ''))
  }

  override getState(): TableState {
    return { name: 'table', children: this.rows.map((row) => row.getState()) }
  }

  /** The cells between two corners as a table of their own. */
  getSubTableState(startRow: number, startColumn: number, endRow: number, endColumn: number): TableState {
    const between = <T>(items: readonly T[], a: number, b: number): readonly T[] =>
      items.slice(Math.max(0, Math.min(a, b)), Math.max(a, b) + 1)
    return {
      name: 'table',
      children: between(this.records, startRow, endRow).map((row) => {
        const children = between(row.children, startColumn, endColumn)
        // What is known of a whole row, such as its Markdown, is known by its record.
        return children.length === row.children.length ? row : { ...row, children }
      }),
    }
  }

  /** Adds an empty row, aligned like the header; at 0 it becomes the header. */
  insertRow(offset: number): Content | null {
    if (!this.kivo.canMutate) return null
    const cells = this.rows[0]?.map(({ align }) => emptyCell(align)) ?? []
    const row = TableRow.create(this.kivo, { name: 'table.row', children: cells })
    return this.inner.insertBefore(row, this.inner.find(offset)).firstContentInDescendant()
  }

  insertColumn(offset: number, align: CellAlignment = 'none'): Content | null {
    if (!this.kivo.canMutate) return null
    this.changeRows((cells) => cells.toSpliced(offset, 0, emptyCell(align)))
    return this.cellAt(0, offset)?.firstChild ?? null
  }

  removeRow(offset: number, count = 1): Content | null {
    if (!this.inner.find(offset) || !this.kivo.canMutate) return null
    if (count >= this.rowCount) return this.removeAll()
    const neighbour = this.inner.find(offset + count) ?? this.inner.find(offset - 1)
    this.replaceRows(this.records.toSpliced(offset, count))
    return neighbour?.firstContentInDescendant() ?? null
  }

  removeColumn(offset: number, count = 1): Content | null {
    if (!this.hasColumn(offset) || !this.kivo.canMutate) return null
    if (count >= this.columnCount) return this.removeAll()
    const neighbour = this.cellAt(0, offset + count) ?? this.cellAt(0, offset - 1)
    this.changeRows((cells) => cells.toSpliced(offset, count))
    return neighbour?.firstChild ?? null
  }

  /** Gives the cells from a place on these texts; true when any is new there. The table grows if it has to. */
  fill(row: number, column: number, texts: readonly (readonly string[])[]): boolean {
    if (!this.kivo.canMutate) return false
    const { records } = this
    const header = records[0]?.children ?? []
    const width = texts.reduce((most, cells) => Math.max(most, column + cells.length), header.length)
    const aligned = Array.from({ length: width }, (_, index) =>
      emptyCell(header[index]?.meta.align ?? 'none'),
    )
    const rows = Array.from({ length: Math.max(records.length, row + texts.length) }, (_, index) => {
      const record = records[index]
      const children = aligned.map((empty, offset) => {
        const cell = record?.children[offset] ?? empty
        const text = texts[index - row]?.[offset - column] ?? cell.text
        return text === cell.text ? cell : { ...cell, text }
      })
      const isSame = record && children.every((cell, offset) => cell === record.children[offset])
      return isSame ? record : ({ name: 'table.row', children } as const)
    })
    const isNew = rows.some((record, index) => record !== records[index])
    if (isNew) this.replaceRows(rows)
    return isNew
  }

  /** Aligns the cells of a column; those that are aligned so already lose their alignment. */
  alignColumn(offset: number, value: CellAlignment): void {
    if (!this.hasColumn(offset) || !this.kivo.canMutate) return
    this.changeRows((cells) =>
      cells.map((cell, column) =>
        column === offset ? { ...cell, meta: { align: cell.meta.align === value ? 'none' : value } } : cell,
      ),
    )
  }

  /** To be called when the text of a cell has been drawn. */
  makeRoom(cell: TableBodyCell): void {
    this.inner.makeRoom(cell)
  }

  override follow(before: BlockState, after: BlockState): boolean {
    const isFollowed = super.follow(before, after)
    this.inner.fitColumns()
    return isFollowed
  }

  protected override get body(): Parent {
    return this.inner
  }

  /** The rows as the document has them. */
  private get records(): readonly TableRowState[] {
    const records = recordsAt(this.transactions.candidateState, this.childrenPath)
    return records.flatMap((record) => (record.name === 'table.row' ? record : []))
  }

  private changeRows(change: (cells: readonly TableCellState[]) => readonly TableCellState[]): void {
    this.replaceRows(this.records.map((row) => ({ ...row, children: change(row.children) })))
  }

  /** With one operation: there may be thousands of rows. */
  private replaceRows(rows: readonly TableRowState[]): void {
    const { transactions, childrenPath, records } = this
    transactions.captureSelection()
    transactions.replaceRecordsOperation(childrenPath, records, rows)
    followRecords(this.inner, records, rows)
    this.inner.fitColumns()
  }

  private hasColumn(offset: number): boolean {
    const isThere = offset >= 0 && offset < this.columnCount
    if (!isThere) log.warn(`Column at ${offset} is not existed.`)
    return isThere
  }

  /** Without rows or columns there is no table. A block or a document that held nothing else keeps a paragraph. */
  private removeAll(): Content | null {
    if (this.isOnlyChild()) return this.replaceWith(createBlock(this.kivo, emptyStates.paragraph)).content
    const neighbour = this.nextContentInContext() ?? this.previousContentInContext()
    this.remove()
    return neighbour
  }
}
