import {
  type Cell,
  type ColumnAlignment,
  type Element as Item,
  NO_ATTRIBUTES,
  type TableContent,
} from '#common/pandocTree'

/** A cell and what it covers. Where the document has none, `cell` is missing. */
interface Place {
  readonly cell?: HTMLTableCellElement
  readonly column: number
  readonly rows: number
  readonly columns: number
}

const ALIGNMENTS = new Map<string, ColumnAlignment['t']>([
  ['left', 'AlignLeft'],
  ['center', 'AlignCenter'],
  ['right', 'AlignRight'],
])

/** A few cells can spread a table over millions of places. */
const MOST_PLACES = 500_000

/**
 * A table for pandoc, which fails at one with a hole. `read` gives what a cell holds. Null when it is empty, or too large
 * for any program.
 */
export function pandocTable(
  table: HTMLTableElement,
  caption: readonly Item[],
  read: (cell: HTMLTableCellElement) => readonly Item[],
): TableContent | null {
  const rows = [...table.rows].filter((row) => row.cells.length > 0)
  const headLength = rows.findIndex((row) => !isHead(row))
  const sections = headLength < 0 ? [rows, []] : [rows.slice(0, headLength), rows.slice(headLength)]
  // How wide the table is shows only at its end.
  const width = Math.max(...sections.map((section) => layOut(section, 0).width))
  if (width === 0 || width * rows.length > MOST_PLACES) return null
  const [head = [], body = []] = sections.map((section) => layOut(section, width).rows)

  const alignments: ColumnAlignment['t'][] = Array(width).fill('AlignDefault')
  for (const { cell, column } of [...(body[0] ?? []), ...(head[0] ?? [])])
    alignments[column] = ALIGNMENTS.get(cell?.style.textAlign || cell?.align || '') ?? 'AlignDefault'
  const toRow = (places: readonly Place[]) => {
    const cells = places.map(
      ({ cell, rows, columns }): Cell => [
        NO_ATTRIBUTES,
        { t: 'AlignDefault' },
        rows,
        columns,
        cell ? read(cell) : [],
      ],
    )
    return [NO_ATTRIBUTES, cells] as const
  }
  return [
    NO_ATTRIBUTES,
    [null, caption],
    alignments.map((t) => [{ t }, { t: 'ColWidthDefault' }]),
    [NO_ATTRIBUTES, head.map(toRow)],
    [[NO_ATTRIBUTES, 0, [], body.map(toRow)]],
    [NO_ATTRIBUTES, []],
  ]
}

const isHead = (row: HTMLTableRowElement): boolean =>
  row.parentElement?.localName === 'thead' || [...row.cells].every(({ localName }) => localName === 'th')

/** Places the cells as a page does. Rows that are shorter than `width` are filled. */
function layOut(rows: readonly HTMLTableRowElement[], width: number): { rows: Place[][]; width: number } {
  // A cell may claim more columns than there are.
  const widest = rows.reduce((most, { cells }) => Math.max(most, cells.length), 0)
  /** For each column, how many rows the cell in it still covers. */
  let covered: number[] = []
  const isFree = (column: number) => (covered[column] ?? 0) <= 0
  const placed = rows.map((row, index) => {
    const places: Place[] = []
    let column = 0
    const place = (wanted: number, height: number, cell?: HTMLTableCellElement) => {
      while (!isFree(column)) column++
      const start = column
      while (column - start < wanted && isFree(column)) covered[column++] = height
      places.push({ column: start, rows: height, columns: column - start, ...(cell && { cell }) })
    }
    const left = rows.length - index
    for (const cell of row.cells)
      place(Math.min(cell.colSpan, widest), Math.min(cell.rowSpan || left, left), cell)
    for (column = 0; column < width; column++) if (isFree(column)) place(width - column, 1)
    covered = covered.map((count) => count - 1)
    return places
  })
  return { rows: placed, width: covered.length }
}
