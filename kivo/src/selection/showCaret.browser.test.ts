/*
 * Types at the far end of content wider than the editor, scrolls back to the left and undoes, to
 * check that undo itself brings the caret into view.
 */
import { expect, test } from 'vitest'
import '../assets/style.css'
import { userEvent } from 'vitest/browser'
import { openEditor } from '../testing/editor'
import { focusRects } from './cursorCoords'

test.each([
  ['a wide table', `| ${'a long name | '.repeat(30)}b |\n|${' --- |'.repeat(31)}`],
  ['a long line of code', `    ${'a long name '.repeat(60)}b`],
])('an edit that is undone at the end of %s is seen', async (_, markdown) => {
  const kivo = openEditor(markdown)
  kivo.domNode.style.overflow = 'auto'
  const text = kivo.editor.scrollPage?.lastContentInDescendant()
  text?.setCursor(text.text.length, text.text.length)
  await userEvent.keyboard('x')
  // Typing may have scrolled these boxes already, which would hide an undo that scrolls nothing.
  for (const box of kivo.domNode.querySelectorAll('*')) box.scrollLeft = 0
  kivo.undo()
  // A missing caret counts as 0 and so fails the next check.
  const { left = 0 } = focusRects()[0] ?? {}
  expect(left).toBeGreaterThan(0)
  expect(left).toBeLessThanOrEqual(kivo.domNode.getBoundingClientRect().right)
  kivo.destroy()
})
