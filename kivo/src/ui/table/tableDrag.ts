import { createBlock } from '../../block/base/blockTypes'
import type { Table } from '../../block/gfm/table/table'
import type { TableBodyCell } from '../../block/gfm/table/tableCell'
import type { TableRow } from '../../block/gfm/table/tableRow'
import { keepingSelection } from '../../commands/keepingSelection'
import { isTable, isTableCell } from '../../selection/tableBlocks'
import { isRightToLeft } from '../../utils/dom'
import type { Drag } from '../base/pointer'

/** Where the handle stands: below the table it moves a column, beside it a row. */
export type BarType = 'bottom' | 'right'

/** Pixels that the pointer has to travel before anything moves. */
const THRESHOLD = 5
/** Milliseconds in which what was dropped slides to its place. */
const COMMIT_DELAY = 300

/** A column or a row as it is seen. */
interface Lane {
  readonly elements: readonly HTMLElement[]
  /** Its width or height. */
  readonly size: number
}

/** The place that the lane at `index` takes: its neighbour's after half its own size, and one more for each lane after that. */
export function targetIndex(sizes: readonly number[], index: number, offset: number): number {
  const step = Math.sign(offset)
  let target = index
  let left = Math.abs(offset) - Math.floor((sizes[index] ?? 0) / 2)
  while (step !== 0 && left >= 0 && sizes[target + step] !== undefined) {
    target += step
    left -= sizes[target] ?? 0
  }
  return target
}

const sum = (sizes: readonly number[]): number => sizes.reduce((total, size) => total + size, 0)

/** A column or row on its way to another place. Only the page changes until it has been dropped. */
export class TableDrag implements Drag {
  /** From the first move to the change of the document. */
  isUnderWay = false
  private readonly lanes: readonly Lane[]
  private readonly sizes: readonly number[]
  /** Where the columns go on: -1 when they do to the left. */
  private readonly side: 1 | -1
  /** The dragged one among the lanes, and where it would go. */
  private readonly index: number
  private target: number
  /** The table may be scrolled meanwhile. */
  private readonly origin: DOMRect
  private commitTimer: number | undefined

  constructor(
    private readonly table: Table,
    private readonly cell: TableBodyCell,
    private readonly barType: BarType,
    private readonly press: MouseEvent,
    private readonly onStart: () => void,
  ) {
    const [first, last] = nearRows(table, cell.rowOffset)
    const rows = table.rows.slice(first, last + 1)
    this.lanes = barType === 'right' ? rows.map(rowLane) : columnLanes(rows)
    this.sizes = this.lanes.map(({ size }) => size)
    this.side = barType === 'bottom' && isRightToLeft(table.domNode) ? -1 : 1
    this.index = barType === 'right' ? cell.rowOffset - first : cell.columnOffset
    this.target = this.index
    this.origin = this.place
  }

  move({ clientX, clientY }: MouseEvent): void {
    const { press, sizes, index, side, origin, place } = this
    const offset =
      this.barType === 'bottom'
        ? side * (clientX - press.clientX - (place.left - origin.left))
        : clientY - press.clientY - (place.top - origin.top)
    if (!this.isUnderWay) {
      if (Math.abs(offset) < THRESHOLD) return
      this.isUnderWay = true
      this.onStart()
    }
    this.target = targetIndex(sizes, index, offset)
    // What sticks out of the table is cut off.
    const shown = Math.max(-sum(sizes.slice(0, index)), Math.min(offset, sum(sizes.slice(index + 1))))
    this.draw(shown, `pk-drag-cell pk-drag-${this.barType}`)
  }

  drop(): void {
    if (!this.isUnderWay) return
    const { sizes, index, target } = this
    const offset = target > index ? sum(sizes.slice(index + 1, target + 1)) : -sum(sizes.slice(target, index))
    this.draw(offset, 'pk-cell-transform')
    const finish = (): void => {
      this.cancel()
      this.commit(target - index)
    }
    this.table.kivo.editor.finishDrop = finish
    this.commitTimer = window.setTimeout(finish, COMMIT_DELAY)
  }

  cancel(): void {
    clearTimeout(this.commitTimer)
    this.table.kivo.editor.finishDrop = null
    this.isUnderWay = false
    for (const { elements } of this.lanes) for (const element of elements) this.style(element, '', '')
  }

  /** Of the table, whatever is dragged in it. */
  private get place(): DOMRect {
    const { domNode } = this.table
    return (domNode.querySelector('table') ?? domNode).getBoundingClientRect()
  }

  private draw(offset: number, draggedClasses: string): void {
    const { index, target } = this
    const size = this.sizes[index] ?? 0
    const translate = this.barType === 'bottom' ? 'translateX' : 'translateY'
    for (const [place, { elements }] of this.lanes.entries()) {
      const isPassed = (place - index) * (place - target) <= 0
      const shift = place === index ? offset : isPassed ? Math.sign(index - target) * size : 0
      const classes = place === index ? draggedClasses : 'pk-cell-transform'
      for (const element of elements) this.style(element, classes, `${translate}(${this.side * shift}px)`)
    }
  }

  private style(element: HTMLElement, classes: string, transform: string): void {
    for (const name of ['pk-cell-transform', 'pk-drag-cell', `pk-drag-${this.barType}`])
      element.classList.toggle(name, classes.includes(name))
    element.style.transform = transform
    if (element.style.length === 0) element.removeAttribute('style')
  }

  private commit(distance: number): void {
    const { table, cell } = this
    if (distance === 0 || !cell.outMostBlock || table.kivo.isReadOnly) return
    // Where the selected cells are, others may come.
    table.kivo.editor.selection.table.clear()
    table.kivo.transact(() => {
      if (this.barType === 'bottom') moveColumn(table, cell.columnOffset, cell.columnOffset + distance)
      else moveRow(table, cell.rowOffset, cell.rowOffset + distance)
    })
  }
}

/** The rows around one that lie within a window's height of the window: a table may have thousands. */
function nearRows({ rows }: Table, around: number): [first: number, last: number] {
  const isNear = (row: TableRow | undefined): boolean => {
    const rect = row?.domNode.getBoundingClientRect()
    return rect !== undefined && rect.bottom > -window.innerHeight && rect.top < 2 * window.innerHeight
  }
  let [first, last] = [around, around]
  while (isNear(rows[first - 1])) first--
  while (isNear(rows[last + 1])) last++
  return [first, last]
}

const rowLane = ({ domNode }: TableRow): Lane => ({
  elements: [domNode],
  size: domNode.getBoundingClientRect().height,
})

const columnLanes = (rows: readonly TableRow[]): Lane[] =>
  rows.at(-1)?.map(({ domNode }, column) => ({
    elements: rows.flatMap((row) => row.find(column)?.domNode ?? []),
    size: domNode.getBoundingClientRect().width,
  })) ?? []

function moveRow({ rows, kivo }: Table, from: number, to: number): void {
  const row = rows[from]
  const { parent } = row ?? {}
  const move = (): void => {
    if (parent) row?.insertInto(parent, rows[to > from ? to + 1 : to])
  }
  if (row?.domNode.contains(document.getSelection()?.anchorNode ?? null)) keepingSelection(kivo, move)
  else move()
}

/** A new table takes the place of the old one; the caret stays in its text. */
function moveColumn(table: Table, from: number, to: number): void {
  const { kivo } = table
  const moved = <T>(items: readonly T[]): T[] =>
    items.toSpliced(from, 1).toSpliced(to, 0, ...items.slice(from, from + 1))
  const selection = kivo.editor.selection.getTextSelection()
  const cell = selection?.anchor.block.closestBlock('table.cell')
  const caret = isTableCell(cell) && cell.table === table ? cell : null
  const [row, column] = caret?.row ? [caret.rowOffset, moved(caret.row.children).indexOf(caret)] : [-1, -1]

  const children = table.getState().children.map((each) => ({ ...each, children: moved(each.children) }))
  const made = table.replaceWith(createBlock(kivo, { name: 'table', children }))
  if (!selection || !isTable(made)) return
  const { anchor, focus, isSelectionInSameBlock } = selection
  const [start, end] = isSelectionInSameBlock ? [anchor.offset, focus.offset] : [0, 0]
  made.cellAt(row, column)?.firstChild?.setCursor(start, end, true)
}
