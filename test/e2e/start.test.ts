/*
 * Checks how the application starts, from its options and output to the bridge that a page gets.
 * Each test has a fresh folder and starts processes in it through `start`, which notes them in
 * `running`; the cleanup ends those and then removes the folder. Starts that end early are judged
 * by exit code, output and what they left on disk, the others by their pages.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PageGlobals } from '#common/bridge/pageGlobals'
import { Application } from './startApplication'

declare const desktopBridge: PageGlobals['desktopBridge']

const USAGE = `Usage: quirelle [commands] [path ...]

  Available commands:

        --debug                   Enable debug mode
        --safe                    Disable plugins and other user configuration
    -n, --new-window              Open a new window on second-instance
        --read-only               Open the specified files in read-only mode
        --user-data-dir           Change the user data directory
        --disable-gpu             Disable GPU hardware acceleration
        --disable-spellcheck      Disable built-in spellchecker
    -v, --verbose                 Be verbose
        --version                 Print version information
    -h, --help                    Print this help message
`
/**
 * The first line is fixed, then come three lines of the form `name: value` and one with three
 * words about the system.
 */
const VERSION = /^Quirelle: v0\.24\.0\n(?:\w+: .+\n){3}OS: \w+ \w+ \S+\n$/
const ANOTHER_INSTANCE = 'Another instance of Quirelle is already running'

let folder: string
let userData: string
/**
 * Emptied by the cleanup through `splice`, so no process is ended twice and the next test begins
 * with none.
 */
const running: Application[] = []

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-start-'))
  userData = join(folder, 'user')
})
afterEach(async () => {
  await Promise.all(running.splice(0).map((application) => application.end()))
  // The browser ends a moment after the process that started it.
  await vi.waitFor(() => rmSync(folder, { recursive: true, force: true }), { timeout: 60_000 })
})

async function start(args: readonly string[] = [], env: NodeJS.ProcessEnv = {}): Promise<Application> {
  const application = await Application.start(userData, args, env)
  running.push(application)
  return application
}

// `-h` wins over `--version` wherever it stands, and a file named beside it is not opened. The
// folder must stay empty, so not even the user data may be created.
test.each([
  ['--help', ['--version', '-h', 'note.md'], USAGE],
  ['--version', ['--version', '--debug'], VERSION],
])('%s prints its text and nothing has happened', async (_, args, text) => {
  const application = await start(args)
  expect(await application.ended).toBe(0)
  expect(application.stdout).toEqual(typeof text === 'string' ? text : expect.stringMatching(text))
  expect(application.stderr).toBe('')
  expect(readdirSync(folder)).toEqual([])
})

// `/dev/null` is no folder, so nothing can be made inside it.
test.each([
  ['an option without its value', ['--user-data-dir'], /^.*--user-data-dir.*\n$/],
  [
    'a folder that cannot be made',
    ['--user-data-dir', '/dev/null/user'],
    /is a file now.*\n.* in \/dev\/null\/user/,
  ],
])('%s ends the start with a plain word', async (_, args, words) => {
  const application = await start(args)
  expect(await application.ended).toBe(1)
  expect(application.stdout).toBe('')
  expect(application.stderr).toMatch(words)
})

test.skipIf(process.platform === 'win32')(
  'a start says that the disk of the settings does not respond, and goes on when it does',
  async () => {
    mkdirSync(userData)
    // Whoever writes into a pipe waits until somebody reads it.
    const probe = join(userData, '.probe')
    execFileSync('mkfifo', [probe])
    const application = await start()
    await expect.poll(() => application.stderr).toContain(`The disk does not answer.\nQuirelle keeps`)
    // Reading empties the pipe and lets the waiting writer go on, after which the window can open.
    readFileSync(probe)
    expect(await application.pages()).toHaveLength(1)
  },
)

test('of two starts at once, one runs and the other says so', async () => {
  const both = await Promise.all([start(['--new-window']), start(['--new-window'])])
  // Which of the two gives way is not known beforehand, so the first to end is taken together with
  // its exit code.
  const [code, second] = await Promise.race(
    both.map(async (application) => [await application.ended, application] as const),
  )
  expect([code, second.stdout]).toEqual([0, ANOTHER_INSTANCE])
  const first = both.find((application) => application !== second)
  // The start that gave way still has its `--new-window` carried out by the other: one window each
  // makes two.
  expect(await first?.pages(2)).toHaveLength(2)
})

/** These come when the page's own scripts run. */
const OF_PAGE_SCRIPTS = /^(quirelle|DIRNAME|Prism|__VUE\w*)$/

test('a page gets the bridge and nothing else', async () => {
  const [page] = await (await start()).pages()
  // On a busy machine, the browser may load the page once more before that.
  await page?.waitForSelector('.editor-container')
  const names = [
    'desktopBridge',
    'process',
    'rgPath',
    'fileUtils',
    'path',
    'commandExists',
    'i18nUtils',
    'ripgrep',
  ]
  // A new frame has the names that the browser itself gives to a window; what the page has beyond
  // them was added. The names are read before the frame is removed, as it has no window
  // afterwards.
  const seen = await page?.evaluate(async () => {
    const frame = document.body.appendChild(document.createElement('iframe'))
    const ordinary = new Set(Object.getOwnPropertyNames(frame.contentWindow))
    frame.remove()
    return Object.getOwnPropertyNames(window).filter((name) => !ordinary.has(name))
  })
  const ofBridge = seen?.filter((name) => !OF_PAGE_SCRIPTS.test(name))
  expect(ofBridge).toEqual([...names, 'uploader', 'fonts', 'diagram'])
})

/** Changes a preference and gives the first notice that follows. */
async function changePreference(page: Page | undefined): Promise<unknown> {
  await page?.waitForSelector('.editor-container')
  // Runs in the page. Both listeners are in place before the change is sent, so no answer is
  // missed. The promise keeps the first result: the type of a notification, or `stored` once the
  // font size has come back as 20.
  return page?.evaluate(() => {
    const { messages } = desktopBridge
    const notice = new Promise((resolve) => {
      messages.on('lv::show-notification', (_event, notification) => resolve(notification.type))
      messages.on('lv::user-preference', (_event, { fontSize }) => {
        if (fontSize === 20) resolve('stored')
      })
    })
    messages.send('lv::set-user-preference', { fontSize: 20 })
    return notice
  })
}

// The broken file lacks its closing brace: the change must fail with a notice and leave the file
// as it was. The huge one is valid, so the change is stored and the 5,000,000 characters beside it
// are kept.
test.each([
  ['a broken file', '{"fontSize": 18', 'error'],
  ['a huge file', JSON.stringify({ autoSave: true, other: 'x'.repeat(5_000_000) }), 'stored'],
])('with %s of preferences it starts, and nothing in it is lost', async (_, content, outcome) => {
  mkdirSync(userData)
  const path = join(userData, 'preferences.json')
  writeFileSync(path, content)
  const [page] = await (await start()).pages()
  expect(await changePreference(page)).toBe(outcome)
  const left = readFileSync(path, 'utf8')
  if (outcome === 'error') expect(left === content).toBe(true)
  else
    expect(JSON.parse(left)).toMatchObject({ autoSave: true, fontSize: 20, other: JSON.parse(content).other })
})

test('for unattended runs an unexpected error is the end', async () => {
  const application = await start([], { QUIRELLE_EXIT_ON_ERROR: '1' })
  const [page] = await application.pages()
  await page?.waitForSelector('.editor-container')
  // Handed to `evaluate` and run in the page, where the bridge exists; calling it here would fail.
  const fail = () =>
    desktopBridge.messages.send('lv::handle-renderer-error', { message: 'broken', name: 'Error' })
  // The page may be gone before it has reported that it ran this.
  await page?.evaluate(fail).catch(() => {})
  expect(await application.ended).toBe(1)
  expect(application.stdout).toBe('Terminated due to error\n')
})
