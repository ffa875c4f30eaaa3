import { stringWidth } from '../../../utils/stringWidth'
import type { TableBodyCell } from './tableCell'
import type { TableRow } from './tableRow'

/** From this many rows on, a table is laid out row by row. */
export const LONG_TABLE = 100
/** Rows by whose content a long table chooses its columns, beside those with the longest texts. */
const FIRST_ROWS = 10
/** In letters. A longer text fills several lines in any case. */
const FULL_LINE = 100
/** Words break in a column that is narrower. */
const NARROW_EM = 10
/** A column gets room for this behind a text that has outgrown it: most of the next keys then leave it as it is. */
const SPARE = ' W'.repeat(5)

/**
 * The layout of a table with many rows. A table of the page is laid out as a whole, so that each key press in it costs
 * more with every row. Here the rows stand by themselves in columns of fixed width, and the browser lays out only those
 * near the window.
 */
export class LongTable {
  /** An ordinary table of the texts that decide how wide the columns are: the first rows, and a row of the longest texts. */
  private readonly sample = document.createElement('table')
  /** The letters of the longest text in each column. */
  private room: readonly number[] = []
  /** Those of the columns, in em. */
  private widths: readonly number[] = []

  constructor(private readonly table: HTMLElement) {
    table.classList.add('pk-long-table')
    this.sample.className = 'pk-table-inner'
  }

  /** To be called when there may be more columns, or fewer. */
  fitColumns(rows: readonly TableRow[]): void {
    const columns = rows[0]?.children ?? []
    if (columns.length === this.room.length || !this.table.checkVisibility()) return
    const longest = columns.map((header, column) => longestBelow(header, rows, column))
    this.room = longest.map(widthOf)
    const row = document.createElement('tr')
    row.append(...longest.map(copyOf))
    this.sample.replaceChildren(...rows.slice(0, FIRST_ROWS).map(copyOf), row)
    this.setWidths(this.measure().widths)
  }

  /** Widens the column of a cell whose text has become the longest there. */
  makeRoom(cell: TableBodyCell): void {
    const column = cell.columnOffset
    const width = widthOf(cell)
    if (width <= (this.room[column] ?? width) || !this.table.checkVisibility()) return
    this.room = this.room.with(column, width + SPARE.length)
    const longest = this.sample.rows[this.sample.rows.length - 1]?.cells
    longest?.[column]?.replaceWith(copyOf(cell))
    longest?.[column]?.firstElementChild?.append(SPARE)
    const { widths, available } = this.measure()
    const [old = 0, wanted = 0] = [this.widths[column], widths[column]]
    const others = this.widths.reduce((sum, other) => sum + other, -old)
    const own = Math.max(old, Math.min(wanted, available - others))
    // If the others made room for it, thousands of rows would break their lines anew.
    this.setWidths(own < Math.min(wanted, NARROW_EM) ? widths : this.widths.with(column, own))
  }

  /** The widths of the columns in the sample, and that of the space for them. */
  private measure(): { readonly widths: readonly number[]; readonly available: number } {
    // Before the table it would have the browser look at the styles of all rows anew.
    this.table.after(this.sample)
    const fontSize = Number.parseFloat(getComputedStyle(this.sample).fontSize)
    const pixelsOf = (element: Element | null) => element?.getBoundingClientRect().width ?? 0
    const widths = [...(this.sample.rows[0]?.cells ?? [])].map((cell) => pixelsOf(cell) / fontSize)
    // Of half a pixel at the end the last border would not be seen.
    const available = Math.floor(pixelsOf(this.table.parentElement)) / fontSize
    this.sample.remove()
    return { widths, available }
  }

  private setWidths(widths: readonly number[]): void {
    this.widths = widths
    const { style } = this.table
    style.gridTemplateColumns = widths.map((width) => `${width}em`).join(' ')
    // What sticks out of a group of rows would be cut off.
    style.width = `${widths.reduce((sum, width) => sum + width, 0)}em`
  }
}

/** The cell of a column that has the longest text. */
function longestBelow(header: TableBodyCell, rows: readonly TableRow[], column: number): TableBodyCell {
  let [longest, width] = [header, widthOf(header)]
  for (const row of rows) {
    const cell = row.find(column)
    const cellWidth = cell ? widthOf(cell) : 0
    if (cell && cellWidth > width) [longest, width] = [cell, cellWidth]
  }
  return longest
}

/** Of what is shown, without the addresses of links. */
function widthOf({ firstChild }: TableBodyCell): number {
  const text = firstChild?.text.replace(/\]\([^)]*\)/g, '') ?? ''
  return Math.min(stringWidth(text), FULL_LINE)
}

function copyOf(part: TableRow | TableBodyCell): Node {
  part.ensureRendered()
  return part.domNode.cloneNode(true)
}
