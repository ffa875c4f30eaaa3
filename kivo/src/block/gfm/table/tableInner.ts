import type { Engine, Path } from '../../../engine'
import { getBlock } from '../../../page/getBlock'
import type { TableRowState } from '../../../state/blockState'
import { Parent } from '../../base/parent'
import { LONG_TABLE, LongTable } from './longTable'
import type { TableRow } from './tableRow'

/** Rows by whose content a long table chooses its columns; they fill the first window. */
const FIRST_ROWS = 50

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

  load(rows: readonly TableRowState[]): void {
    if (rows.length >= LONG_TABLE)
      this.long = new LongTable(this.domNode, (element) => {
        const row = getBlock(element)
        if (row?.isParent()) row.ensureRendered()
        this.fitColumns()
      })
    this.loadChildren(rows)
  }

  /** The rows of a long table are drawn as they come near. */
  override ensureRendered(): void {
    if (!this.long) {
      super.ensureRendered()
      return
    }
    for (const row of this.nodes.slice(0, FIRST_ROWS)) row.ensureRendered()
    this.fitColumns()
  }

  /** To be called when there may be more columns, or fewer. */
  fitColumns(): void {
    this.nameHeader()
    this.long?.fitColumns(this.nodes.slice(0, FIRST_ROWS).map(({ domNode }) => domNode))
  }

  protected override placeElement(element: HTMLElement, before: HTMLElement | null): void {
    this.long?.setApart(element)
    super.placeElement(element, before)
    if (element === this.domNode.firstElementChild) this.nameHeader()
  }

  protected override removeElement(element: HTMLElement): void {
    super.removeElement(element)
    this.nameHeader()
  }

  /** Whichever row is the first heads the columns, also for those who hear the table. */
  private nameHeader(): void {
    for (const [index, row] of this.nodes.slice(0, 2).entries())
      for (const { domNode } of row.children) domNode.role = index === 0 ? 'columnheader' : null
  }
}
