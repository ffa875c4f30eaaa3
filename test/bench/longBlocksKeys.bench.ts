/*
 * Measures the cost of one key in the middle of a huge block of each kind, beside the same key in
 * ordinary paragraphs of about that size. For each text, `measureKeys` starts a window, opens the
 * text, brings the caret to the middle, warms up the editor and presses each group of keys. Prose
 * goes first, whatever blocks are chosen, because its times are the reference for all others.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { removeFolder } from '../e2e/startApplication'
import { FullWindow } from './editor/fullWindow'
import { code, html, lines, list, poem, quote, table, words } from './editor/longTexts'

const PROSE = lines(
  10_000,
  (index) => `A paragraph of some words that tell of nothing, as others do, ${index}\n`,
)
/** Each about as long as the prose. */
const BLOCKS = {
  code: code(13_000),
  HTML: html(35_000),
  'a list': list(23_000),
  'a numbered list': lines(23_000, (index) => `${index + 1}. an item of a long list, ${index}`),
  'a list in an item': `- an item\n${lines(23_000, (index) => `  - an item of a long list, ${index}`)}\n`,
  'a table': table(20_000),
  'a quote': quote(12_000),
  'a poem': poem(25_000),
  'a paragraph without a break': words(160_000, (index) => `word${index % 90}`),
  'a paragraph in Chinese': `${'这是一段没有空格的长文字，写着各种事情。'.repeat(25_000)}\n`,
  'a paragraph of formats': words(100_000, (index) => `**${index}**`),
  'a paragraph of links': words(
    20_000,
    (index) => `**${index}** and [a *link* ${index}](https://x.org/${index})`,
  ),
}

const TYPED = 'the quick brown fox '
/**
 * The least time from one key to the next, so that keys come as from someone typing and not all in
 * one burst.
 */
const KEY_INTERVAL_MS = 200
/**
 * Measured in this order in one and the same window, so Backspace begins where the ten presses of
 * Enter have left the caret.
 */
const KEYS = {
  'a letter': [...TYPED],
  Enter: Array(10).fill('Enter'),
  Backspace: Array(10).fill('Backspace'),
}

/**
 * What a key costs in the middle of a block of 1 MB, beside what it costs in prose of that size. `QUIRELLE_ACTS` names some
 * of the blocks.
 */
export default async function measureKeysInLongBlocks() {
  const wanted = process.env.QUIRELLE_ACTS ?? ''
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-bench-'))
  try {
    const inProse = await measureKeys(PROSE, folder)
    const figures = []
    for (const [where, text] of Object.entries(BLOCKS).filter(([what]) => what.includes(wanted)))
      for (const [key, value] of await measureKeys(text, folder))
        figures.push({
          what: `${key} in ${where}`,
          value,
          unit: 'ms',
          reference: 'in prose',
          referenceValue: inProse.get(key),
        })
    return figures
  } finally {
    await removeFolder(folder)
  }
}

async function measureKeys(text: string, folder: string): Promise<Map<string, number>> {
  const app = await FullWindow.start(folder)
  try {
    await app.timeUntilQuiet(() => app.open('long.md', text))
    // The first click may open a block's source, which is longer than what it shows.
    for (let click = 0; click < 2; click += 1) await app.timeUntilQuiet(() => clickInMiddle(app.page))
    // The first keys have the engine write the whole document once.
    await app.timeUntilQuiet(() => app.page.keyboard.type('and '))
    // Each value is the time of a group divided by its keys: 300 ms for the 20 characters of
    // `TYPED` make 15 ms.
    const times = new Map<string, number>()
    for (const [name, keys] of Object.entries(KEYS))
      times.set(name, (await app.timeUntilQuiet(() => press(app.page, keys))) / keys.length)
    return times
  } finally {
    await app.end()
  }
}

/**
 * Works out the middle anew at each call, as the first click can change the height of the content.
 */
async function clickInMiddle(page: Page): Promise<void> {
  await page.evaluate(() => {
    const view = document.querySelector('.pk-container')?.parentElement
    view?.scrollTo(0, view.scrollHeight / 2)
  })
  // Gives the view a second to draw the new place, so that the click meets what stands there and
  // not what was there before.
  await page.waitForTimeout(1000)
  await page.mouse.click(600, 450)
}

/**
 * Waits for the longer of the two: a key done in 50 ms is followed after 200 ms, one that takes
 * 350 ms after 350 ms. Keys therefore never overlap.
 */
async function press(page: Page, keys: readonly string[]): Promise<void> {
  for (const key of keys) await Promise.all([page.keyboard.press(key), page.waitForTimeout(KEY_INTERVAL_MS)])
}
