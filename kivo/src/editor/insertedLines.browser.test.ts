/*
 * Sends text with line feeds into a page by protocol command, by script and through a composition,
 * and compares the document it leads to, then undoes it. Each way of inserting runs through the
 * whole table of starting texts, so all three must give the same result.
 */
import '../assets/style.css'
import { describe, expect, test } from 'vitest'
import { cdp } from 'vitest/browser'
import { TestPage } from '../testing/press'

describe.each<[string, (text: string) => unknown]>([
  ['dictated', (text) => cdp().send('Input.insertText', { text })],
  ['inserted by a script', (text) => document.execCommand('insertText', false, text)],
  [
    'composed',
    async (text) => {
      // Leaves a composition of one letter open, so that the text sent next arrives while it is in
      // progress.
      await cdp().send('Input.imeSetComposition', { text: 'k', selectionStart: 1, selectionEnd: 1 })
      await cdp().send('Input.insertText', { text })
    },
  ],
])('lines that are %s', (_, insert) => {
  test.each([
    ['one |two', 'x\ny', 'one x\ny|two'],
    ['|**one** two', '\nx', '\nx|**one** two'],
    ['- **o|n|e**', 'x\ny', '- **ox\n  y|e**'],
    ['# one |two', 'x\ny', '# one x y|two'],
    ['| a¦b |\n| --- |', 'x\ny', '| ax<br/>y¦b |\n| ---------- |'],
    ['```\none |two\nz\n```', 'x\n\ny\n', '```\none x\n\ny\n|two\nz\n```'],
    ['```j|s\nz\n```', 'x\ny', '```jx y|s\nz\n```'],
  ])('into %j', async (before, text, after) => {
    const page = new TestPage(before)
    try {
      const start = page.kivo.getMarkdown()
      await insert(text)
      page.expectTreeShowsDocument()
      expect(page.shown).toBe(after.replace(/^\n/, ''))
      // A single undo has to take back the whole insertion, however many lines it had.
      page.kivo.undo()
      expect(page.kivo.getMarkdown()).toBe(start)
    } finally {
      page.close()
    }
  })
})
