/*
 * Starts the application three times with one user data folder, so that the second and third start
 * meet a window that is just asking about unsaved text. The answer decides which process opens
 * their file: after Escape the first process takes it and the new one ends with 0, while after
 * "Don't Save" the first one ends and the new one opens a window itself.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test, vi } from 'vitest'
import { processesOf } from './killedApplication'
import { Application, markedTitle } from './startApplication'

const title = (page: Page | undefined) => expect.poll(() => page && markedTitle(page))

test('what is opened while the last window closes is opened in the end', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-second-'))
  const start = async (name: string) => {
    const path = join(folder, name)
    writeFileSync(path, name)
    const application = await Application.start(join(folder, 'user'), [path])
    onTestFinished(() => application.end())
    return application
  }
  onTestFinished(async () => {
    // A browser writes until its end, which comes a moment after that of the process that started it.
    await vi.waitFor(() => expect(processesOf(folder)).toEqual([]), 60_000)
    rmSync(folder, { recursive: true })
  })
  const first = await start('a.md')
  const [page] = await first.pages()
  await title(page).toBe('a.md - Quirelle')
  await page?.waitForSelector('[contenteditable=true]')
  await page?.keyboard.type('typed')
  await title(page).toBe('● a.md - Quirelle')

  // Works while some text is unsaved: the question stands in a frame of its own, so the count goes
  // from 1 to 2.
  const ask = async () => {
    await page?.keyboard.press('Control+Shift+w')
    await expect.poll(() => page?.frames().length).toBe(2)
  }
  await ask()
  const handedOver = await start('b.md')
  await wait(1500)
  // `null` means that the process still runs: it waits for the answer.
  expect(handedOver.process.exitCode).toBeNull()
  await page?.keyboard.press('Escape')
  expect(await handedOver.ended).toBe(0)
  await title(page).toBe('b.md - Quirelle')

  // The text typed into `a.md` is still unsaved, so the question comes again.
  await ask()
  const successor = await start('c.md')
  await wait(1500)
  // The window may be gone before the click has ended.
  const discard = page?.frames()[1]?.getByRole('button', { name: "Don't Save" })
  await discard?.click().catch(() => {})
  expect(await first.ended).toBe(0)
  await title((await successor.pages())[0]).toBe('c.md - Quirelle')
})
