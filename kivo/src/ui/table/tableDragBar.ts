import type { TableBodyCell } from '../../block/gfm/table/tableCell'
import type { Kivo } from '../../kivo'
import { referenceTo } from '../../selection/cursorCoords'
import { isTableCell } from '../../selection/tableBlocks'
import { isRightToLeft } from '../../utils/dom'
import { BaseFloat } from '../base/baseFloat'
import { group } from '../base/controls'
import { type Drag, HoldGesture, onHover, type PointerPlace } from '../base/pointer'
import { type BarType, TableDrag } from './tableDrag'

/** How many pixels below or beside a table the pointer calls up the handle. */
const OFFSET = 20

/** A wide table scrolls sideways, and shows only a part of the cells at its edges. */
function visibleRect({ domNode, table }: TableBodyCell): DOMRect {
  const { x, y, right, height } = domNode.getBoundingClientRect()
  const edges = table?.domNode.getBoundingClientRect()
  const left = Math.max(x, edges?.left ?? x)
  return new DOMRect(left, y, Math.min(right, edges?.right ?? right) - left, height)
}

/** The handle below a column or beside a row. A click opens its menu; held, it moves the column or row. */
export class TableDragBar extends BaseFloat {
  static readonly pluginName = 'tableDragBar'

  protected override readonly staysInDocument = true
  private readonly gesture: HoldGesture
  private served: { readonly cell: TableBodyCell; readonly barType: BarType } | null = null
  private drag: TableDrag | null = null

  constructor(kivo: Kivo) {
    super(kivo, 'pk-table-drag-bar', { offsetOptions: { mainAxis: 0 } })
    this.floatBox.classList.add('pk-table-drag-container')
    this.gesture = new HoldGesture(kivo, this.container, {
      click: () => this.openMenu(),
      hold: (press) => this.startDrag(press),
    })
    onHover(kivo, (place) => this.followPointer(place))
  }

  override destroy(): void {
    this.gesture.cancel()
    this.drag?.cancel()
    super.destroy()
  }

  /** Below a table people click to write there, and beside it they aim at the handle. */
  protected override get opensUnderPointer(): boolean {
    return this.served?.barType === 'bottom'
  }

  private followPointer(place: PointerPlace): void {
    if (this.isUnder(place)) return
    if (this.drag?.isUnderWay || this.kivo.isReadOnly || place.find(isTableCell)) {
      this.hide()
      return
    }
    const above = place.find(isTableCell, 0, -OFFSET)
    const isMirrored = isRightToLeft(this.kivo.domNode)
    const cell = above ?? place.find(isTableCell, isMirrored ? OFFSET : -OFFSET, 0)
    if (!cell) {
      this.hide()
      return
    }
    const barType = above ? 'bottom' : 'right'
    if (this.status && cell === this.served?.cell && barType === this.served.barType) return
    this.served = { cell, barType }
    // Over the scroll bar of a wide table, the handle would move a column for whoever wants to scroll.
    const figure = cell.table?.domNode
    const mainAxis = above && figure ? figure.offsetHeight - figure.clientHeight : 0
    const placement = isMirrored && !above ? 'left' : barType
    this.options = { ...this.options, placement, offsetOptions: { mainAxis } }
    this.container.dataset.drag = barType
    group('button', this.t(above ? 'Columns' : 'Rows'), this.container)
    this.show({ contextElement: cell.domNode, getBoundingClientRect: () => visibleRect(cell) }, cell)
  }

  private openMenu(): void {
    if (!this.served) return
    const { cell: block, barType } = this.served
    // The handle hides when the pointer moves on to the menu.
    const reference = referenceTo(this.container.getBoundingClientRect())
    this.kivo.eventCenter.emit('kivo-table-bar', { reference, tableInfo: { barType }, block })
  }

  private startDrag(press: MouseEvent): Drag | null {
    const table = this.served?.cell.table
    if (!this.served || !table?.outMostBlock) return null
    this.drag = new TableDrag(table, this.served.cell, this.served.barType, press, () => this.hide())
    return this.drag
  }
}
