import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Browser, Page } from 'playwright-core'
import type { Preferences } from '#common/preferences/schema'
import { removeFolder } from '../e2e/startApplication'
import { makeDocuments } from './editor/documents'
import { FullWindow } from './editor/fullWindow'
import { MIDDLE } from './editor/page'
import { buildPage, launchBrowser, loadPage, median, openInMiddle } from './editor/timing'
import { trace } from './editor/trace'

const ROUNDS = 3
/** For the row with a limit: that of CodeMirror differs by a third from one round to the next. */
const MANY_ROUNDS = 9
const TYPED = 'the quick brown fox '
/** That of a writer. Drafts, checkpoints and all else that waits for a pause fall between the keys. */
const KEY_INTERVAL_MS = 200
/** The first keys have the engine write the whole document once. */
const SETTLING_MS = 3000
const LONG_TASK_MS = 50
const ROWS = 1500

interface Writing {
  readonly where: string
  readonly text: string
  readonly settings?: Partial<Preferences>
  readonly rounds?: number
  prepare?(page: Page): Promise<unknown>
}

/** What a key costs somebody who writes: all that the main thread does, divided by the keys. */
export default async function measureWriting() {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-bench-'))
  await buildPage('kivo', folder)
  await buildPage('codemirror', folder)
  const browser = await launchBrowser()
  try {
    const figures = []
    for (const writing of writings()) figures.push(...(await measure(writing, browser, folder)))
    return figures
  } finally {
    await browser.close()
    await removeFolder(folder)
  }
}

function writings(): Writing[] {
  const { '1 MB': book, '5 MB': library } = makeDocuments(join(process.cwd(), 'node_modules'))
  const withMiddle = (markdown: string) => library.replace(MIDDLE, () => markdown)
  const table = `| One | Two |\n| --- | --- |\n${rows((text) => `| ${text} | more |`)}`
  return [
    { where: '1 MB', text: book, rounds: MANY_ROUNDS },
    { where: '5 MB', text: library },
    { where: '5 MB, after an image was stored', text: library, prepare: storeImage },
    {
      where: '5 MB, in code with line numbers',
      text: withMiddle(`\`\`\`js\n${MIDDLE}\n\`\`\``),
      settings: { codeBlockLineNumbers: true },
    },
    { where: `5 MB, in a list of ${ROWS} items`, text: withMiddle(rows((text) => `- ${text}`)) },
    { where: `5 MB, in a table of ${ROWS} rows`, text: withMiddle(table) },
  ]
}

const rows = (row: (text: string) => string): string =>
  Array.from({ length: ROWS }, (_, index) => row(index === ROWS / 2 ? MIDDLE : `Row ${index}`)).join('\n')

/** The editors take turns, so that whatever else the machine does slows all. */
async function measure(
  { where, text, settings, rounds = ROUNDS, prepare }: Writing,
  browser: Browser,
  folder: string,
) {
  const app = await FullWindow.start(folder, settings)
  const others = [await loadPage(browser, 'kivo', folder), await loadPage(browser, 'codemirror', folder)]
  try {
    await app.timeUntilQuiet(() => app.open('long.md', text))
    await app.goToMiddle()
    await prepare?.(app.page)
    for (const other of others) await openInMiddle(other, text)
    const editors = [app.page, ...others].map((page) => ({ page, tasks: [] as (readonly number[])[] }))
    for (const { page } of editors) {
      // A pointer over the text costs a hit test at each key: it rests at the same place in all.
      await page.mouse.move(800, 200)
      await write(page, 'and ')
      await page.waitForTimeout(SETTLING_MS)
    }
    for (let round = 0; round < rounds; round += 1)
      for (const { page, tasks } of editors) tasks.push((await trace(page, () => write(page, TYPED))).tasks)
    const [key, engine, codeMirror] = editors.map(({ tasks }) => median(tasks.map(timeOfKey)))
    const longest = median((editors[0]?.tasks ?? []).map((tasks) => tasks.reduce((a, b) => Math.max(a, b))))
    const what = `${where}: a key`
    return [
      { what, value: key, unit: 'ms', reference: 'the engine alone', referenceValue: engine },
      { what, value: key, unit: 'ms', reference: 'CodeMirror', referenceValue: codeMirror },
      {
        what: 'its longest task',
        value: longest,
        unit: 'ms',
        reference: 'the limit',
        referenceValue: LONG_TASK_MS,
      },
    ]
  } finally {
    await Promise.all([app.end(), ...others.map((other) => other.close())])
  }
}

async function write(page: Page, text: string): Promise<void> {
  for (const key of text) await Promise.all([page.keyboard.press(key), page.waitForTimeout(KEY_INTERVAL_MS)])
}

const timeOfKey = (tasks: readonly number[]): number => tasks.reduce((a, b) => a + b) / TYPED.length

/** From then on the application looks for placeholders in what it stores. */
async function storeImage(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const canvas = new OffscreenCanvas(8, 8)
    canvas.getContext('2d')
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([await canvas.convertToBlob()], 'cat.png', { type: 'image/png' }))
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    document.querySelector('.pk-container')?.dispatchEvent(paste)
  })
  await page.waitForFunction((middle) => {
    const texts = [...document.querySelectorAll('.pk-content')]
    return texts.some(
      ({ textContent }) => textContent.startsWith(middle) && /!\[[^\]]*\]\([^)]+\.png\)/.test(textContent),
    )
  }, MIDDLE)
}
