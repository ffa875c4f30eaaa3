/*
 * Clicks real screen points in an open editor and checks where the caret ends up or what the
 * following keys write. A test opens a page from Markdown that includes caret marks, waits for
 * layout to settle, works out a point from element boxes, clicks it, then types a letter or reads
 * the caret. The helpers that compute points read the shared `page` variable, so a test has to
 * assign it before calling them. Waiting comes before measuring, since a box that still moves
 * would put the click elsewhere.
 */
import '../assets/style.css'
import { afterEach, expect, test, vi } from 'vitest'
import { textWithCaret } from '../testing/editor'
import { click, dragSelection, frames, type Point, pointAt } from '../testing/mouse'
import { TestPage } from '../testing/press'

/**
 * The data is inline, so no request is needed, and the fixed 40 by 40 box gives the click a middle
 * well inside the picture.
 */
const PICTURE =
  '<img width="40" height="40" src="data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==">'

let page: TestPage
afterEach(() => page.close())

/**
 * Uses the first match, in window coordinates: a box at x 10 that is 40 wide gives 30. Without a
 * match the zeros stand in and the click goes to the window's corner, so a wrong selector shows up
 * as a failed expectation and not as an error here.
 */
function middleOf(selector: string): Point {
  const {
    x = 0,
    y = 0,
    width = 0,
    height = 0,
  } = page.kivo.domNode.querySelector(selector)?.getBoundingClientRect() ?? {}
  return [x + width / 2, y + height / 2]
}

// The box and the folding title act on the click but leave the caret where it was, so the letters
// go before `a` in the first row and behind `a` in the last. The other rows move the caret to what
// was clicked.
test.each([
  ['the box of the task that has the caret', '- [ ] |a', 'input', '"x"', '- [x] x|a'],
  [
    'rendered HTML within a selection',
    'a¦\n\n<p>b</p>\n\nc¦',
    '.pk-html-block p',
    '"x"',
    'a\n\n<p>bx¦</p>\n\nc',
  ],
  [
    'an empty cell of rendered HTML',
    'a¦\n\n<table><tr><td>b</td><td></td><td>c</td></tr></table>',
    'td:empty',
    '"x"',
    'a\n\n<table><tr><td>b</td><td>x¦</td><td>c</td></tr></table>',
  ],
  ['a rule', 'a|\n\n---\n\nb', '.pk-thematic-break', 'Tab "-"', 'a\n\n----|\n\nb'],
  [
    'a title that folds',
    'a|\n\n<details><summary>b</summary>c</details>',
    'summary',
    '" x"',
    'a x|\n\n<details><summary>b</summary>c</details>',
  ],
])('keys go on after a click on %s', async (_, before, selector, keys, after) => {
  page = new TestPage(before)
  await frames()
  await click(middleOf(selector))
  await page.press(keys)
  expect(page.shown).toBe(after)
})

// Tags and entities make source offsets differ from shown ones. In the entity row the page shows
// `b <c>`, where the click falls behind 3 characters, while the source place is behind the 9 of
// `<p>b &lt;`. In the `<pre>` row the parser drops the first line feed, which the source still
// counts.
test.each([
  ['a word', '<!-- call Ann -->', 'Ann', '<!-- call Annx -->'],
  ['an item', '<ul><li>b</li><li>c</li></ul>', 'b', '<ul><li>bx</li><li>c</li></ul>'],
  ['a left-open tag', '<p><b>b</p><p>c</p>', 'c', '<p><b>b</p><p>cx</p>'],
  ['an entity', '<p>b &lt;c&gt;</p>', '<', '<p>b &lt;xc&gt;</p>'],
  ['a line', '<pre>\nb\nc</pre>', 'b', '<pre>\nbx\nc</pre>'],
  [
    'what is there twice',
    '<table><tr><td>&nbsp;</td><td>b&amp;c</td></tr><tr><td>&nbsp;</td><td>b&amp;c</td></tr></table>',
    'b',
    '<table><tr><td>&nbsp;</td><td>b&amp;c</td></tr><tr><td>&nbsp;</td><td>bx&amp;c</td></tr></table>',
  ],
])('a click behind %s of shown HTML leads there in its source', async (_, html, word, after) => {
  page = new TestPage(`a|\n\n${html}`)
  await frames()
  await click(endOf(word))
  await page.press('"x"')
  expect(page.kivo.editor.activeContentBlock?.text).toBe(after)
})

// The pair is a distance in pixels from the right edge of `b`: [100, 0] lies to its right, [0,
// -15] above it. The list from right to left needs -100, because its lines end on the left.
test.each([
  ['beside a table', '<table><tr><td>b</td></tr><tr><td>c</td></tr></table>', [100, 0]],
  ['above the letters of a cell', '<table><tr><td>b</td></tr></table>', [0, -15]],
  ['behind an item that holds a list', '<ul><li>b<ul><li>c</li></ul></li></ul>', [100, 0]],
  ['behind one from right to left', '<ul dir="rtl"><li>b<ul><li>c</li></ul></li></ul>', [-100, 0]],
] as const)('a click %s of shown HTML leads to the end of its line', async (_, html, [right, down]) => {
  page = new TestPage(`a|\n\n${html}`)
  await frames()
  const [x, y] = endOf('b')
  await click([x + right, y + down])
  await page.press('"x"')
  // The `x` must stand between the letter and the next tag, so a caret that went to the nested
  // list or another row fails.
  expect(page.kivo.editor.activeContentBlock?.text).toMatch(/>bx</)
})

/** The end of the last such word in the shown HTML. */
function endOf(word: string): Point {
  const preview = page.kivo.domNode.querySelector('.pk-html-preview') ?? expect.fail()
  const texts = document.createTreeWalker(preview, NodeFilter.SHOW_TEXT)
  const letters = document.createRange()
  // The loop runs on after a hit, and each hit moves the same range, so the last text node with
  // the word wins. A word split over several elements is not found, as each text node is searched
  // alone.
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    const start = text.textContent?.indexOf(word) ?? -1
    if (start < 0) continue
    letters.setStart(text, start)
    letters.setEnd(text, start + word.length)
  }
  const { right, top, height } = letters.getBoundingClientRect()
  return [right, top + height / 2]
}

test.each(['| a¦  |\n| --- |', '```\na¦\n```'])('a click far below %j makes a paragraph', async (before) => {
  page = new TestPage(before)
  // Gives the editor the full height of the window, so that the click near the bottom still lands
  // inside it and not on the bare page.
  page.kivo.domNode.style.height = '100vh'
  await frames()
  await click([innerWidth / 2, innerHeight - 5])
  await page.press('"x"')
  // The last character of the table or of the fence must be followed by a blank line and then the
  // typed letter: the block itself stays unchanged.
  expect(page.shown).toMatch(/[|`]\n\nx¦$/)
})

test.each([
  ['above', 200, -4],
  ['left of', -12, 30],
])('a click %s a heading leads behind its marks', async (_, dx, dy) => {
  page = new TestPage('a|\n\n### b')
  await frames()
  const { x = 0, y = 0 } = page.kivo.domNode.querySelector('h3')?.getBoundingClientRect() ?? {}
  await click([x + dx, y + dy])
  await page.press('"x"')
  // Both sides of `b` are accepted, since which one is nearer depends on the layout. What matters
  // is that the caret is not before or within `### `.
  expect(page.shown).toMatch(/^a\n\n### (x\|b|bx\|)$/)
})

const TABLE = '| a | b |\n| - | - |\n| c | d |'

/** Beside an element, in the margin of the document. */
function beside(selector: string, side: 'left' | 'right'): Point {
  // One pixel inside the edge still hits the document, while the height is that of the element's
  // middle.
  const { left, right } = page.kivo.domNode.getBoundingClientRect()
  return [side === 'left' ? left + 1 : right - 1, middleOf(selector)[1]]
}

// The selector decides the height of the click. In the second row that is the height of the quote,
// so the caret goes to `two` and not to `one`, though both are in the same item. `tr` alone means
// the head row, as the first match counts.
test.each([
  ['- one\n- two', 'li', 'right', 'one|'],
  ['1. one\n   > two\n2. three', 'blockquote', 'right', 'two|'],
  ['> - [ ] it', 'li', 'left', '|it'],
  [TABLE, 'tr', 'right', 'b|'],
  [TABLE, 'tr:last-child', 'right', 'd|'],
  [TABLE, 'tr:last-child', 'left', '|c'],
  ['- $$\n  x + y\n  $$\n- one', 'figure', 'right', 'x + y|'],
  ['$$\nx + y\n$$', 'figure', 'left', '|x + y'],
  ['> [!NOTE]\n> one', '.pk-alert-title', 'right', 'one|'],
  ['<b>one</b>\n\n<p>two</p>', '.pk-html-block', 'right', '<p>two</p>|'],
  ['```sequence\na->b: c\n```', 'figure', 'right', 'a->b: c|'],
] as const)(
  'a click beside %j at its %s, on the %s, leads to the end of the line there',
  async (block, selector, side, after) => {
    page = new TestPage(`¦above\n\n${block}\n\nbelow`, { githubAlerts: true })
    // Until then a formula or a diagram has another height.
    const isDrawn = (preview: Element): boolean => preview.querySelector('.base, svg') !== null
    const previews = page.kivo.domNode.querySelectorAll('.pk-math-preview, .pk-diagram-preview')
    // Formulas and diagrams are drawn later. Blocks without a preview pass at once, because
    // `every` is true for an empty list.
    await expect.poll(() => [...previews].every(isDrawn), { timeout: 20_000 }).toBe(true)
    await frames()
    await click(beside(selector, side))
    expect(textWithCaret(page.kivo)).toBe(after)
  },
)

test('so does one beside the last fraction of a pixel', async () => {
  page = new TestPage(`¦above\n\n${TABLE}`)
  await frames()
  const figure = page.kivo.domNode.querySelector('figure') ?? expect.fail()
  // The fraction matters: with a bottom edge at 150.4 the click goes to 150.2, which is below the
  // last whole pixel but still inside the figure.
  figure.style.height = '100.4px'
  const { right, bottom } = figure.getBoundingClientRect()
  await click([right - 5, bottom - 0.2])
  expect(textWithCaret(page.kivo)).toBe('d|')
})

test('so does one in a document that reads from the right', async () => {
  page = new TestPage('|above\n\n- אב\n- גד')
  page.kivo.domNode.dir = 'rtl'
  await frames()
  // Lines end on the left here, so a click on that side has to lead to the end of the text.
  await click(beside('li', 'left'))
  expect(textWithCaret(page.kivo)).toBe('אב|')
})

test('a click beside a picture tells its two sides apart', async () => {
  page = new TestPage('|above\n\n![a](missing.png)')
  // The placeholder appears only once loading has failed, and before that there is nothing to
  // measure.
  await expect.poll(() => page.kivo.domNode.querySelector('.pk-image-fail')).not.toBe(null)
  await click(beside('.pk-image-fail', 'left'))
  expect(textWithCaret(page.kivo)).toBe('|![a](missing.png)')
})

test('a click behind what a formula draws leads to the end of its source', async () => {
  page = new TestPage('|above\n\n$$\nx + y\n$$')
  await expect.poll(() => page.kivo.domNode.querySelector('.pk-math-preview .base')).not.toBe(null)
  const { right = 0 } = page.kivo.domNode.querySelector('.pk-math-preview')?.getBoundingClientRect() ?? {}
  await click([right - 5, middleOf('.pk-math-preview')[1]])
  expect(textWithCaret(page.kivo)).toBe('x + y|')
})

test('a click beside a line that wraps stays on it', async () => {
  page = new TestPage(`|above\n\n- ${'word '.repeat(30)}end`)
  page.kivo.domNode.style.width = '200px'
  await frames()
  const { right } = page.kivo.domNode.getBoundingClientRect()
  // The height is that of the first visual line. Home goes to the start of the visual line that
  // holds the caret, so `x` gets to the very beginning only if the click did not slip to the
  // second line.
  await click([right - 1, pointAt(page.kivo, 'word', 0)[1]])
  await page.press('Home "x"')
  expect(textWithCaret(page.kivo)).toMatch(/^x\|word/)
})

test('a drag that begins beside a line selects from its end', async () => {
  page = new TestPage('|above\n\n- one\n- two three')
  await frames()
  // The drag runs backwards, from the end of the line to the left edge of `three`, and therefore
  // selects just that word.
  await dragSelection(beside('li:last-child', 'right'), pointAt(page.kivo, 'three', 0))
  expect(textWithCaret(page.kivo)).toBe('two |three|')
})

test('an open task below a done one looks open', () => {
  page = new TestPage('- [x] a\n  - [ ] b\n- [ ] c|')
  // Elements come in document order: the done task, the open one nested in it, and the open one
  // after it. The nested one must not inherit the colour of its parent.
  const [done, below, open] = [...page.kivo.domNode.querySelectorAll('.pk-content')].map(
    (text) => getComputedStyle(text).color,
  )
  expect(below).toBe(open)
  // Without this the test would also pass if done tasks had no colour of their own.
  expect(done).not.toBe(open)
})

test('Ctrl and a click on a linked image beside the caret follow the link', async () => {
  page = new TestPage(`[${PICTURE}](http://a.b)|`)
  const followed = vi.fn()
  page.kivo.on('format-click', ({ formatType }) => followed(formatType))
  await expect.poll(() => page.kivo.domNode.querySelector('.pk-image-container img')).not.toBe(null)
  await click(middleOf('.pk-image-container img'), { ctrlKey: true })
  // The picture lies inside the link, so one click could report both formats or the same one
  // twice.
  expect(followed).toHaveBeenCalledExactlyOnceWith('link')
})
