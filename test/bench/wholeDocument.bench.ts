/*
 * Sends a chain of commands to a 1 MB book in the full application and, for those that CodeMirror
 * has too, to a page with CodeMirror alone. Each act is timed until the page is quiet and gives
 * two figures: its time and its longest task. The acts work on what the ones before left in the
 * same two pages, so their order matters.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { removeFolder } from '../e2e/startApplication'
import { makeDocuments } from './editor/documents'
import { FullWindow } from './editor/fullWindow'
import { buildPage, launchBrowser, loadPage, timeUntilQuiet } from './editor/timing'
import { trace } from './editor/trace'

/** A command on a whole book. CodeMirror has only some of them: for the others the reference is what it takes to open the book. */
interface Act {
  readonly what: string
  /**
   * Pressed in this order and timed together, so typing over the book includes selecting it.
   */
  readonly keys: readonly string[]
  /**
   * Marks what is not pressed in the CodeMirror page. Taking back such an act is marked as well,
   * or CodeMirror would undo something else.
   */
  readonly isOurs?: true
}

/** One after the other, each of which leaves what the next one needs. */
const ACTS: readonly Act[] = [
  { what: 'everything selected', keys: ['Control+a', 'Control+a'] },
  { what: 'made bold', keys: ['Control+b'], isOurs: true },
  { what: 'bold taken back', keys: ['Control+z'], isOurs: true },
  { what: 'bold made again', keys: ['Control+Shift+z'], isOurs: true },
  { what: 'all formats cleared', keys: ['Control+Shift+r'], isOurs: true },
  { what: 'that taken back', keys: ['Control+z'], isOurs: true },
  { what: 'made a quote', keys: ['Control+Shift+q'], isOurs: true },
  { what: 'the quote taken back', keys: ['Control+z'], isOurs: true },
  { what: 'cut', keys: ['Control+x'] },
  { what: 'the cut taken back', keys: ['Control+z'] },
  { what: 'pasted over itself', keys: ['Control+a', 'Control+a', 'Control+v'] },
  { what: 'the paste taken back', keys: ['Control+z'] },
  { what: 'typed over', keys: ['Control+a', 'Control+a', 'x'] },
  { what: 'the typing taken back', keys: ['Control+z'] },
  { what: 'a new line in its place', keys: ['Control+a', 'Control+a', 'Enter'] },
  { what: 'the new line taken back', keys: ['Control+z'] },
  { what: 'deleted', keys: ['Control+a', 'Control+a', 'Delete'] },
  { what: 'the deletion taken back', keys: ['Control+z'] },
]

/**
 * Only a reference to print beside the figure: a longer task does not make the run fail.
 */
const LONG_TASK_MS = 1000

/** What the main thread does for commands on all of a book, and the longest task of each. */
export default async function measureWholeDocument() {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-bench-'))
  await buildPage('codemirror', folder)
  const [app, browser] = await Promise.all([FullWindow.start(folder), launchBrowser()])
  try {
    const { '1 MB': book } = makeDocuments(join(process.cwd(), 'node_modules'))
    const other = await loadPage(browser, 'codemirror', folder)
    // The time is not kept; waiting here keeps the work of opening out of the first act.
    await app.timeUntilQuiet(() => app.open('book.md', book))
    // Kept as the reference for each act marked isOurs.
    const opening = await timeUntilQuiet(other, () =>
      other.evaluate((markdown) => window.editorPage.open(markdown), book),
    )
    // Keys go to what has the focus, so both texts are clicked before the first act.
    for (const page of [app.page, other]) await timeUntilQuiet(page, () => page.mouse.click(600, 250))
    const figures = []
    for (const { what, keys, isOurs } of ACTS) {
      // Set from inside the callback, as the result of the trace is used for its tasks only.
      let value = 0
      const { tasks } = await trace(app.page, async () => {
        value = await app.timeUntilQuiet(() => press(app.page, keys))
      })
      const reference = isOurs ? 'CodeMirror opens it' : 'CodeMirror'
      // Bold is compared with the opening time, while cut is pressed in CodeMirror too, after the
      // application has finished.
      const referenceValue = isOurs ? opening : await timeUntilQuiet(other, () => press(other, keys))
      figures.push(
        { what, value, unit: 'ms', reference, referenceValue },
        {
          what: 'its longest task',
          value: Math.max(...tasks),
          unit: 'ms',
          reference: 'the limit',
          referenceValue: LONG_TASK_MS,
        },
      )
    }
    return figures
  } finally {
    // Both must have ended before the folder they work from is removed.
    await Promise.all([app.end(), browser.close()])
    await removeFolder(folder)
  }
}

async function press(page: Page, keys: readonly string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key)
}
