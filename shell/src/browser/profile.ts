import { existsSync, mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { ColorScheme } from '../desktop'

/** How long a browser that has lost its application may take to end, in milliseconds. */
const TIMEOUT = 5000

/** Features of a personal browser that an application's windows do not need. */
const PREFERENCES = {
  autofill: { profile_enabled: false, credit_card_enabled: false },
  browser: { enable_spellchecking: false },
  credentials_enable_service: false,
  printing: { print_header_footer: false },
  translate: { enabled: false },
}

/** The empty page of the windows that are the shell's own. */
export function blankPage(profile: string): string {
  return join(profile, 'blank.html')
}

/** For messages to pages that travel as files. */
export function spoolFolder(profile: string): string {
  return join(profile, 'messages')
}

/** The system's colours as they were last seen: only a page can see them, and a window is painted before its page. */
export function rememberedColorScheme(profile: string): ColorScheme {
  return attempt(() => readFileSync(join(profile, 'color-scheme'), 'utf8')) === 'dark' ? 'dark' : 'light'
}

export function rememberColorScheme(profile: string, scheme: ColorScheme): void {
  attempt(() => writeFileSync(join(profile, 'color-scheme'), scheme))
}

/**
 * Makes the browser's profile ready for a start, also when the last one ended in a crash. It blocks on purpose: each
 * turn of the event loop would let the application's code load ahead of the browser.
 */
export async function prepareProfile(folder: string): Promise<void> {
  mkdirSync(join(folder, 'Default'), { recursive: true, mode: 0o700 })
  await releaseProfile(folder)
  rmSync(spoolFolder(folder), { recursive: true, force: true })
  mkdirSync(spoolFolder(folder), { mode: 0o700 })
  writeFileSync(blankPage(folder), '<!doctype html><title></title>')
  keepMeasurementsOffDisk(folder)
  const preferences = join(folder, 'Default', 'Preferences')
  if (!existsSync(preferences)) attempt(() => writeFileSync(preferences, JSON.stringify(PREFERENCES)))
}

/**
 * Only one instance of the application uses this profile, so a lock on it belongs to a browser that is exiting or was
 * killed. After the computer is renamed, the browser would take a stale lock for another computer's.
 */
async function releaseProfile(folder: string): Promise<void> {
  if (process.platform !== 'linux') return
  const owner = Number(/-(\d+)$/.exec(attempt(() => readlinkSync(join(folder, 'SingletonLock'))) ?? '')?.[1])
  const deadline = Date.now() + TIMEOUT
  while (owner && isBrowserOf(folder, owner)) {
    if (Date.now() > deadline) process.kill(owner, 'SIGKILL')
    await wait(20)
  }
  const locks = ['SingletonLock', 'SingletonSocket', 'SingletonCookie']
  for (const name of locks) rmSync(join(folder, name), { force: true })
}

/** Process ids are reused, so the command line is checked too. */
function isBrowserOf(folder: string, id: number): boolean {
  const commandLine = attempt(() => readFileSync(`/proc/${id}/cmdline`, 'utf8')) ?? ''
  return commandLine.split('\0').includes(`--user-data-dir=${folder}`)
}

/**
 * The browser maps a file for its measurements into memory, and hangs with every window when that file's disk falls
 * silent. A file in the place of their folder makes it do without. The browser removes it, so each start needs another.
 */
function keepMeasurementsOffDisk(folder: string): void {
  const measurements = join(folder, 'BrowserMetrics')
  attempt(() => {
    rmSync(measurements, { recursive: true, force: true })
    writeFileSync(measurements, '')
  })
}

/** Null when it fails. */
function attempt<Value>(action: () => Value): Value | null {
  try {
    return action()
  } catch {
    return null
  }
}
