/*
 * Checks when `cli` takes the folder "quirelle-user-data" beside the application's folder for its
 * user data. Each row changes a fresh folder, and the result is either its path or undefined.
 */
import { chmodSync, chownSync, mkdirSync, mkdtempSync, renameSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { cli } from '.'

/**
 * Mock factories run before the module's other code, so the object they share is hoisted too. The
 * test fills it in before it calls `cli`.
 */
const { places } = vi.hoisted(() => ({ places: { applicationFolder: '' } }))
vi.mock('../places', () => places)
vi.mock('../utils/logger', () => ({ log: { error: () => {} } }))

const isRoot = process.getuid?.() === 0

test.skipIf(process.platform === 'win32').each<[string, boolean, (folder: string) => void]>([
  ['my own', true, () => {}],
  ['one that everybody can write to', false, (folder) => chmodSync(folder, 0o777)],
  [
    'a link',
    false,
    (folder) => {
      renameSync(folder, `${folder}-2`)
      symlinkSync(`${folder}-2`, folder)
    },
  ],
  ...(isRoot
    ? ([
        ["another user's", false, (folder) => chownSync(folder, 12345, 12345)],
        [
          'one that a group can write to',
          false,
          (folder) => {
            // Root stays the owner, so only the foreign group's write permission sets this row
            // apart. The next row has the same mode without the foreign group, and is taken.
            chownSync(folder, 0, 12345)
            chmodSync(folder, 0o775)
          },
        ],
        ['one of a group of my own', true, (folder) => chmodSync(folder, 0o775)],
      ] as [string, boolean, (folder: string) => void][])
    : []),
])('a folder beside the application with settings, %s: taken is %s', async (_, isTaken, change) => {
  const root = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  places.applicationFolder = join(root, 'apps', 'quirelle')
  const folder = join(root, 'quirelle-user-data')
  // The umask can only take permissions away, so at first nobody but the owner can write here.
  mkdirSync(folder, { mode: 0o755 })
  change(folder)
  const args = await cli({ runtime: '', shell: '', engine: '' })
  expect(args['--user-data-dir']).toBe(isTaken ? folder : undefined)
})
