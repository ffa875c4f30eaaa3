/*
 * Tests how `writeDocument` treats a file that changed since its version was last read, using real
 * files in a temporary folder.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { versionAt, writeDocument } from './documents'
import { copyAttributes } from './extendedAttributes'

// The spy keeps the real functions, so a test can replace a single call and leave the others
// working.
vi.mock('./extendedAttributes', { spy: true })

let folder: string
let path: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
  path = join(folder, 'note.md')
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

const save = (known: string | null) =>
  writeDocument({
    path,
    bytes: Buffer.from('mine'),
    known,
    mayCreate: true,
    mayCreateFolder: false,
    mayOverwrite: false,
  })

test('what another program writes while a document is being saved is not replaced', async () => {
  writeFileSync(path, 'old')
  const known = await versionAt(path)
  // Changes the file in the middle of the save: the first version check has passed by then, and
  // only the check just before replacing can notice.
  vi.mocked(copyAttributes).mockImplementationOnce(async () => {
    writeFileSync(path, 'theirs')
    return true
  })
  const result = await save(known)
  expect(result).toEqual({ status: 'other-version', version: await versionAt(path) })
  expect(readFileSync(path, 'utf8')).toBe('theirs')
  // Saving succeeds once the caller names the version that is now on disk.
  expect(await save(await versionAt(path))).toMatchObject({ status: 'written' })
  expect(readFileSync(path, 'utf8')).toBe('mine')
})

test('a file that holds the text already is no other version', async () => {
  writeFileSync(path, 'old')
  const known = await versionAt(path)
  // The version now differs from `known`, but its hash part matches the bytes to be saved, which
  // makes it replaceable.
  writeFileSync(path, 'mine')
  expect(await save(known)).toMatchObject({ status: 'written' })
})
