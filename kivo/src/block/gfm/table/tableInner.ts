import type { Engine, Path } from '../../../engine'
import { Parent } from '../../base/parent'
import type { TreeNode } from '../../base/treeNode'
import { LONG_TABLE, LongTable } from './longTable'
import type { TableBodyCell } from './tableCell'
import type { TableRow } from './tableRow'

/** The element that lays the rows out. */
export class TableInner extends Parent<TableRow> {
  static readonly blockName = 'table.inner'

  private long: LongTable | null = null

  constructor(kivo: Engine) {
    super(kivo, 'table', 'pk-table-inner')
  }

  override get path(): Path {
    return this.parent?.path ?? []
  }

  override ensureRendered(): void {
    super.ensureRendered()
    this.fitColumns()
  }

  /** To be called when there may be more columns, or fewer. */
  fitColumns(): void {
    if (!this.hasElement) return
    this.nameHeader()
    this.long?.fitColumns(this.nodes)
  }

  /** To be called when the text of a cell has been drawn. */
  makeRoom(cell: TableBodyCell): void {
    this.long?.makeRoom(cell)
  }

  protected override get isLong(): boolean {
    return this.long !== null
  }

  protected override fillElement(element: HTMLElement): void {
    if (this.length() >= LONG_TABLE) this.long = new LongTable(element)
    super.fillElement(element)
  }

  protected override renderNear(rows: Iterable<Element>): void {
    super.renderNear(rows)
    this.fitColumns()
  }

  protected override placeElements(rows: readonly TreeNode[], before: TreeNode | null): void {
    super.placeElements(rows, before)
    this.nameHeader()
  }

  protected override removeElements(rows: readonly TreeNode[]): void {
    super.removeElements(rows)
    this.nameHeader()
  }

  /** Whichever row is the first heads the columns, also for those who hear the table. */
  private nameHeader(): void {
    for (const [index, row] of this.nodes.slice(0, 2).entries())
      for (const { domNode } of row.children) domNode.role = index === 0 ? 'columnheader' : null
  }
}
