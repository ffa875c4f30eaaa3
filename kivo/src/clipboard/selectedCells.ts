/*
 * Reduces the tables at the ends of a selection to what is selected in them, before the range
 * itself is sliced. Rows outside go, while cells outside are only emptied, so the remaining rows
 * keep their width. A table that holds both ends is trimmed once, with both limits; otherwise each
 * is trimmed on its own side.
 */
import type { TableRowState } from '../state/blockState'
import { isEqualJson } from '../utils/equalJson'
import {
  isSamePosition,
  type Place,
  type Position,
  paragraph,
  type Records,
  recordAt,
  replaceAt,
  tableAround,
  textRecordAt,
  withChildren,
  withText,
} from './recordTree'

/**
 * The document with no more of the tables in which a selection begins or ends than a cut takes out of them: the selected
 * texts, in their rows.
 */
export function withSelectedCells(records: Records, start: Place, end: Place): Records {
  const tableOf = ({ at }: Place) =>
    textRecordAt(records, at).name === 'table.cell' ? tableAround(at) : null
  const [first, last] = [tableOf(start), tableOf(end)]
  if (first && last && isSamePosition(first, last)) return withCells(records, first, start, end)
  // One record replaces one, so the position of the first table still holds after the last is
  // trimmed.
  const left = last ? withCells(records, last, null, end) : records
  return first ? withCells(left, first, start, null) : left
}

function withCells(records: Records, at: Position, start: Place | null, end: Place | null): Records {
  const table = recordAt(records, at)
  if (table?.name !== 'table') return records
  // The last two indexes of a place are row and column. Without a start or an end, the table
  // counts from its first or up to its last cell.
  const [firstRow = 0, firstColumn = 0] = start?.at.slice(-2) ?? []
  const [lastRow = table.children.length - 1, lastColumn = Number.POSITIVE_INFINITY] = end?.at.slice(-2) ?? []
  const rows = table.children.slice(firstRow, lastRow + 1).map((row, index, { length }) => {
    const from = index === 0 ? firstColumn : 0
    const to = index === length - 1 ? lastColumn : Number.POSITIVE_INFINITY
    const cells = row.children.map((cell, column) => {
      if (column < from || column > to) return withText(cell, '')
      const isFirst = index === 0 && column === firstColumn
      const isLast = index === length - 1 && column === lastColumn
      // From offset 1 to 3 within one cell, "word" leaves "or".
      return withText(cell, cell.text.slice(isFirst ? start?.offset : 0, isLast ? end?.offset : undefined))
    })
    return withChildren(row, cells)
  })
  // A selection can end before the first letter of a row.
  const selected = rows.filter((row, index) => hasText(row) || !hasText(table.children[firstRow + index]))
  // Handing back the same records matters: slicing tells by identity what was left uncut.
  if (isEqualJson(selected, table.children)) return records
  return replaceAt(records, at, [selected.length > 0 ? withChildren(table, selected) : paragraph()])
}

const hasText = (row: TableRowState | undefined): boolean =>
  row?.children.some(({ text }) => text !== '') === true
