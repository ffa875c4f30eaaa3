/*
 * Times a key in the rendered view, a key with the find bar open, the switch to source mode and a
 * key there, all on 50,000 lines cut from a long document. Each round first measures CodeMirror
 * alone with the same text, then a newly started application with its own file and user folder.
 * The measured times are kept by name, and the table at the end looks them up by these names for
 * the medians. Within the application, caret, find bar and view carry over from step to step, so
 * the steps cannot be reordered.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { Application, removeFolder } from '../e2e/startApplication'
import { makeDocuments } from './editor/documents'
import { MIDDLE } from './editor/page'
import { buildPage, median, timeEditor, timeKeys } from './editor/timing'

const LINES = 50_000
const ROUNDS = 3

/** Source mode and the find bar in the whole application, in the middle of a long document. */
export default async function measureSourceMode() {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-bench-'))
  try {
    await buildPage('codemirror', folder)
    const lines = makeDocuments(join(process.cwd(), 'node_modules'))['5 MB'].split('\n')
    const middle = lines.indexOf(MIDDLE)
    const start = lines.findIndex((line, index) => index >= middle - LINES / 2 && line.startsWith('## '))
    const text = lines.slice(start, start + LINES).join('\n')
    const rounds: Record<string, number>[] = []
    for (let round = 0; round < ROUNDS; round += 1) {
      const { firstScreen, key } = await timeEditor('codemirror', folder, text)
      rounds.push({ firstScreen, key, ...(await timeApplication(join(folder, `${round}`), text)) })
    }
    // A misspelt name gives NaN in the result, where a zero would look like a very good time.
    const of = (name: string) => median(rounds.map((round) => round[name] ?? Number.NaN))
    return [
      ['50,000 lines: entering source mode', 'entering', 'codemirror', 'firstScreen'],
      ['50,000 lines: a key in source mode', 'sourceKey', 'codemirror', 'key'],
      ['50,000 lines: a key with the find bar open', 'findingKey', 'without the bar', 'renderedKey'],
    ].map(([what, own = '', reference, other = '']) => ({
      what,
      value: of(own),
      unit: 'ms',
      reference,
      referenceValue: of(other),
    }))
  } finally {
    await removeFolder(folder)
  }
}

async function timeApplication(userData: string, text: string) {
  writeFileSync(`${userData}.md`, text)
  const application = await Application.start(userData, [`${userData}.md`])
  try {
    const [page] = await application.pages()
    if (!page) throw new Error('There is no window')
    await page.setViewportSize({ width: 1280, height: 900 })
    await page.waitForSelector('[contenteditable=true]')
    await findOnly(page, MIDDLE)
    await page.keyboard.press('Escape')
    // If the match is still selected, this turns the selection into a caret, so the keys timed
    // next add text and do not replace it.
    await page.keyboard.press('ArrowRight')
    // The first run is not kept: it takes the cost of the first keys after opening, and the second
    // run is the one reported.
    await timeKeys(page)
    const renderedKey = await timeKeys(page)

    await findOnly(page, 'the')
    await page.keyboard.press('Control+ArrowDown')
    await page.keyboard.press('ArrowRight')
    const findingKey = await timeKeys(page)
    await page.keyboard.press('Escape')

    // The reference does not count the loading of its code either. An edit makes the view begin anew.
    await switchView(page, '.cm-line')
    await switchView(page, '.editor-component:not([inert])')
    await page.keyboard.press('x')
    // Gives the work that follows the edit time to finish, so that it is not counted as part of
    // the switch.
    await page.waitForTimeout(1500)
    const entering = await switchView(page, '.cm-line')
    await page.waitForTimeout(1500)
    return { renderedKey, findingKey, entering, sourceKey: await timeKeys(page) }
  } finally {
    await application.end()
  }
}

async function findOnly(page: Page, query: string): Promise<void> {
  await page.keyboard.press('Control+f')
  await page.locator('.search-bar input').fill(query)
  // The highlight alone does not tell whether it belongs to this query or to an earlier one, so
  // the search first gets a fixed time.
  await page.waitForTimeout(2000)
  await page.waitForSelector('.pk-highlight')
}

/** From the shortcut to the second frame that shows the other view, in milliseconds. */
async function switchView(page: Page, selector: string): Promise<number> {
  // The promise is wrapped in an object because Playwright would await a bare one. It resolves
  // only after the key below is pressed, so that wait would never end.
  const timing = await page.evaluateHandle((wanted) => {
    const shown = new Promise<number>((resolve) => {
      let start = 0
      // The event's `timeStamp` runs on the same clock as `performance.now()`. Capturing notes it
      // before handlers further down can stop the event.
      addEventListener('keydown', ({ timeStamp }) => (start = timeStamp), { capture: true, once: true })
      const observer = new MutationObserver(async () => {
        if (!document.querySelector(wanted)) return
        observer.disconnect()
        // A frame's callback runs before that frame is painted. When the second one runs, the
        // first frame with the new view has been drawn.
        for (let frames = 0; frames < 2; frames += 1) await new Promise(requestAnimationFrame)
        resolve(performance.now() - start)
      })
      observer.observe(document.querySelector('.document-body') ?? document, { childList: true })
    })
    return { shown }
  }, selector)
  await page.keyboard.press('Control+e')
  return timing.evaluate(({ shown }) => shown)
}
