/*
 * Starts the application once on a temporary folder and checks, through a real page, its tabs,
 * palette, links, menu, statistics and window buttons. The tests share one window and build on
 * each other: each begins with the tabs, the active document and the texts that the one before has
 * left, so they have to run in the order written. Small helpers read the state from the page, and
 * what comes about with a delay is polled until it fits.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Application, removeFolder } from './startApplication'

const folder = mkdtempSync(join(tmpdir(), 'quirelle-window-'))
let application: Application
let page: Page

const eventually = (value: () => unknown) => expect.poll(value)
const order = async () => (await page.locator('.tabs-container > li').allInnerTexts()).join(' ')
/**
 * The text matches as a part of the label: 'notes' finds the tab "notes [draft].md" too.
 */
const tab = (name: string) => page.locator('.tabs-container > li', { hasText: name })
const current = () => page.innerText('.tabs-container > li.active')

beforeAll(async () => {
  // Returns the path, so that the same function both creates the files and names them as
  // arguments.
  const write = (name: string) => {
    writeFileSync(join(folder, name), 'one two three\n')
    return join(folder, name)
  }
  // This file and the next are not among the arguments: the palette and the link open them later,
  // from the folder.
  write('notes [draft].md')
  writeFileSync(join(folder, 'links.md'), '[notes](<notes [draft].md>)\n')
  application = await Application.start(join(folder, '.user'), [
    folder,
    ...['a.md', 'b.md', 'c.md'].map(write),
  ])
  page = (await application.pages())[0] ?? expect.fail('There is no window')
  await page.waitForSelector('[contenteditable=true]')
  await page.keyboard.press('Control+Shift+b')
  // The first test counts on a.md being active.
  await tab('a.md').click()
})

afterAll(async () => {
  await application.end()
  await removeFolder(folder)
})

/** Takes a tab by its middle, and lets it go at a distance. */
async function drag(name: string, tabWidths: number, down = 0): Promise<void> {
  // A distance counts from the tab's middle: 3 ends 3.5 widths right of its left edge, -1 half a
  // width left of it. The move goes in four steps, so that the page sees the pointer travel.
  const { x, y, width, height } = (await tab(name).boundingBox()) ?? expect.fail(`No tab ${name}`)
  await page.mouse.move(x + width / 2, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + width * (0.5 + tabWidths), y + height / 2 + down, { steps: 4 })
  await page.mouse.up()
}

test('tabs are reordered by dragging; a drift is a click, and a drop outside changes nothing', async () => {
  await eventually(order).toBe('a.md b.md c.md')
  // Three widths lead past c.md, the last tab. The dragged tab moves to the end, but a.md stays
  // active.
  await drag('b.md', 3)
  expect([await order(), await current()]).toEqual(['a.md c.md b.md', 'a.md'])
  await drag('b.md', -1)
  // One width would reach b.md, but 100 pixels down the pointer has left the tabs.
  await drag('a.md', 1, 100)
  expect(await order()).toBe('a.md b.md c.md')
  // Three pixels are too few for a drag, so the tab is activated as by a click. The next test
  // types into c.md.
  await drag('c.md', 0, 3)
  expect(await current()).toBe('c.md')
  expect(await page.title()).toBe(`c.md - ${basename(folder)} - Quirelle`)
})

test('what is typed at once after a shortcut goes to the palette, and after its command to the document', async () => {
  await page.keyboard.press('Control+End')
  await page.keyboard.press('Control+Shift+p')
  // The line break runs the command, and " four" follows without a wait: it has to land behind
  // "one two three" and not in the palette.
  await page.keyboard.type('heading 2\n four')
  await eventually(() => page.locator('.toc-entry').allInnerTexts()).toEqual(['one two three four'])
  await eventually(() => page.innerText('.word-count')).toBe('Words 4')
  await page.keyboard.press('Control+s')

  await page.keyboard.press('Control+p')
  await page.keyboard.type('notes [draft]\n')
  await eventually(current).toBe('notes [draft].md')
})

test('a link leads to a file with blanks in its name', async () => {
  await page.keyboard.press('Control+p')
  await page.keyboard.type('links\n')
  await eventually(current).toBe('links.md')
  await page.click('.pk-link', { modifiers: ['Control'] })
  await eventually(current).toBe('notes [draft].md')
  // Only b.md, c.md and the notes may remain beside a.md for the order that a later test expects.
  await tab('links.md').getByRole('button').click()
})

test('F10 and Alt open the menu, and the document keeps its place', async () => {
  // Each round cuts the last of three words and types it again, so the second key finds the same
  // text as the first.
  for (const key of ['F10', 'Alt']) {
    await page.keyboard.press('Control+End')
    await page.keyboard.press('Control+Shift+ArrowLeft')
    // Edit > Cut
    for (const next of [key, 'ArrowDown', 'ArrowDown', 'ArrowRight', 'c', 'Enter'])
      await page.keyboard.press(next)
    await eventually(() => page.innerText('.word-count')).toBe('Words 2')
    await page.keyboard.type('three')
    await eventually(() => page.innerText('.word-count')).toBe('Words 3')
  }
  // Saved, so that closing this tab later raises no question.
  await page.keyboard.press('Control+s')
})

test('the statistics count the selection, and switch reading mode', async () => {
  await page.keyboard.press('Control+End')
  await page.keyboard.press('Control+Shift+ArrowLeft')
  await eventually(() => page.innerText('.word-count')).toBe('Words 1 / 3')
  await page.click('.word-count')
  expect(await page.innerText('.word-count')).toBe('Paragraphs 1 / 1')
  await eventually(() => page.innerText('.statistics-popover')).toMatch(/Modified\s.*\d{4}/)
  await page.click('.statistics-popover [role=switch]')
  await page.waitForSelector('.tabs-container > li.active .reading-lock')
  // Takes the pointer off the popover, whose disappearance the next test awaits first.
  await page.mouse.move(600, 500)
})

test('keys reach the statistics and the tabs', async () => {
  const focused = () => page.evaluate('document.activeElement.textContent.trim()')
  await page.locator('.statistics-popover').waitFor({ state: 'detached' })
  await page.locator('.word-count').focus()
  await page.keyboard.press('Enter')
  await page.waitForSelector('.statistics-popover')
  await page.keyboard.press('Tab')
  expect(await page.locator('.statistics-popover [role=switch]:focus').count()).toBe(1)
  await page.keyboard.press('Escape')
  await page.locator('.statistics-popover').waitFor({ state: 'detached' })

  const [first = ''] = (await order()).split(' ')
  // The tab that the Tab key would reach has tabindex 0. From there Home moves the focus, and
  // Enter activates the tab and hands the keys to its document.
  await page.locator('[role=tab][tabindex="0"]').focus()
  await page.keyboard.press('Home')
  expect(await focused()).toBe(first)
  await page.keyboard.press('Enter')
  await eventually(current).toBe(first)
  expect(await page.locator('[contenteditable=true]:focus').count()).toBe(1)
})

test("the window's own button maximises it, and then restores it", async () => {
  // The second click finds its button only once the first has changed the name.
  for (const name of ['Maximize', 'Restore']) await page.getByRole('button', { name }).click()
  await page.getByRole('button', { name: 'Maximize' }).waitFor()
})

test('a zoomed window keeps its buttons within reach beside the side bar', async () => {
  const size = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }))
  await page.setViewportSize({ width: 300, height: 400 })
  const { x, width } =
    (await page.locator('.frameless-titlebar-close').boundingBox()) ?? expect.fail('No button')
  // The right edge lies exactly at the window's: a side bar that pushed the button outwards would
  // make the sum larger than 300.
  expect(x + width).toBe(300)
  await page.setViewportSize(size)
})

test('the middle button closes a tab; without any the window offers a new one', async () => {
  await tab('a.md').click({ button: 'middle' })
  await eventually(order).toBe('b.md c.md notes [draft].md')
  for (const name of ['b.md', 'c.md', 'notes']) {
    await tab(name).getByRole('button').click()
    await tab(name).waitFor({ state: 'detached' })
  }
  await page.click('.recent-files-projects .button-primary')
  await eventually(order).toBe('Untitled-1')
})

test('a new document takes what is typed next, also while a search has the keys', async () => {
  await page.keyboard.press('Control+t')
  await page.waitForSelector('.pk-content')
  await page.keyboard.press('Control+f')
  await page.waitForSelector('.search-bar input:focus')
  await page.keyboard.press('Control+t')
  // Typed without waiting for the new document, while the search field had the focus until the
  // shortcut.
  await page.keyboard.type('new words')
  await eventually(() => page.innerText('.pk-content')).toBe('new words')
})
