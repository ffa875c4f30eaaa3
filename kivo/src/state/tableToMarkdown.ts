import type { CellAlignment } from '../config/blockKinds'
import { BREAK_TAG, onOneLine } from '../inline/oneLine'
import { trimBlanks } from '../utils/markdown/blanks'
import { stringWidth } from '../utils/stringWidth'
import type { TableCellState, TableRowState, TableState } from './blockState'

const NARROWEST_COLUMN = 5

/** What stands on both sides of the dashes below a column's header. */
const ALIGNMENT_MARKS: Readonly<Record<CellAlignment, readonly [string, string]>> = {
  none: [' ', ' '],
  left: [':', ' '],
  center: [':', ':'],
  right: [' ', ':'],
}

/** A pipe that nothing escapes would end the cell, and a line feed the row. */
export const cellText = ({ text }: Pick<TableCellState, 'text'>) =>
  onOneLine(trimBlanks(text), BREAK_TAG).replace(/(\\*)\|/g, (pipe, escapes: string) =>
    escapes.length % 2 ? pipe : `${escapes}\\|`,
  )

/** A row as it was written last. */
interface WrittenRow {
  readonly cells: readonly { readonly text: string; readonly width: number }[]
  line: string
  /** The widths of the columns in that line; null before there is one. */
  widths: string | null
}

/** A key changes one row of what may be thousands: the others are known by their records. */
const writtenRows = new WeakMap<TableRowState, WrittenRow>()

function writtenRow(state: TableRowState): WrittenRow {
  const known = writtenRows.get(state)
  if (known) return known
  const cells = state.children.map((cell) => {
    const text = cellText(cell)
    return { text, width: stringWidth(text) }
  })
  const written = { cells, line: '', widths: null }
  writtenRows.set(state, written)
  return written
}

/** The line of a row, in columns of these widths. Cells beyond them are left out. */
function lineOf(written: WrittenRow, columns: readonly number[], widths: string): string {
  if (written.widths !== widths) {
    const cells = written.cells
      .slice(0, columns.length)
      .map(
        ({ text, width }, column) => ` ${text}${' '.repeat(Math.max(0, (columns[column] ?? 0) - 1 - width))}`,
      )
    written.line = row(cells)
    written.widths = widths
  }
  return written.line
}

const row = (cells: readonly string[]) => `|${cells.join('|')}|`

/** The lines of a table, its columns padded to a common width. */
export function tableToMarkdown({ children }: TableState): string {
  const header = children[0]?.children ?? []
  const rows = children.map(writtenRow)
  const columns = header.map((_, column) =>
    rows.reduce((width, { cells }) => Math.max(width, (cells[column]?.width ?? 0) + 2), NARROWEST_COLUMN),
  )
  const dashes = header.map(({ meta }, column) => {
    const [before, after] = ALIGNMENT_MARKS[meta.align]
    return before + '-'.repeat((columns[column] ?? 0) - 2) + after
  })
  const widths = columns.join()
  const [first = '||', ...others] = rows.map((written) => lineOf(written, columns, widths))
  return [first, row(dashes), ...others].join('\n')
}
