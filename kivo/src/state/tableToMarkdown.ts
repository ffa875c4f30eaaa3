import type { CellAlignment } from '../config/blockKinds'
import { BREAK_TAG, onOneLine } from '../inline/oneLine'
import { trimBlanks } from '../utils/markdown/blanks'
import { stringWidth } from '../utils/stringWidth'
import type { TableCellState, TableRowState } from './blockState'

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
  onOneLine(trimBlanks(text), BREAK_TAG).replace(/(?<!\\)(\\*)\|/g, (pipe, escapes: string) =>
    escapes.length % 2 ? pipe : `${escapes}\\|`,
  )

/** A cell as it is written, without blanks around it. */
interface WrittenCell {
  readonly text: string
  readonly width: number
}

/** A key changes one row of what may be thousands: the others are known by their records. */
const writtenRows = new WeakMap<TableRowState, readonly WrittenCell[]>()

function cellsOf(row: TableRowState): readonly WrittenCell[] {
  const known = writtenRows.get(row)
  if (known) return known
  const cells = row.children.map((cell) => {
    const text = cellText(cell)
    return { text, width: stringWidth(text) }
  })
  writtenRows.set(row, cells)
  return cells
}

/** Writes the rows of a table, in columns as wide as their longest text. */
export class TableWriter {
  /** The widths of the columns. Where these are the same, the same rows are written alike. */
  readonly columns: readonly number[]

  private readonly written: readonly (readonly WrittenCell[])[]

  constructor(private readonly rows: readonly TableRowState[]) {
    this.written = rows.map(cellsOf)
    this.columns = (this.written[0] ?? []).map((_, column) =>
      this.written.reduce(
        (width, cells) => Math.max(width, (cells[column]?.width ?? 0) + 2),
        NARROWEST_COLUMN,
      ),
    )
  }

  /** The line of a row, without the cells that have no column; that of the header with the dashes below it. */
  write(index: number): string {
    const cells = (this.written[index] ?? [])
      .slice(0, this.columns.length)
      .map(({ text, width }, column) => text + ' '.repeat((this.columns[column] ?? 0) - 1 - width))
    const line = `| ${cells.join('| ')}|`
    const header = index === 0 ? this.rows[0] : undefined
    return header ? `${line}\n${this.dashes(header)}` : line
  }

  private dashes({ children }: TableRowState): string {
    const dashes = children.map(({ meta }, column) => {
      const [before, after] = ALIGNMENT_MARKS[meta.align]
      return before + '-'.repeat((this.columns[column] ?? 0) - 2) + after
    })
    return `|${dashes.join('|')}|`
  }
}
