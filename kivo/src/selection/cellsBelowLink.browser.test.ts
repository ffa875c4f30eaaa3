/*
 * Presses in one table cell and drags to the one below, after a click into a link with a long
 * address above the table, then checks which cells are selected.
 */
import { expect, test } from 'vitest'
import '../assets/style.css'
import { openEditor } from '../testing/editor'
import { click, frames, mouse, pointAt } from '../testing/mouse'

test('cells that are dragged over stay under the pointer when the marks of a text above go', async () => {
  const address = `https://a.b/${'long-'.repeat(30)}`
  const kivo = openEditor(
    `[link](${address})\n\n| a | bcd |\n| --- | --- |\n| e | fgh |\n| i | jkl |\n| m | nop |`,
  )
  await click(pointAt(kivo, 'link', 2))
  await frames()
  // Both points are measured before the press, so if the table moved up during the drag, a lower
  // row could come under the pointer.
  const [from, to] = [pointAt(kivo, 'bcd', 1), pointAt(kivo, 'fgh', 1)]
  await mouse('mousePressed', ...from)
  for (const step of [0, 1, 2]) {
    await mouse('mouseMoved', to[0] + step, to[1])
    await frames()
  }
  await mouse('mouseReleased', ...to)
  await frames()
  const selected = [...kivo.domNode.querySelectorAll('.pk-table-cell-selected')]
  expect(selected.map(({ textContent }) => textContent)).toEqual(['bcd', 'fgh'])
  expect(kivo.editor.activeContentBlock).toBe(null)
  kivo.destroy()
})
