import { ChangeSource } from '../../config/constants'
import { element } from '../../inline/renderer/element'
import type { Kivo } from '../../kivo'
import { BaseFloat, isComposingKey } from '../base/baseFloat'
import { group, textButton, textField } from '../base/controls'

/** The last row and the last column of a table, counted from 0; -1 before any is chosen. */
type Corner = Record<'row' | 'column', number>

const GRID = { rows: 6, columns: 8 }

/** Beyond these the page would hang for seconds while it builds the table. */
const MOST_CELLS = 10_000
const MOST_COLUMNS = 100

/** Asks for the size of a new table: by a grid that the pointer sweeps, or by two numbers. */
export class TablePicker extends BaseFloat {
  static readonly pluginName = 'tablePicker'

  override readonly capturesContentKeydown = true
  private selected: Corner = { row: -1, column: -1 }
  private create: (row: number, column: number) => void = () => {}
  private readonly cells: (Corner & { readonly cell: HTMLElement })[] = []
  private readonly fields = { row: this.renderField('row'), column: this.renderField('column') }
  private readonly okButton = textButton('', 'OK', () => this.selectItem())

  constructor(kivo: Kivo) {
    super(kivo, 'pk-table-picker', {})
    const footer = element('div', 'footer', [this.fields.row, 'x', this.fields.column, this.okButton])
    this.container.append(this.renderGrid(), footer)
    kivo.on('kivo-table-picker', (current, reference, create, block) => {
      if (this.status) return this.hide()
      this.create = create
      for (const { cell, ...corner } of this.cells)
        cell.classList.toggle('current', isWithin(corner, current))
      group('dialog', this.t('Table Block'), this.container)
      this.fields.row.ariaLabel = this.t('Rows')
      this.fields.column.ariaLabel = this.t('Columns')
      this.select(current)
      this.show(reference, block)
    })
    kivo.eventCenter.attachDOMEvent(kivo.domNode, 'keydown', (event: KeyboardEvent) => {
      if (this.status && event.key === 'Tab' && !isComposingKey(event)) this.fields.row.focus()
    })
    // Captured, so that the Enter that opens the picker is not taken for one that is meant for it.
    kivo.eventCenter.attachDOMEvent(kivo.domNode, 'keydown', (event) => this.enterFields(event), true)
    // Once its paragraph is edited, a choice would do nothing.
    kivo.on('json-change', ({ source }) => {
      if (source === ChangeSource.User) this.hide()
    })
  }

  selectItem(): void {
    if (!this.status || this.isTooLarge) return
    const { row, column } = this.selected
    this.hide()
    this.create(Math.max(row, 0), Math.max(column, 0))
  }

  private enterFields(event: KeyboardEvent): void {
    if (this.status && event.key === 'Enter' && !isComposingKey(event)) this.fields.row.focus()
  }

  private get isTooLarge(): boolean {
    const [rows, columns] = [Math.max(this.selected.row + 1, 2), Math.max(this.selected.column + 1, 1)]
    return columns > MOST_COLUMNS || rows * columns > MOST_CELLS
  }

  private select(corner: Corner): void {
    this.selected = { ...corner }
    for (const { cell, ...place } of this.cells) cell.classList.toggle('selected', isWithin(place, corner))
    const { isTooLarge } = this
    for (const dimension of ['row', 'column'] as const) {
      const field = this.fields[dimension]
      const shown = String(corner[dimension] + 1)
      if (field.value !== shown) {
        field.value = shown
        // The next digit takes the place of a number that the user did not type.
        if (field === document.activeElement) field.select()
      }
      field.ariaInvalid = String(isTooLarge)
    }
    this.okButton.toggleAttribute('disabled', isTooLarge)
    this.container.title = isTooLarge ? this.t('This table would be too large') : ''
  }

  private renderGrid(): HTMLElement {
    const rows = Array.from({ length: GRID.rows }, (_, row) => {
      const cells = Array.from({ length: GRID.columns }, (_, column) => this.renderCell({ row, column }))
      return element('div', `pk-table-picker-row${row === 0 ? ' pk-table-picker-header' : ''}`, cells)
    })
    const grid = element('div', 'checker', rows)
    // Also between two cells, where those that are marked stay so.
    grid.addEventListener('click', () => this.selectItem())
    grid.ariaHidden = 'true'
    return grid
  }

  private renderCell(corner: Corner): HTMLElement {
    const cell = element('span', 'pk-table-picker-cell')
    Object.assign(cell.dataset, corner)
    cell.addEventListener('mouseenter', () => this.select(corner))
    this.cells.push({ ...corner, cell })
    return cell
  }

  private renderField(dimension: keyof Corner): HTMLInputElement {
    const field = textField(`${dimension}-input`, '')
    field.inputMode = 'numeric'
    const change = (last: number): void => this.select({ ...this.selected, [dimension]: Math.max(last, 0) })
    field.addEventListener('focus', () => field.select())
    field.addEventListener('input', () => {
      if (/^\d*$/.test(field.value)) change(Number(field.value) - 1)
    })
    field.addEventListener('keydown', (event) => {
      if (isComposingKey(event)) return
      if (event.key === 'Enter') this.selectItem()
      else if (event.key === 'ArrowUp') change(this.selected[dimension] + 1)
      else if (event.key === 'ArrowDown') change(this.selected[dimension] - 1)
      else return
      event.preventDefault()
      event.stopPropagation()
    })
    return field
  }
}

const isWithin = (cell: Corner, corner: Corner): boolean =>
  cell.row <= corner.row && cell.column <= corner.column
