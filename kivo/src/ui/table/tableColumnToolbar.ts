import { hide, type Middleware, offset, shift } from '@floating-ui/dom'
import type { TableBodyCell } from '../../block/gfm/table/tableCell'
import { findContentDOM } from '../../inline/pagePosition'
import type { Kivo } from '../../kivo'
import { isTableCell } from '../../selection/tableBlocks'
import { findScrollContainer } from '../../utils/dom'
import { BaseFloat, EDGE_PADDING, type FloatToolOptions } from '../base/baseFloat'
import { markPressed, toolButton, toolbar } from '../base/controls'
import { HOVER_INTERVAL, onHover, type PointerPlace, paced } from '../base/pointer'
import { runTableAction } from './tableActions'

/** How many pixels above a table the pointer calls up the toolbar. */
const OFFSET = 27
/** Milliseconds for which the pointer rests there before the toolbar opens. */
const REST = 150

const SERVED = 'pk-table-cell-served'

const ALIGNMENTS = [
  ['left', 'Align Left'],
  ['center', 'Align Center'],
  ['right', 'Align Right'],
] as const

const ACTIONS = [
  ['insert left', 'insert_left', 'Insert Column Left'],
  ['insert right', 'insert_right', 'Insert Column Right'],
  ['remove delete', 'delete', 'Remove Column'],
] as const

/** The header cell below a pointer that is between two blocks. Over a text, the pointer is meant for that text. */
function cellBelow(place: PointerPlace): TableBodyCell | null {
  return findContentDOM(place.target) || place.find(isTableCell) ? null : place.find(isTableCell, 0, OFFSET)
}

/** Above the column that the pointer rests over. It shows unasked, so it leaves all keys to the text. */
export class TableColumnToolbar extends BaseFloat {
  static readonly pluginName = 'tableColumnTools'

  private cell: TableBodyCell | null = null
  private resting = 0

  constructor(kivo: Kivo, options: FloatToolOptions = {}) {
    super(kivo, 'pk-table-column-tools', { placement: 'top', offsetOptions: { mainAxis: 0 }, ...options })
    this.floatBox.classList.add('pk-table-column-tools-container')
    const follow = paced((place) => this.status && this.followPointer(place), HOVER_INTERVAL)
    onHover(kivo, (place) => {
      if (!place.isOver(kivo.domNode) && !this.isUnder(place)) this.hide()
      follow(place)
      // A pointer that only passes on its way into the table must not call it up.
      clearTimeout(this.resting)
      if (!this.status && cellBelow(place))
        this.resting = window.setTimeout(() => this.followPointer(place), REST)
    })
  }

  protected override get opensUnderPointer(): boolean {
    return true
  }

  override hide(): void {
    if (this.status) this.mark(null)
    super.hide()
  }

  /** The toolbar never leaves the editor: it would cover what stands above that. */
  protected override getPositionMiddleware(): Middleware[] {
    const boundary = findScrollContainer(this.kivo.domNode)
    return [
      offset(this.options.offsetOptions),
      shift({ boundary, padding: EDGE_PADDING, crossAxis: true }),
      hide({ boundary }),
    ]
  }

  private followPointer(place: PointerPlace): void {
    const isFormatting = [...this.kivo.ui.shownFloat].some(({ name }) => name === 'pk-format-picker')
    if (isFormatting) {
      this.hide()
      return
    }
    if (this.isUnder(place)) return
    const cell = cellBelow(place)
    if (!cell) {
      this.hide()
      return
    }
    if (this.status && cell === this.cell) return
    this.render(cell)
    this.show(cell.domNode, cell)
    this.mark(cell)
  }

  /** The toolbar is wider than most columns, and stands above their neighbours, too. */
  private mark(cell: TableBodyCell | null): void {
    this.cell?.domNode.classList.remove(SERVED)
    this.cell = cell
    cell?.domNode.classList.add(SERVED)
  }

  private render(cell: TableBodyCell): void {
    const alignments = ALIGNMENTS.map(([type, label]) =>
      toolButton({
        type,
        icon: `align_${type}`,
        label: this.t(label),
        isActive: cell.align === type,
        run: () => {
          if (!cell.outMostBlock) return this.hide()
          this.kivo.transact(() => cell.table?.alignColumn(cell.columnOffset, type))
          // New buttons would no longer be those that the pointer is on.
          for (const button of alignments) markPressed(button, button.classList.contains(cell.align))
        },
      }),
    )
    const actions = ACTIONS.map(([type, icon, action]) =>
      toolButton({
        type,
        icon,
        label: this.t(action),
        run: () => {
          runTableAction(cell, action)
          this.hide()
        },
      }),
    )
    this.container.replaceChildren(toolbar(this.t('Table Block'), [...alignments, ...actions]))
  }
}
