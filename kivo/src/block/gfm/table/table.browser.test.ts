/*
 * Drives Table through an open editor. The short tables show what a change does to the Markdown
 * and where the returned Content puts the caret, marked by `¦`. The long ones, of more rows than
 * LONG_TABLE, are measured in the browser, so the style sheet has to be loaded.
 */
import '../../../assets/style.css'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Kivo } from '../../../kivo'
import { openEditor, textWithCaret } from '../../../testing/editor'
import { runCommand } from '../../../testing/runCommand'
import type { Content } from '../../base/content'
import { Table } from './table'

const TABLE = '| a¦ |  b  |\n| --- | :-: |\n| c | d |'

const tableIn = (kivo: Kivo): Table => {
  const table = kivo.editor.scrollPage?.children.find((block) => block instanceof Table)
  if (!(table instanceof Table)) throw new Error('No table')
  return table
}

// In the expected texts a space parts cells, `|` parts rows and `_` is an empty cell. Removing
// column 2 of two columns returns null, so the caret stays behind the a.
test.each<[string, string, (table: Table) => Content | null, string]>([
  ['a row', TABLE, (table) => table.insertRow(1), 'a b|¦ _|c d'],
  ['a new header', TABLE, (table) => table.insertRow(0), '¦ _|a b|c d'],
  ['a last row', TABLE, (table) => table.insertRow(2), 'a b|c d|¦ _'],
  ['a column', TABLE, (table) => table.insertColumn(1), 'a ¦ b|c _ d'],
  ['a last column', TABLE, (table) => table.insertColumn(2), 'a b ¦|c d _'],
  ['no header', TABLE, (table) => table.removeRow(0), '¦c d'],
  ['no last row', TABLE, (table) => table.removeRow(1), '¦a b'],
  ['no first column', TABLE, (table) => table.removeColumn(0), '¦b|d'],
  ['no such column', TABLE, (table) => table.removeColumn(2), 'a¦ b|c d'],
])('%s', (_, before, change, rows) => {
  const markdown = runCommand(before, (kivo) => kivo.transact(() => change(tableIn(kivo))?.setCursor(0, 0)))
  const cells = markdown.split('\n').filter((line) => !line.includes('--'))
  // Without the outer pipes, split yields just the cells.
  const texts = cells.map((line) =>
    line
      .slice(1, -1)
      .split('|')
      .map((cell) => cell.trim() || '_'),
  )
  expect(texts.map((row) => row.join(' ')).join('|')).toBe(rows)
})

test('a column is aligned, and no longer when the same alignment is chosen again', () => {
  const align = (value: 'center' | 'right') =>
    runCommand(TABLE, (kivo) => tableIn(kivo).alignColumn(1, value)).split('\n')[1]
  expect(align('right')).toBe('| --- | ---:|')
  // The second column is centred already, so choosing that again sets it to "none".
  expect(align('center')).toBe('| --- | --- |')
})

test.each([
  ['a¦\n\n| b |\n| --- |\n\nc', 'a\n\n¦c'],
  ['a¦\n\n| b |\n| --- |', '¦a'],
  ['| b¦ |\n| --- |', '¦'],
])('a table without rows or columns is gone: %j', (before, after) => {
  // With one row and one column either call removes the whole table. The caret goes to the next
  // text, else to the previous one, else into a new paragraph.
  for (const remove of [(table: Table) => table.removeRow(0), (table: Table) => table.removeColumn(0)])
    expect(runCommand(before, (kivo) => kivo.transact(() => remove(tableIn(kivo))?.setCursor(0, 0)))).toBe(
      after,
    )
})

test('a rectangle of cells is a table of its own', () => {
  const kivo = openEditor('| a | b |\n| - | :-: |\n| c | d |\n| e | f |')
  // The corners may come in any order and reach too far: rows 2 to 1 become slice(1, 3), and
  // columns 3 to 1 become slice(1, 4), which holds column 1 alone.
  expect(tableIn(kivo).getSubTableState(2, 3, 1, 1)).toEqual({
    name: 'table',
    children: ['d', 'f'].map((text) => ({
      name: 'table.row',
      children: [{ name: 'table.cell', meta: { align: 'center' }, text }],
    })),
  })
  kivo.destroy()
})

test('a long table draws the rows near the window, in the columns of its first ones', async () => {
  const rows = Array.from({ length: 400 }, (_, index) => `| *${index}* | a much longer text |`).join('\n')
  const kivo = openEditor(`| a | b |\n| - | - |\n${rows}`)
  const table = tableIn(kivo)
  const places = (row: number) =>
    table.rows[row]?.map(({ domNode }) => Math.round(domNode.getBoundingClientRect().left))
  expect(table.cellAt(300, 0)?.domNode.querySelector('em')).toBe(null)
  table.cellAt(300, 0)?.firstChild?.setCursor(0, 0)
  // Row 0 is the header, so row 300 holds *299*, and the arrow key leads to *300* in row 301,
  // where the x is typed.
  await userEvent.keyboard('{ArrowDown}x')
  await vi.waitFor(() => expect(table.cellAt(303, 0)?.domNode.querySelector('em')).not.toBe(null), 60_000)
  expect(places(301)).toEqual(places(0))

  // Otherwise the two changes are one step, as they are less than a second apart.
  kivo.editor.history.cutoff()
  table.insertColumn(1)
  expect(places(301)).toEqual(places(0))
  kivo.undo()
  // Undoing takes the column away again, and the widths have to be fitted to two columns once
  // more.
  expect([places(301)?.length, places(301)]).toEqual([2, places(0)])
  expect(textWithCaret(kivo)).toBe('x|*300*')
  kivo.destroy()
})

test('the longest text of a long table has room on one line in any column', () => {
  const rows = Array.from({ length: 120 }, (_, index) => `| text ${index} | text ${index} |`).join('\n')
  const kivo = openEditor(`| a | b |\n| - | - |\n${rows}`)
  const heightOf = (row: number, column: number) =>
    tableIn(kivo).cellAt(row, column)?.firstChild?.domNode.getBoundingClientRect().height
  // Row 110 holds "text 109", which is longer than the texts of the first ten rows, so it would
  // break if they alone set the widths. "text 0" in row 1 gives the height of one line.
  expect([heightOf(110, 0), heightOf(110, 1)]).toEqual([heightOf(1, 0), heightOf(1, 0)])
  kivo.destroy()
})
