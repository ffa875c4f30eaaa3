import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { type Browser, type CDPSession, chromium, type Page } from 'playwright-core'
import { build } from 'vite'
import { scriptTexts } from '../../../scripts/scriptTexts.js'
import { findBrowser } from '../../../shell/src/findBrowser'
import { MIDDLE } from './page'

const TYPED = 'the quick brown fox '
/** For one visit, in milliseconds: an editor that takes longer ends the benchmark. */
const LIMIT = 120_000
/** A page is at rest when it works less than `QUIET_WORK` in `QUIET_TIME`, both in milliseconds. */
const QUIET_TIME = 700
const QUIET_WORK = 15

/** In milliseconds. */
export interface Timing {
  /** From the text to the second frame that shows it. */
  readonly firstScreen: number
  /** From the text to a document that can be edited everywhere. */
  readonly whole: number
  /** What the page's main thread does from one key press to the next, the median of many. */
  readonly key: number
}

/** Bundles editor/pages/<name>.ts into a page of its own. */
export async function buildPage(name: string, folder: string): Promise<void> {
  await build({
    configFile: false,
    logLevel: 'error',
    plugins: [scriptTexts()],
    build: {
      outDir: folder,
      emptyOutDir: false,
      target: 'esnext',
      lib: {
        entry: join(process.cwd(), 'test/bench/editor/pages', `${name}.ts`),
        name: 'page',
        formats: ['iife'],
        fileName: () => `${name}.js`,
        cssFileName: name,
      },
    },
  })
  const style = existsSync(join(folder, `${name}.css`)) ? `<link rel="stylesheet" href="${name}.css">` : ''
  writeFileSync(
    join(folder, `${name}.html`),
    `<!doctype html><meta charset="utf-8">${style}<style>body { margin: 0 }</style><body><script src="${name}.js"></script>`,
  )
}

export function launchBrowser(): Promise<Browser> {
  return chromium.launch({
    executablePath: findBrowser() ?? undefined,
    args: ['--headless=new', '--blink-settings=imagesEnabled=false'],
  })
}

/** Loads a page that `buildPage` has made. */
export async function loadPage(browser: Browser, name: string, folder: string): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 1280, height: 900 } })
  await page.goto(pathToFileURL(join(folder, `${name}.html`)).href)
  // No image ever loads here, and the spinners of them all would turn in every frame.
  await page.addStyleTag({ content: '.pk-image-loading::after { animation: none !important }' })
  return page
}

/** Opens the document, with the caret in its middle. */
export function openInMiddle(page: Page, text: string): Promise<void> {
  return page.evaluate((markdown) => {
    window.editorPage.open(markdown)
    window.editorPage.whole()
    window.editorPage.goToMiddle()
  }, text)
}

/** Opens the document in a fresh browser and types in its middle. */
export async function timeEditor(name: string, folder: string, text: string): Promise<Timing> {
  const browser = await launchBrowser()
  const late = setTimeout(() => browser.close(), LIMIT)
  try {
    const page = await loadPage(browser, name, folder)
    const opening = await page.evaluate(openDocument, text)
    await page.waitForTimeout(500)
    return { ...opening, key: await timeTyping(page) }
  } finally {
    clearTimeout(late)
    await browser.close()
  }
}

export async function openDocument(text: string): Promise<Pick<Timing, 'firstScreen' | 'whole'>> {
  const start = performance.mark('begin').startTime
  window.editorPage.open(text)
  for (let frames = 0; frames < 2; frames += 1) await new Promise(requestAnimationFrame)
  const firstScreen = performance.mark('end').startTime - start
  window.editorPage.whole()
  return { firstScreen, whole: performance.now() - start }
}

async function timeTyping(page: Page): Promise<number> {
  await page.evaluate(() => window.editorPage.goToMiddle())
  const time = await timeKeys(page)
  if (!(await page.evaluate((text) => window.editorPage.holds(text), MIDDLE + TYPED.trimEnd())))
    throw new Error('The typed text is not in the document')
  return time
}

/** Types where the caret is. Returns what the page's main thread does from one key press to the next, the median. */
export async function timeKeys(page: Page, keys: Iterable<string> = TYPED): Promise<number> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  await page.waitForTimeout(500)
  const times: number[] = []
  for (const key of keys) {
    const before = await busyTime(devtools)
    await page.keyboard.press(key)
    // Out of step with the frames, and long enough for work that an editor puts off.
    await page.waitForTimeout(40 + Math.random() * 30)
    times.push((await busyTime(devtools)) - before)
  }
  return median(times)
}

/** Returns what the page's main thread does for `action` and all that follows from it, in milliseconds. */
export async function timeUntilQuiet(page: Page, action: () => Promise<unknown>): Promise<number> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const start = await busyTime(devtools)
  await action()
  for (let before = start; ; ) {
    await page.waitForTimeout(QUIET_TIME)
    const now = await busyTime(devtools)
    if (now - before < QUIET_WORK) return now - start
    before = now
  }
}

export async function busyTime(devtools: CDPSession): Promise<number> {
  const { metrics } = await devtools.send('Performance.getMetrics')
  return 1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0)
}

export function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1] ?? Number.NaN
}
