/*
 * Works the table tools with real mouse and key input: the size picker, the toolbar above a column
 * and the handle of a row or column. A test opens a page from Markdown in which ¦ marks the caret,
 * brings up a tool, and compares the cells as short text, with commas between columns and spaces
 * between rows. Tools may take a while to show or act, so several checks poll or wait first.
 */
import { describe, expect, test } from 'vitest'
import { mouse } from '../../testing/mouse'
import { HOVER_INTERVAL } from '../base/pointer'
import { ToolPage } from '../testing/toolPage'
import { targetIndex } from './tableDrag'

/**
 * An index counts these cells row by row from 0: a is 0, d is 3 and f is 5.
 */
const TABLE = '| a | b |\n| - | - |\n| c | d¦ |\n| e | f |'
const CELL = '.pk-table-cell'

/** The cells' texts, row by row, with the caret. */
const cellsOf = (markdown: string): string =>
  markdown
    .split('\n')
    .filter((line) => !line.includes('--'))
    .map((line) => line.replaceAll(' ', '').slice(1, -1).replaceAll('|', ','))
    .join(' ')

/**
 * A single undo must bring back TABLE with its caret, so this fits only tests that start from
 * TABLE and change it in one step.
 */
async function expectCells(page: ToolPage, cells: string): Promise<void> {
  await expect.poll(() => cellsOf(page.shown)).toBe(cells)
  page.expectTreeShowsDocument()
  page.kivo.undo()
  expect(cellsOf(page.shown)).toBe('a,b c,d¦ e,f')
}

/**
 * Below e, the last cell of the first column, and within the 20 pixels in which the handle looks
 * for a cell.
 */
const BELOW_FIRST_COLUMN = { index: 4, y: 1, dy: 8 }
const BESIDE_HEADER = { index: 1, x: 1, dx: 8 }

describe('the size of a new table', () => {
  const openPicker = async (): Promise<ToolPage> => {
    const page = await ToolPage.open('¦')
    await page.press('"/table" Enter')
    return page
  }

  test('is pointed at', async () => {
    const page = await openPicker()
    await page.click('.pk-table-picker-cell[data-row="2"][data-column="1"]')
    expect(cellsOf(page.shown)).toBe('¦, , ,')
  })

  test('is reached with Enter, and gives way to more text', async () => {
    const page = await openPicker()
    // The "s" edits the paragraph, which hides the picker. After Backspace, one Enter opens it
    // again and the next moves the focus to the field for rows.
    await page.press('"s" Backspace Enter Enter "2" Tab "2" Enter')
    expect(cellsOf(page.shown)).toBe('¦, ,')
  })

  test('is left with Escape, also from its fields', async () => {
    const page = await openPicker()
    await page.press('Enter "2" Escape "s"')
    expect(page.shown).toMatch(/^\/tables¦/)
  })

  test('is typed, unless it would hang the page', async () => {
    const page = await openPicker()
    await page.press('Tab "300" Tab "300" Enter')
    expect(page.kivo.getMarkdown()).toBe('/table\n')
    // Two Backspaces turn 300 columns into 3. Back in the field for rows, "1" replaces the
    // selected 300 and ArrowUp makes it 2, so Enter creates two rows of three cells.
    await page.press('Backspace Backspace Shift+Tab "1" ArrowUp Enter "x"')
    expect(cellsOf(page.shown)).toBe('x¦,, ,,')
  })
})

describe('the toolbar above a column', () => {
  const ABOVE = { y: 0, dy: -4 }

  test.each([
    ['.insert.left', '¦,a,b ,c,d ,e,f'],
    ['.insert.right', 'a,¦,b c,,d e,,f'],
    ['.remove', '¦b d f'],
  ])('%s', async (button, cells) => {
    const page = await ToolPage.open(TABLE)
    await page.hover(CELL, ABOVE)
    await page.click(`.pk-table-column-tools ${button}`)
    await expectCells(page, cells)
  })

  test('lets clicks reach the line above the table', async () => {
    const page = await ToolPage.open(`a line of text\n\n${TABLE}`)
    const inLine = { x: 0, y: 1, dx: 30, dy: -3 }
    await page.hover('.pk-paragraph', inLine)
    // The pointer is looked at only at intervals, so an empty list right after the hover would
    // prove nothing.
    await new Promise((resolve) => setTimeout(resolve, 2 * HOVER_INTERVAL))
    expect(page.tools).toEqual([])
    await page.hover(CELL, ABOVE)
    await page.find('.pk-table-column-tools')
    await page.click('.pk-paragraph', inLine)
    expect(page.shown).toMatch(/^a.*¦.*text\n/)
  })

  test('marks the column that it means: it stands above others, too', async () => {
    const page = await ToolPage.open(TABLE)
    await page.hover(CELL, { index: 1, ...ABOVE })
    await page.find('.pk-table-column-tools')
    expect((await page.find('.pk-table-cell-served')).textContent).toBe('b')
    await page.press('Escape')
    expect(document.querySelector('.pk-table-cell-served')).toBeNull()
  })

  test('aligns, stays, and leaves the keys to the text', async () => {
    const page = await ToolPage.open(TABLE)
    await page.hover(CELL, ABOVE)
    // Quickly, so that the pointer's last move is looked at after the click.
    await page.hover('.pk-table-column-tools .left')
    await page.click('.pk-table-column-tools .center')
    expect(page.shown).toContain('|:---:|')
    await new Promise((resolve) => setTimeout(resolve, 2 * HOVER_INTERVAL))
    await page.find('.pk-table-column-tools .center.active')
    await page.press('ArrowDown')
    // The caret may stand on either side of the f. The pattern would also pass without a caret
    // there, so the next check makes sure that it has left the d.
    expect(cellsOf(page.shown)).toMatch(/e,¦?f¦?$/)
    expect(cellsOf(page.shown)).not.toContain('d¦')
    await page.press('Escape')
    expect(page.tools).toEqual([])
  })
})

describe('the handle of a row or column', () => {
  test.each([
    [BESIDE_HEADER, 'Insert Row Above', '¦, a,b c,d e,f'],
    [BESIDE_HEADER, 'Remove Row', '¦c,d e,f'],
    [BELOW_FIRST_COLUMN, 'Insert Column Right', 'a,¦,b c,,d e,,f'],
  ])('at %j offers %s', async (place, entry, cells) => {
    const page = await ToolPage.open(TABLE)
    await page.hover(CELL, place)
    await page.click('.pk-table-drag-bar')
    await page.click(`.pk-table-bar-tools [aria-label="${entry}"]`)
    await expectCells(page, cells)
  })

  test.each([
    [BELOW_FIRST_COLUMN, 5, 'b,a d¦,c f,e'],
    [BESIDE_HEADER, 3, 'c,d¦ a,b e,f'],
    [{ ...BESIDE_HEADER, index: 3 }, 5, 'a,b e,f c,d¦'],
  ])('at %j drags it to cell %i', async (place, index, cells) => {
    const page = await ToolPage.open(TABLE)
    await page.hover(CELL, place)
    await page.drag('.pk-table-drag-bar', await page.pointAt(CELL, { index }), '.pk-drag-cell')
    await expectCells(page, cells)
  })

  test('takes a row to the pointer, however far the text is scrolled meanwhile', async () => {
    const rows = Array.from({ length: 40 }, (_, index) => `| ${index} |`)
    const page = await ToolPage.open(`| a¦ |\n| - |\n${rows.join('\n')}`)
    await page.hover(CELL, { index: 1, x: 1, dx: 8 })
    await page.hold('.pk-table-drag-bar', await page.pointAt(CELL, { index: 5 }), '.pk-drag-cell')
    page.kivo.domNode.scrollTop += 300
    // Measured after the scroll, since the cells have moved on the screen. Index 15 holds the text
    // 14, as index 0 is the header, and the row 0 lands behind it.
    const goal = await page.pointAt(CELL, { index: 15 })
    await mouse('mouseMoved', ...goal)
    await mouse('mouseReleased', ...goal)
    await expect.poll(() => cellsOf(page.shown)).toMatch(/^a¦ 1 2 .* 13 14 0 15 /)
  })

  test('moves no other cells to where some are selected', async () => {
    const page = await ToolPage.open(TABLE)
    // Selects d and f. After the drag their places hold c and e, which Delete would empty if the
    // selection had stayed at its coordinates.
    page.kivo.setSelection({
      kind: 'table',
      tablePath: [0],
      anchor: { row: 1, column: 1 },
      focus: { row: 2, column: 1 },
    })
    await page.hover(CELL, BELOW_FIRST_COLUMN)
    await page.drag('.pk-table-drag-bar', await page.pointAt(CELL, { index: 5 }), '.pk-drag-cell')
    await expect.poll(() => cellsOf(page.shown)).toBe('b,a d¦,c f,e')
    await page.press('Delete')
    expect(cellsOf(page.shown)).toBe('b,a d¦,c f,e')
  })

  test('leaves a column where undo takes it back at once, and not the text before', async () => {
    const page = await ToolPage.open(TABLE)
    await page.press('"x"')
    await page.hover(CELL, BELOW_FIRST_COLUMN)
    await page.drag('.pk-table-drag-bar', await page.pointAt(CELL, { index: 5 }), '.pk-drag-cell')
    // Follows the release without polling: were the move not yet a step of its own, the undo would
    // take back the typed x.
    page.kivo.undo()
    expect(cellsOf(page.shown)).toBe('a,b c,dx¦ e,f')
    page.kivo.redo()
    expect(cellsOf(page.shown)).toBe('b,a dx¦,c f,e')
  })

  test('has a menu that closes for whoever goes on with the keyboard', async () => {
    const page = await ToolPage.open(TABLE)
    await page.hover(CELL, BELOW_FIRST_COLUMN)
    await page.click('.pk-table-drag-bar')
    await page.find('.pk-table-bar-tools [role="menuitem"]')
    await page.press('ArrowUp "x"')
    expect(cellsOf(page.shown)).toMatch(/^a,x?b?x?¦.* c,d e,f$/)
    expect(page.tools).toEqual([])
  })

  test('stands where the pointer reaches it beside a table that scrolls sideways', async () => {
    const cells = `| ${'a long cell text | '.repeat(20)}`
    const page = await ToolPage.open(`${cells}\n|${'-|'.repeat(20)}\n${cells}\n\n¦`)
    await page.hover('.pk-table', { x: 1, y: 0.25, dx: 8 })
    const { right } = (await page.find('.pk-table')).getBoundingClientRect()
    const handle = (await page.find('.pk-table-drag-bar')).getBoundingClientRect()
    // The last cell in sight may reach beyond the table's edge, so the handle has to stand at the
    // edge of the table and not at that of the cell.
    expect(Math.abs(handle.left - right)).toBeLessThan(2)
  })

  // A column changes places once it is dragged over half of its neighbour: at 50 it passes the
  // first, at 100 + 50 = 150 the second. Beyond the ends it stays at the first or last index.
  test.each([
    [0, 49, 0],
    [0, 50, 1],
    [0, 150, 2],
    [0, 900, 2],
    [2, -149, 1],
    [0, -60, 0],
  ])('of three columns of 100, column %i dragged by %i goes to %i', (index, offset, target) => {
    expect(targetIndex([100, 100, 100], index, offset)).toBe(target)
  })
})
