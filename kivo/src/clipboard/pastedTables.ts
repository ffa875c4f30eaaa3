import { isEmpty } from './pastedWhiteSpace'

/** So many empty cells may fill up the short rows of a table. */
const MAX_PADDING = 100_000

/** Beyond this many columns, a span is no longer meant for readers. */
const MAX_SPAN = 100

/**
 * Gives tables the plain grid that Markdown knows, with a header. Tables that only arrange a page are dissolved. Of a sheet, whole
 * cells are selected, also empty ones.
 */
export function straightenTables(body: Element, isSheet: boolean): void {
  const outer = new Set(body.querySelectorAll('table:has(table)'))
  // The innermost come first.
  for (const table of [...body.querySelectorAll('table')].reverse()) {
    releaseCaption(table)
    const cells = [...table.querySelectorAll('td, th')]
    const [first, ...others] = cells.filter((cell) => !isEmpty(cell))
    // Who selects the words of a cell easily gets to the next one.
    const isWords = first && others.length === 0 && !isSheet
    if (cells.length < 2 || isWords) table.replaceWith(...(first?.childNodes ?? []))
    else if (table.matches('[role=presentation], [role=none]') || outer.has(table)) dissolve(table)
    // Some pages put the numbers of lines beside code.
    else if (table.rows.length === 1 && table.querySelector('pre')) dissolve(table)
    else straighten(table)
  }
}

function releaseCaption(table: HTMLTableElement): void {
  const { ownerDocument: page, caption } = table
  if (!caption) return
  const title = page.createElement('p')
  title.append(...caption.childNodes)
  caption.remove()
  table.before(title)
}

function dissolve(table: HTMLTableElement): void {
  const parts = [...table.rows]
    .flatMap((row) => [...row.cells])
    .map((cell) => {
      const part = table.ownerDocument.createElement('div')
      part.append(...cell.childNodes)
      return part
    })
  table.replaceWith(...parts)
}

function straighten(table: HTMLTableElement): void {
  const { ownerDocument: page, rows } = table
  const grid = gridOf([...rows])
  const width = grid.reduce((widest, cells) => Math.max(widest, cells.length), 0)
  if (width * grid.length - table.querySelectorAll('td, th').length > MAX_PADDING) {
    dissolve(table)
    return
  }
  // A selection up to where a row begins takes its first cell along.
  const last = [...rows].at(-1)
  if (last && last.cells.length < width && isEmpty(last)) last.remove()
  for (const [index, row] of [...rows].entries()) {
    const cells = Array.from({ length: width }, (_, column) => {
      const cell = page.createElement(index === 0 ? 'th' : 'td')
      const source = grid[index]?.[column]
      if (source?.align || source?.style.textAlign) cell.align = source.align || source.style.textAlign
      cell.append(...(source?.childNodes ?? []))
      return cell
    })
    row.replaceChildren(...cells)
  }
}

/** The cells by row and column. A cell that spans several places stands in the first of them. */
function gridOf(rows: readonly HTMLTableRowElement[]): (HTMLTableCellElement | null)[][] {
  const grid = rows.map((): (HTMLTableCellElement | null)[] => [])
  for (const [index, row] of rows.entries()) {
    let column = 0
    for (const cell of row.cells) {
      while (grid[index]?.[column] !== undefined) column++
      for (const spanned of grid.slice(index, index + Math.max(1, cell.rowSpan)))
        for (let offset = 0; offset < Math.min(cell.colSpan, MAX_SPAN); offset++)
          spanned[column + offset] ??= null
      const places = grid[index]
      if (places) places[column] = cell
    }
  }
  return grid
}
