/*
 * Times how long a preferences window and a new editor window take from the request until a
 * selector finds their content, and reports the median of each. One application serves all rounds,
 * and its first window sends the requests. The window that opens is closed again before the next
 * request, since the new one is recognised merely by not being the first.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { Application, removeFolder } from '../e2e/startApplication'
import { median } from './editor/timing'

const ROUNDS = 7

/** From the request for a window to its first usable screen. The two kinds take turns. */
export default async function measurePreferences() {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-bench-'))
  const application = await Application.start(join(folder, 'user'))
  try {
    const [first] = await application.pages()
    if (!first) throw new Error('There is no window')
    await first.waitForSelector('[contenteditable=true]')
    const time = (message: string, usable: string) => timeWindow(application, first, message, usable)
    const settings: number[] = []
    const editors: number[] = []
    for (let round = 0; round < ROUNDS; round += 1) {
      settings.push(await time('lv::open-setting-window', '#setting-treePathExcludePatterns'))
      editors.push(await time('lv::cmd-new-editor-window', '[contenteditable=true]'))
    }
    return [
      {
        what: 'from the request to the preferences window with all its controls',
        value: median(settings),
        unit: 'ms',
        reference: 'a new editor window',
        referenceValue: median(editors),
      },
    ]
  } finally {
    await application.end()
    await removeFolder(folder)
  }
}

async function timeWindow(application: Application, from: Page, message: string, usable: string) {
  // Start and end are read in different processes. `Date.now()` follows the system's clock in
  // both, while `performance.now()` would count from a different origin in each.
  const begin = Date.now()
  await from.evaluate(`desktopBridge.messages.send('${message}')`)
  const page = (await application.pages(2)).find((page) => page !== from)
  if (!page) throw new Error('No window has opened')
  // The page itself looks once a frame and notes the time, so the way back to this process is not
  // counted.
  const end = await page.evaluate<number>(`new Promise((resolve) => {
    const look = () => (document.querySelector('${usable}') ? resolve(Date.now()) : requestAnimationFrame(look))
    look()
  })`)
  page.on('dialog', () => {})
  // The wait for the event starts before the window is told to close, so the event cannot be
  // missed.
  await Promise.all([page.waitForEvent('close'), page.evaluate('desktopBridge.windowControl.close()')])
  return end - begin
}
