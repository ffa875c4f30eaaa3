import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { type Browser, chromium, type Page } from 'playwright-core'

const root = join(import.meta.dirname, '..', '..')

/** Milliseconds that a test waits for something in a page. On a busy machine an export alone takes half a minute. */
const PATIENCE = 60_000

/** What Node runs, where, and as whom. */
interface Launch {
  readonly node: string
  readonly script: readonly string[]
  readonly options: Pick<SpawnOptions, 'cwd' | 'uid' | 'gid'>
}

const NPM_START: Launch = {
  node: process.execPath,
  script: ['scripts/enter.cjs', 'start.js'],
  options: { cwd: root },
}

/** Quirelle as its user starts it, without a display unless `env` names one. */
export class Application {
  readonly process: ChildProcess
  /** The exit code, once there is one. */
  readonly ended: Promise<number | null>
  stdout = ''
  stderr = ''
  readonly port: number
  #browser: Browser | null = null

  private constructor(
    port: number,
    userData: string,
    args: readonly string[],
    env: NodeJS.ProcessEnv,
    launch: Launch,
  ) {
    this.port = port
    const options = [
      ...(env.DISPLAY ? [] : ['--headless']),
      `--remote-debugging-port=${port}`,
      '--user-data-dir',
      userData,
    ]
    this.process = spawn(launch.node, [...launch.script, ...options, ...args], {
      ...launch.options,
      env: { ...process.env, ...env },
    })
    this.process.stdout?.on('data', (chunk) => (this.stdout += chunk))
    this.process.stderr?.on('data', (chunk) => (this.stderr += chunk))
    this.ended = once(this.process, 'close').then(([code]) => code)
  }

  static async start(
    userData: string,
    args: readonly string[] = [],
    env: NodeJS.ProcessEnv = {},
    launch = NPM_START,
  ): Promise<Application> {
    return new Application(await freePort(), userData, args, env, launch)
  }

  /** The pages of the windows, as soon as there are `count` of them. */
  async pages(count = 1): Promise<Page[]> {
    for (const giveUp = Date.now() + PATIENCE; Date.now() < giveUp; await wait(50)) {
      if (this.#hasEnded) throw this.#failure('has ended')
      const pages = (await this.#connect())?.contexts().flatMap((context) => context.pages()) ?? []
      const ofWindows = pages.filter((page) => page.url().includes('/pages/index.html'))
      if (ofWindows.length >= count) return ofWindows
    }
    throw this.#failure(`does not open ${count} windows`)
  }

  get #hasEnded(): boolean {
    return this.process.exitCode !== null || this.process.signalCode !== null
  }

  /** Playwright answers the browser's question before a window closes, which is the application's to answer. */
  async letGo(): Promise<void> {
    await this.#browser?.close()
    this.#browser = null
  }

  async end(): Promise<void> {
    await this.#browser?.close()
    this.process.kill()
    const hasEnded = await Promise.race([this.ended.then(() => true), wait(PATIENCE, false, { ref: false })])
    if (!hasEnded) throw this.#failure('does not end')
  }

  #failure(what: string): Error {
    return new Error(`The application ${what}. ${this.stdout}${this.stderr}`)
  }

  async #connect(): Promise<Browser | null> {
    if (this.#browser) return this.#browser
    this.#browser = await chromium.connectOverCDP(`http://127.0.0.1:${this.port}`).catch(() => null)
    for (const context of this.#browser?.contexts() ?? []) context.setDefaultTimeout(PATIENCE)
    return this.#browser
  }
}

/** Waits until the gesture has closed the window, which may go without an answer to it. */
export async function closeBy(page: Page, gesture: () => Promise<unknown>): Promise<void> {
  const closed = page.waitForEvent('close')
  void gesture().catch(() => {})
  await closed
}

/** The window's title, after a dot while its document is unsaved. */
export function markedTitle(page: Page): Promise<string> {
  return page.evaluate(
    () => (document.querySelector('.editor-tabs .active.unsaved') ? '● ' : '') + document.title,
  )
}

/** Whether a recovery record holds the text, and the state that names the record has followed it. */
export function isStored(userData: string, text: string): boolean {
  const stateTime = statSync(join(userData, 'state', 'application-state.json')).mtimeMs
  return readdirSync(join(userData, 'recovery'), { recursive: true, encoding: 'utf8' })
    .filter((name) => name.endsWith('.json'))
    .map((name) => join(userData, 'recovery', name))
    .some((file) => readFileSync(file, 'utf8').includes(text) && statSync(file).mtimeMs <= stateTime)
}

/** Removes the folder of an application that has ended: its browser writes there for a moment longer. */
export async function removeFolder(folder: string): Promise<void> {
  const giveUp = Date.now() + 10_000
  for (;;) {
    try {
      return rmSync(folder, { recursive: true, force: true })
    } catch (error) {
      if (Date.now() > giveUp) throw error
      await wait(100)
    }
  }
}

let lastPort = 10_000 + (process.pid % 1000) * 20

/**
 * Tests run side by side, each in a process that counts from a number of its own: the system would give the same port
 * to two of them, as long as neither uses it.
 */
export async function freePort(): Promise<number> {
  const port = ++lastPort
  const server = createServer().listen(port, '127.0.0.1')
  const isFree = await once(server, 'listening').then(
    () => true,
    () => false,
  )
  server.close()
  return isFree ? port : freePort()
}
