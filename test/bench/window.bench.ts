/*
 * Times keys in the full application while much surrounds the document: an outline of 5,000
 * headings or 100 tabs. Each case gets an application and a folder of its own from inWindow, which
 * waits for the window to settle and then hands its page to the measuring function.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { Application, removeFolder } from '../e2e/startApplication'
import { timeKeys } from './editor/timing'

const FRAME_MS = 16.7
const SECTION = 'Some words of a section, which go on for a line or so. '.repeat(3)

/**
 * A part has some 180 characters, so 5,000 make about 0.9 MB. An empty mark leaves the same words
 * as plain paragraphs.
 */
const book = (mark: string) =>
  Array.from({ length: 5000 }, (_, index) => `${mark}Part ${index}\n\n${SECTION}end\n`).join('\n')
const repeated = (keys: readonly string[], times: number) => Array.from({ length: times }, () => keys).flat()

/** What surrounds the document: the page's main thread from one key press to the next. */
export default async function measureWindow() {
  const withOutline = await inWindow([book('## ')], timeTyping)
  const without = await inWindow([book('')], timeTyping)
  const fewTabs = await inWindow(repeated([SECTION], 2), timeSwitching)
  const manyTabs = await inWindow(repeated([SECTION], 100), timeSwitching)
  return [
    ['1 MB with 5,000 headings in the outline: a key', withOutline.key, 'without headings', without.key],
    ['the same: a key in the command palette', withOutline.paletteKey, 'a frame', FRAME_MS],
    ['100 tabs: going to the next one', manyTabs, '2 tabs', fewTabs],
  ].map(([what, value, reference, referenceValue]) => ({
    what,
    value,
    unit: 'ms',
    reference,
    referenceValue,
  }))
}

async function inWindow<Result>(texts: readonly string[], measure: (page: Page) => Promise<Result>) {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-bench-'))
  // The index keeps the names apart, as the texts may be the same.
  const files = texts.map((text, index) => {
    const file = join(folder, `note-${index}.md`)
    writeFileSync(file, text)
    return file
  })
  const application = await Application.start(join(folder, 'user'), files)
  try {
    const [page] = await application.pages()
    if (!page) throw new Error('There is no window')
    await page.waitForSelector('[contenteditable=true]')
    await page.keyboard.press('Control+Shift+b')
    // The hundredth item exists only once 100 tabs are in the list.
    await page.waitForSelector(`.tabs-container > li:nth-child(${files.length})`)
    // Work left over from the start should not fall into the measurement.
    await page.waitForTimeout(2000)
    // Without await, the finally block would end the application while the keys are still being
    // timed.
    return await measure(page)
  } finally {
    await application.end()
    await removeFolder(folder)
  }
}

async function timeTyping(page: Page) {
  await page.keyboard.press('Control+End')
  // A first run whose result is dropped, so that one-time costs stay out of the second.
  await timeKeys(page)
  const key = await timeKeys(page)
  await page.keyboard.press('Control+Shift+p')
  await page.waitForSelector('.palette')
  // Two letters and two Backspaces leave the input as it was, so the five repetitions, 20 keys in
  // all, do the same work.
  return { key, paletteKey: await timeKeys(page, repeated(['e', 'a', 'Backspace', 'Backspace'], 5)) }
}

function timeSwitching(page: Page): Promise<number> {
  return timeKeys(page, repeated(['Control+Tab'], 20))
}
