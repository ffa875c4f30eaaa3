import type { CellAlignment } from '../config/blockKinds'
import { BREAK_TAG, onOneLine } from '../inline/oneLine'
import { trimBlanks } from '../utils/markdown/blanks'
import type { TableCellState, TableState } from './blockState'

/** Code points that are drawn twice as wide as a letter. */
const WIDE_RANGES = [
  [0x1100, 0x115f],
  [0x2e80, 0x303e],
  [0x3041, 0x33ff],
  [0x3400, 0x4dbf],
  [0x4e00, 0x9fff],
  [0xa000, 0xa4cf],
  [0xac00, 0xd7a3],
  [0xf900, 0xfaff],
  [0xfe10, 0xfe19],
  [0xfe30, 0xfe6f],
  [0xff00, 0xff60],
  [0xffe0, 0xffe6],
  [0x1f300, 0x1f64f],
  [0x1f900, 0x1f9ff],
  [0x20000, 0x3fffd],
] as const

const WITHOUT_WIDTH = /[\u200b-\u200f\ufeff\p{Mn}\p{Me}]/u
const LATIN = /^[\u0020-\u02ff]*$/

/** The columns that a text takes in a font where all letters are equally wide. */
function stringWidth(text: string): number {
  if (LATIN.test(text)) return text.length
  let width = 0
  for (const character of text) {
    const code = character.codePointAt(0) ?? 0
    if (WITHOUT_WIDTH.test(character)) continue
    width += WIDE_RANGES.some(([first, last]) => code >= first && code <= last) ? 2 : 1
  }
  return width
}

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

const row = (cells: readonly string[]) => `|${cells.join('|')}|`

/** The lines of a table, its columns padded to a common width. Cells beyond the header's are left out. */
export function tableToMarkdown({ children: [header, ...rows] }: TableState): string {
  const columns = header?.children ?? []
  const texts = [columns, ...rows.map(({ children }) => children.slice(0, columns.length))].map((cells) =>
    cells.map(cellText),
  )
  const widths = columns.map((_, column) =>
    texts.reduce((width, cells) => Math.max(width, stringWidth(cells[column] ?? '') + 2), NARROWEST_COLUMN),
  )
  const padded = (cells: readonly string[]) =>
    row(
      cells.map(
        (text, column) => ` ${text}${' '.repeat(Math.max(0, (widths[column] ?? 0) - 1 - stringWidth(text)))}`,
      ),
    )
  const dashes = columns.map(({ meta }, column) => {
    const [before, after] = ALIGNMENT_MARKS[meta.align]
    return before + '-'.repeat((widths[column] ?? 0) - 2) + after
  })
  const [headerTexts = [], ...rowTexts] = texts
  return [padded(headerTexts), row(dashes), ...rowTexts.map(padded)].join('\n')
}
