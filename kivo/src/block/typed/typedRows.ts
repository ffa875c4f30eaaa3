import { isTable, isTableCell } from '../../selection/tableBlocks'
import type { BlockState } from '../../state/blockState'
import { takeKey } from '../../utils/events'
import { alignmentsIn, columnsOf, tableCells } from '../../utils/markdown/tables'
import type { Content } from '../base/content'
import type { ParagraphContent } from '../content/paragraphContent'
import type { TableCellContent } from '../content/tableCellContent'
import type { Table } from '../gfm/table/table'
import { offerLineBelow, tailOf } from '../writing/offeredLine'
import { isKeptAsText } from '../writing/writing'
import { paragraphBelow } from './textBelow'

// Who goes on typing a table as it stands in a file gets that table: the line of dashes aligns its columns, and each line of
// cells is a row.

/** Texts that their authors have begun in an empty line, or before what Enter has brought there. One that was read is no row. */
const begun = new WeakSet<Content>()

/** Something has been typed in a text, which was `before` that. */
export function noteLine(content: Content, before: string): void {
  if (!before || before === tailOf(content)) begun.add(content)
}

/** Enter behind a line that was typed into an empty row; false for any other text. */
export function takeRow(content: TableCellContent, event: KeyboardEvent): boolean {
  const place = typedRowOf(content)
  if (place === null) return false
  takeKey(event)
  const { table, kivo } = content
  kivo.editor.transactions.thenConvert(() => {
    if (fillRow(content, place)) offerLineBelow(content, () => goOnBelow(table, place))
    else table.cellAt(place, 0)?.firstChild?.setCursor(0, 0, true)
  })
  return true
}

/** Makes such a line a row without Enter, since its author has left it. */
export function leaveRow(content: TableCellContent): void {
  const place = typedRowOf(content)
  if (place !== null) fillRow(content, place)
}

/** What `leaveRow` would make of the records of a row's cells. */
export function withCells(content: TableCellContent, cells: readonly BlockState[]): readonly BlockState[] {
  const place = typedRowOf(content)
  if (place === null) return cells
  const texts = alignmentOf(content, place) ? [] : cellsOf(content.table, withoutMargin(content))
  return cells.map((cell, column) =>
    cell.name === 'table.cell' ? { ...cell, text: texts[column] ?? '' } : cell,
  )
}

/** Which row of its table somebody has typed into an empty one. */
export function typedRowOf(content: TableCellContent): number | null {
  const { table, parent: cell } = content
  const place = isTableCell(cell) ? cell.rowOffset : -1
  const isAlone = table.rows[place]?.children.every(({ firstChild }, column) =>
    column === 0 ? firstChild === content : !firstChild?.text,
  )
  return isAlone && isTypedRow(content, table.columnCount) ? place : null
}

/** The line below the first one aligns the columns. */
function alignmentOf(content: TableCellContent, place: number): ReturnType<typeof alignmentsIn> {
  const { rowCount, columnCount } = content.table
  const alignment = place === 1 && rowCount === 2 ? alignmentsIn(withoutMargin(content)) : null
  return alignment?.length === columnCount ? alignment : null
}

/** Parts a typed line into the cells of its row. False when it was a line of dashes, which has only aligned the columns. */
function fillRow(content: TableCellContent, place: number): boolean {
  const { table } = content
  const alignment = alignmentOf(content, place)
  table.fill(place, 0, [alignment ? [''] : cellsOf(table, withoutMargin(content))])
  for (const [column, align] of alignment?.entries() ?? [])
    if (table.cellAt(0, column)?.align !== align) table.alignColumn(column, align)
  return !alignment
}

/**
 * Enter behind a line right below a table that has the cells of a row: the table gets that row. False for any other text.
 */
export function addRow(content: ParagraphContent, event: KeyboardEvent): boolean {
  const table = tableAbove(content)
  if (!table) return false
  takeKey(event)
  const goOn = (): void => {
    joinTable(content)
    goOnBelow(table, table.rowCount - 1)
  }
  content.kivo.editor.transactions.thenConvert(() => offerLineBelow(content, goOn))
  return true
}

/** Makes such a line a row without Enter, since its author has left it. */
export function joinTable(content: ParagraphContent): boolean {
  const table = tableAbove(content)
  if (!table) return false
  table.fill(table.rowCount, 0, [cellsOf(table, withoutMargin(content))])
  content.block.remove()
  return true
}

/** What `joinTable` would make of these records, for the line at `index`. */
export function withRow(records: readonly BlockState[], index: number): readonly BlockState[] {
  const [table, line] = [records[index - 1], records[index]]
  const header = table?.name === 'table' ? table.children[0] : undefined
  if (table?.name !== 'table' || !header || line?.name !== 'paragraph') return records
  const cells = tableCells(withoutMargin(line), header.children.length)
  const children = header.children.map((cell, column) => ({ ...cell, text: cells[column]?.text ?? '' }))
  const rows = [...table.children, { name: 'table.row' as const, children }]
  return records.toSpliced(index - 1, 2, { ...table, children: rows })
}

/** The table that a line goes on with. */
export function tableAbove(content: ParagraphContent): Table | null {
  const { prev } = content.block
  const isNext = isTable(prev) && isTypedRow(content, prev.columnCount)
  return isNext && columnsOf(withoutMargin(content)) <= prev.columnCount ? prev : null
}

/** Without a blank behind its first bar, only a line with all cells is one: "||" and "|x|" mean something else, too. */
function isTypedRow(content: Content, columns: number): boolean {
  const text = withoutMargin(content)
  if (!begun.has(content) || !/^\|(?:\\[^\n]|[^\\\n])*\|[ \t]*$/.test(text)) return false
  const isRow = /^\|[ \t]/.test(text) || (/[^|\s]/.test(text) && columnsOf(text) === columns)
  return isRow && !isKeptAsText(content)
}

/** Authors type a row behind the marks of the items and quotes around its table. */
const withoutMargin = ({ text }: Pick<Content, 'text'>): string => text.replace(/^[ >]+(?=\|)/, '')

const cellsOf = (table: Table, line: string): readonly string[] =>
  tableCells(line, table.columnCount).map(({ text }) => text)

/** Puts the caret into the next row, or into a paragraph below the table. */
function goOnBelow(table: Table, row: number): void {
  const below = table.cellAt(row + 1, 0) ?? paragraphBelow(table)
  below?.firstContentInDescendant()?.setCursor(0, 0, true)
}
