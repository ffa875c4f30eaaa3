import type { TableBodyCell } from './tableCell'
import type { TableRow } from './tableRow'

/** From this many rows on, a table is laid out row by row. */
export const LONG_TABLE = 100
/** Rows by whose content a long table chooses its columns, beside those with the longest texts. */
const FIRST_ROWS = 10
/** In characters. A longer text fills several lines in any case. */
const FULL_LINE = 100

interface LongText {
  readonly cell: TableBodyCell
  readonly length: number
}

/**
 * The layout of a table with many rows. A table of the page is laid out as a whole, so that each key press in it costs
 * more with every row. Here the rows stand by themselves in columns of fixed width, and the browser lays out only those
 * near the window.
 */
export class LongTable {
  /** The longest text of each column when that got its width. */
  private longest: readonly LongText[] = []

  constructor(private readonly table: HTMLElement) {
    table.classList.add('pk-long-table')
  }

  /** To be called when there may be more columns, or fewer. */
  fitColumns(rows: readonly TableRow[]): void {
    if (rows[0]?.length() === this.longest.length || !this.table.checkVisibility()) return
    this.longest = longestIn(rows)
    this.fit(rows)
  }

  /** Widens the column of a cell whose text has become the longest there. */
  makeRoom(rows: readonly TableRow[], cell: TableBodyCell): void {
    const column = cell.columnOffset
    const length = lengthOf(cell)
    if (length <= (this.longest[column]?.length ?? length) || !this.table.checkVisibility()) return
    this.longest = this.longest.with(column, { cell, length })
    this.fit(rows)
  }

  /** Gives the columns the widths that they would have in an ordinary table of these rows. */
  private fit(rows: readonly TableRow[]): void {
    const longest = this.longest.flatMap(({ cell }) => (cell.table && cell.row) ?? [])
    const chosen = new Set([...rows.slice(0, FIRST_ROWS), ...longest])
    for (const row of chosen) row.ensureRendered()
    const sample = document.createElement('table')
    sample.className = 'pk-table-inner'
    sample.append(...[...chosen].map(({ domNode }) => domNode.cloneNode(true)))
    this.table.before(sample)
    const fontSize = Number.parseFloat(getComputedStyle(sample).fontSize)
    const widths = [...(sample.firstElementChild?.children ?? [])].map(
      (cell) => cell.getBoundingClientRect().width / fontSize,
    )
    sample.remove()
    const { style } = this.table
    style.setProperty('--pk-table-columns', widths.map((width) => `${width}em`).join(' '))
    // What sticks out of a group of rows would be cut off.
    style.width = `${widths.reduce((sum, width) => sum + width, 0)}em`
  }
}

/** Of what is shown, without the addresses of links. */
function lengthOf({ firstChild }: TableBodyCell): number {
  const text = firstChild?.text.replace(/\]\([^)]*\)/g, '') ?? ''
  return Math.min(text.length, FULL_LINE)
}

/** The longest text of each column. */
function longestIn(rows: readonly TableRow[]): LongText[] {
  const longest: LongText[] = []
  for (const { children } of rows)
    for (const [column, cell] of children.entries()) {
      const length = lengthOf(cell)
      if (length > (longest[column]?.length ?? -1)) longest[column] = { cell, length }
    }
  return longest
}
