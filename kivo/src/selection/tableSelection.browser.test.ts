/*
 * Drives an editor in a real browser with mouse and keys, and checks which table cells end up
 * selected and where typed letters land. Before a test, a fresh editor is opened on a paragraph
 * and two tables whose cells hold one letter each, so a letter is enough to find a cell and a
 * string of letters names a selection.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'
import type { Kivo } from '../kivo'
import { openEditor } from '../testing/editor'

/**
 * A string is a row and its characters are the cells. Only the first line break is replaced, which
 * puts the delimiter row under the header; it is written for two columns.
 */
const table = (...rows: string[]) =>
  rows
    .map((row) => `|${Array.from(row).join('|')}|`)
    .join('\n')
    .replace('\n', '\n|-|-|\n')

let kivo: Kivo
beforeEach(() => {
  kivo = openEditor(`above\n\n${table('ab', 'cd', 'ef')}\n\n${table('xy', 'vw')}`)
})
afterEach(() => kivo.destroy())

const elementOf = (text: string): Element =>
  [...kivo.domNode.querySelectorAll('td, p')].find((element) => element.textContent === text) ?? kivo.domNode
const selected = () =>
  [...kivo.domNode.querySelectorAll('.pk-table-cell-selected')].map((element) => element.textContent).join('')
/** Moves the mouse through the middles of the elements with these texts, with its button down. */
async function drag(...path: string[]): Promise<void> {
  // The mouse events take coordinates of the outer page, but elements are measured inside the
  // test's frame, which may be shown scaled. At half scale, a middle at 200 lies 100 from the
  // frame's left edge.
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect()
  const scale = frame.width / window.innerWidth
  const send = async (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', text = '') => {
    const { left, top, width, height } = elementOf(text).getBoundingClientRect()
    const x = frame.left + (left + width / 2) * scale
    const y = frame.top + (top + height / 2) * scale
    await cdp().send('Input.dispatchMouseEvent', { type, x, y, button: 'left', buttons: 1, clickCount: 1 })
  }
  await send('mousePressed', path[0])
  for (const text of path.slice(1)) await send('mouseMoved', text)
  await send('mouseReleased', path.at(-1))
}

// Coming back to the first cell still selects it, since the drag has left it once. Outside the
// table the selection goes, and it returns from the same first cell on re-entry.
test.each([
  ['abcd', ['a', 'd']],
  ['abcdef', ['f', 'a']],
  ['a', ['a', 'b', 'a']],
  ['', ['a', 'a']],
  ['', ['a', 'x']],
  ['', ['a', 'd', 'above']],
  ['ac', ['a', 'd', 'above', 'c']],
])('selects the cells %j by dragging through %j', async (expected, path) => {
  await drag(...path)
  expect(selected()).toBe(expected)
  expect(kivo.getSelectionState()?.kind === 'table').toBe(expected !== '')
})

test('a click with Shift selects the cells from the one of the caret on', async () => {
  await userEvent.click(elementOf('c'))
  await userEvent.click(elementOf('b'), { modifiers: ['Shift'] })
  expect(selected()).toBe('abcd')
  await userEvent.click(elementOf('x'), { modifiers: ['Shift'] })
  expect(selected()).toBe('')
})

test('select-all takes the cell, the table and then the document', async () => {
  kivo.editor.scrollPage?.find(1)?.firstContentInDescendant()?.setCursor(0, 0)
  const texts = Array.from({ length: 3 }, () => {
    kivo.selectAll()
    return kivo.getSelectedText()
  })
  // The whole document is selected as text, so the cells are no longer marked and their texts
  // stand on separate lines.
  expect(texts).toEqual(['a', 'a\tb\nc\td\ne\tf', 'above\n\na\nb\nc\nd\ne\nf\n\nx\ny\nv\nw'])
  expect(selected()).toBe('')
})

test('the cells are emptied, and a press elsewhere ends the selection', async () => {
  await drag('b', 'd')
  const state = kivo.getSelectionState()
  const { table: cells } = kivo.editor.selection
  kivo.transact(() => expect(cells.emptySelectedCells()).toBe(true))
  expect(kivo.domNode.textContent).toBe('aboveacefxyvw')
  expect(kivo.getSelectionState()).toEqual(state)
  // The cells stay selected when emptied, so a second call finds nothing to remove.
  expect(cells.emptySelectedCells()).toBe(false)
  kivo.undo()
  expect(selected()).toBe('bd')
  await userEvent.click(elementOf('above'))
  expect(selected()).toBe('')
})

test('a right click on the cells keeps them, and one beside them is meant for its own place', async () => {
  await drag('a', 'd')
  await userEvent.click(elementOf('c'), { button: 'right' })
  expect(selected()).toBe('abcd')
  await userEvent.click(elementOf('e'), { button: 'right' })
  expect(selected()).toBe('')
  expect(kivo.editor.selection.getTextSelection()?.anchor.block.text).toBe('e')
})

/**
 * An emptied cell shows up as two blanks in a row.
 */
const texts = () =>
  [...kivo.domNode.querySelectorAll('p, td')].map((element) => element.textContent).join(' ')

// Left and Right stop at the edge of the selected cells, while Up, Down and Tab go on from there.
// The second Delete removes the emptied rows.
test.each([
  ['Q', 'above aQ b c d e f x y v w'],
  ['{ArrowLeft}Q', 'above Qa b c d e f x y v w'],
  ['{ArrowRight}Q', 'above a b c dQ e f x y v w'],
  ['{ArrowUp}Q', 'aboveQ a b c d e f x y v w'],
  ['{ArrowDown}Q', 'above a b c d e Qf x y v w'],
  ['{Home}Q', 'above Qa b c d e f x y v w'],
  ['{End}Q', 'above a b c dQ e f x y v w'],
  ['{Tab}Q', 'above a b c d Qe f x y v w'],
  ['{Escape}Q', 'above a b c dQ e f x y v w'],
  ['{Delete}{Delete}Q', 'above Qe f x y v w'],
])('over selected cells, %s loses no letter', async (keys, expected) => {
  await drag('a', 'd')
  await userEvent.keyboard(keys)
  expect(texts()).toBe(expected)
})

// Here the rows stay after the second Delete, as only one column was selected.
test.each([
  ['replaces the text of a single cell', ['a', 'b', 'a'], 'Q', 'above Q b c d e f x y v w'],
  ['comes after cells that were emptied', ['b', 'd'], '{Delete}{Delete}Q', 'above a Q c  e f x y v w'],
  ['comes after a drag out of the table', ['d', 'a', 'above'], 'Q', 'above a b c dQ e f x y v w'],
])('a letter %s', async (_, path, keys, expected) => {
  await drag(...path)
  await userEvent.keyboard(keys)
  expect(texts()).toBe(expected)
})
