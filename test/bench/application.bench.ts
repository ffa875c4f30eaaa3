/*
 * Measures the application as a user runs it: the time of a start, memory and work at rest, and
 * the opening of a large file. A `Launch` spawns one program with a debugging port, and `run`
 * waits for its note, hands its page to a callback and kills it at the end. The measurements use
 * the profiles that a first run of each program has left in a temporary folder, so the runs must
 * not overlap. Each result is a figure beside a reference value.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { chromium, type Page } from 'playwright-core'
import type { PageGlobals } from '#common/bridge/pageGlobals'
import { FEATURE_SWITCHES } from '../../shell/src/browser/browser'
import { findBrowser } from '../../shell/src/findBrowser'
import { Application, freePort, removeFolder } from '../e2e/startApplication'
import { makeDocuments } from './editor/documents'
import { buildPage, median, timeEditor } from './editor/timing'
import { busyTimeOf, canWatchProcesses, memoryOf } from './processes'

/**
 * Exists only inside the application's page, where `openFile` runs; nothing in this process may
 * touch it.
 */
declare const desktopBridge: PageGlobals['desktopBridge']

/**
 * With five times, `median` takes the third of the sorted ones.
 */
const STARTS = 5
const NOTES = 30
/**
 * Trimmed because `paintOf` compares it with the text of an element, character by character. The
 * misspelt word is what `everythingIsOn` waits to see marked.
 */
const TEXT = 'Some text that goes on for a while, with a mispeld word. '.repeat(6).trim()

/** In milliseconds. */
const LOADING = 300
/** The dictionary has been read by then, and V8 has cleared up after the start. */
const SETTLING = 12_000
const IDLE = 3000

interface Program {
  readonly process: ChildProcess
  readonly port: number
}

/**
 * May be called again and again: each call starts a new process on the same profile.
 */
type Launch = () => Promise<Program>

/** The running application with everything switched on, beside the browser and the engine by themselves. */
export default async function measureApplication() {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-bench-'))
  try {
    const application = prepareApplication(folder)
    // Has to come before the measurements: `everythingIsOn` waits for the tab bar, which this run
    // switches on.
    await run(application, showTabBar)
    const browsers = new Map([
      ['the bare browser', prepareBrowser(join(folder, 'bare'), [])],
      ['the bare browser with our switches', prepareBrowser(join(folder, 'lean'), FEATURE_SWITCHES)],
    ])
    // The first start makes the profile.
    for (const browser of browsers.values()) await run(browser, async () => {})
    // The awaits in this array run one after the other, so no measurement disturbs the next.
    return [
      ...(await measureStarts(application, browsers)),
      ...(canWatchProcesses ? await measureRest(application, browsers) : []),
      await measureOpening(application, folder),
    ]
  } finally {
    // By now `run` has waited for its program to exit, so that program no longer writes here.
    await removeFolder(folder)
  }
}

function prepareApplication(folder: string): Launch {
  const [notes, userData] = [join(folder, 'notes'), join(folder, 'user')]
  mkdirSync(notes)
  mkdirSync(userData)
  const files = Array.from({ length: NOTES }, (_, index) => join(notes, `note${index}.md`))
  for (const file of files) writeFileSync(file, `# A note\n\n${TEXT}\n\n## More\n\n- one\n- two\n`)
  writeFileSync(join(userData, 'preferences.json'), JSON.stringify({ spellcheckerEnabled: true }))
  // The folder and the first two of its 30 notes are opened, so there are two tabs.
  return () => Application.start(userData, [notes, ...files.slice(0, 2)])
}

/** Later starts find the window as it was left. */
async function showTabBar(page: Page): Promise<void> {
  await page.evaluate(paintOf, TEXT)
  await page.keyboard.press(process.platform === 'darwin' ? 'Meta+Alt+B' : 'Control+Shift+B')
  await everythingIsOn(page)
}

function prepareBrowser(folder: string, switches: readonly string[]): Launch {
  const page = join(folder, 'page.html')
  mkdirSync(folder)
  // The title has to begin with "note", since `showsNote` looks for that in both kinds of program.
  writeFileSync(page, `<!doctype html><title>note</title><p>${TEXT}`)
  const parameters = ['--headless', '--no-first-run', `--user-data-dir=${folder}`, ...switches]
  // Chromium refuses to start as root with its sandbox on. Windows has no `getuid`, hence the
  // optional call.
  if (process.getuid?.() === 0) parameters.push('--no-sandbox')
  return async () => {
    const port = await freePort()
    const all = [...parameters, `--remote-debugging-port=${port}`, pathToFileURL(page).href]
    return { process: spawn(findBrowser() ?? '', all, { stdio: 'ignore' }), port }
  }
}

/**
 * Runs a program for as long as `use` takes. Attaching to its page costs time and memory, so `before` has the program to
 * itself, from when the note's title is there.
 */
async function run<Result>(
  launch: Launch,
  use: (page: Page, id: number) => Promise<Result>,
  before: (id: number) => Promise<void> = () => wait(LOADING),
): Promise<Result> {
  const { process: child, port } = await launch()
  // Listens from the start: if the program ended before the `finally` block and nobody had
  // listened, the wait there would never end.
  const ended = once(child, 'exit')
  const address = `http://127.0.0.1:${port}`
  try {
    if (!child.pid) throw new Error('The program cannot be run')
    // Asks about five times a second. The check of the exit code keeps a program that has died
    // from being asked for ever.
    while (!(await showsNote(address))) {
      if (child.exitCode !== null) throw new Error('The program has ended')
      await wait(200)
    }
    await before(child.pid)
    const browser = await chromium.connectOverCDP(address)
    const pages = browser.contexts().flatMap((context) => context.pages())
    // Other pages may be open as well; the note is in the one that was loaded from a file.
    const page = pages.find((candidate) => candidate.url().startsWith('file:'))
    if (!page) throw new Error('There is no page')
    // The `await` keeps the program alive until `use` has finished. Closing a browser that was
    // attached over CDP only disconnects from it; the kill below ends the process.
    return await use(page, child.pid).finally(() => browser.close())
  } finally {
    child.kill()
    // The next run may use the same profile, so this one has to be gone first.
    await ended
  }
}

async function showsNote(address: string): Promise<boolean> {
  // Until the program listens on its port the request fails, which counts as "not yet" and not as
  // an error.
  const response = await fetch(`${address}/json/list`).catch(() => null)
  return /"title": "note/.test((await response?.text()) ?? '')
}

/** They take turns, so that whatever else the machine does slows all. */
async function measureStarts(application: Launch, browsers: ReadonlyMap<string, Launch>) {
  // Keyed by the launch functions themselves. A `Map` keeps the order of insertion, so each round
  // begins with the application.
  const times = new Map([application, ...browsers.values()].map((launch) => [launch, [] as number[]]))
  for (let round = 0; round < STARTS; round += 1) {
    for (const [launch, ofLaunch] of times) {
      // Wall-clock time, because the paint is reported by another process. Waiting for the title
      // and attaching do not count: the page tells afterwards when it painted.
      const begin = Date.now()
      const painted = await run(launch, (page) => page.evaluate(paintOf, TEXT))
      ofLaunch.push(painted - begin)
    }
  }
  return [...browsers].map(([reference, browser]) => ({
    what: 'from the command to the text of the document',
    value: median(times.get(application) ?? []),
    unit: 'ms',
    reference,
    referenceValue: median(times.get(browser) ?? []),
  }))
}

/** When the page painted `text`, which is the largest thing in it, in wall-clock time. */
function paintOf(text: string): Promise<number> {
  // Runs in the page, so it can use only its argument and the page's own globals.
  return new Promise((resolve, reject) => {
    // If the paint was found in time, this late rejection does nothing, so the timer is not
    // cleared.
    setTimeout(reject, 20_000, new Error('The text was not painted'))
    const shows = (entry: PerformanceEntry) =>
      entry instanceof LargestContentfulPaint && entry.element?.textContent === text
    new PerformanceObserver((list) => {
      const paint = list.getEntries().find(shows)
      // The start time counts from the page's time origin. With an origin of 1,000,000 and a start
      // time of 250 the paint was at 1,000,250; a command given at 999,900 then took 350 ms.
      if (paint) resolve(performance.timeOrigin + paint.startTime)
    }).observe({ type: 'largest-contentful-paint', buffered: true })
  })
}

/** What it costs to have a small document open. */
async function measureRest(application: Launch, browsers: ReadonlyMap<string, Launch>) {
  // Filled in the order of the runs below, the application first. The destructuring and
  // `references[index]` rely on that order.
  const sizes: number[] = []
  const weigh = async (id: number) => {
    await wait(SETTLING)
    sizes.push(memoryOf(id))
  }
  const { pageScripts, mainProcess } = await run(application, watchIdle, weigh)
  for (const browser of browsers.values()) await run(browser, async () => {}, weigh)
  const [value, ...references] = sizes
  const figures = [...browsers.keys()].map((reference, index) => ({
    what: 'memory with a small document',
    value,
    unit: 'MB',
    reference,
    referenceValue: references[index],
  }))
  const idle = `idle for ${IDLE / 1000} s`
  const none = { unit: 'ms', reference: 'to reach', referenceValue: 0 }
  return [
    ...figures,
    { what: `${idle}: scripts of the page`, value: pageScripts, ...none },
    { what: `${idle}: main process`, value: mainProcess, ...none },
  ]
}

async function everythingIsOn(page: Page): Promise<void> {
  for (const part of ['.editor-tabs', '.side-bar', '.outline.visible']) await page.waitForSelector(part)
  await page.waitForSelector('.pk-front-button-wrapper', { state: 'attached' })
  // A highlight that is missing or still empty keeps this waiting, so the spelling has been
  // checked once it returns.
  await page.waitForFunction(() => CSS.highlights.get('misspelling')?.size)
}

async function watchIdle(page: Page, id: number): Promise<{ pageScripts: number; mainProcess: number }> {
  await everythingIsOn(page)
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable')
  const scriptTime = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    // The metric is in seconds. Were it missing, the figure would be NaN and not a believable
    // zero.
    return 1000 * (metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? Number.NaN)
  }
  // The main process is read last here and first after the wait, so that asking the page for its
  // metrics does not count as work of the main process. Keep the order of the properties below.
  const [scriptsBefore, mainBefore] = [await scriptTime(), busyTimeOf(id)]
  await wait(IDLE)
  return { mainProcess: busyTimeOf(id) - mainBefore, pageScripts: (await scriptTime()) - scriptsBefore }
}

async function measureOpening(application: Launch, folder: string) {
  // Reads the packages below the working directory, so the benchmark has to be started from the
  // root of the project.
  const text = makeDocuments(join(process.cwd(), 'node_modules'))['1 MB']
  const book = join(folder, 'book.md')
  writeFileSync(book, text)
  await buildPage('kivo', folder)
  const engine = await timeEditor('kivo', folder, text)
  return {
    what: '1 MB: from the request to open the file to its first screen of text',
    value: await run(application, (page) => everythingIsOn(page).then(() => page.evaluate(openFile, book))),
    unit: 'ms',
    reference: 'the engine alone, from the text',
    referenceValue: engine.firstScreen,
  }
}

async function openFile(path: string): Promise<number> {
  const begin = performance.now()
  desktopBridge.messages.send('lv::open-file', path)
  while (!document.title.startsWith('book.md')) await new Promise(requestAnimationFrame)
  // Two frames after the change, as `openDocument` does for the engine alone, so that both figures
  // end at a like point.
  for (let frames = 0; frames < 2; frames += 1) await new Promise(requestAnimationFrame)
  return performance.now() - begin
}
