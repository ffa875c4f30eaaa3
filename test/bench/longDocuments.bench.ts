/*
 * Measures typing, tab switching, long tasks, scroll jumps and undo in a full application window
 * that holds first a 1 MB and then a 5 MB document. The measurements run one after another on the
 * same window, and later ones build on what earlier ones left there: the caret in the middle, the
 * typed text, the open tabs. Separate browser pages with the engine alone and with CodeMirror give
 * the reference values for the smaller document. All of them share one temporary folder, which is
 * removed after the application and the browser have ended.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Browser, Page } from 'playwright-core'
import { removeFolder } from '../e2e/startApplication'
import { makeDocuments } from './editor/documents'
import { FullWindow } from './editor/fullWindow'
import { jump, switchTab } from './editor/moves'
import { MIDDLE } from './editor/page'
import {
  buildPage,
  launchBrowser,
  loadPage,
  median,
  openDocument,
  openInMiddle,
  timeKeys,
} from './editor/timing'
import { trace } from './editor/trace'

const ROUNDS = 3
const TYPED = 'the quick brown fox '.repeat(10)
const KEY_INTERVAL_MS = 100
const LONG_TASK_MS = 50
/**
 * Neighbours lie far apart and change direction, so no jump lands near the one before: 0.1 to 0.8
 * is 0.7 forward, 0.8 to 0.3 is 0.5 back.
 */
const JUMPS = [0.1, 0.8, 0.3, 0.65, 0.2]

const figure = (what: string, value: number, reference: string, referenceValue: number, unit = 'ms') => ({
  what,
  value,
  unit,
  reference,
  referenceValue,
})

/** Books in the application with everything switched on. All times are the main thread's own, not those of the clock. */
export default async function measureLongDocuments() {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-bench-'))
  const documents = makeDocuments(join(process.cwd(), 'node_modules'))
  await buildPage('kivo', folder)
  await buildPage('codemirror', folder)
  const [app, browser] = await Promise.all([FullWindow.start(folder), launchBrowser()])
  try {
    await app.timeUntilQuiet(() => app.open('book.md', documents['1 MB']))
    await app.goToMiddle()
    // Both measurements need the 1 MB document in front with its caret in the middle, so they
    // finish before the larger one is opened.
    const book = [
      ...(await measureKey(app.page, browser, folder, documents['1 MB'])),
      await measureTabSwitch(app, browser, folder, documents['1 MB']),
    ]
    const opening = await app.timeUntilQuiet(() => app.open('long.md', documents['5 MB']))
    await app.goToMiddle()
    // The awaits in this array run from left to right. The undo has to stay last, because it first
    // deletes the whole text in which the others type and scroll.
    return [
      ...book,
      ...(await measureStalls(app.page)),
      ...(await measureJumps(app.page)),
      figure('5 MB: undoing the deletion of all', await timeUndo(app), 'opening it', opening),
    ]
  } finally {
    await Promise.all([app.end(), browser.close()])
    await removeFolder(folder)
  }
}

/** The three take turns, so that whatever else the machine does slows all. */
async function measureKey(page: Page, browser: Browser, folder: string, text: string) {
  const others = [await loadPage(browser, 'kivo', folder), await loadPage(browser, 'codemirror', folder)]
  for (const other of others) await openInMiddle(other, text)
  // A pointer over the text costs a hit test at each key: it rests at the same place in all.
  for (const editor of [page, ...others]) await editor.mouse.move(800, 200)
  const editors = [page, ...others].map((editor) => ({ editor, times: [] as number[] }))
  for (let round = 0; round < ROUNDS; round += 1)
    for (const { editor, times } of editors) times.push(await timeKeys(editor))
  for (const other of others) await other.close()
  // The order is that of `editors`: the application's page first, then the others as they were
  // loaded.
  const [key = 0, engine = 0, codeMirror = 0] = editors.map(({ times }) => median(times))
  return [
    figure('1 MB: a key', key, 'the engine alone', engine),
    figure('1 MB: a key', key, 'CodeMirror', codeMirror),
  ]
}

async function measureTabSwitch(app: FullWindow, browser: Browser, folder: string, text: string) {
  const [switches, firstScreens]: [number[], number[]] = [[], []]
  for (let round = 0; round < ROUNDS; round += 1) {
    // Two switches a round: this one leads away from the long document and is waited out, so that
    // its late work does not fall into the trace of the way back.
    await app.timeUntilQuiet(() => switchTab(app.page))
    switches.push(...(await trace(app.page, () => switchTab(app.page))).spans)
    const engine = await loadPage(browser, 'kivo', folder)
    firstScreens.push(...(await trace(engine, () => engine.evaluate(openDocument, text))).spans)
    await engine.close()
  }
  const what = 'to a tab of 1 MB, the caret in its middle'
  return figure(what, median(switches), "the engine's first screen", median(firstScreens))
}

async function measureStalls(page: Page) {
  const { tasks } = await trace(page, async () => {
    // The pause runs beside the key press, not after it. A key thus takes 100 ms, or longer if the
    // press itself does, and the 200 keys at least 20 seconds.
    for (const key of TYPED)
      await Promise.all([page.keyboard.press(key), page.waitForTimeout(KEY_INTERVAL_MS)])
  })
  await waitForText(page, MIDDLE + TYPED.trimEnd())
  const long = tasks.filter((task) => task > LONG_TASK_MS)
  // Without a start value `reduce` throws on an empty list, so a trace without tasks fails instead
  // of passing for a perfect result.
  const longest = tasks.reduce((a, b) => Math.max(a, b))
  return [
    { what: `5 MB, ${TYPED.length} keys: tasks over ${LONG_TASK_MS} ms`, value: long.length, unit: 'tasks' },
    figure('the longest task of these keys', longest, 'the limit', LONG_TASK_MS),
  ]
}

async function measureJumps(page: Page) {
  const frames: number[] = []
  const { spans } = await trace(page, async () => {
    for (const part of JUMPS) {
      frames.push(await jump(page, part))
      await page.waitForTimeout(500)
    }
  })
  return [
    figure(
      '5 MB: from a jump of the scroll bar to text, at most',
      Math.max(...frames),
      'the limit',
      3,
      'frames',
    ),
    figure('the work for these frames', median(spans), 'three frames at 60 Hz', 50),
  ]
}

async function timeUndo(app: FullWindow): Promise<number> {
  const press = (key: string) => app.timeUntilQuiet(() => app.page.keyboard.press(key))
  for (const key of ['Control+a', 'Control+a', 'Backspace']) await press(key)
  // The undo is worth timing only if everything was deleted. One remaining `.pk-content` shows
  // that.
  await app.page.waitForFunction(() => document.querySelectorAll('.pk-content').length === 1)
  const time = await press('Control+z')
  await waitForText(app.page, MIDDLE)
  return time
}

function waitForText(page: Page, text: string): Promise<unknown> {
  // This function runs in the page and cannot see variables from here, hence the argument. A
  // missing container gives undefined, which counts as not yet there. The slow polling spares the
  // page from joining megabytes of text in each frame.
  const isThere = (wanted: string) => document.querySelector('.pk-container')?.textContent.includes(wanted)
  return page.waitForFunction(isThere, text, { polling: 500 })
}
