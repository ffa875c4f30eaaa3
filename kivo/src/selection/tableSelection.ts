import type { Table } from '../block/gfm/table/table'
import type { TableBodyCell } from '../block/gfm/table/tableCell'
import { CLASS_NAMES } from '../config/classNames'
import { EVENT_KEYS } from '../config/constants'
import type { Engine, ResolvedTextSelection } from '../engine'
import type { SourceRange } from '../inline/token'
import { getBlock } from '../page/getBlock'
import type { TableState } from '../state/blockState'
import { takeKey } from '../utils/events'
import type { TableSelectionContext } from './resolved'
import type { Selection } from './selection'
import { cellsIn, isTableCell } from './tableBlocks'
import type { CellPoint } from './types'

/** Keys by which the caret leaves the cells at their start, and at their end. */
const BACKWARD: ReadonlySet<string> = new Set(['ArrowLeft', 'ArrowUp', 'Home', 'PageUp'])
const FORWARD: ReadonlySet<string> = new Set([
  'ArrowRight',
  'ArrowDown',
  'End',
  'PageDown',
  'Tab',
  'Enter',
  'Escape',
])
/** After these it stays there; the others go on from there. */
const STAYING: ReadonlySet<string> = new Set(['ArrowLeft', 'ArrowRight'])

const SELECTED = CLASS_NAMES.PK_TABLE_CELL_SELECTED
const {
  PK_TABLE_CELL_BORDER_TOP: TOP,
  PK_TABLE_CELL_BORDER_RIGHT: RIGHT,
  PK_TABLE_CELL_BORDER_BOTTOM: BOTTOM,
  PK_TABLE_CELL_BORDER_LEFT: LEFT,
} = CLASS_NAMES

/** Whole cells of one table, selected by dragging from one into another or by select-all. */
export class TableRectSelection {
  /** The cell in which the mouse went down, while it is held; the drag selects cells once it has left this one. */
  private drag: { readonly table: Table; readonly cell: TableBodyCell; hasLeft: boolean } | null = null

  constructor(
    private readonly kivo: Engine,
    private readonly selection: Selection,
  ) {
    const { eventCenter, domNode } = kivo
    eventCenter.attachDOMEvent(domNode, 'mousedown', (event: MouseEvent) => this.press(event))
    eventCenter.attachDOMEvent(document, 'mousemove', (event: MouseEvent) => this.move(event))
    eventCenter.attachDOMEvent(document, 'mouseup', () => this.release())
    eventCenter.attachDOMEvent(domNode, 'keydown', (event: KeyboardEvent) => this.leadOut(event), true)
  }

  get isDragged(): boolean {
    return this.drag?.hasLeft === true
  }

  get hasSelection(): boolean {
    return this.current !== null
  }

  isWholeTableSelected(): boolean {
    if (!this.current) return false
    const { table, range } = this.current
    const isFromStart = range.startRow === 0 && range.startColumn === 0
    return isFromStart && range.endRow === table.rowCount - 1 && range.endColumn === table.columnCount - 1
  }

  selectTable(table: Table): void {
    this.select(table, { row: 0, column: 0 }, { row: table.rowCount - 1, column: table.columnCount - 1 })
  }

  selectWholeTable(): void {
    if (this.current) this.selectTable(this.current.table)
  }

  /** Selects the cells from that of one text to that of another, as a drag does; false where these are none of one table. */
  selectBetween({ anchor, focus }: ResolvedTextSelection): boolean {
    const [first, last] = [anchor.block.parent, focus.block.parent]
    if (!isTableCell(first) || !isTableCell(last) || !first.table || first.table !== last.table) return false
    this.select(first.table, placeOf(first), placeOf(last))
    return true
  }

  selectSingleCell(cell: TableBodyCell): void {
    if (cell.table) this.select(cell.table, placeOf(cell), placeOf(cell))
  }

  /** The selected cells as a table of their own, whose first row is the header. */
  getStateForCopy(): TableState | null {
    if (!this.current) return null
    const { table, range } = this.current
    return table.getSubTableState(range.startRow, range.startColumn, range.endRow, range.endColumn)
  }

  /** True when there was anything in the cells. */
  emptySelectedCells(): boolean {
    if (!this.current) return false
    const { table, range } = this.current
    const empty = cellsIn(table, range).map((cells) => cells.map(() => ''))
    return table.fill(range.startRow, range.startColumn, empty)
  }

  /** Empties the cells and puts the caret into the first one: pasted at once, their texts come back where they were. */
  clearSelectedCells(): void {
    const first = this.current?.firstCell.firstChild
    this.emptySelectedCells()
    first?.setCursor(0, 0, true)
  }

  /** Leaves the caret in the cell where the selection began. */
  clear(): void {
    if (this.hasSelection) this.selection.leaveObject()
  }

  /** Gives the caret to the cell where the selection began. Returns the text that is to be replaced there: of a single cell. */
  enterText(): SourceRange {
    const { anchorCell, focusCell } = this.current ?? {}
    const content = anchorCell?.firstChild
    const end = content?.text.length ?? 0
    content?.setCursor(end, end, true)
    return { start: anchorCell === focusCell ? 0 : end, end }
  }

  /** Selects the text that is to be replaced, for what is typed next. */
  selectText(): void {
    const content = this.current?.anchorCell.firstChild
    const { start, end } = this.enterText()
    content?.setCursor(start, end, true)
  }

  /** Cells far in a long table have no elements yet, and are marked when they come near. */
  mark({ table, range }: TableSelectionContext): void {
    for (let row = range.startRow; row <= range.endRow; row++) {
      if (!table.rows[row]?.hasElement) continue
      for (let column = range.startColumn; column <= range.endColumn; column++) {
        const classList = table.cellAt(row, column)?.domNode.classList
        classList?.add(SELECTED)
        classList?.toggle(TOP, row === range.startRow)
        classList?.toggle(BOTTOM, row === range.endRow)
        classList?.toggle(LEFT, column === range.startColumn)
        classList?.toggle(RIGHT, column === range.endColumn)
      }
    }
  }

  unmark(): void {
    for (const cell of this.kivo.domNode.querySelectorAll(`.${SELECTED}`))
      cell.classList.remove(SELECTED, TOP, RIGHT, BOTTOM, LEFT)
  }

  private get current(): TableSelectionContext | null {
    return this.selection.tableContext
  }

  private select(table: Table, anchor: CellPoint, focus: CellPoint): void {
    this.selection.setSelection({ kind: 'table', tablePath: table.path, anchor, focus })
  }

  private press({ button, target }: MouseEvent): void {
    const cell = cellAround(target)
    // The menu of the right button is meant for what it is opened on.
    if (button === 2 && cell && this.isSelected(cell)) return
    this.clear()
    if (button === 2) return
    this.drag = cell?.table ? { table: cell.table, cell, hasLeft: false } : null
  }

  isSelected(cell: TableBodyCell): boolean {
    const { table, range } = this.current ?? {}
    return (
      table === cell.table &&
      range !== undefined &&
      cellsIn(table, range).some((cells) => cells.includes(cell))
    )
  }

  /** Released outside the table, a drag has selected nothing. */
  private release(): void {
    const { drag } = this
    this.drag = null
    const content = drag?.hasLeft && !this.hasSelection && !this.kivo.isReadOnly ? drag.cell.firstChild : null
    // Until the event is over, the browser selects text by itself, from where the drag began.
    if (content) setTimeout(() => content.setCursor(content.text.length, content.text.length, true))
  }

  /** Keys that move the caret go on from the selected cells, and what is typed goes into them. */
  private leadOut(event: KeyboardEvent): void {
    const { key, shiftKey, ctrlKey, metaKey } = event
    if (!this.current || this.kivo.isReadOnly || event.isComposing) return
    if ([...key].length === 1 && !ctrlKey && !metaKey) {
      this.selectText()
      return
    }
    const isBack = BACKWARD.has(key) || (key === EVENT_KEYS.Tab && shiftKey)
    if (!isBack && !FORWARD.has(key)) return
    const { table, range, firstCell } = this.current
    const cell = isBack ? firstCell : table.cellAt(range.endRow, range.endColumn)
    const content = cell?.firstChild
    const offset = isBack ? 0 : (content?.text.length ?? 0)
    content?.setCursor(offset, offset, true)
    if (STAYING.has(key)) takeKey(event)
  }

  private move({ target }: MouseEvent): void {
    const { drag } = this
    if (!drag) return
    const cell = cellAround(target)
    const isInside = cell?.table === drag.table
    if (isInside && cell !== drag.cell) drag.hasLeft = true
    if (!drag.hasLeft) return
    if (isInside && cell) this.select(drag.table, placeOf(drag.cell), placeOf(cell))
    else this.selection.clear()
  }
}

function cellAround(target: EventTarget | null): TableBodyCell | null {
  const element = target instanceof Element ? target.closest('td.pk-table-cell') : null
  const block = getBlock(element)
  return isTableCell(block) ? block : null
}

const placeOf = ({ rowOffset, columnOffset }: TableBodyCell): CellPoint => ({
  row: rowOffset,
  column: columnOffset,
})
