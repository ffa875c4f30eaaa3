/*
 * Presses the mouse several times at one point of a real page and checks which text ends up
 * selected, although the first click shows or hides marks and so moves the text under the pointer.
 * A test opens Markdown with a caret in it, measures a point before any click, sends the clicks
 * and then the release, and compares the text with the selection written into it as bars. The
 * point must be measured first, since it stands for what the user aimed at. The open page is
 * shared by the helpers and closed after each test; the loops also close it between their rounds.
 */
import '../assets/style.css'
import { afterEach, beforeAll, expect, test } from 'vitest'
import { textWithCaret } from '../testing/editor'
import { frames, mouse, type Point, pointAt } from '../testing/mouse'
import { TestPage } from '../testing/press'
import { loadTypesetter } from '../utils/typesetter'

let page: TestPage
beforeAll(loadTypesetter)
afterEach(() => page.close())

async function open(markdown: string): Promise<void> {
  page = new TestPage(markdown)
  await frames()
}

/** Clicks at the speed of a hand, with all but the first click a little beside; the button stays down after the last. */
async function clicks(count: number, [x, y]: Point, beside = 0): Promise<void> {
  // For two clicks this sends press 1, release 1, a pause of 80 ms and press 2. The last press has
  // no release here, so that a test can drag before it calls release.
  for (let clickCount = 1; clickCount <= count; clickCount++) {
    if (clickCount > 1) {
      await mouse('mouseReleased', x, y, { clickCount: clickCount - 1 })
      await new Promise((resolve) => setTimeout(resolve, 80))
    }
    await mouse('mousePressed', x + (clickCount > 1 ? beside : 0), y, { clickCount })
  }
}

async function release([x, y]: Point): Promise<void> {
  await mouse('mouseReleased', x, y, { clickCount: 2 })
  await frames()
}

/** Somewhere on a letter of the word: a quarter from its left, or from its right. */
function onLetter(word: string, letter: number, quarter: 0.25 | 0.75): Point {
  // The left edges of this letter and the next bound it: with edges at 10 and 18, a quarter gives
  // 12 and three quarters give 16. In the right half the nearest gap is the one behind the letter,
  // which for the last letter is the end of the word.
  const [[left, y], [right]] = [pointAt(page.kivo, word, letter), pointAt(page.kivo, word, letter + 1)]
  return [left + (right - left) * quarter, y]
}

/**
 * With the caret inside, the address of 300 letters is shown and wraps over lines; a click
 * elsewhere hides it, and what is below moves up.
 */
const LONG_LINK = `[link|](http://a.b/${'c'.repeat(300)})`

test.each([
  ['in a format', 'a **big** b\n\nc|', 'big'],
  ['between marks that are letters elsewhere', 'a _big_ b\n\nc|', 'big'],
  ['behind marks that the click hides', 'a [link|](http://a.b) later b', 'later'],
  ['at the end of its line', 'a [link|](http://a.b) later\n\nb', 'later'],
  ['below lines that the click takes away', `${LONG_LINK}\n\na **big** b\n\nc\n\nd`, 'big'],
  ['below a source that the click closes', '$$\nx\ny¦\n$$\n\na **big** b\n\nc\n\nd', 'big'],
  ['in a cell', '| a¦ | b |\n| --- | --- |\n| c | `big` |', 'big'],
])('a double click selects the word %s', async (_, markdown, word) => {
  // The first round also moves the second press 2 pixels aside, as a hand does. The second aims at
  // the right part of the last letter, where the nearest gap no longer has the word behind it.
  for (const [letter, quarter, beside] of [
    [1, 0.75, 2],
    [word.length - 1, 0.75, 0],
  ] as const) {
    await open(markdown)
    const point = onLetter(word, letter, quarter)
    await clicks(2, point, beside)
    await release(point)
    const selected = textWithCaret(page.kivo)
    expect(selected).toContain(`|${word}|`)
    // Typing proves that the editor took over the selection from the page: the word must be
    // replaced, and nothing around it.
    await page.press('"NEW"')
    expect(textWithCaret(page.kivo)).toBe(selected.replace(`|${word}|`, 'NEW|'))
    page.close()
  }
})

test.each([
  [2, 'one two three |four| five'],
  [3, '|one two three four five|'],
])(
  '%i clicks select what is under the first, also when it takes away marks without a text',
  async (count, selected) => {
    await open('one two| three four five')
    // Formatting at a bare caret leaves marks around nothing, which vanish when the first click
    // moves the caret away. With **** there, "four" starts at 18 before the click and at 14 after
    // it.
    page.kivo.format('strong')
    await frames()
    const point = onLetter('four', 1, 0.25)
    await clicks(count, point)
    await release(point)
    expect(textWithCaret(page.kivo)).toBe(selected)
  },
)

test('a triple click selects the line at which the first click was aimed', async () => {
  await open(`${LONG_LINK}\n\na **big** b\nc\n\nd\n\ne`)
  const point = onLetter('big', 1, 0.25)
  await clicks(3, point)
  await release(point)
  // The paragraph has two lines, and only the one under the first click is selected, not the "c"
  // after the line break.
  expect(textWithCaret(page.kivo)).toBe('|a **big** b|\nc')
})

test.each([
  ['forwards', 'one', 'three', '[link](http://a.b) |one **two** three| four'],
  ['backwards', 'three', 'one', '[link](http://a.b) |one **two** three| four'],
])('a double click and a drag select words, %s', async (_, from, to, selected) => {
  await open('[link|](http://a.b) one **two** three four')
  // Measured while the address of the link is still in sight. The drag ends on the right word only
  // if the text lies there again as it did at the first click.
  const target = onLetter(to, 1, 0.25)
  await clicks(2, onLetter(from, 1, 0.25))
  await mouse('mouseMoved', ...target)
  await release(target)
  expect(textWithCaret(page.kivo)).toBe(selected)
})

test('a double click on a formula selects its source', async () => {
  await open('a **b** $x + y$ c|')
  await frames()
  const { left, top, width, height } =
    page.kivo.domNode.querySelector('.pk-math-render')?.getBoundingClientRect() ?? new DOMRect()
  const point: Point = [left + width / 2, top + height / 2]
  await clicks(2, point)
  await release(point)
  expect(textWithCaret(page.kivo)).toBe('a **b** $|x + y|$ c')
})

/** In the middle of a letter that is drawn. */
function onDrawn(word: string, letter: number): Point {
  const previews = document.createTreeWalker(page.kivo.domNode, NodeFilter.SHOW_TEXT)
  for (let text = previews.nextNode(); text; text = previews.nextNode()) {
    // The same word also stands in the source, so text outside a preview counts as not found.
    const start = text.parentElement?.closest('.pk-html-preview') ? (text.nodeValue ?? '').indexOf(word) : -1
    if (start < 0) continue
    const range = document.createRange()
    range.setStart(text, start + letter)
    range.setEnd(text, start + letter + 1)
    const { left, top, width, height } = range.getBoundingClientRect()
    return [left + width * 0.7, top + height / 2]
  }
  throw new Error(`Nowhere is drawn ${word}`)
}

const NOTICE = '<p align="center"><b>Decision on Monday</b></p>'

// Three clicks take a line of the source, not the whole block: the notice is a single line and is
// selected entirely, while of the div only the middle line is, with its indentation.
test.each([
  [2, NOTICE, 'Monday', '<p align="center"><b>Decision on |Monday|</b></p>'],
  [2, NOTICE, 'Decision', '<p align="center"><b>|Decision| on Monday</b></p>'],
  [3, NOTICE, 'Monday', `|${NOTICE}|`],
  [3, '<div>\n  one day\n</div>', 'day', '<div>\n|  one day|\n</div>'],
])('%i clicks on what %j shows select in its source', async (count, markdown, word, selected) => {
  // Both ends of the word are tried. A click on the right part of the "y" in "Monday" can put the
  // caret behind it, before the "<" of a tag, and the word must still be found.
  for (const letter of [0, word.length - 1]) {
    await open(`a|\n\n${markdown}\n\nlater text`)
    await expect.poll(() => page.kivo.domNode.querySelector('.pk-html-preview')?.textContent).toContain(word)
    const point = onDrawn(word, letter)
    await clicks(count, point)
    await release(point)
    expect(textWithCaret(page.kivo)).toBe(selected)
    page.close()
  }
})

test('a double click above a heading selects none of its marks', async () => {
  await open('a|\n\n## Title')
  const [x, y] = pointAt(page.kivo, 'Title', 1)
  const above: Point = [x, y - 30]
  await clicks(2, above)
  await release(above)
  // A single bar means a bare caret, and it has to stand behind the "## ", at or within the title.
  expect(textWithCaret(page.kivo)).toMatch(/^## \w*\|\w*$/)
})

test.each([
  ['**big** a', 0, '**|big|** a'],
  ['a **big**', 5, 'a **big**|'],
])('a double click beside the format in %j selects none of its marks', async (markdown, letters, after) => {
  await open(`${markdown}\n\nc|`)
  const [[left, y], [right]] = [pointAt(page.kivo, 'big', 0), pointAt(page.kivo, 'big', 1)]
  // Zero letters is the left edge of "big", right behind its hidden marks; five widths of its "b"
  // lead past the end of the three-letter word.
  const beside: Point = [left + letters * (right - left), y]
  await clicks(2, beside)
  await release(beside)
  expect(textWithCaret(page.kivo)).toBe(after)
})
