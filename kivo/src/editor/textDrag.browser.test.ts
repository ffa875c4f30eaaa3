/*
 * Drives text drags with real mouse events and compares the Markdown and selection that result,
 * where bars mark the ends of the selection. A drag goes through a press on selected text, a short
 * move that starts it, a move to the goal and a release there. Covered are drops within one text
 * and into other blocks, drags that are broken off, and plain clicks into a selection. Each test
 * puts its editor into the shared page variable, which is closed after the test.
 */
import type {} from '@vitest/browser-playwright'
import { afterEach, describe, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { textWithCaret } from '../testing/editor'
import { mouse, pointAt } from '../testing/mouse'
import { TestPage } from '../testing/press'

let page: TestPage
afterEach(() => page.close())

/** Drags what is selected in "ABCDE". */
async function drag(to: [x: number, y: number], options: { ctrlKey?: boolean } = {}): Promise<void> {
  // Offset 2 lies between B and C, so with "A|BC|DE" the press lands on selected text.
  const [x, y] = pointAt(page.kivo, 'ABCDE', 2)
  await mouse('mousePressed', x, y)
  // Five pixels are more than the threshold of four, so this move alone turns the press into a
  // drag.
  await mouse('mouseMoved', x + 5, y, options)
  await mouse('mouseMoved', ...to, options)
  await mouse('mouseReleased', ...to, options)
}

describe('within its text', () => {
  test.each([
    ['moved to the start', 0, false, '|BC|ADE'],
    ['moved to the end', 5, false, 'ADE|BC|'],
    ['moved to where it is', 2, false, 'A|BC|DE'],
    ['copied behind itself', 3, true, 'ABC|BC|DE'],
    ['copied into itself', 2, true, 'A|BC|DE'],
  ])('%s', async (_, offset, copies, after) => {
    page = new TestPage('A|BC|DE')
    await drag(pointAt(page.kivo, 'ABCDE', offset), { ctrlKey: copies })
    expect(textWithCaret(page.kivo)).toBe(after)
    // A drop that leaves the text where it was must add no step; the others add exactly one, so a
    // single undo brings back both text and selection.
    const steps = page.kivo.getHistory().stack.undo.length
    expect(steps).toBe(after === 'A|BC|DE' ? 0 : 1)
    page.kivo.undo()
    expect(textWithCaret(page.kivo)).toBe('A|BC|DE')
    page.expectAllCanBeUndone()
  })
})

describe('into another text', () => {
  test.each([
    ['paragraph', 'Target', 'Target|BC|'],
    ['heading', '# Target #', '# Target|BC| #'],
    ['underlined heading', 'Target\n===', 'Target|BC|\n==='],
    ['item', '- Target', '- Target|BC|'],
    ['quote', '> Target', '> Target|BC|'],
    ['code', '```\nTarget\n```', '```\nTarget|BC|\n```'],
    ['line that ends with a format', 'a **Target**', 'a **Target**|BC|'],
  ])('%s', async (_, target, after) => {
    page = new TestPage(`A|BC|DE\n\n${target}`)
    await drag(pointAt(page.kivo, 'Target', 6))
    expect(page.shown).toBe(`ADE\n\n${after}`)
    page.expectAllCanBeUndone()
  })

  // Marks stay balanced on both sides of the cut: taking "ABCDE **F" out of "ABCDE **FG**" closes
  // the format on what moves and opens it again before the G that stays.
  test.each([
    ['a **|ABCDE|** b', 'a  b', '**ABCDE**'],
    ['a |ABCDE **F|G** b', 'a **G** b', 'ABCDE **F**'],
    ['a **b |ABCDE|** c', 'a **b**  c', 'ABCDE'],
  ])('formats stay whole: %j', async (source, left, moved) => {
    page = new TestPage(`${source}\n\nTarget`)
    await drag(pointAt(page.kivo, 'Target', 6))
    expect(page.shown).toBe(`${left}\n\nTarget|${moved}|`)
    page.expectAllCanBeUndone()
  })

  test('lines are joined where there is only one', async () => {
    page = new TestPage('A|BC\nF|G\n\n# Target')
    // The first line reads "ABC" here, so the helper, which looks for "ABCDE", cannot be used.
    const [x, y] = pointAt(page.kivo, 'BC', 1)
    await mouse('mousePressed', x, y)
    await mouse('mouseMoved', x + 5, y)
    await mouse('mouseReleased', ...pointAt(page.kivo, 'Target', 6))
    // A heading written with a number sign has a single line, so the line break between C and F
    // arrives as a tag.
    expect(page.shown).toBe('AG\n\n# Target|BC<br>F|')
  })

  test('empty lines part it', async () => {
    page = new TestPage('Target\n\n```\n|ABCDE\n\n- x\n\ny|\n```')
    await drag(pointAt(page.kivo, 'Target', 6))
    // In the code block "- x" was plain text; as a paragraph of its own it needs a backslash, or
    // it would read as a list item.
    expect(page.shown).toBe('TargetABCDE\n\n\\- x\n\n|y|\n\n```\n\n```')
    page.expectTreeShowsDocument()
    page.expectAllCanBeUndone()
  })

  test('what is left behind becomes what it reads as', async () => {
    // Once the words are gone, only "---" is left of the paragraph, and that reads as a thematic
    // break.
    page = new TestPage('|ABCDE |---\n\nTarget')
    await drag(pointAt(page.kivo, 'Target', 0))
    page.expectTreeShowsDocument()
    expect(page.shown).toBe('---\n\n|ABCDE |Target')
    page.expectAllCanBeUndone()
  })

  test.each([
    ['number', 'a |3. ABCDE |b', 'a b\n\n|3. ABCDE |Target'],
    ['sign', '|ABCDE| - b', '\\- b\n\n|ABCDE|Target'],
  ])('a %s among the words stays a word', async (_, before, after) => {
    page = new TestPage(`${before}\n\nTarget`)
    await drag(pointAt(page.kivo, 'Target', 0))
    expect(page.shown).toBe(after)
  })
})

describe('a drag ends without a change', () => {
  const press = async () => {
    page = new TestPage('A|BC|DE\n\nTarget')
    const [x, y] = pointAt(page.kivo, 'ABCDE', 2)
    await mouse('mousePressed', x, y)
    await mouse('mouseMoved', x + 20, y)
    expect(page.kivo.editor.textDrag?.isDragging).toBe(true)
  }
  const expectUnchanged = () => {
    expect(page.kivo.editor.textDrag?.isDragging).toBe(false)
    expect(page.shown).toBe('A|BC|DE\n\nTarget')
    expect(document.querySelector('.pk-text-drag-preview, .pk-text-drop-caret')).toBe(null)
  }

  test('with Escape', async () => {
    await press()
    await userEvent.keyboard('{Escape}')
    expectUnchanged()
    // The button is still down after Escape, so its release must find no drag to finish.
    await mouse('mouseReleased', ...pointAt(page.kivo, 'Target', 3))
    expectUnchanged()
  })

  test('outside the text', async () => {
    await press()
    await mouse('mouseReleased', window.innerWidth - 2, window.innerHeight - 2)
    expectUnchanged()
  })

  test('outside the window', async () => {
    await press()
    // A move that reports no pressed button is the only sign that the release happened elsewhere.
    await mouse('mouseMoved', ...pointAt(page.kivo, 'Target', 3), { buttons: 0 })
    expectUnchanged()
  })

  test('when another document is loaded', async () => {
    await press()
    // The dragged text belongs to the old document and must not be dropped into the new one.
    page.kivo.setContent('new')
    await mouse('mouseReleased', ...pointAt(page.kivo, 'new', 1))
    expect(page.kivo.getMarkdown()).toBe('new\n')
  })
})

const LONG = 'long\n\n'.repeat(3000)

test.each([
  ['a text', 'A|BC|DE', 'AB|CDE'],
  ['formats', '**|a**\n\nABCDE\n\n**b|** c', '**a**\n\nAB|CDE\n\n**b** c'],
  ['an item', '- a|b\n- ABCDE\n\n> c|d', '- ab\n- AB|CDE\n\n> cd'],
  [
    'cells',
    '| a¦  | ABCDE |\n| --- | ----- |\n| b¦  | c     |',
    '| a   | AB¦CDE |\n| --- | ------ |\n| b   | c      |',
  ],
  ['more than the browser has', `a|b\n\nABCDE\n\n${LONG}c|d`, `ab\n\nAB|CDE\n\n${LONG}cd`],
])('a click into a selection of %s puts the caret there', async (_, before, after) => {
  // One pixel of movement stays below the threshold, so it has to count as a click just like none
  // at all.
  for (const unsteadiness of [0, 1]) {
    page = new TestPage(before)
    const [x, y] = pointAt(page.kivo, 'ABCDE', 2)
    await mouse('mousePressed', x, y)
    await mouse('mouseMoved', x + unsteadiness, y)
    await mouse('mouseReleased', x + unsteadiness, y)
    expect(page.shown).toBe(after)
    // The second pass opens a page of its own, so this one is closed here; the hook after the test
    // closes the last page once more.
    page.close()
  }
})
