/*
 * Times the way from nothing to a window with its loaded page, compared with the browser started
 * alone, and the cost of a message in either direction. Each round starts the bare browser first
 * and the shell second, with a new profile for both, and the least time of each counts. Messages
 * are timed in the last round only, on the window that is open by then. `BRIDGE` is the page's
 * half of that exchange, so its message names have to match those in `timeMessages`.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { pathToFileURL } from 'node:url'
import { createDesktop, type Desktop, type Page } from 'shell'
import { Connection } from '../../shell/src/browser/protocol'
import { findBrowser } from '../../shell/src/findBrowser'

const ROUNDS = 5
const MESSAGES = 300

/**
 * The loop awaits each reply before it sends the next request, so the average is that of a single
 * round trip: 300 requests in 600 ms are reported as 2.
 */
const BRIDGE = `
shell.on('ping', () => shell.send('pong'))
shell.on('measure', async (count) => {
  const begin = performance.now()
  for (let index = 0; index < count; index++) await shell.request('echo', index)
  shell.send('measured', (performance.now() - begin) / count)
})`

export default async function measureShell() {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-bench-'))
  try {
    writeFileSync(join(folder, 'bridge.js'), BRIDGE)
    writeFileSync(join(folder, 'page.html'), '<!doctype html><title>Page</title>Text')
    const bare: number[] = []
    const firstWindows: number[] = []
    let messages = { push: 0, request: 0 }
    for (let round = 0; round < ROUNDS; round++) {
      bare.push(await timeBareStart(folder, round))
      const begin = performance.now()
      const { desktop, page } = await openWindow(folder, round)
      firstWindows.push(performance.now() - begin)
      // This has to happen before the desktop ends. The zeros set at the start are replaced here,
      // because the loop reaches its last round.
      if (round === ROUNDS - 1) messages = await timeMessages(desktop, page)
      await end(desktop)
    }
    return [
      {
        what: 'from nothing to the first window with its page',
        value: Math.min(...firstWindows),
        unit: 'ms',
        reference: 'the browser alone',
        referenceValue: Math.min(...bare),
      },
      {
        what: 'a message to the page and its answer',
        value: messages.push,
        unit: 'ms',
        reference: 'to reach',
        referenceValue: 4,
      },
      {
        what: 'a request of the page and its reply',
        value: messages.request,
        unit: 'ms',
        reference: 'to reach',
        referenceValue: 4,
      },
    ]
  } finally {
    // Processes of a browser that is just ending may still hold or write files in their profiles,
    // so removal is tried again on errors such as EBUSY or ENOTEMPTY.
    await rm(folder, { recursive: true, force: true, maxRetries: 10 })
  }
}

/** Both starts have a display when there is one, and a fresh profile. */
const surroundings = process.env.DISPLAY ? [] : ['--headless']

async function timeBareStart(folder: string, round: number): Promise<number> {
  const begin = performance.now()
  const address = pathToFileURL(join(folder, 'page.html')).href
  const parameters = [`--user-data-dir=${join(folder, `bare${round}`)}`, '--no-first-run', `--app=${address}`]
  // Chromium refuses to start as root with its sandbox on. Where `getuid` does not exist, as on
  // Windows, the comparison is false and nothing is added.
  const asRoot = process.getuid?.() === 0 ? ['--no-sandbox'] : []
  const browser = spawn(
    findBrowser() ?? '',
    ['--remote-debugging-pipe', ...parameters, ...asRoot, ...surroundings],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
  )
  // With `--remote-debugging-pipe` the browser reads commands from descriptor 3 and writes answers
  // to descriptor 4. These are the last two entries of `stdio` above.
  const connection = new Connection(browser.stdio[3] as Writable, browser.stdio[4] as Readable)
  await pageLoaded(connection)
  const time = performance.now() - begin
  connection.browser.post('Browser.close')
  // Nothing is awaited between the request to close and this listener, so the exit cannot slip by
  // unnoticed.
  await once(browser, 'exit')
  return time
}

async function pageLoaded(connection: Connection): Promise<void> {
  let targetId: string | undefined
  // The browser answers before its page exists, so the question is repeated until a target with a
  // file address turns up.
  while (!targetId) {
    const { targetInfos } = await connection.browser.send('Target.getTargets')
    targetId = targetInfos.find(({ url }) => url.startsWith('file:'))?.targetId
  }
  const { sessionId } = await connection.browser.send('Target.attachToTarget', { targetId, flatten: true })
  const session = connection.session(sessionId)
  // A page that is already complete gives true at once, since its load event will not come again.
  // Otherwise `awaitPromise` holds the answer back until the event fires.
  const loaded = `document.readyState === 'complete' || new Promise((resolve) => { onload = resolve })`
  await session.send('Runtime.evaluate', { expression: loaded, awaitPromise: true })
}

async function openWindow(folder: string, round: number): Promise<{ desktop: Desktop; page: Page }> {
  const desktop = createDesktop({
    name: 'Bench',
    resources: join(process.cwd(), 'build', 'shell'),
    bridgeFile: join(folder, 'bridge.js'),
    argv: surroundings,
  })
  desktop.setUserDataFolder(join(folder, `shell${round}`))
  await desktop.claim()
  await desktop.start()
  const { page } = desktop.createWindow({ width: 800, height: 600 })
  // The listener is in place before the address is loaded, as a fast page could otherwise finish
  // first.
  const loaded = new Promise<void>((resolve) => page.once('loaded', resolve))
  page.load(pathToFileURL(join(folder, 'page.html')).href)
  await loaded
  return { desktop, page }
}

async function timeMessages({ messages }: Desktop, page: Page): Promise<{ push: number; request: number }> {
  // The page starts asking as soon as it gets `measure`, so this handler and the listener for the
  // result must exist before that push.
  messages.handle('echo', (_sender, value: number) => value)
  const measured = new Promise<number>((resolve) => {
    messages.on('measured', (_sender, time: number) => resolve(time))
  })
  page.push('measure', MESSAGES)
  const request = await measured
  const begin = performance.now()
  for (let index = 0; index < MESSAGES; index++) {
    await new Promise<void>((resolve) => {
      // Each ping has its own listener, removed at its pong. Left in place they would pile up, and
      // the last pong would call 300 of them.
      const unsubscribe = messages.on('pong', () => {
        unsubscribe()
        resolve()
      })
      page.push('ping')
    })
  }
  return { push: (performance.now() - begin) / MESSAGES, request }
}

/** A desktop ends with its process; here the process has more to do. */
function end(desktop: Desktop): Promise<void> {
  // `process.exit` is replaced for one call: when the desktop reaches it, the real function is put
  // back and the promise resolves, so the bench goes on.
  const { exit } = process
  return new Promise((resolve) => {
    process.exit = () => {
      process.exit = exit
      resolve()
      return undefined as never
    }
    desktop.exit(0)
  })
}
