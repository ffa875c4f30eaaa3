/*
 * Runs `ensureShellEnvPath` with small scripts in place of the user's shell and checks what
 * becomes of PATH and how often the script was started. The module counts its attempts in
 * variables of its own, so each test imports it afresh after the reset in `beforeEach`.
 */
import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'

/**
 * Both must equal the markers in `loginShell.ts`, or the output of the scripts is not recognised.
 */
const BEGIN = '__QUIRELLE_PATH_BEGIN__'
const END = '__QUIRELLE_PATH_END__'

/** A login shell that notes each of its starts and then runs `script`. */
describe.skipIf(process.platform === 'win32')('ensureShellEnvPath', () => {
  const original = { PATH: process.env.PATH, SHELL: process.env.SHELL }
  let folder: string
  // Each start appends one "x", so the length is the number of starts.
  const starts = () => readFileSync(join(folder, 'starts'), 'utf8').length

  beforeEach(() => {
    folder = mkdtempSync(join(tmpdir(), 'quirelle-shell-'))
    process.env.PATH = '/usr/bin:/guess:/bin'
    vi.resetModules()
  })
  afterEach(() => {
    Object.assign(process.env, original)
    rmSync(folder, { recursive: true })
  })

  async function withShell(script: string) {
    const shell = join(folder, 'shell')
    writeFileSync(shell, `#!/bin/sh\nprintf x >> '${folder}/starts'\n${script}\n`)
    chmodSync(shell, 0o755)
    process.env.SHELL = shell
    const { ensureShellEnvPath } = await import('./loginShell')
    return ensureShellEnvPath
  }

  test("the shell's folders come first, whatever else it prints, and it runs once for all callers", async () => {
    // The greeting stands before the markers, and the hook's line holds no absolute folder, so
    // both are passed over; `relative` is dropped from the third. The sleep shows that the end
    // marker settles the call, not the shell's exit.
    const ensure = await withShell(`
      echo 'Welcome!'; echo 'a complaint' >&2
      echo ${BEGIN}; echo 'a hook says hello'; echo relative:/own:/guess; echo ${END}
      sleep 60`)
    await Promise.all([ensure(), ensure()])
    await ensure()
    expect(process.env.PATH).toBe('/own:/guess:/usr/bin:/bin')
    expect(starts()).toBe(1)
  })

  test('a shell that fails is tried again, three times in all', async () => {
    // Without the end marker the output counts as a failure. Calls one to three start a shell
    // each, four and five return at once.
    const ensure = await withShell(`echo ${BEGIN}; echo /own`)
    for (let call = 0; call < 5; call += 1) await ensure()
    expect(process.env.PATH).toBe('/usr/bin:/guess:/bin')
    expect(starts()).toBe(3)
  })

  test('what the start-up files leave running ends with the shell', async () => {
    const ensure = await withShell(`
      (sleep 1; touch '${folder}/left') &
      echo ${BEGIN}; echo /own; echo ${END}`)
    await ensure()
    // Longer than the second after which the background job would create `left`.
    await new Promise((resolve) => setTimeout(resolve, 1300))
    expect(existsSync(join(folder, 'left'))).toBe(false)
  })

  test.each(['/usr/sbin/nologin', 'sh'])('%s is no login shell', async (shell) => {
    process.env.SHELL = shell
    const { ensureShellEnvPath } = await import('./loginShell')
    await ensureShellEnvPath()
    expect(process.env.PATH).toBe('/usr/bin:/guess:/bin')
  })
})
