/*
 * Starts, kills and races whole processes of the example and checks how they end. Each test has a
 * fresh user-data folder, whose path in the command lines tells which processes belong to the
 * test. After each test none of them may be left, so a browser that outlives its application fails
 * the test even where the test itself does not look for it.
 */
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { buildExample, ExampleProcess, processesUsing } from './exampleProcess'

let userData: string

beforeAll(buildExample)
beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), 'shell-life-'))
})
afterEach(async () => {
  // The leftovers are killed even when the wait fails, so they do not burden later tests; the
  // failure is still reported. After a successful wait the list is empty.
  await nobodyIsLeft().finally(() => {
    for (const id of processesUsing(userData)) process.kill(id, 'SIGKILL')
  })
  rmSync(userData, { recursive: true, force: true })
})

const nobodyIsLeft = () => vi.waitFor(() => expect(processesUsing(userData)).toEqual([]), 60_000)

describe('the browser ends with the application', () => {
  test('when its main process is killed, and the next start finds everything in order', async () => {
    const killed = new ExampleProcess(userData, ['2', '--headless'])
    await killed.told('loaded', 2)
    // SIGKILL cannot be caught, so the main process gets no chance to end its browser or tidy the
    // folder that the next start uses.
    killed.kill('SIGKILL')
    await killed.ended
    const next = new ExampleProcess(userData)
    await next.told('loaded')
    next.kill('SIGTERM')
    await next.ended
  })

  test('and the application is notified when the browser ends first', async () => {
    const bereft = new ExampleProcess(userData, ['2', '--headless'])
    await bereft.told('loaded', 2)
    // Picks direct children of the main process, and thus neither that process nor the children of
    // the browser. The line break after the number keeps a parent 12 from matching 123.
    const isBrowser = (id: number) =>
      readFileSync(`/proc/${id}/status`, 'utf8').includes(`PPid:\t${bereft.id}\n`)
    for (const id of processesUsing(userData).filter(isBrowser)) process.kill(id, 'SIGKILL')
    // Both windows must report the loss, and code 0 shows that the application then ended in an
    // orderly way.
    expect(await bereft.told('gone', 2)).toBe('killed')
    expect(await bereft.ended).toBe(0)
  })
})

describe('one instance for each user-data folder', () => {
  test('a second start hands over what it was given, at once', async () => {
    const began = performance.now()
    const first = new ExampleProcess(userData)
    await first.told('loaded')
    const start = performance.now() - began
    const second = new ExampleProcess(userData, ['1', '--headless', 'a note.md'])
    // The second process reports the milliseconds from the start of its script to the answer to
    // its claim. If the first took 1500 to load its page, the second must stay below 500.
    expect(await second.told('second')).toBeLessThan(start / 3)
    expect(await second.ended).toBe(0)
    expect(await first.told('launchedAgain')).toEqual([
      expect.anything(),
      userData,
      '1',
      '--headless',
      'a note.md',
    ])
    first.kill('SIGTERM')
    await first.ended
  })

  test('of several starts at the same moment, exactly one goes on, also after a crash', async () => {
    for (const _ of ['fresh', 'with the leftovers of the first round']) {
      const starts = Array.from({ length: 5 }, () => new ExampleProcess(userData, ['1', '--headless']))
      // The first event of each process is "first" or "second", so one event from each means that
      // every claim is decided.
      await vi.waitFor(() => expect(starts.every(({ events }) => events.length > 0)).toBe(true), 60_000)
      const first = starts.filter(({ events }) => events[0]?.[0] === 'first')
      expect(first).toHaveLength(1)
      // The winner is killed only after all four others have handed over. The next round then
      // meets the folder as the crash left it.
      await first[0]?.told('launchedAgain', 4)
      first[0]?.kill('SIGKILL')
      await Promise.all(starts.map(({ ended }) => ended))
    }
  })
})

describe('a browser that cannot be used ends the start with one line and code 1', () => {
  // Each row gives a name, the body of a shell script that poses as the browser, and the expected
  // message. Null creates no file at all. The "old" one answers the first request with its version
  // and then sleeps, so that its release is reported and not an early end.
  test.each([
    ['missing', null, /^QUIRELLE_BROWSER names no program: .*browser$/],
    ['dying', 'echo "Cannot do it" >&2; exit 3', /ended at its start with 3 \(Cannot do it\)\.$/],
    [
      'old',
      `printf '{"id":1,"result":{"product":"Chrome/90.0"}}\\0' >&4; sleep 60`,
      /release 90\.0, and \d+ or later/,
    ],
    [
      'opening no window',
      `exec "${process.execPath}" "${join(import.meta.dirname, 'windowlessBrowser.js')}" "$@"`,
      /opened no window within \d+ seconds\.$/,
    ],
  ])('%s', async (_, script, message) => {
    const browser = join(userData, 'browser')
    if (script) {
      writeFileSync(browser, `#!/bin/sh\n${script}\n`)
      chmodSync(browser, 0o755)
    }
    // The application gets a subfolder of its own, apart from the script that poses as its
    // browser.
    const failed = new ExampleProcess(join(userData, 'data'), ['1'], { QUIRELLE_BROWSER: browser })
    expect(await failed.ended).toBe(1)
    expect(failed.errors.trim()).toMatch(message)
    // A stack trace or a second report of the same failure would add lines.
    expect(failed.errors.trim().split('\n')).toHaveLength(1)
  })
})
