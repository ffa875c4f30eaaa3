/*
 * Checks what a document longer than its window draws and lays out, and that carets, selections,
 * commands and table columns come out right for the parts out of sight. A test puts markdown into
 * an editor that is 400 pixels high and scrolls by itself, moves the window or the caret, then
 * measures elements or reads the text back. In the markdown a | marks the caret and a pair of them
 * a selection; ¦ marks it where | divides table cells. The shared page is closed after the test,
 * so a test opens just one.
 */
import '../assets/style.css'
import { afterEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { NEAR } from '../page/groupBundles'
import { isLeftOut } from '../page/keepLaidOut'
import { getCursorCoords, getSelectionStart } from '../selection/cursorCoords'
import { frames, textWith } from '../testing/mouse'
import { TestPage } from '../testing/press'

const MANY = 'text\n\n'.repeat(300)

let page: TestPage
afterEach(() => page.close())

/** In a frame of its own, as in a window. */
async function open(markdown: string): Promise<HTMLElement> {
  page = new TestPage(markdown)
  const { domNode } = page.kivo
  Object.assign(domNode.style, { height: '400px', minHeight: '0', overflow: 'auto' })
  await frames()
  return domNode
}

test('the first frame after a jump has the text drawn, and its code has colours soon', async () => {
  const view = await open(`|${MANY}**far**\n\n\`\`\`javascript\nconst a = 1\n\`\`\``)
  view.scrollTop = view.scrollHeight
  // The browser sends the scroll event during a frame's update, ahead of its layout, so the
  // observer made right after it still reports within that same frame.
  await new Promise((resolve) => view.addEventListener('scroll', resolve, { once: true }))
  // An observer reports a new element at the end of the frame, before anything that the frame leads to.
  const drawn = await new Promise((resolve) =>
    new ResizeObserver((_, observer) => {
      observer.disconnect()
      resolve(['strong', '.pk-code-line'].map((part) => view.querySelector(part)?.textContent))
    }).observe(view),
  )
  expect(drawn).toEqual(['far', 'const a = 1'])
  await expect.poll(() => view.querySelector('.keyword')?.textContent).toBe('const')
})

test('no more is laid out beside the window than the browser needs, since each key goes through that', async () => {
  const view = await open(`|${MANY}`)
  // The groups come in document order, so the last one laid out is also the lowest. Its limit
  // counts NEAR in heights of the browser window, not in the 400 pixels of the editor.
  const laidOut = [...view.querySelectorAll('.pk-group')].filter((group) => !isLeftOut(group))
  const last = laidOut.at(-1)?.getBoundingClientRect().top
  expect(last).toBeGreaterThan(view.clientHeight)
  expect(last).toBeLessThan(view.clientHeight + NEAR * innerHeight)
})

test('the page keys take the caret along past pictures and formulas, to both ends of the document', async () => {
  const section = '# title [![badge](missing.png)](link)\n\n[ [**site**](link) ]\n\n$$\nx\n$$\n\n'
  const view = await open(`fi|rst\n\n${section.repeat(6)}last`)
  const { selection } = page.kivo.editor
  // The rows go on from one another on the same page: down to the end, back to the start, then
  // down with Shift, which has to leave the anchor in the first paragraph.
  for (const [key, end] of [
    ['{PageDown}', 'last'],
    ['{PageUp}', 'first'],
    ['{Shift>}{PageDown}{/Shift}', 'last'],
  ] as const) {
    for (let press = 0; press < 10; press++) {
      await userEvent.keyboard(key)
      const text = selection.getTextSelection()?.focus.block.domNode.getBoundingClientRect()
      expect(text?.bottom).toBeGreaterThan(view.getBoundingClientRect().top)
      expect(text?.top).toBeLessThan(view.getBoundingClientRect().bottom)
    }
    expect(selection.getTextSelection()?.focus.block.text).toBe(end)
  }
  expect(selection.getTextSelection()?.anchor.block.text).toBe('first')
})

test('the page keys lead to a line of code that is seen, and come back to a caret out of sight', async () => {
  const text = 'text\n\n'
  const view = await open(`${text.repeat(9)}|${text.repeat(5)}\`\`\`\n${'code\n'.repeat(100)}\`\`\``)
  await page.press('PageDown')
  const { shown } = page
  expect(shown).toMatch(/code\n\|code/)
  expect(getCursorCoords()?.top).toBeGreaterThan(view.getBoundingClientRect().top)
  // Code that counts as far from the window has no lines to colour.
  expect(getSelectionStart()?.closest('.pk-code-line')).not.toBe(null)
  view.scrollTop = view.scrollHeight
  // The caret is out of sight by now, so this press has to bring the window back to it instead of
  // moving it a page up: the text with its mark stays the same.
  await page.press('PageUp')
  expect(page.shown).toBe(shown)
})

test('of what a command changes, texts far from the window are drawn when they come near', async () => {
  // The marks enclose all 301 paragraphs, from atext, since the a joins the first text, to far.
  const view = await open(`|a${MANY}far|`)
  const far = textWith(page.kivo, 'far').domNode
  const drawn = (): (string | undefined)[] =>
    [...view.querySelectorAll('strong')].map(({ textContent }) => textContent)
  page.kivo.format('strong')
  expect(far.innerHTML).toBe('**far**')
  far.scrollIntoView()
  await expect.poll(() => far.querySelector('strong')?.textContent).toBe('far')
  page.kivo.undo()
  expect(drawn()).toEqual([])
  view.scrollTop = 0
  page.kivo.redo()
  // The redo makes all 301 paragraphs strong in the document, but with the window at the top fewer
  // than 200 may be drawn so at once.
  expect(drawn().length).toBeLessThan(200)
  await expect.poll(() => drawn()[0]).toBe('atext')
})

test('a jump into a document that is still opening reads as far as the window', async () => {
  // The helper above would wait for frames; here the content has to be scrolled while the reading
  // of it is still under way.
  page = new TestPage('|')
  const { kivo } = page
  const view = kivo.domNode
  Object.assign(view.style, { height: '400px', minHeight: '0', overflow: 'auto' })
  kivo.setContent('a paragraph of some words\n\n'.repeat(40_000))
  const place = Math.round(view.scrollHeight / 4)
  view.scrollTop = place
  await new Promise((resolve) => view.addEventListener('scroll', resolve, { once: true }))
  await new Promise(requestAnimationFrame)
  expect(view.querySelector('.pk-bundle:nth-last-child(2)')?.getBoundingClientRect().bottom).toBeGreaterThan(
    400,
  )
  expect(kivo.editor.isOpening).toBe(true)
  // One digit allows a difference below 0.05, so the window may end up to 5% away from where it
  // was sent.
  expect(view.scrollTop / place).toBeCloseTo(1, 1)
})

// The last text is what Delete leaves: code and a formula keep their block, and the t a paragraph
// of its own, while a fence that is cut in its language becomes the paragraph abt.
test.each([
  ['code', '```js\nab|cd\n```', '```js\nab|\n```\n\nt'],
  ['a formula', '$$\nab|cd\n$$', '$$\nab|\n$$\n\nt'],
  ['a language', '```ab|cd\nx\n```', 'ab|t'],
])('a selection keeps its end in %s that is drawn later', async (_, block, left) => {
  await open(`${MANY}${block}\n\nlas|t`)
  const selected = page.kivo.getSelectionState()
  textWith(page.kivo, 'last').domNode.scrollIntoView()
  await frames(5)
  expect(selected).toMatchObject({ anchor: { offset: 2 } })
  expect(page.kivo.getSelectionState()).toEqual(selected)
  await page.press('Delete')
  expect(page.shown).toBe(MANY + left)
})

test('the keys for the ends of the document show them', async () => {
  const rows = `| ${'word '.repeat(40)} | b |\n`.repeat(400)
  const frame = await open(`---\na: b\n---\n\n¦${MANY}| a | b |\n| --- | --- |\n${rows}\nend`)
  await page.press('Control+End')
  await frames(20)
  const { top, bottom } = frame.getBoundingClientRect()
  expect(getCursorCoords()?.top).toBeGreaterThanOrEqual(top)
  expect(getCursorCoords()?.bottom).toBeLessThanOrEqual(bottom + 1)
  await page.press('Control+Home')
  await frames(20)
  expect(frame.scrollTop).toBe(0)
})

test('the preview of a formula that is typed at the lower edge comes into sight', async () => {
  const frame = await open(`${'text\n\n'.repeat(30)}$$\nx|\n$$`)
  await page.press('"+y"')
  const preview = frame.querySelector('.pk-math-preview')
  await expect.poll(() => preview?.textContent).toContain('y')
  await expect
    .poll(() => preview?.getBoundingClientRect().bottom)
    .toBeLessThanOrEqual(frame.getBoundingClientRect().bottom)
})

test('a long HTML block is laid out only near the window, and looks as if it were all there', async () => {
  const frame = await open(`|x\n\n<div>\n${'<p>a</p>\n'.repeat(1000)}</div>`)
  const paragraphs = () => [...frame.querySelectorAll('.pk-html-preview p')]
  // The index counts the paragraphs that are in the page at the moment, not those of the source,
  // so it is looked up anew for each measurement; an empty rect stands in where there is none.
  const box = (index: number) => paragraphs()[index]?.getBoundingClientRect() ?? new DOMRect()
  const spaceAbove = (index: number) => box(index).top - box(index - 1).bottom
  paragraphs()[99]?.scrollIntoView()
  await expect.poll(() => spaceAbove(100)).toBeCloseTo(spaceAbove(99))
  expect(paragraphs().length).toBeLessThan(1000)
})

test('a column of a long table has room for its longest text, wherever that stands or is written', async () => {
  const texts: Record<number, string> = { 120: 'long text', 140: '¦' }
  const rows = Array.from({ length: 200 }, (_, index) => `| ${index} | ${texts[index] ?? ''} |`)
  await open(`| a | b |\n| - | - |\n${rows.join('\n')}`)
  // The table is block 0 and its row 0 is the header, so the row that reads 120 has the path [0,
  // 121].
  const box = (row: number) =>
    page.kivo.editor.scrollPage?.queryBlock([0, row + 1])?.domNode.getBoundingClientRect()
  const height = (row: number) => box(row)?.height
  expect(height(120)).toBe(height(0))
  await page.press('"longer text"')
  expect(height(140)).toBe(height(0))
  // Not every key lays out the whole table.
  const width = box(0)?.width
  // Six more characters have to fit into the room that the column got for the longer text: the row
  // may neither widen nor wrap.
  await page.press('" go on"')
  expect([box(0)?.width, height(140)]).toEqual([width, height(0)])
})

test('what is written in a long table leaves the other columns as they are', async () => {
  const rows = Array.from(
    { length: 200 },
    (_, index) => `| row ${index} | a text${index === 140 ? '¦' : ''} |`,
  )
  await open(`| a | b |\n| - | - |\n${rows.join('\n')}`)
  const size = () => {
    const box = page.kivo.editor.scrollPage?.queryBlock([0, 1, 0])?.domNode.getBoundingClientRect()
    return [box?.width, box?.height]
  }
  const before = size()
  // A quoted string is typed as text, while a bare name such as PageDown is a key. These 104
  // characters go into the second column, and the first cell is what gets measured.
  await page.press(JSON.stringify(' that goes on'.repeat(8)))
  expect(size()).toEqual(before)
})
