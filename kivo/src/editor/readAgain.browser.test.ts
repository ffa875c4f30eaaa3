/*
 * Compares typing after a key with the same typing when the document is read again in between, and
 * checks how HTML is shown once the caret has left it.
 */
import { expect, test } from 'vitest'
import '../assets/style.css'
import type { Kivo } from '../kivo'
import { TestPage } from '../testing/press'
import { expectReadAsShown } from '../testing/readAsShown'

test.each([
  ['```js\none|\n```', 'Enter'],
  ['> one|', 'Enter'],
  ['- one\n- two|', 'Enter'],
  ['one|', 'Shift+Enter'],
  ['<div>\none|\n</div>', 'Enter'],
  ['<!-- one -->|', 'Backspace'],
])('who begins a line in %j goes on there when the document is read again', async (before, key) => {
  // The change falls between the key and the `x`, while the new line is still unwritten.
  const write = async (change: (kivo: Kivo) => void): Promise<string> => {
    const page = new TestPage(`Start\n\n${before}\n\nend`, { trimUnnecessaryCodeBlockEmptyLines: true })
    try {
      await page.press(key)
      change(page.kivo)
      await page.press('"x"')
      page.expectAllCanBeUndone()
      return page.shown
    } finally {
      page.close()
    }
  }
  const wanted = await write(() => {})
  expect(await write((editor) => editor.setOptions({ texMathGfm: true }, true))).toBe(wanted)
  // The added paragraph moves the line down by one block, so its old position alone would not lead
  // back to it.
  expect(await write((editor) => editor.replaceContent(`New\n\n${editor.getMarkdown()}`))).toBe(
    `New\n\n${wanted}`,
  )
})

test('HTML that Enter has set apart is shown as such once it is left', async () => {
  const page = new TestPage('a |<div>b</div>\n\nend')
  try {
    await page.press('Enter ArrowDown')
    expectReadAsShown(page.kivo)
  } finally {
    page.close()
  }
})
