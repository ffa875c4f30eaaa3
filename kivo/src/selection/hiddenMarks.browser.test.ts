/*
 * Drives a real page with keys and mouse to check which offsets are meant when the browser puts a
 * caret or a selection beside marks that are out of sight. Each test opens its own page from
 * Markdown in which | marks the caret, acts on it, and reads the text or the whole document back
 * with the caret in it. Often a letter is typed or something deleted at the end, since that shows
 * on which side of the marks an edit lands.
 */
import '../assets/style.css'
import { afterEach, beforeAll, describe, expect, test } from 'vitest'
import { textWithCaret } from '../testing/editor'
import { click, dragSelection, edgeOf, frames, mouse, pointAt, textWith } from '../testing/mouse'
import { TestPage } from '../testing/press'
import { loadTypesetter } from '../utils/typesetter'

let page: TestPage
beforeAll(loadTypesetter)
afterEach(() => page.close())

async function open(markdown: string): Promise<void> {
  page = new TestPage(markdown, { footnote: true })
  await frames()
}

const SYNTAX = [
  '[docs](http://u.v)',
  '**b**',
  '***b** c*',
  '`b`',
  '$x^2$',
  '<u>b</u>',
  '<http://u.v>',
  ':smile:',
  '&amp;',
  '[^1]',
  '\\*',
]

describe.each(SYNTAX)('the caret stands outside %s', (syntax) => {
  test('after a click or an arrow to the end of its line', async () => {
    // The last line is the longer one, so ArrowUp from its end comes down right of the syntax, at
    // the end of the item's line. The definition below is there for the footnote in the list.
    await open(`- see ${syntax}\n\nwordier than the others|\n\n[^1]: a`)
    await page.press('ArrowUp')
    expect(textWithCaret(page.kivo)).toBe(`see ${syntax}|`)
    // Puts the caret into the other block again, so that the click has to find the place by
    // itself.
    await page.press('ArrowDown')
    await click(edgeOf(textWith(page.kivo, 'see'), 'right'))
    // A caret inside the closing mark would part the syntax here; outside, the new item is empty.
    await page.press('Enter')
    expect(page.shown).toContain(`- see ${syntax}\n- |\n`)
  })

  test('and to its start', async () => {
    await open(`|a\n\n${syntax} see\n\n[^1]: a`)
    await page.press('ArrowDown')
    expect(textWithCaret(page.kivo)).toBe(`|${syntax} see`)
    await page.press('ArrowUp')
    await click(edgeOf(textWith(page.kivo, 'see'), 'left'))
    await page.press('"x"')
    expect(textWithCaret(page.kivo)).toBe(`x|${syntax} see`)
  })
})

// In "see **b**" the place behind the letter is offset 7, and nothing is seen from there to 9. As
// a line ends at 9, the letter must be typed there, also when another line follows in the same
// text.
test.each([
  ['a cell', '| a¦ long header |\n| --- |\n| see **b** |', 'see **b**x|'],
  ['a line before another', 'a|\n\nsee **b**\nc', 'see **b**x|\nc'],
  ['a heading', 'a|\n\n# see **b**', '# see **b**x|'],
])('a click right of %s', async (_, markdown, typed) => {
  await open(markdown)
  await click(edgeOf(textWith(page.kivo, 'see'), 'right'))
  await page.press('"x"')
  expect(textWithCaret(page.kivo)).toBe(typed)
})

test('an arrow to another line of the same text', async () => {
  await open('see **b**\nwordier than the other|')
  await page.press('ArrowUp "x"')
  expect(page.shown).toBe('see **b**x|\nwordier than the other')
})

// The columns are both ends of the drag as a text and an offset in it, what is copied, and what
// Backspace leaves. In the first row the drag selects 10 to 20; it holds all of "bold" and more,
// so it grows to 8 and takes both marks. In the row with only "link", the marks are not copied.
test.each<[string, [string, number], [string, number], string, string]>([
  ['a format and more', ['bold', 0], ['text', 3], '**bold** tex', 'This is |t [link](u)\n\nnext'],
  ['the same backwards', ['text', 3], ['bold', 0], '**bold** tex', 'This is |t [link](u)\n\nnext'],
  ['more and a format', ['is ', 1], ['bold', 4], 's is **bold**', 'Thi| text [link](u)\n\nnext'],
  ['what is beside a format', ['bold', 4], ['text', 4], ' text', 'This is **bold**| [link](u)\n\nnext'],
  ['only the text of a format', ['link', 0], ['link', 4], 'link', 'This is **bold** text |\n\nnext'],
  ['into the next block', ['link', 0], ['next', 2], '[link](u)\n\nne\n', 'This is **bold** text |xt'],
])('a drag over %s', async (_, from, to, copied, left) => {
  await open('This is **bold** text [link](u)\n\nnext|')
  await dragSelection(pointAt(page.kivo, ...from), pointAt(page.kivo, ...to))
  expect(page.kivo.editor.clipboard.getClipboardData().text).toBe(copied)
  await page.press('Backspace')
  expect(page.shown).toBe(left)
})

test('a command is meant for the block that was clicked with the right button', async () => {
  await open('first|\n\nsecond')
  // The browser's own menu would stay open.
  page.kivo.domNode.addEventListener('contextmenu', (event) => event.preventDefault())
  const point = pointAt(page.kivo, 'second', 2)
  await mouse('mousePressed', ...point, { buttons: 2 })
  await mouse('mouseReleased', ...point, { buttons: 2 })
  page.kivo.insertParagraph('after', 'new')
  expect(page.shown).toBe('first\n\nsecond\n\n|new')
})

test('the right button between two selected blocks leaves them selected', async () => {
  await open('|first\n\nsecond|\n\nnext')
  page.kivo.domNode.addEventListener('contextmenu', (event) => event.preventDefault())
  // Halfway between the two texts in height, the mouse is on neither of them.
  const [[x, top], [, bottom]] = [pointAt(page.kivo, 'first', 2), pointAt(page.kivo, 'second', 2)]
  await mouse('mousePressed', x, (top + bottom) / 2, { buttons: 2 })
  await mouse('mouseReleased', x, (top + bottom) / 2, { buttons: 2 })
  await page.press('"x"')
  expect(page.shown).toBe('x|\n\nnext')
})

test('a click of an unsteady hand selects no marks', async () => {
  await open('This is **bold** text\n\nnext|')
  const [x, y] = pointAt(page.kivo, 'bold', 4)
  await dragSelection([x - 2, y], [x + 1, y])
  await page.press('"x"')
  // The letter may land on either side of the mark, so it is taken out before comparing; what
  // counts is that no mark was replaced.
  expect(page.shown.replace('x|', '')).toBe('This is **bold** text\n\nnext')
})
