/*
 * Drives floating tools with a real mouse and keyboard, and checks where they stand, when they
 * take a click and which block they serve. The cases of a table bring a document and a function
 * that opens the tool; the test then measures its box or clicks it, and compares the Markdown or
 * the shown text. Boxes are polled, since a tool gets its place asynchronously after it has been
 * shown. A tool that comes under the pointer has to let early clicks through, while one that was
 * asked for takes them at once.
 */
import { describe, expect, test } from 'vitest'
import { page as browserPage } from 'vitest/browser'
import { click, frames, mouse, type Point, pointAt } from '../../testing/mouse'
import { ToolPage } from '../testing/toolPage'

/**
 * The canvas is left blank: only its height counts, 900 pixels, more than the small window of 360
 * can show.
 */
const canvas = Object.assign(document.createElement('canvas'), { width: 200, height: 900 })
const TALL = `![](${canvas.toDataURL()})`
const LINES = 'a\n\nb\n\nc\n\nd word|\n\ne\n\nf'

/**
 * Needs four paragraphs, as index 3 is the fourth: in LINES that is the one with "d word".
 */
async function openBlockMenu(page: ToolPage): Promise<void> {
  await page.hover('.pk-paragraph', { index: 3, x: 0, dx: 5 })
  await page.click('.pk-front-button')
}

test.each<[tool: string, before: string, open: (page: ToolPage) => Promise<void>]>([
  ['.pk-image-toolbar', `|a\n\n${TALL}`, (page) => page.click('.pk-image-container img')],
  [
    '.pk-image-selector',
    `|a\n\n${TALL}`,
    async (page) => {
      await page.click('.pk-image-container img')
      await page.click('.pk-image-toolbar .edit')
    },
  ],
  ['.pk-front-menu', LINES, openBlockMenu],
  [
    '.copy-as-menu',
    LINES,
    async (page) => {
      // The document begins at least 300 pixels into a window of 480, which leaves little room
      // beside the menu for the one that opens from it.
      page.kivo.domNode.style.marginLeft = '300px'
      await openBlockMenu(page)
      await page.hover('.pk-front-menu .copy-as')
    },
  ],
  [
    '.pk-color-panel',
    LINES,
    async (page) => {
      await page.press('Shift+ArrowLeft')
      await page.hover('.pk-color-caret')
    },
  ],
  ['.pk-quick-insert', LINES.replace('d word', ''), (page) => page.press('"/"')],
])('%s stays inside a small window', async (tool, before, open) => {
  const page = await ToolPage.open(before)
  await browserPage.viewport(480, 360)
  Object.assign(page.kivo.domNode.style, { height: '320px', marginTop: '20px' })
  // The view is 320 pixels high, so at 400 the picture reaches beyond it both above and below.
  page.kivo.domNode.scrollTop = before.includes(TALL) ? 400 : 0
  await open(page)
  await expect
    .poll(async () => {
      // The smallest of the four distances to the edges of the window must not be negative. A box
      // without layout would pass with zeros throughout, hence the width; a parked one fails by
      // its place at -9999.
      const { left, top, right, bottom, width } = (await page.find(tool)).getBoundingClientRect()
      return width > 0 && Math.min(left, top, innerWidth - right, innerHeight - bottom) >= 0
    })
    .toBe(true)
})

test.each<[tool: string, before: string, open: (page: ToolPage) => Promise<void>]>([
  ['.pk-front-button', `a|\n\n${TALL}`, (page) => page.hover('.pk-paragraph', { index: 1, y: 0.7 })],
  ['.pk-image-toolbar', `a|\n\n${TALL}`, (page) => page.click('.pk-image-container img', { y: 0.7 })],
  [
    '.pk-preview-tools',
    `a|\n\n<div style="height: 900px">b</div>`,
    (page) => page.hover('.pk-html-block', { y: 0.7 }),
  ],
  [
    '.pk-format-picker',
    `|${'word '.repeat(5000)}`,
    async (page) => {
      page.kivo.selectAll()
      page.kivo.domNode.scrollTop = 400
    },
  ],
])(
  '%s stays clear of what is above the document when its place has left the view',
  async (tool, before, open) => {
    const page = await ToolPage.open(before)
    // Until the picture has its height, the document may be too short to scroll to 400.
    await expect.poll(() => page.kivo.domNode.scrollHeight).toBeGreaterThan(1000)
    // The promise is made before the scrolling, so that its event can't be missed.
    const scrolled = new Promise((resolve) =>
      page.kivo.domNode.addEventListener('scroll', resolve, { once: true }),
    )
    page.kivo.domNode.scrollTop = 400
    // Scrolling hides what the mouse has brought.
    await scrolled
    await open(page)
    // The top of the document is the limit here, not that of the window: a tool at 0 would cover
    // what stands above the text.
    const { top } = page.kivo.domNode.getBoundingClientRect()
    await expect
      .poll(async () => (await page.find(tool)).getBoundingClientRect().top)
      .toBeGreaterThanOrEqual(top)
  },
)

/**
 * Its cells count from 0 along the rows: index 1 is b, 2 is c and 3 is d. Beside a table, ¦ marks
 * the caret, as | belongs to the cells.
 */
const TABLE = '| a | b |\n| - | - |\n| c | d |'

test.each<[button: string, before: string, open: (page: ToolPage) => Promise<void>]>([
  [
    '.pk-table-column-tools .delete',
    `¦x\n\n${TABLE}`,
    (page) => page.hover('.pk-table-cell', { y: 0, dy: -4 }),
  ],
  ['.pk-table-drag-bar', `¦x\n\n${TABLE}`, (page) => page.hover('.pk-table-cell', { index: 2, y: 1, dy: 8 })],
  [
    '.pk-preview-tools .delete',
    '|x\n\n$$\na\n$$',
    (page) => page.hover('.pk-math-block', { x: 1, y: 0, dx: -20, dy: 18 }),
  ],
  ['.pk-color-panel .pk-color-reset', '|x|', (page) => page.hover('.pk-color-caret')],
])('a click goes through %s until there was time to see it', async (button, before, open) => {
  const page = await ToolPage.open(before)
  const markdown = page.kivo.getMarkdown()
  await open(page)
  const point = await page.pointAt(button)
  await click(point)
  expect(page.kivo.getMarkdown()).toBe(markdown)
  // The click has reached the document, where it hides the tools: the Markdown is the same, and
  // none is left open.
  expect(page.tools).toEqual([])
})

test.each<[button: string, before: string, open: (page: ToolPage) => Promise<void>, after: string]>([
  ['.pk-preview-tools .delete', '|x\n\n$$\na\n$$', (page) => page.hover('.pk-math-block'), 'x\n\n|'],
  ['.pk-link-tools .unlink', '|x\n\na [b](#c)', (page) => page.hover('.pk-link'), 'x\n\na b|'],
])('%s takes a click at once', async (button, before, open, after) => {
  const page = await ToolPage.open(before)
  await open(page)
  await click(await page.pointAt(button))
  expect(page.shown).toBe(after)
})

test.each([
  ['.pk-front-button', '.pk-paragraph', {}, '.pk-front-menu'],
  ['.pk-table-drag-bar', '.pk-table-cell', { index: 1, x: 1, dx: 8 }, '.pk-table-bar-tools'],
])('%s takes a click at once, and opens its menu', async (handle, beside, place, menu) => {
  const page = await ToolPage.open(`¦x\n\n${TABLE}`)
  await page.hover(beside, place)
  // The search for the menu after this click is the check: without the menu there is nothing to
  // find.
  await click(await page.pointAt(handle))
  await page.find(menu)
})

describe('the second and the third click leave what has opened since the first', () => {
  const clicks = async (point: Point, count: number): Promise<void> => {
    // The pointer arrives without a button held, then the count rises as in a real double or
    // triple click. The frames between let a tool that the first click opens be drawn under the
    // pointer.
    await mouse('mouseMoved', ...point, { buttons: 0 })
    for (let clickCount = 1; clickCount <= count; clickCount++) {
      await click(point, { clickCount })
      await frames(4)
    }
  }

  test('the tools of a picture that is higher than the window', async () => {
    const page = await ToolPage.open(`|a\n\n${TALL}`)
    await expect.poll(() => page.kivo.domNode.scrollHeight).toBeGreaterThan(900)
    page.kivo.domNode.scrollTop = 150
    await page.click('.pk-image-container img')
    // The place of the button is taken while the toolbar is open, and Escape closes it. The first
    // click then meets the picture and opens the toolbar again, and the second falls on the
    // button, which must not centre the picture.
    const point = await page.pointAt('.pk-image-toolbar .center')
    await page.press('Escape')
    await clicks(point, 2)
    expect(page.kivo.getMarkdown()).toBe(`a\n\n${TALL}\n`)
    await page.find('.pk-image-toolbar')
  })

  test('the buttons of a word that has moved, since its marks came into sight', async () => {
    const line = 'some words that stand before a <span style="color:#e64340">coloured</span> one'
    const page = await ToolPage.open(`a|\n\n${line}`)
    page.kivo.domNode.style.width = '450px'
    // Three clicks in the middle of the word select the whole paragraph, tags included, which they
    // could not if one of them had pressed a button.
    await clicks(pointAt(page.kivo, 'coloured', 4), 3)
    expect(page.shown).toBe(`a\n\n|${line}|`)
  })
})

describe('when another program writes the file, an open tool', () => {
  const openRowMenu = async (page: ToolPage): Promise<void> => {
    await page.hover('.pk-table-cell', { index: 3, x: 1, dx: 8 })
    await page.click('.pk-table-drag-bar')
  }

  test.each<[entry: string, before: string, open: (page: ToolPage) => Promise<void>, after: string]>([
    ['.pk-front-menu .delete', 'a¦\n\nb\n\nc\n\nd', openBlockMenu, 'a\n\nb\n\nc'],
    ['.pk-link-tools .unlink', 'a¦\n\n[b](#c)', (page) => page.hover('.pk-link'), 'a\n\nb'],
    [
      '.pk-table-bar-tools .item:last-child',
      `a¦\n\n${TABLE}`,
      openRowMenu,
      'a\n\n| a   | b   |\n| --- | --- |',
    ],
  ])('stays with its block: %s', async (entry, before, open, after) => {
    const page = await ToolPage.open(`${before}\n\nlast`)
    await open(page)
    const { top } = (await page.find(entry)).getBoundingClientRect()
    // The new first paragraph moves each block down by one. With a, b, c and d, index 3 is now c,
    // so a menu that kept to the number would delete c instead of d.
    page.kivo.replaceContent(`new\n\n${before.replace('¦', '')}\n\nother`)
    // The tool follows its block a little later, and a click before that could miss the entry.
    await expect.poll(async () => (await page.find(entry)).getBoundingClientRect().top).toBeGreaterThan(top)
    await page.click(entry)
    expect(page.kivo.getMarkdown()).toBe(`new\n\n${after}\n\nother\n`)
  })

  test('closes when there is another text in the place of its own', async () => {
    const page = await ToolPage.open(LINES)
    await openBlockMenu(page)
    // The menu has to be open first, or the empty list below would prove nothing. That list is
    // read without polling: the tool must be closed by the time replaceContent returns.
    await page.find('.pk-front-menu .delete')
    page.kivo.replaceContent(LINES.replace('d word|', 'other'))
    expect(page.tools).toEqual([])
  })
})
