/*
 * Runs cuts, typing and composed input over selections in a browser and compares the Markdown,
 * caret or state that is left. Many cases write the places into the text: "|" stands for the caret
 * or an end of the selection, and "¦" takes over where tables use "|" themselves. For images,
 * cells and ends in a language, the selection is set by path instead.
 */
import { describe, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { openEditor } from '../testing/editor'
import { textWith } from '../testing/mouse'
import { offer, takeAll } from '../testing/paste'
import { compose, press, TestPage } from '../testing/press'

// Two marks before the keys are the ends of the selection, one after them is the caret: from "a|b"
// to "d|e" Delete leaves "a|e".
describe('a selection across blocks', () => {
  test.each([
    ['Delete', 'a|b\n\nc\n\nd|e', 'a|e'],
    ['Backspace', 'a|b\n\n- c\n- d|e\n- f', 'a|e\n\n- f'],
    ['Backspace', 'a|b\n\n# c| d', 'a| d'],
    ['Delete', '|a\n\n## |b ##', '## |b ##'],
    ['Control+Backspace', 'a|b\n\nc|d', 'a|d'],
    ['"x"', 'a|b\n\nc|d', 'ax|d'],
    ['Alt+x', 'a|b\n\nc|d', 'a|b\n\nc|d'],
    ['Enter', 'a|b\n\nc|d', 'a\n\n|d'],
    ['Shift+Enter', 'a|b\n\nc|d', 'a|d'],
    ['Enter', '```\na|b\n```\n\nc|d', '```\na\n|\n```\n\nd'],
    ['<n に 日>', 'a|b\n\nc|d', 'a日|d'],
    ['"x"', '|a\n\n- b|', 'x|'],
    ['Delete', '**a|b**\n\n**c|d**', '**a|d**'],
    ['"x"', '**a|b**\n\nc\n\n<u>d|e</u>', '**a**x|<u>e</u>'],
    // What begins with a marker now is text, unless it is left so.
    ['"x"', '|a\n\nb|- c', 'x|- c'],
    ['<n に 日>', 'a\n|b\n\nc|# d', 'a\n日|# d'],
    ['Delete ArrowUp', 'a\n\n|b\n\n+|- d', '|a\n\n- d'],
  ])('%s: %j', async (keys, before, after) => {
    expect(await press(keys, before)).toBe(after)
  })
})

test.each([
  ['is deleted', () => userEvent.keyboard('{Backspace}')],
  ['gives way to a composed word', () => compose(['n', 'に', '日'])],
])('the file is as it was when a selection is back that %s', async (_, change) => {
  const markdown = '[a]: /bc\n- de\n  f\n- g'
  const kivo = openEditor(markdown)
  const [anchor, focus] = [
    { path: [0, 'text'], offset: 7 },
    { path: [1, 'children', 0, 'children', 0, 'text'], offset: 1 },
  ]
  // Offset 7 stands between "b" and "c", so the change breaks into the definition itself and
  // reaches into the first item.
  kivo.setSelection({ kind: 'text', anchor, focus })
  await change()
  // Of the definition, the line below it is decided now.
  textWith(kivo, 'g').setCursor(0, 0)
  kivo.editor.selection.flush()
  kivo.flush()
  // However many steps the change took, all are undone; the source must then match to the
  // character, not only in its blocks.
  while (kivo.editor.history.canUndo()) kivo.undo()
  expect(kivo.getSourcePieces().join('')).toBe(markdown)
  kivo.destroy()
})

test('typing between two texts, with nothing to take away, is a step of its own', async () => {
  const page = new TestPage('```js\na\n```\n\n```\nb|\n```')
  await page.press('"c"')
  const before = page.kivo.getState()
  const [anchor, focus] = [
    { path: [0, 'text'], offset: 1 },
    { path: [1, 'meta', 'lang'], offset: 0 },
  ]
  // From the end of "a" to the start of an empty language there is no character to remove, so only
  // "x" changes the state, and one undo must not take "c" along.
  page.kivo.setSelection({ kind: 'text', anchor, focus })
  await page.press('"x"')
  expect(page.kivo.getState()).not.toEqual(before)
  page.kivo.undo()
  expect(page.kivo.getState()).toEqual(before)
  page.close()
})

// Like text that is dictated, "é" comes without the press of a key.
test.each(['"x"', '"é"', '<n に é>'])('%s over the end of a format leaves both sides whole', async (keys) => {
  const typed = keys === '"x"' ? 'x' : 'é'
  expect(await press(keys, 'a **b|c** d|e')).toBe(`a **b**${typed}|e`)
  // The selection starts in the words of the link and ends in its address: "b" goes, while the
  // address stays whole.
  expect(await press(keys, '[a|b](http://c.d|e) f')).toBe(`[a${typed}|](http://c.de) f`)
})

describe('a selected image', () => {
  test.each([
    ['"x"', 'ax|b'],
    ['"é"', 'aé|b'],
    ['<n に 日>', 'a日|b'],
    ['" "', 'a![](c.png)b'],
  ])('%s', async (keys, after) => {
    const page = new TestPage('a![](c.png)b|')
    // The raw image is 10 characters long and starts behind "a", hence 1 to 11.
    page.kivo.setSelection({
      kind: 'image',
      path: [0, 'text'],
      range: { start: 1, end: 11 },
      raw: '![](c.png)',
    })
    await page.press(keys)
    expect(page.shown).toBe(after)
    page.kivo.setSelection(null)
    page.close()
  })
})

test('a table that is cut and pasted at once is back above the next one', async () => {
  const page = new TestPage('| ¦a  |\n| --- |\n| b   |\n\n| c   |\n| --- |\n| d   |')
  const before = page.kivo.getMarkdown()
  await page.press('Control+a Control+a')
  // The paste has to bring the table back as one of its own, not as rows of the one below.
  offer(takeAll('cut'))
  expect(page.kivo.getMarkdown()).toBe(before)
  page.close()
})

test.each([
  ['- a|\n\n  b|\n\n- c', '- a\n\n- c\n\n  b|'],
  ['> a|\n>\n> b|\n>\n> c', '> a\n>\n> c\n>\n> b|'],
])('a paragraph that is cut from %j with its line break is one elsewhere', async (before, after) => {
  const page = new TestPage(before)
  // The selection runs from the end of one paragraph to the end of the next, so it holds a break
  // and then "b".
  const paragraph = takeAll('cut')
  await page.press('ArrowDown End')
  offer(paragraph)
  expect(page.shown).toBe(after)
  page.close()
})

describe('selected cells', () => {
  const TABLE = '| a¦   | b   |\n| --- | --- |\n| c   | d   |\n\ne'
  const EMPTY = '| a   |     |\n| --- | --- |\n| c   |     |\n\ne'
  // The right column is selected: the first Backspace empties it, the second takes it out, and a
  // typed "x" goes behind "b" and leaves "d" alone.
  test.each([
    ['Backspace', EMPTY, 'table'],
    ['Backspace Backspace', '| a   |\n| --- |\n| c   |\n\ne', 'text'],
    ['"x"', TABLE.replace('¦', '').replace('b  ', 'bx '), 'text'],
  ])('%s', async (keys, after, kind) => {
    const page = new TestPage(TABLE)
    page.kivo.setSelection({
      kind: 'table',
      tablePath: [0],
      anchor: { row: 0, column: 1 },
      focus: { row: 1, column: 1 },
    })
    await page.press(keys)
    expect(page.kivo.getMarkdown().trimEnd()).toBe(after)
    expect(page.kivo.getSelectionState()?.kind).toBe(kind)
    page.kivo.undo()
    page.close()
  })
})
