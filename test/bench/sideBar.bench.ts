/*
 * Measures the side bar with three sets of notes: many files in one folder, many files in many
 * folders, and a megabyte of prose. All files are written first; then each set is opened in an
 * application of its own with a separate user folder, so nothing carries over. `inWindow` waits
 * until the tree is listed and installs `eachFrame`, on which the scripts run in the page depend.
 * The longest tasks are taken from traces, the page's from the browser and the main process's from
 * a file that Node writes.
 */
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { Application, removeFolder } from '../e2e/startApplication'

const FLAT_FILES = 10_000
const FOLDERS = 500
const FILES_PER_FOLDER = 100

/** Ten chapters make a megabyte. */
const CHAPTERS = 10
const SENTENCE = 'When the evening came, she read the letter once more and went out to see the river. '
/**
 * A sentence has 84 characters with its space, a paragraph 25 × 84 + 2 = 2,102, and a chapter 50 ×
 * 2,102 = 105,100. Ten chapters come to 1,051,000.
 */
const CHAPTER = `${SENTENCE.repeat(25)}\n\n`.repeat(50)

/** Runs `isDone` in every frame until it returns true. */
const EACH_FRAME = `window.eachFrame = async (isDone) => {
  for (let count = 1; ; count += 1) {
    await new Promise(requestAnimationFrame)
    if (isDone(count)) return
  }
}`

/** The side bar of the running application, with more files than anybody has. */
export default async function measureSideBar() {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-bench-'))
  const [flat, deep] = [join(folder, 'flat'), join(folder, 'deep')]
  writeNotes(flat, FLAT_FILES)
  for (let n = 0; n < FOLDERS; n += 1) writeNotes(join(deep, `folder ${n}`), FILES_PER_FOLDER)
  // The one file in this root that holds the word searched for later, so the first result cannot
  // come from any other.
  writeFileSync(join(deep, 'rare.md'), 'zebra\n')
  const prose = join(folder, 'prose')
  mkdirSync(prose)
  for (let n = 0; n < CHAPTERS; n += 1) writeFileSync(join(prose, `chapter ${n}.md`), CHAPTER)
  try {
    return [
      ...(await inWindow(join(folder, 'user 1'), flat, timeFlatFolder)),
      ...(await inWindow(join(folder, 'user 2'), deep, timeLargeRoot)),
      ...(await timeProse(folder, prose)),
    ]
  } finally {
    await removeFolder(folder)
  }
}

function writeNotes(folder: string, count: number): void {
  mkdirSync(folder, { recursive: true })
  // 7919 is prime and divides neither 10,000 nor 100, so each number below `count` comes up
  // exactly once, but out of order: for 100 the names start with 0, 19, 38, 57. A multiple of 7919
  // as `count` would repeat names and leave fewer files.
  for (let n = 0; n < count; n += 1)
    writeFileSync(join(folder, `note ${(n * 7919) % count}.md`), 'Some text.\n')
}

async function inWindow<Result>(
  user: string,
  root: string,
  time: (page: Page) => Promise<Result>,
  env: NodeJS.ProcessEnv = {},
) {
  const application = await Application.start(user, [root], env)
  try {
    const [page] = await application.pages()
    if (!page) throw new Error('There is no window')
    // The order matters: before the tree has any rows there may be no note either, and waiting for
    // its absence would then succeed too early.
    await page.waitForSelector('[aria-level="2"]')
    await page.waitForSelector('.tree-note', { state: 'detached', timeout: 120_000 })
    await page.evaluate(EACH_FRAME)
    return await time(page)
  } finally {
    await application.end()
  }
}

const figure = (what: string, value: number, reference: string, referenceValue: number) => ({
  what,
  value,
  unit: 'ms',
  reference,
  referenceValue,
})

/** Has the root listed anew. `lag` runs from its last record to the frame that shows it as ready. */
function timeListing(page: Page) {
  // Each record overwrites `lastRecord`, so the last one counts. Its being above 0 is required
  // because the note may not have appeared yet when the first frame looks. Then one more frame
  // passes. With a start at 100, the last record at 900 and the end at 930, `listing` is 800 and
  // `lag` 30.
  return page.evaluate<{ lag: number; listing: number }>(`(async () => {
    const begin = performance.now()
    let lastRecord = 0
    const stop = desktopBridge.messages.on('lv::update-object-tree', () => (lastRecord = performance.now()))
    desktopBridge.messages.invoke('lv::project-retry-root', document.querySelector('[data-tree-root]').dataset.treeRoot)
    await eachFrame(() => lastRecord > 0 && !document.querySelector('.tree-note'))
    await eachFrame(() => true)
    stop()
    return { lag: performance.now() - lastRecord, listing: lastRecord - begin }
  })()`)
}

interface TraceEvent {
  readonly name: string
  readonly tid: number
  /** When it began, in microseconds. */
  readonly ts: number
  /** The thread's own time, in microseconds: what else the machine does is left out. */
  readonly tts: number
  /**
   * Not every event has a duration; `longestTask` counts a missing one as 0.
   */
  readonly tdur?: number
  readonly args?: { readonly name?: string }
}

/** The longest that a key would have had to wait. */
async function longestTask(page: Page, work: () => Promise<unknown>): Promise<number> {
  const browser = page.context().browser()
  await browser?.startTracing(page, { categories: ['toplevel'] })
  await work()
  const events: TraceEvent[] = JSON.parse(String(await browser?.stopTracing())).traceEvents
  // Tasks carry just a thread number. The names of threads come in events of their own, so these
  // are searched first for the numbers of the main threads of pages.
  const threads = events.filter(({ args }) => args?.name === 'CrRendererMain').map(({ tid }) => tid)
  const tasks = events.filter(({ name, tid }) => name.endsWith('RunTask') && threads.includes(tid))
  if (tasks.length === 0) throw new Error('The trace holds no task of the page')
  return tasks.reduce((longest, { tdur = 0 }) => Math.max(longest, tdur), 0) / 1000
}

/** The longest turn of the main process's event loop between two times of the system's clock, in milliseconds. */
function longestTurn(trace: string, begin: number, end: number): number {
  const events: TraceEvent[] = JSON.parse(readFileSync(trace, 'utf8')).traceEvents
  // It comes once in each turn.
  const turns = events.filter(({ name, ts }) => name === 'CheckImmediate' && ts >= begin && ts <= end)
  // A turn is the distance between two events, so a single one measures nothing.
  if (turns.length < 2) throw new Error('The trace holds no turn of the main process')
  // After `slice(1)` the index points at the event before in the full list. Thread times of 1000,
  // 4000 and 5500 give 3000 and 1500, hence 3 ms.
  return Math.max(...turns.slice(1).map(({ tts }, index) => tts - (turns[index]?.tts ?? 0))) / 1000
}

async function timeFlatFolder(page: Page) {
  const { lag, listing } = await timeListing(page)
  // The comma expression scrolls first and then tells whether to stop. It ends in frame 121, after
  // at most 121 × 280 = 33,880 pixels.
  const scroll = `eachFrame((count) => (document.querySelector('.project-tree').scrollTop += 280, count > 120))`
  const scrolling = await longestTask(page, () => page.evaluate(scroll))
  return [
    figure('10,000 files in one folder: from the last record to the screen', lag, 'listing them', listing),
    figure('10,000 files: the longest task, scrolling 10 rows a frame', scrolling, 'one frame', 1000 / 60),
  ]
}

/** From the query to the first result, and to the end of the search. */
async function find(page: Page, query: string) {
  // Filling the box also focuses it, so the script can send Enter to the active element. The key
  // is sent from inside the page, where the clock runs, and after the listener for the end is set.
  await page.getByRole('textbox', { name: 'Find in Folder' }).fill(query)
  return page.evaluate<{ first: number; whole: number }>(`(async () => {
    const begin = performance.now()
    const ended = new Promise((resolve) => ripgrep.onDone(() => resolve(performance.now() - begin)))
    document.activeElement.dispatchEvent(new KeyboardEvent('keyup', { key: 'Enter' }))
    await eachFrame(() => document.querySelector('.search-result-item'))
    return { first: performance.now() - begin, whole: await ended }
  })()`)
}

const openSearch = (page: Page) => page.locator('.side-bar').getByRole('button', { name: 'Search' }).click()

async function timeLargeRoot(page: Page) {
  // The times that `timeListing` returns are dropped here; it merely provides the work to be
  // traced.
  const longest = await longestTask(page, () => timeListing(page))
  await openSearch(page)
  const search = await find(page, 'zebra')
  return [
    figure('a root of 50,000 files: the longest task while it is listed', longest, 'the most allowed', 50),
    figure(
      '50,000 files: from the query to the first result',
      search.first,
      'the whole search',
      search.whole,
    ),
  ]
}

/** The longest task of the page, and of the main process, while a letter is found that is everywhere. */
async function timeProse(folder: string, prose: string) {
  const trace = join(folder, 'turns.json')
  // Whole microseconds of the monotonic clock, the unit of `ts` in the trace, so `longestTurn` can
  // pick the events between two such readings.
  const now = () => Number(process.hrtime.bigint() / 1000n)
  const search = async (page: Page) => {
    await openSearch(page)
    const begin = now()
    // The 31 frames after the search belong to the traced work, so that drawing the last results
    // is counted as well.
    const ofPage = await longestTask(page, async () => {
      await find(page, 'e')
      await page.evaluate(`eachFrame((count) => count > 30)`)
    })
    return { ofPage, begin, end: now() }
  }
  const { ofPage, begin, end } = await inWindow(join(folder, 'user 3'), prose, search, {
    NODE_OPTIONS: `--trace-event-categories=node.environment --trace-event-file-pattern=${trace}`,
  })
  // `inWindow` has ended the application by now, and with it the process that writes the trace.
  const ofMain = longestTurn(trace, begin, end)
  return [
    figure('"e" in 1 MB of prose: the longest task of the page', ofPage, 'the most allowed', 50),
    figure('the same: the longest task of the main process', ofMain, 'the most allowed', 50),
  ]
}
