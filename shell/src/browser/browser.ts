import { type ChildProcess, spawn } from 'node:child_process'
import { closeSync, openSync, readFileSync } from 'node:fs'
import { readlink } from 'node:fs/promises'
import { connect } from 'node:net'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { DesktopError } from '../desktop'
import { findBrowser } from '../findBrowser'
import { prepareProfile } from './profile'
import { Connection } from './protocol'

/** The oldest release that has everything the pages and the shell use. */
const OLDEST_RELEASE = 141
const START_LIMIT = 30_000
const END_LIMIT = 3000

/** The browser heeds only the last switch that names features, so they all stand here. It ignores those it does not know. */
const DISABLED_FEATURES = [
  // These ask servers of the browser's maker.
  'AutofillServerCommunication',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  // Pages for the address bar, which no window of ours has. They cost more than the application's own page.
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'PreloadTopChromeWebUI',
  // A process kept ready for the next tab.
  'SpareRendererForSitePerProcess',
  // What was granted to pages, and the hidden page, must outlast the last window.
  'DestroyProfileOnBrowserClose',
]
/** Pages come from files: the network needs no process of its own. */
const ENABLED_FEATURES = ['NetworkServiceInProcess2']

export const FEATURE_SWITCHES = [
  `--disable-features=${DISABLED_FEATURES.join()}`,
  `--enable-features=${ENABLED_FEATURES.join()}`,
]

/** The browser refuses this port before it connects. */
const NOWHERE = 'https://127.0.0.1:1/'

/** No request is made unless user or document caused it. Services that cannot be switched off get a dead address. */
const SILENT_SWITCHES = [
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-domain-reliability',
  '--disable-sync',
  `--component-updater=url-source=${NOWHERE}`,
  // The shorter `--gaia-url` makes the browser put a warning above the first window.
  `--gaia-config-contents=${JSON.stringify({ urls: { gaia_url: { url: NOWHERE } } })}`,
  `--gcm-checkin-url=${NOWHERE}`,
]

const SWITCHES = [
  ...FEATURE_SWITCHES,
  '--remote-debugging-pipe',
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  // Its box about a profile that a newer release has written would come at each start. What pages have stored is there.
  '--noerrdialogs',
  ...SILENT_SWITCHES,
  '--disable-quic',
  '--disable-pinch',
  // With spelling switched off in its profile, the browser still reads all that can be edited after a key.
  '--blink-settings=spellCheckEnabledByDefault=false',
  // Edits are committed on animation frames, whatever covers the window.
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
  '--disable-background-timer-throttling',
  // Pages are opened from their files and load their modules and local images.
  '--allow-file-access-from-files',
]

/** Root can only run the browser without its sandbox, and should not read about that above every page. */
const ROOT_SWITCHES = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []

interface BrowserOptions {
  readonly program: string | undefined
  readonly profile: string
  readonly switches: readonly string[]
}

/** The running browser. It ends with this process, however this process ends: it watches the debugging pipe. */
export class Browser {
  readonly connection: Connection
  readonly release: string
  readonly ended: Promise<void>
  readonly #process: ChildProcess
  readonly #program: string
  readonly #profile: string
  #hasEnded = false

  constructor(
    child: ChildProcess,
    connection: Connection,
    release: string,
    program: string,
    profile: string,
  ) {
    this.#process = child
    this.connection = connection
    this.release = release
    this.#program = program
    this.#profile = profile
    this.ended = new Promise((resolve) => {
      child.once('exit', () => {
        this.#hasEnded = true
        resolve()
      })
    })
  }

  /**
   * Opens a window without the browser's toolbars. Only a second start of the program can ask for that: it hands its
   * arguments to the running one. Where that handover's protocol is known, no second process is needed.
   */
  async openWindow(address: string): Promise<void> {
    const parameters = [...ROOT_SWITCHES, `--app=${address}`]
    if (process.platform !== 'win32' && (await this.#handOver(parameters))) return
    if (this.#hasEnded) throw new Error('it has ended')
    const messenger = spawn(this.#program, [`--user-data-dir=${this.#profile}`, ...parameters], {
      stdio: 'ignore',
      detached: process.platform !== 'win32',
    })
    messenger.on('error', () => {})
    // Without a running browser to hand over to, the process would become an unsupervised browser itself.
    void this.ended.then(() => {
      if (messenger.exitCode === null) killGroup(messenger)
    })
  }

  /** Ends all of its processes. The profile is written first when there is time for it. */
  async end(): Promise<void> {
    if (this.#hasEnded) return
    this.connection.browser.post('Browser.close')
    await Promise.race([this.ended, wait(END_LIMIT, undefined, { ref: false })])
    killGroup(this.#process)
    await this.ended
  }

  unusable(reason: string): DesktopError {
    return unusable(this.#program, reason)
  }

  async #handOver(parameters: readonly string[]): Promise<boolean> {
    const address = await readlink(join(this.#profile, 'SingletonSocket')).catch(() => null)
    if (!address) return false
    return new Promise((resolve) => {
      const socket = connect(address)
      socket.on('error', () => resolve(false))
      socket.on('close', () => resolve(false))
      socket.on('data', (reply) => {
        resolve(reply.toString().startsWith('ACK'))
        socket.destroy()
      })
      // Some releases answer only once the sender has said its last word.
      socket.end(['START', '/', this.#program, ...parameters].join('\0'))
    })
  }
}

export async function startBrowser({ program, profile, switches }: BrowserOptions): Promise<Browser> {
  const path = program ?? findBrowser()
  if (!path) throw new DesktopError(missingBrowser())
  await prepareProfile(profile)
  const logFile = join(profile, 'browser.log')
  const log = openSync(logFile, 'w', 0o600)
  const child = spawn(path, [`--user-data-dir=${profile}`, ...SWITCHES, ...ROOT_SWITCHES, ...switches], {
    stdio: ['ignore', 'ignore', log, 'pipe', 'pipe'],
    // A group of its own: what a terminal sends to the application does not end the browser before it.
    detached: process.platform !== 'win32',
  })
  closeSync(log)
  const [commands, replies] = [child.stdio[3] as Writable, child.stdio[4] as Readable]
  const connection = new Connection(commands, replies)
  const failed = new Promise<string>((resolve) => {
    child.once('error', (error) => resolve(`it cannot be run (${error.message})`))
    child.once('exit', (code, signal) => resolve(describeEnd(code ?? signal, logFile)))
    setTimeout(resolve, START_LIMIT, `it did not respond within ${START_LIMIT / 1000} seconds`).unref()
  })
  const reply = await Promise.race([
    connection.browser.send('Browser.getVersion').catch(() => failed),
    failed,
  ])
  const release = typeof reply === 'string' ? '' : (reply.product.split('/')[1] ?? '')
  const problem = typeof reply === 'string' ? reply : findOldRelease(release)
  if (problem) {
    killGroup(child)
    throw unusable(path, problem)
  }
  return new Browser(child, connection, release, path, profile)
}

function unusable(program: string, reason: string): DesktopError {
  return new DesktopError(`The browser ${program} could not be used: ${reason}.`)
}

function missingBrowser(): string {
  const { QUIRELLE_BROWSER: chosen } = process.env
  return chosen
    ? `QUIRELLE_BROWSER names no program: ${chosen}`
    : 'No Chromium-based browser was found: install Chromium, Chrome, Edge or Brave, or name one in QUIRELLE_BROWSER.'
}

function findOldRelease(release: string): string | null {
  if (Number.parseInt(release, 10) >= OLDEST_RELEASE) return null
  return `it is release ${release}, and ${OLDEST_RELEASE} or later is needed`
}

/** The usual reasons, as they appear in the browser's log. */
const REASONS = /X server|\$DISPLAY|sandbox/i

function describeEnd(code: number | string | null, logFile: string): string {
  const lines = readFileSync(logFile, 'utf8').split('\n')
  const lastWords = lines.map((line) => line.replace(/^\[[^\]]*\]\s*/, '').trim()).filter(Boolean)
  const reason = lastWords.find((line) => REASONS.test(line)) ?? lastWords.at(-1)
  return `it ended at its start with ${code}${reason ? ` (${reason.slice(0, 200)})` : ''}`
}

function killGroup(child: ChildProcess): void {
  if (!child.pid) return
  try {
    process.kill(process.platform === 'win32' ? child.pid : -child.pid, 'SIGKILL')
  } catch {
    // No process is left.
  }
}
