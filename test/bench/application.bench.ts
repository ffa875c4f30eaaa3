import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { type Browser, chromium, type Page } from 'playwright-core'
import { findBrowser } from '../../shell/src/findBrowser'
import type { PageGlobals } from '../../src/common/bridge/pageGlobals'
import { Application, removeFolder } from '../e2e/startApplication'
import { makeDocuments } from './editor/documents'
import { MIDDLE } from './editor/page'
import { buildPage, median, timeEditor } from './editor/timing'

declare const desktopBridge: PageGlobals['desktopBridge']

const STARTS = 5
const PORT = 9339
const TYPED = 'the quick brown fox '
const NOTE = '# A note\n\nSome text.\n'

/** The running application: what its user waits for, beside the browser and the engine by themselves. */
export default async function measureApplication() {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-bench-'))
  try {
    const text = makeDocuments(join(process.cwd(), 'node_modules'))['1 MB']
    await buildPage('kivo', folder)
    const engine = await timeEditor('kivo', folder, text)
    const { firstScreen, key } = await timeDocument(folder, text)
    const { application, browser } = await timeStarts(folder)
    return [
      {
        what: 'from the command to the first window with a document',
        value: application,
        unit: 'ms',
        reference: 'the browser with an empty page',
        referenceValue: browser,
      },
      {
        what: '1 MB: from the request to open the file to its first screen of text',
        value: firstScreen,
        unit: 'ms',
        reference: 'the engine alone, from the text',
        referenceValue: engine.firstScreen,
      },
      {
        what: '1 MB: main thread from key to key, while what is typed is stored',
        value: key,
        unit: 'ms',
        reference: 'the engine alone',
        referenceValue: engine.key,
      },
    ]
  } finally {
    await removeFolder(folder)
  }
}

/** The two take turns, so that whatever else the machine does slows both. */
async function timeStarts(folder: string): Promise<{ application: number; browser: number }> {
  const note = join(folder, 'note.md')
  writeFileSync(note, NOTE)
  const ours: number[] = []
  const bare: number[] = []
  for (let round = 0; round < STARTS; round += 1) {
    bare.push(await timeBareBrowser(folder))
    const begin = Date.now()
    const application = await Application.start(join(folder, 'user'), [note])
    const [page] = await application.pages()
    if (page) ours.push((await page.evaluate(firstText)) - begin)
    await application.end()
  }
  return { application: Math.min(...ours), browser: Math.min(...bare) }
}

async function timeBareBrowser(folder: string): Promise<number> {
  const address = pathToFileURL(join(folder, 'bare.html')).href
  writeFileSync(join(folder, 'bare.html'), '<!doctype html><title>Page</title>Text')
  const parameters = ['--headless', `--remote-debugging-port=${PORT}`, '--no-first-run', address]
  if (process.getuid?.() === 0) parameters.push('--no-sandbox')
  const begin = Date.now()
  const child = spawn(findBrowser() ?? '', [`--user-data-dir=${join(folder, 'bare')}`, ...parameters])
  let browser: Browser | null = null
  let page: Page | undefined
  while (!page) {
    browser ??= await chromium.connectOverCDP(`http://127.0.0.1:${PORT}`).catch(() => null)
    page = browser?.contexts()[0]?.pages()[0]
  }
  const time = (await page.evaluate(firstText)) - begin
  child.kill()
  await once(child, 'exit')
  return time
}

/** When the page painted its first text, as the clock on the wall has it. */
async function firstText(): Promise<number> {
  for (;;) {
    const [paint] = performance.getEntriesByName('first-contentful-paint')
    if (paint) return performance.timeOrigin + paint.startTime
    await new Promise((resolve) => setTimeout(resolve, 10))
  }
}

async function timeDocument(folder: string, text: string): Promise<{ firstScreen: number; key: number }> {
  const [note, book] = [join(folder, 'note.md'), join(folder, 'book.md')]
  writeFileSync(note, NOTE)
  writeFileSync(book, text)
  const application = await Application.start(join(folder, 'user'), [note])
  try {
    const [page] = await application.pages()
    if (!page) throw new Error('There is no window')
    await page.waitForFunction(() => document.title.startsWith('note.md'))
    await wait(1000)
    const firstScreen = await page.evaluate(openFile, book)
    await wait(2000)
    return { firstScreen, key: await timeTyping(page) }
  } finally {
    await application.end()
  }
}

async function openFile(path: string): Promise<number> {
  const begin = performance.now()
  desktopBridge.messages.send('lv::open-file', path)
  while (!document.title.startsWith('book.md')) await new Promise(requestAnimationFrame)
  for (let frames = 0; frames < 2; frames += 1) await new Promise(requestAnimationFrame)
  return performance.now() - begin
}

async function timeTyping(page: Page): Promise<number> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const busyTime = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    return 1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0)
  }
  await page.evaluate((middle) => {
    const paragraphs = [...document.querySelectorAll('.pk-paragraph-content')]
    const paragraph = paragraphs.find(({ textContent }) => textContent === middle)
    paragraph?.scrollIntoView({ block: 'center' })
    if (paragraph) document.getSelection()?.selectAllChildren(paragraph)
    document.getSelection()?.collapseToEnd()
  }, MIDDLE)
  await wait(1000)
  const times: number[] = []
  for (const letter of TYPED) {
    const before = await busyTime()
    await page.keyboard.press(letter)
    await wait(40 + Math.random() * 30)
    times.push((await busyTime()) - before)
  }
  await page.waitForFunction((typed) => document.body.textContent.includes(typed), MIDDLE + TYPED.trimEnd())
  return median(times)
}
