import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { MessageBox } from 'shell'
import { afterAll, afterEach, beforeEach, vi } from 'vitest'
import { TestApplication } from './application'
import type { SimulatedPage, Tab } from './simulatedPage'

/**
 * Somebody who uses the application in a folder of their own. Whatever file imports this gets a new folder for each test,
 * and no application is left running.
 */
export const user = {
  folder: '',
  /** What they were asked. */
  asked: [] as MessageBox[],
  /** What they answer, perhaps later: the index of a button, or a path to save to. */
  answers: [] as (number | string | Promise<number>)[],
}

const home = mkdtempSync(join(tmpdir(), 'quirelle-session-'))
let application: TestApplication | undefined

beforeEach(() => {
  user.folder = mkdtempSync(join(home, 'test-'))
  mkdirSync(join(user.folder, 'documents'))
  user.asked = []
  user.answers = []
  // Failures that the user is told are logged as well.
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(async () => {
  vi.restoreAllMocks()
  await application?.kill()
  application = undefined
})
afterAll(async () => {
  // What was still being written makes its folders anew.
  await wait(500)
  rmSync(home, { recursive: true })
})

/** Starts on what the last start left, as after a kill. */
export async function start(...files: string[]): Promise<{ app: TestApplication; page: SimulatedPage }> {
  await application?.kill()
  const app = new TestApplication(user.folder, {
    user: {
      choose: async (box) => {
        user.asked.push(box)
        return Number(await user.answers.shift())
      },
      save: async () => String(await user.answers.shift()),
    },
  })
  application = app
  const [page] = await app.start(files.map((path) => ({ path, isDir: statSync(path).isDirectory() })))
  if (!page) throw new Error('There is no window')
  return { app, page }
}

export function firstTab(page: SimulatedPage): Tab {
  const [tab] = page.tabs
  if (!tab) throw new Error('There is no tab')
  return tab
}

export async function type(page: SimulatedPage, text: string, tab = firstTab(page)): Promise<void> {
  page.type(tab.id, text)
  await page.checkpoint()
}

/**
 * Waits for what follows by itself from the last step, and goes on at once: the next one may come early. On a busy machine a
 * file takes seconds to be written.
 */
export const eventually = (check: () => void) => vi.waitFor(check, { timeout: 20_000, interval: 2 })

export const pathOf = (name: string) => join(user.folder, 'documents', name)
export const read = (name: string) => readFileSync(pathOf(name), 'utf8')
/** `writtenAt` is for tests to which that matters: the disk's clock may tick more slowly than they run. */
export function note(name: string, text: string, writtenAt?: Date): string {
  writeFileSync(pathOf(name), text)
  if (writtenAt) utimesSync(pathOf(name), writtenAt, writtenAt)
  return pathOf(name)
}

export const inAnHour = () => new Date(Date.now() + 3600_000)
