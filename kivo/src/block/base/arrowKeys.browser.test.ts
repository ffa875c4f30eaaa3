/*
 * Presses real arrow keys and compares where the caret lands, written as "|" in the text of its
 * block. The helper builds the paragraphs, sets the caret, sends the keys and leaves the editor in
 * a shared variable, where tests can inspect it further. The hook after each test destroys only
 * the editor opened last.
 */
import { afterEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Kivo } from '../../kivo'
import { openEditor, textWithCaret, treeState } from '../../testing/editor'

let kivo: Kivo
afterEach(() => kivo.destroy())

/** Opens paragraphs with the caret at "|", presses the keys and returns the block with the caret. */
async function press(keys: string, ...paragraphs: string[]): Promise<string> {
  // The paragraphs are set as records, since Markdown cannot express an empty one or one that ends
  // in a line break.
  kivo = openEditor('')
  kivo.setContent(paragraphs.map((text) => ({ name: 'paragraph', text: text.replace('|', '') })))
  const block = paragraphs.findIndex((text) => text.includes('|'))
  // The index of "|" is also the caret's offset once the sign is taken out: "on|e" gives 2 in
  // "one".
  const offset = paragraphs[block]?.indexOf('|') ?? 0
  kivo.focus()
  kivo.editor.scrollPage?.find(block)?.content?.setCursor(offset, offset, true)
  await userEvent.keyboard(keys)
  // Moving may add blocks or redraw marks, and the tree must still match the document's records.
  expect(treeState(kivo)).toEqual(kivo.getState())
  return textWithCaret(kivo)
}

test.each([
  ['{ArrowRight}', ['on|e', 'two'], 'one|'],
  ['{ArrowRight}', ['one|', 'two'], '|two'],
  ['{ArrowLeft}', ['one', '|two'], 'one|'],
  ['{ArrowLeft}', ['|one'], '|one'],
  ['{ArrowDown}', ['o|ne', 'two'], 't|wo'],
  ['{ArrowUp}', ['one', 'tw|o'], 'on|e'],
  ['{ArrowUp}', ['on|e'], '|one'],
  ['{ArrowDown}', ['a|b\ncd', 'ef'], 'ab\nc|d'],
  ['{ArrowUp}', ['ab', 'cd\ne|f'], 'c|d\nef'],
  ['{ArrowDown}', ['|one\n', 'two'], 'one\n|'],
  ['{ArrowDown}{ArrowDown}', ['|one\n', 'two'], '|two'],
  ['{ArrowDown}', ['one|', ''], '|'],
  ['{ArrowUp}', ['one', '|', 'two'], '|one'],
  // Lines that are too short for the caret's column don't change it.
  ['{ArrowDown}{ArrowDown}', ['abc|d', 'e', 'fghi'], 'fgh|i'],
  ['{ArrowDown}{ArrowDown}{ArrowDown}', ['abc|d', '', 'e\nfghi', 'jklm'], 'e\nfgh|i'],
  ['{ArrowUp}{ArrowUp}{ArrowUp}', ['abcd', 'efgh\ni', 'jkl|m'], 'abc|d'],
  ['{ArrowDown}{ArrowLeft}{ArrowDown}', ['abc|d', 'e', 'fghi'], '|fghi'],
])('%s in %j', async (keys, paragraphs, expected) => {
  expect(await press(keys, ...paragraphs)).toBe(expected)
})

test('the last text is left downwards into a new paragraph, an empty one is not', async () => {
  expect(await press('{ArrowRight}x', 'one|')).toBe('x|')
  expect(kivo.getMarkdown()).toBe('one\n\nx\n')
  // A second call replaces the shared editor, so the first must be destroyed here.
  kivo.destroy()
  await press('{ArrowRight}{ArrowDown}', 'one', '|')
  expect(kivo.getState().length).toBe(2)
})

test('the caret goes down line by line along the right edge, where lines wrap', async () => {
  // Each repetition is 45 characters with its space, in a width of 47. The next word, "ten", would
  // need 48, so every repetition fills a line of its own.
  const line = `${'ten letters'.repeat(4)} `
  Object.assign(document.body.style, { width: `${line.length + 2}ch`, fontFamily: 'monospace' })
  try {
    const after = `${line.repeat(4)}[${line.trim()}|](link) ${line}`
    // Four moves down from the end of the first line reach the fifth, whose text is the link, so
    // the caret belongs before the closing bracket.
    expect(await press(`{End}${'{ArrowDown}'.repeat(4)}`, `|${after.replace('|', '')}`)).toBe(after)
  } finally {
    document.body.removeAttribute('style')
  }
})

test('sideways keys follow the direction of the text', async () => {
  document.body.dir = 'rtl'
  try {
    // In text that runs from the right, the left key goes forward, and from the end it enters the
    // next block.
    expect(await press('{ArrowLeft}', 'אב|', 'גד')).toBe('|גד')
  } finally {
    document.body.dir = ''
  }
})

test('Shift extends the selection across blocks, and it stays', async () => {
  await press('{Shift>}{ArrowDown}{/Shift}', 'o|ne', 'two')
  expect(kivo.getSelectionState()).toMatchObject({
    anchor: { path: [0, 'text'], offset: 1 },
    focus: { path: [1, 'text'], offset: 1 },
  })
  // A selection across two blocks leaves neither as the active one.
  expect(kivo.editor.activeContentBlock).toBe(null)
})

test('the page follows the caret across blocks', async () => {
  const lines = Array.from({ length: 100 }, (_, index) => `line ${index}`)
  await press('{ArrowDown}'.repeat(60), '|first', ...lines)
  const caret = document.getSelection()?.getRangeAt(0).getBoundingClientRect()
  expect(caret?.bottom).toBeLessThanOrEqual(window.innerHeight)
  await userEvent.keyboard('{ArrowUp}'.repeat(60))
  expect(document.getSelection()?.getRangeAt(0).getBoundingClientRect().top).toBeGreaterThanOrEqual(0)
})
