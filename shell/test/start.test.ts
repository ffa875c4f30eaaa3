/*
 * Starts the desktop shell without a screen and checks what works before a window exists, what
 * survives a window and what survives a whole run. Each test goes through `start`, which puts a
 * new shell into the shared `example`; `afterEach` ends the one that is there last. All starts use
 * the same user data folder, so a later one can find what an earlier one stored.
 */
import { mkdtempSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, expect, test } from 'vitest'
import { ExampleDesktop } from './exampleDesktop'

const userData = mkdtempSync(join(tmpdir(), 'shell-start-'))
let example: ExampleDesktop

async function start(...switches: string[]) {
  example = new ExampleDesktop('--headless')
  example.desktop.setUserDataFolder(userData)
  for (const name of switches) example.desktop.addSwitch(name)
  await example.start()
  return example.desktop
}

afterEach(() => example.end())
afterAll(() => rm(userData, { recursive: true, force: true, maxRetries: 5 }))

test('displays and the clipboard are there before any window', async () => {
  const desktop = await start()
  expect(desktop.displays()).toMatchObject([{ bounds: { width: 1920, height: 1080 } }])
  await desktop.clipboard.writeText('early')
  expect(await desktop.clipboard.readText()).toBe('early')
})

test('the clipboard outlasts the window beside which it was first used', async () => {
  const desktop = await start()
  const { window } = await example.open()
  await desktop.clipboard.writeText('kept')
  window.destroy()
  await example.open()
  expect(await desktop.clipboard.readText()).toBe('kept')
})

test("the system's colours are kept for the next start, whose first page corrects them", async () => {
  const first = await start('force-dark-mode')
  first.colorScheme = 'light'
  await example.open()
  await expect.poll(() => first.systemColorScheme).toBe('dark')
  // The first run has to end here, since the next `start` overwrites `example` and `afterEach`
  // then reaches only the second.
  await example.end()

  const second = await start()
  // No page is open yet, so `dark` can only come from the earlier run. This start lacks the
  // switch, hence its first page reports `light`.
  expect(second.systemColorScheme).toBe('dark')
  await example.open()
  await expect.poll(() => second.systemColorScheme).toBe('light')
})
