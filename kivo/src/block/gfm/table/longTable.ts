/** From this many rows on, a table is laid out row by row. */
export const LONG_TABLE = 100

/**
 * The layout of a table with many rows. A table of the page is laid out as a whole, so that each key press in it costs
 * more with every row. Here the rows stand by themselves in columns of fixed width, and the browser lays out only those
 * near the window.
 */
export class LongTable {
  private columns = 0

  /** `onNear` is called with each row that comes near the window. */
  constructor(
    private readonly table: HTMLElement,
    onNear: (row: Element) => void,
  ) {
    table.classList.add('pk-long-table')
    table.style.display = 'block'
    table.addEventListener('contentvisibilityautostatechange', (event) => {
      if (!(event instanceof ContentVisibilityAutoStateChangeEvent) || event.skipped) return
      if (event.target instanceof HTMLTableRowElement) onNear(event.target)
    })
  }

  setApart({ style }: HTMLElement): void {
    style.display = 'grid'
    style.grid = 'auto / auto-flow 8em'
    style.gridTemplateColumns = 'var(--pk-table-columns)'
    style.contentVisibility = 'auto'
    style.containIntrinsicHeight = 'auto 2.5em'
  }

  /** Gives the columns the widths that they would have in an ordinary table of these rows. */
  fitColumns(rows: readonly HTMLElement[]): void {
    const columns = rows[0]?.childElementCount ?? 0
    if (columns === this.columns || !this.table.checkVisibility()) return
    const sample = document.createElement('table')
    sample.className = 'pk-table-inner'
    sample.append(...rows.map((row) => row.cloneNode(true)))
    for (const row of sample.children) row.removeAttribute('style')
    this.table.before(sample)
    const fontSize = Number.parseFloat(getComputedStyle(sample).fontSize)
    const widths = [...(sample.firstElementChild?.children ?? [])].map(
      (cell) => `${cell.getBoundingClientRect().width / fontSize}em`,
    )
    sample.remove()
    this.table.style.setProperty('--pk-table-columns', widths.join(' '))
    this.columns = columns
  }
}
