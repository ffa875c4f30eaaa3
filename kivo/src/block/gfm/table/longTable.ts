/** From this many rows on, a table is laid out row by row. */
export const LONG_TABLE = 100

/**
 * The layout of a table with many rows. A table of the page is laid out as a whole, so that each key press in it costs
 * more with every row. Here the rows stand by themselves in columns of fixed width, and the browser lays out only those
 * near the window.
 */
export class LongTable {
  private columns = 0

  constructor(private readonly table: HTMLElement) {
    table.classList.add('pk-long-table')
  }

  /** Gives the columns the widths that they would have in an ordinary table of these rows. */
  fitColumns(rows: readonly HTMLElement[]): void {
    const columns = rows[0]?.childElementCount ?? 0
    if (columns === this.columns || !this.table.checkVisibility()) return
    const sample = document.createElement('table')
    sample.className = 'pk-table-inner'
    sample.append(...rows.map((row) => row.cloneNode(true)))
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
    this.columns = columns
  }
}
