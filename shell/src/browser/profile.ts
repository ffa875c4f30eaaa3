import { mkdir, readFile, readlink, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

/** How long a browser that has lost its application may take to end, in milliseconds. */
const PATIENCE = 5000

/** Of a person's browser, not of an application's windows. */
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

/** Makes the browser's profile ready for a start, also when the last one ended in a crash. */
export async function prepareProfile(folder: string): Promise<void> {
  await mkdir(join(folder, 'Default'), { recursive: true, mode: 0o700 })
  await releaseProfile(folder)
  await rm(spoolFolder(folder), { recursive: true, force: true })
  await mkdir(spoolFolder(folder), { mode: 0o700 })
  await writeFile(blankPage(folder), '<!doctype html><title></title>')
  const preferences = join(folder, 'Default', 'Preferences')
  await writeFile(preferences, JSON.stringify(PREFERENCES), { flag: 'wx' }).catch(() => {})
}

/**
 * Only one instance of the application runs with this profile. So whoever still has it locked is either on its way out,
 * or was killed and has left its lock, which the browser takes for another computer's once this one's name has changed.
 */
async function releaseProfile(folder: string): Promise<void> {
  if (process.platform !== 'linux') return
  const owner = Number(/-(\d+)$/.exec(await readlink(join(folder, 'SingletonLock')).catch(() => ''))?.[1])
  const deadline = Date.now() + PATIENCE
  while (owner && (await isBrowserOf(folder, owner))) {
    if (Date.now() > deadline) process.kill(owner, 'SIGKILL')
    await wait(20)
  }
  const locks = ['SingletonLock', 'SingletonSocket', 'SingletonCookie']
  await Promise.all(locks.map((name) => rm(join(folder, name), { force: true })))
}

/** Numbers of processes are used again, so the command line has to tell. */
async function isBrowserOf(folder: string, id: number): Promise<boolean> {
  const commandLine = await readFile(`/proc/${id}/cmdline`, 'utf8').catch(() => '')
  return commandLine.split('\0').includes(`--user-data-dir=${folder}`)
}
