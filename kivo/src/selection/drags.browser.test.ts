/*
 * Drives a real browser's mouse over an editor built from Markdown and checks what a gesture has
 * selected by typing "q" over it and comparing the resulting Markdown, in which ¦ marks the caret.
 * A test calls `open` first, since `pointOf` measures the page held in the shared `page`; it then
 * performs the gesture, waits for frames and types. The last group types nothing and reads both
 * ends of the selection instead. Tests that go through several rounds close the page between them
 * and leave the last one to `afterEach`.
 */
import '../assets/style.css'
import { afterEach, expect, test } from 'vitest'
import { textWithCaret } from '../testing/editor'
import { click, dragSelection, frames, mouse, type Point, pointAt } from '../testing/mouse'
import { TestPage } from '../testing/press'

let page: TestPage
afterEach(() => page.close())

/** A word with the offset at which the caret would be seen, and how far from there; or an element, in its middle. */
type Place = readonly [word: string, offset: number, below?: number, behind?: number] | string

/**
 * The two distances come as down, then right, though a point is x before y: `['two', 3, 24, 300]`
 * lies 24 pixels below and 300 to the right of the end of "two". Needs an open page.
 */
function pointOf(place: Place): Point {
  if (typeof place !== 'string') {
    const [word, offset, below = 0, behind = 0] = place
    const [x, y] = pointAt(page.kivo, word, offset)
    return [x + behind, y + below]
  }
  // A selector takes its first match; without a match the point is 0, 0, not an error.
  const {
    x = 0,
    y = 0,
    width = 0,
    height = 0,
  } = page.kivo.domNode.querySelector(place)?.getBoundingClientRect() ?? {}
  return [x + width / 2, y + height / 2]
}

const TABLE = '| a   | b   |\n| --- | --- |\n| c   | d   |'
const SPORTS = '| What        | Day |\n| ----------- | --- |\n| swim or run | Mon |'
const FORMULA = '$$\nx\n$$'
/**
 * The size is fixed at 40 by 30, so that 10 pixels to either side of the middle still lie on the
 * picture.
 */
const PICTURE = `![](data:image/svg+xml;base64,${btoa('<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"/>')})`
const NOTICE = '<div align="center">A centred <b>notice</b></div>'

// Each row holds the Markdown, the two ends of the drag and the result. From the start of "two" to
// 18 pixels below its end, "two" alone is selected, so "one two" becomes "one q". A drag that
// stops on a drawing leaves it whole, while one that ends 200 pixels down, past the last formula,
// takes it along. From the "r" of "or" out of the table, the cell with "Mon" is emptied, but the
// row keeps both cells.
test.each<[string, Place, Place, string]>([
  // The space between two blocks.
  ['one two\n\nsix ten', ['two', 0], ['two', 3, 18], 'one q¦\n\nsix ten'],
  ['one two\n\nsix ten', ['two', 0], ['two', 3, 24], 'one q¦\n\nsix ten'],
  ['one two\n\nsix ten', ['ten', 0], ['six', 0, -18], 'one two\n\nq¦ten'],
  ['one two\n\nsix ten', ['ten', 0], ['six', 0, -24], 'one two\n\nq¦ten'],
  ['- one two\n\n- six ten', ['two', 0], ['two', 3, 18], '- one q¦\n\n- six ten'],
  ['one two\n\n[^a]: six', ['two', 0], ['two', 3, 20], 'one q¦\n\n[^a]: six'],
  [`one two\n\n${TABLE}`, ['two', 0], ['two', 3, 18], `one q¦\n\n${TABLE}`],
  [`one two\n\n${TABLE}`, ['two', 0], ['two', 3, 24, 300], `one q¦\n\n${TABLE}`],
  // The space in a cell.
  [
    `${SPORTS}\n\nsix ten`,
    ['or', 1, 17],
    ['ten', 0],
    '| What        | Day |\n| ----------- | --- |\n| swim oq¦ten |     |',
  ],
  // What is drawn.
  [`one two\n\n${FORMULA}\n\nsix ten`, ['two', 0], '.pk-math-preview', `one q¦\n\n${FORMULA}\n\nsix ten`],
  [`one two\n\n${FORMULA}\n\nsix ten`, ['ten', 0], '.pk-math-preview', `one two\n\n${FORMULA}\n\nq¦ten`],
  [`one two\n\n${FORMULA}\n\nsix ten`, '.pk-math-preview', ['ten', 0], `one two\n\n${FORMULA}\n\nq¦ten`],
  [`one two\n\n${FORMULA}\n\nsix ten`, '.pk-math-preview', ['two', 0], `one q¦\n\n${FORMULA}\n\nsix ten`],
  [`one two\n\n${NOTICE}\n\nsix ten`, ['ten', 0], '.pk-html-preview b', `one two\n\n${NOTICE}\n\nq¦ten`],
  [`one two\n\n${NOTICE}\n\nsix ten`, '.pk-html-preview b', ['ten', 0], `one two\n\n${NOTICE}\n\nq¦ten`],
  [`one two\n\n${FORMULA}`, ['two', 0], ['two', 0, 200], 'one q¦'],
  [`${FORMULA}\n\nsix ten`, ['ten', 0], ['above', 0, 20], `${FORMULA}\n\nq¦ten`],
  ['one two $x^2 + y^2$ six', '.pk-math-render', ['two', 0], 'one q¦$x^2 + y^2$ six'],
])('in %j, a drag from %j to %j selects what the next letter replaces', async (before, from, to, after) => {
  await open(before)
  await dragSelection(pointOf(from), pointOf(to))
  await frames()
  await page.press('"q"')
  expect(page.shown).toBe(`above\n\n${after}`)
})

/**
 * The caret starts in a paragraph of its own, away from the text under test, which is why the
 * expected results begin with "above".
 */
async function open(markdown: string): Promise<void> {
  page = new TestPage(`¦above\n\n${markdown}`, { footnote: true })
  const isDrawn = (preview: Element): boolean => preview.querySelector('.base') !== null
  const formulas = page.kivo.domNode.querySelectorAll('.pk-math-preview')
  // Drawing a formula can move what stands below it, so points may be measured only afterwards.
  // Without formulas the list is empty and this passes at once.
  await expect.poll(() => [...formulas].every(isDrawn)).toBe(true)
  await frames()
}

const withShift = async (from: Point, to: Point): Promise<void> => {
  await click(from)
  await click(to, { shiftKey: true })
}
const byWords = async (from: Point, to: Point): Promise<void> => {
  await click(from)
  // The second press of a double click stays down during the move, so the drag goes on by words.
  await mouse('mousePressed', ...from, { clickCount: 2 })
  await mouse('mouseMoved', ...to)
  await mouse('mouseReleased', ...to, { clickCount: 2 })
}

// Both start behind the "t" of "two": Shift keeps that letter, while the double click takes the
// whole word.
test.each([
  ['Shift and a click', withShift, 'one t'],
  ['a double click and a drag', byWords, 'one '],
])('so does %s', async (_, select, before) => {
  for (const to of [['two', 3, 20, 50], '.pk-math-preview'] as const) {
    await open(`one two\n\n${FORMULA}\n\nsix ten`)
    await select(pointOf(['two', 1]), pointOf(to))
    await frames()
    await page.press('"q"')
    expect(page.shown).toBe(`above\n\n${before}q¦\n\n${FORMULA}\n\nsix ten`)
    if (typeof to !== 'string') page.close()
  }
})

// The side of the picture's middle decides. Coming from "two", 10 pixels before it spares the
// picture and 10 behind it includes it; coming from "ten", it is the other way round.
test.each<[string, string, number, string]>([
  // What stands at the picture's side that the selection does not reach stays apart from it.
  ['one two\n\nPICTURE\n\nsix ten', 'two', -10, 'one q¦\n\nPICTURE\n\nsix ten'],
  ['one two\n\nPICTURE\n\nsix ten', 'two', 10, 'one q¦\n\nsix ten'],
  ['one two\n\nPICTURE\n\nsix ten', 'ten', 10, 'one two\n\nPICTURE\n\nq¦ten'],
  ['one two\n\nPICTURE\n\nsix ten', 'ten', -10, 'one two\n\nq¦ten'],
  ['# one two\n\n- [PICTURE](a.b) six', 'two', -10, '# one q¦\n\n- [PICTURE](a.b) six'],
  ['one two PICTURE six', 'two', -10, 'one q¦PICTURE six'],
  ['one two PICTURE six', 'two', 10, 'one q¦ six'],
])(
  'in %j, a drag from %j to a picture, %i pixels from its middle, gives %j',
  async (before, word, aside, after) => {
    for (const select of [dragSelection, withShift]) {
      await open(before.replace('PICTURE', PICTURE))
      // Until the picture has loaded, its middle is not where the test would aim.
      await expect
        .poll(() => page.kivo.domNode.querySelector<HTMLElement>('.pk-inline-image img')?.offsetWidth)
        .toBe(40)
      const [x, y] = pointOf('.pk-inline-image img')
      await select(pointOf([word, 0]), [x + aside, y])
      await frames()
      await page.press('"q"')
      // A soft check lets the second gesture run even if the first one fails.
      expect.soft(page.shown.replace(PICTURE, 'PICTURE')).toBe(`above\n\n${after}`)
      if (select === dragSelection) page.close()
    }
  },
)

// The unit first clicked stays whole in both directions: with two clicks, "two" to "red" and "red"
// to "two" both leave "one q¦ fox". With three, whole lines go.
test.each([
  ['a slip below the line', 2, ['two', 1], ['two', 1, 2, 14], 'one q¦ six\n\n- ten\n- red fox'],
  ['a slip below the line', 3, ['two', 1], ['two', 1, 2, 14], 'q¦\n\n- ten\n- red fox'],
  ['the next block', 2, ['two', 1], ['red', 1], 'one q¦ fox'],
  ['the block above', 2, ['red', 1], ['two', 1], 'one q¦ fox'],
  ['the next block', 3, ['two', 1], ['red', 1], 'q¦'],
] as const)('a drag to %s goes on as %i clicks have begun', async (_, clicks, from, to, after) => {
  await open('one two six\n\n- ten\n- red fox')
  const point = pointOf([...from])
  for (let clickCount = 1; clickCount <= clicks; clickCount++) {
    await mouse('mousePressed', ...point, { clickCount })
    // The last press is not released here, so that the move below is a drag.
    if (clickCount < clicks) await mouse('mouseReleased', ...point, { clickCount })
  }
  await mouse('mouseMoved', ...pointOf([...to]))
  await mouse('mouseReleased', ...pointOf([...to]), { clickCount: clicks })
  await frames()
  await page.press('"q"')
  expect(page.shown).toBe(`above\n\n${after}`)
})

test.each([
  ['one', 'q¦ ten'],
  ['ten', 'one q¦'],
])('Shift and a click on "%s" keep the word that was double clicked', async (word, after) => {
  await open('one two six ten')
  for (const clickCount of [1, 2]) await click(pointOf(['two', 1]), { clickCount })
  await click(pointOf([word, 1]), { shiftKey: true })
  await page.press('"q"')
  // For "one" the expected text becomes "q¦ six ten", as the selection runs back from the end of
  // "two"; "one q¦" holds no " ten" and stays as it is.
  expect(page.shown).toBe(`above\n\n${after.replace(' ten', ' six ten')}`)
})

// The fold hides "six", and the drag ends in the gap above "ten"; the hidden paragraph has to
// survive the typing.
test('so does a drag below a folded heading', async () => {
  await open('# one two\n\nsix\n\n# ten')
  await click(pointOf('.pk-fold-toggle'))
  await frames()
  await dragSelection(pointOf(['two', 0]), pointOf(['ten', 0, -26, 300]))
  await frames()
  await page.press('"q"')
  expect(page.shown).toBe('above\n\n# one q¦\n\nsix\n\n# ten')
})

test('so does a drag in a document that reads from the right', async () => {
  await open('אב גד\n\nהו')
  page.kivo.domNode.dir = 'rtl'
  await frames()
  // Here a line ends at its left, so the distance of -200 leads past its end.
  await dragSelection(pointOf(['גד', 0]), pointOf(['גד', 2, 24, -200]))
  await frames()
  await page.press('"q"')
  expect(page.shown).toBe('above\n\nאב q¦\n\nהו')
})

// The two bars are the ends of the selection, counted in the Markdown source.
test.each([
  ['one http://a.bc/def', 'def', 'one| http://a.bc/d|ef'],
  ['one <mail@a.bc>', 'mail', 'one| <m|ail@a.bc>'],
  ['one <a href="http://a.bc">six</a>', 'six', 'one| <a href="http://a.bc">s|ix</a>'],
])('in %j, Shift and a click select into an address', async (markdown, word, selected) => {
  await open(markdown)
  await withShift(pointOf(['one', 3]), pointOf([word, 1]))
  await frames()
  expect(textWithCaret(page.kivo)).toBe(selected)
})
