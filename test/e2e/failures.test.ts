/*
 * Breaks saves, processes and pages on purpose and checks that typed text reaches the disk or
 * comes back. Each test has a fresh folder with a note that says "old"; typing at its start makes
 * "typed old", which later shows that nothing was lost. `start` fills the shared `application`,
 * also for a second run on the same user folder, and `afterEach` ends the last one. The window
 * tests work from outside, with keys and clicks sent through the display, because a page that
 * hangs or has crashed cannot be driven from within.
 */
import { spawnSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { canShowWindows, TestDisplay } from '../../shell/test/testDisplay'
import { ENDLESS_MASKS } from './hostileDocuments'
import { processesOf } from './killedApplication'
import { choose } from './shellControls'
import { Application, markedTitle, removeFolder } from './startApplication'

/**
 * For waits on processes and windows, which can take far longer than the default of `vi.waitFor`.
 */
const PATIENCE = { timeout: 60_000 }

let folder: string
let note: string
let application: Application

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-failures-'))
  // The note has a folder of its own, which a test can remove or replace without touching the
  // settings beside it.
  note = join(folder, 'notes', 'a.md')
  mkdirSync(dirname(note))
  writeFileSync(note, 'old')
})
afterEach(async () => {
  await application.end()
  await removeFolder(folder)
})

async function start(args: readonly string[], env?: NodeJS.ProcessEnv): Promise<Page> {
  // A second run shares the user folder with the first, so it waits until no process of that one
  // is left.
  await vi.waitFor(() => expect(processesOf(folder)).toEqual([]), PATIENCE)
  application = await Application.start(join(folder, 'user'), args, env)
  const [page] = await application.pages()
  if (!page) throw new Error('There is no window')
  // The tests type straight away, so the editor must have the focus and not merely exist.
  await page.waitForSelector('[contenteditable=true]:focus')
  return page
}

const textOf = (page: Page) => page.locator('[contenteditable=true]').first().textContent()

test('a failed save shows at once and in plain words, also in a tab that is not shown', async () => {
  const other = join(folder, 'b.md')
  writeFileSync(other, 'b')
  const page = await start([note, other])
  await page.keyboard.type('typed ')
  rmSync(dirname(note), { recursive: true })
  // A file now has the name of the folder, so the path of the note cannot exist and the save has
  // to fail.
  writeFileSync(dirname(note), '')
  const notice = page.locator('.editor-notifications')
  await notice.getByText('has been removed').waitFor()
  await page.keyboard.press('Control+s')
  await notice.getByText('One of the folders in its path is a file now.').waitFor()

  await page.keyboard.press('Control+Tab')
  await expect.poll(() => markedTitle(page)).toBe('b.md - Quirelle')
  await page.keyboard.press('Control+q')
  // The question is a frame inside the page: with the main frame that makes two, and its button is
  // reached through the second.
  await expect.poll(() => page.frames().length).toBe(2)
  await page.frames()[1]?.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByText('Unable to save "a.md"').waitFor()

  // With the file gone the path is merely missing, which a save can mend by creating the folder.
  rmSync(dirname(note))
  await page.keyboard.press('Control+Tab')
  await expect.poll(() => markedTitle(page)).toBe('● a.md - Quirelle')
  await page.keyboard.press('Control+s')
  await choose(page, 'button', 'Create Folder and Save')
  await notice.waitFor({ state: 'detached' })
  expect(readFileSync(note, 'utf8')).toBe('typed old')
})

test.runIf(process.platform !== 'win32').each(['SIGTERM', 'SIGHUP'] as const)(
  '%s keeps the last key, and the text comes back to the one tab of its file',
  async (signal) => {
    await (await start([note])).keyboard.type('typed ')
    // The signal follows the last key without a pause, so the text has to be secured while the
    // application ends.
    application.process.kill(signal)
    expect(await application.ended).toBe(0)
    // The mask leaves only the permission bits: the owner may do everything, others nothing.
    expect(statSync(join(folder, 'user')).mode & 0o777).toBe(0o700)

    const page = await start([note])
    await page.getByRole('button', { name: 'Open Them' }).click()
    await expect.poll(() => textOf(page)).toBe('typed old')
    expect(await markedTitle(page)).toBe('● a.md - Quirelle')
    // The file comes both from the arguments and from the recovery, yet it must have one window
    // and one tab.
    expect([(await application.pages()).length, await page.locator('.tabs-container > li').count()]).toEqual([
      1, 1,
    ])
    await page.keyboard.press('Control+s')
    await expect.poll(() => readFileSync(note, 'utf8')).toBe('typed old')
  },
)

/** All processes have the signal before any can act on it. */
function signalAll(processes: readonly number[]): void {
  // A stopped process keeps the TERM pending and meets it only after CONT. `kill` goes through the
  // list in order, which is why the tests pass it both ways round.
  for (const signal of ['-STOP', '-TERM', '-CONT']) spawnSync('kill', [signal, ...processes.map(String)])
}

test.runIf(process.platform !== 'win32').each<[string, (page: Page) => unknown]>([
  ['a signal to every process, to ours first', () => signalAll(processesOf(folder))],
  ['a signal to every process, to ours last', () => signalAll(processesOf(folder).toReversed())],
  [
    'a signal while its page hangs',
    async (page) => {
      // The call cannot return while the loop runs, so it is not awaited, and its failure when the
      // page goes is swallowed. The pause gives the loop time to begin.
      page.evaluate('while (true);').catch(() => {})
      await new Promise((resolve) => setTimeout(resolve, 500))
      application.process.kill('SIGTERM')
    },
  ],
])('text typed after the last checkpoint survives %s', async (_, end) => {
  const page = await start([note])
  // Keeps the checkpoint timer from firing.
  await page.evaluate('window.setTimeout = () => 0')
  await page.keyboard.type('typed ')
  // Waits until the work that follows the typing is done. An idle period with 12 ms left asks
  // again, one with 45 ms ends the wait. It does not need `setTimeout`, which was just disabled.
  await page.evaluate(
    'new Promise((idle) => { const wait = () => requestIdleCallback((time) => time.timeRemaining() > 40 ? idle() : wait()); wait() })',
  )
  await end(page)
  await application.ended

  const next = await start([note])
  await next.getByRole('button', { name: 'Open Them' }).click()
  await expect.poll(() => textOf(next)).toBe('typed old')
})

test('a file of another kind is refused with a message', async () => {
  const other = join(folder, 'table.csv')
  // The file is empty, so only its name can tell its kind.
  writeFileSync(other, '')
  await (await start([other])).getByText('Only Markdown and text files are opened').waitFor()
})

describe.runIf(canShowWindows)('a window', () => {
  let display: TestDisplay
  beforeAll(async () => {
    display = await TestDisplay.open()
  })
  afterAll(() => display.close())

  // The output ends in a line break, which would spoil comparisons and an id that is passed on as
  // a parameter.
  const xdotool = (...parameters: string[]) => display.run('xdotool', ...parameters).trim()

  async function startAndType(...folders: string[]): Promise<Page> {
    const page = await start([...folders, note], { DISPLAY: process.env.DISPLAY })
    await page.keyboard.type('typed ')
    // `grep` fails while nothing matches, so the wait lasts until the text is in the recovery
    // folder. The tests break the page next, and from then on the text can come only from there.
    const recorded = () => display.run('grep', '-rs', 'typed old', join(folder, 'user', 'recovery'))
    await vi.waitFor(recorded, PATIENCE)
    return page
  }

  const whenActive = () =>
    vi.waitFor(() => expect(xdotool('getactivewindow', 'getwindowname')).toContain('a.md'), PATIENCE)

  async function hang(page: Page, script = 'while (true);'): Promise<void> {
    // The script follows the `if` without braces, so it must be a single statement. It is tied to
    // a key while the page still answers; the key itself comes later from the display, after
    // `letGo`.
    await page.evaluate(`onkeydown = ({ key }) => { if (key === 'F9') ${script} }`)
    await application.letGo()
    await whenActive()
    xdotool('key', 'F9', 'sleep', '0.5')
  }

  async function hangAndClose(page: Page, script?: string): Promise<void> {
    await hang(page, script)
    xdotool('key', 'alt+F4')
  }

  async function hangAndClickClose(page: Page): Promise<void> {
    // The width is asked for first, because a page that hangs gives no answer.
    const width = await page.evaluate(() => innerWidth)
    await hang(page)
    xdotool('mousemove', '--window', xdotool('getactivewindow'), String(width - 20), '15', 'click', '1')
  }

  /** Presses keys in the question that stands in a window of its own, until it is gone. */
  async function answer(...keys: string[]): Promise<void> {
    // The question is titled just "Quirelle", while a document's window has the file name in
    // front.
    await vi.waitFor(() => expect(xdotool('getactivewindow', 'getwindowname')).toBe('Quirelle'), PATIENCE)
    const question = xdotool('getactivewindow')
    xdotool('sleep', '0.5', 'key', ...keys)
    await vi.waitFor(
      () =>
        expect(display.run('xprop', '-root', '_NET_CLIENT_LIST')).not.toContain(
          Number(question).toString(16),
        ),
      PATIENCE,
    )
  }

  async function crash(page: Page): Promise<void> {
    const session = await page.context().newCDPSession(page)
    // Only the event is awaited: `void` turns the command into undefined, since a crashed page may
    // never reply to it. The listener comes first so that the crash is not missed.
    await Promise.all([page.waitForEvent('crash'), void session.send('Page.crash').catch(() => {})])
  }

  test.each([
    ['hangs', hangAndClose],
    ['hangs, and with it its close button', hangAndClickClose],
    ['has crashed', crash],
  ])('is saved and closed though its page %s, at the second attempt', async (_, kill) => {
    await kill(await startAndType())
    // Each answer waits for a question of its own, so the order matters. The Escape breaks off the
    // first attempt, and the same keys then begin the second. After a crash the first question
    // comes without a request to close.
    await answer('Tab', 'Return')
    await answer('Escape')
    await answer('Tab', 'Return')
    await answer('Return')
    expect(await application.ended).toBe(0)
    expect(readFileSync(note, 'utf8')).toBe('typed old')
  })

  test('asks before it closes when its crashed page was kept open, and about that page when it stays', async () => {
    await crash(await startAndType())
    await application.letGo()
    await answer('Escape')
    await whenActive()
    xdotool('key', 'alt+F4')
    // This Escape answers the question about closing; the next question then comes without another
    // Alt+F4.
    await answer('Escape')
    await answer('Tab', 'Return')
    await answer('Return')
    expect(await application.ended).toBe(0)
    expect(readFileSync(note, 'utf8')).toBe('typed old')
  })

  test('stays behind the question about its crashed page, which gets the keys, when it is clicked', async () => {
    const page = await startAndType()
    await whenActive()
    const window = xdotool('getactivewindow')
    await crash(page)
    await vi.waitFor(() => expect(xdotool('getactivewindow')).not.toBe(window), PATIENCE)
    const question = xdotool('getactivewindow')
    xdotool('mousemove', '--window', window, '200', '700', 'click', '1', 'sleep', '0.5')
    // The list runs from the lowest window to the topmost, so the last entry is the one in front.
    // `Number` reads both its hexadecimal and the decimal id.
    const stack = display.run('xprop', '-root', '_NET_CLIENT_LIST_STACKING').trim().split(', ')
    expect(Number(stack.at(-1))).toBe(Number(question))
    await answer('Escape')
  })

  test('does not hang with the disk of the settings, from which its browser maps no measurements', async () => {
    mkdirSync(join(folder, 'user', 'browser', 'BrowserMetrics'), { recursive: true })
    await start([note], { DISPLAY: process.env.DISPLAY })
    // These files list what a process has mapped into memory. `-s` passes over processes that have
    // ended meanwhile, and `-F` takes the dot literally.
    const mapped = processesOf(folder).map((id) => `/proc/${id}/maps`)
    expect(spawnSync('grep', ['-hsF', '.pma', ...mapped], { encoding: 'utf8' }).stdout).toBe('')
  })

  test('is no longer asked about when its page wakes', async () => {
    const page = await startAndType()
    await whenActive()
    const session = await page.context().newCDPSession(page)
    await session.send('Debugger.enable')
    // A stop in the debugger serves as a hang that can be ended at will. The listener is there
    // before the stop, and the timer lets `evaluate` return before the page halts.
    const paused = new Promise((resolve) => session.once('Debugger.paused', resolve))
    await page.evaluate('setTimeout(() => { debugger })')
    await paused
    xdotool('mousemove', '--window', xdotool('getactivewindow'), '200', '15', 'click', '1')
    await vi.waitFor(() => expect(display.titles()).toContain('Quirelle'), PATIENCE)
    await session.send('Debugger.resume')
    // Nobody answers the question, so a list with only the document's window shows that it went by
    // itself.
    await vi.waitFor(() => expect(display.titles()).toEqual(['a.md - Quirelle']), PATIENCE)
  })

  test('appears though its document hangs it at the start, and comes back behind an empty tab', async () => {
    writeFileSync(note, `<div>${'<i>a</i>'.repeat(1_500_000)}</div>`)
    // `start` would wait for an editor with the focus, which this document keeps from appearing.
    application = await Application.start(join(folder, 'user'), [note], { DISPLAY: process.env.DISPLAY })
    await vi.waitFor(() => expect(display.titles()).toHaveLength(2), PATIENCE)
    // The keys go back two controls, press the one there, return to where they began and confirm.
    await answer('shift+Tab', 'shift+Tab', 'space', 'Tab', 'Tab', 'Return')
    await vi.waitFor(() => expect(display.titles()).toEqual(['Untitled-1 - Quirelle']), PATIENCE)
    const [page] = await application.pages()
    expect(await page?.locator('.editor-tabs').getByText('a.md').isVisible()).toBe(true)
  })

  test.each([
    ['hangs in a script', hangAndClose],
    ['hangs in painting', (page: Page) => hangAndClose(page, `document.body.innerHTML = '${ENDLESS_MASKS}'`)],
    ['has crashed', crash],
  ])('is brought back by "Reload" when its page %s, with the keyboard and its folders', async (_, kill) => {
    await kill(await startAndType(dirname(note)))
    await application.letGo()
    await answer('Return')
    await vi.waitFor(() => {
      // A save can be repeated without harm, so the keys are sent until one reaches the reloaded
      // page. Nothing clicks into the window first: the keyboard must already be there.
      xdotool('key', 'ctrl+s', 'sleep', '0.3')
      expect(readFileSync(note, 'utf8')).toBe('typed old')
    }, PATIENCE)
    await vi.waitFor(() => expect(display.titles()).toEqual(['a.md - notes - Quirelle']), PATIENCE)
    const [page] = await application.pages()
    await page?.getByRole('treeitem', { name: 'a.md' }).waitFor()
  })
})
