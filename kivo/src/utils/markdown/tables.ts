import type { CellAlignment } from '../../config/blockKinds'
import { isBlank, trimBlankStart, trimBlanks } from './blanks'
import type { TableCellToken } from './tokens'

/** With a limit on its columns, for which the pattern needs room. */
const DELIMITER_ROW = /^(?:\|[ \t]*)?:?-+:?[ \t]*(?:\|[ \t]*:?-+:?[ \t]*){0,9999}(?:\|[ \t]*)?$/

/** What stands between the pipes of a row. A pipe behind a backslash is text, one at either end of the row holds no cell. */
function cellsIn(row: string): string[] {
  const cells: string[] = []
  let start = 0
  for (let index = 0; index < row.length; index++) {
    if (row[index] === '\\') index++
    else if (row[index] === '|') {
      cells.push(row.slice(start, index))
      start = index + 1
    }
  }
  cells.push(row.slice(start))
  if (isBlank(cells[0] ?? '')) cells.shift()
  if (isBlank(cells.at(-1) ?? '')) cells.pop()
  return cells
}

export const columnsOf = (row: string): number => cellsIn(row).length

const alignmentOf = (dashes: string): CellAlignment => {
  const isLeft = dashes.startsWith(':')
  if (dashes.endsWith(':')) return isLeft ? 'center' : 'right'
  return isLeft ? 'left' : 'none'
}

export const isDelimiterRow = (row: string): boolean => DELIMITER_ROW.test(trimBlankStart(row))

/** How the columns are aligned by the row of dashes below a table's header; null when `row` is none. */
export function alignmentsIn(row: string): CellAlignment[] | null {
  // Without either character it is the underline of a heading.
  if (!/[|:]/.test(row) || !isDelimiterRow(row)) return null
  return cellsIn(row).map((dashes) => alignmentOf(trimBlanks(dashes)))
}

/** How an empty first cell is written in a row without a pipe before it, which would be lost otherwise. */
export const EMPTY_CELL = '&nbsp;'

/** The cells of a row, as many as the table has columns. The last one takes all text that is left, such as `a|b` in code. */
export function tableCells(row: string, columns: number): TableCellToken[] {
  const cells = cellsIn(row)
  while (cells.length > columns && isBlank(cells.at(-1) ?? '')) cells.pop()
  cells.push(cells.splice(columns - 1).join('|'))
  if (trimBlanks(cells[0] ?? '') === EMPTY_CELL && !trimBlankStart(row).startsWith('|')) cells[0] = ''
  return Array.from({ length: columns }, (_, column) => ({
    text: trimBlanks(cells[column] ?? '').replaceAll('\\|', '|'),
  }))
}
