/*
 * Checks the order in which resolveCommand searches, using small shell scripts in a folder made
 * anew for each test. SHELL names a script that prints one known folder between two markers, so
 * the login shell's answer does not depend on the machine.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { findOnPath, resolveCommand } from './resolveCommand'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
  for (const name of ['shell', 'usual', 'home']) mkdirSync(join(folder, name))
  vi.stubEnv('HOME', join(folder, 'home'))
  vi.stubEnv(
    'SHELL',
    install(
      'login-shell',
      `echo __QUIRELLE_PATH_BEGIN__; echo ${join(folder, 'shell')}; echo __QUIRELLE_PATH_END__`,
    ),
  )
  vi.resetModules()
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})

function install(name: string, script = 'exit 0', mode = 0o755): string {
  const path = join(folder, name)
  writeFileSync(path, `#!/bin/sh\n${script}\n`, { mode })
  return path
}

test.skipIf(process.platform === 'win32')('finds what a desktop application would not see', async () => {
  const known = install('shell/only-shell-knows')
  expect(await resolveCommand('only-shell-knows')).toBe('only-shell-knows')
  // Searches process.env.PATH, so it relies on the call above having brought in the login shell's
  // folder.
  expect(findOnPath('only-shell-knows')).toBe(known)
  expect(await resolveCommand('nobody-knows-this')).toBeNull()
})

test.skipIf(process.platform === 'win32')(
  'tries the usual places first, and nothing beside an override',
  async () => {
    const usual = install('usual/sh')
    // Without the execute bit the file exists but fails the X_OK check.
    const broken = install('usual/broken', '', 0o644)
    expect(await resolveCommand('sh', { preferred: [broken, usual] })).toBe(usual)
    expect(await resolveCommand('sh', { preferred: [broken] })).toBe('sh')
    // PATH does lead to sh, but an unusable override ends the search with null.
    expect(await resolveCommand('sh', { override: broken })).toBeNull()
    expect(await resolveCommand('sh', { override: usual })).toBe(usual)
  },
)

// lookUp refuses blanks and slashes before it joins the name to a folder.
test('a path or a blank is no command', async () => {
  expect(await Promise.all([' ', '', '/bin/sh', '../sh'].map((name) => resolveCommand(name)))).toEqual([
    null,
    null,
    null,
    null,
  ])
})
