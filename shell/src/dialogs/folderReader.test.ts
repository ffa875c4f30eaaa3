/*
 * Checks folder reading, typed paths and the chooser's starting point against real files. Each
 * test gets a fresh temporary folder holding `drafts` and `a.md`, which is removed afterwards, so
 * tests may add or delete entries freely.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { wordsFor } from '../words/words'
import { explainFailure } from './fileFailures'
import { completePath, createFolder, FolderReader, interpretPath, startAt } from './folderReader'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'folder-reader-'))
  mkdirSync(join(folder, 'drafts'))
  writeFileSync(join(folder, 'a.md'), '')
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

describe('reading a folder', () => {
  test('gives names as they are, and follows links to folders', async () => {
    writeFileSync(join(folder, 'two\nlines "<b>.md'), '')
    symlinkSync(join(folder, 'drafts'), join(folder, 'link'))
    // A link to nothing must be listed as no folder, and must not make the whole reading fail.
    symlinkSync(join(folder, 'nowhere'), join(folder, 'broken'))
    const { entries, isLast } = await new FolderReader().open(folder)
    expect(isLast).toBe(true)
    const folders = Object.fromEntries(entries.map((entry) => [entry.name, entry.isFolder]))
    expect(folders).toEqual({
      'a.md': false,
      drafts: true,
      'two\nlines "<b>.md': false,
      link: true,
      broken: false,
    })
  })

  test('comes in parts, and ends when the folder vanishes meanwhile', async () => {
    const many = join(folder, 'many')
    mkdirSync(many)
    // More than the 2000 entries of one part, so 500 are still due when the folder is deleted. The
    // next call then has to report the end and not reject.
    for (let index = 0; index < 2500; index++) writeFileSync(join(many, `${index}`), '')
    const reader = new FolderReader()
    const first = await reader.open(many)
    expect(first).toMatchObject({ isLast: false, entries: { length: 2000 } })
    rmSync(many, { recursive: true })
    expect((await reader.next()).isLast).toBe(true)
  })

  test.each([
    ['“gone” is no longer there.', () => new FolderReader().open(join(folder, 'gone'))],
    ['“a.md” is not a folder.', () => new FolderReader().open(join(folder, 'a.md'))],
    ['There is already something called “drafts” here.', () => createFolder(folder, 'drafts')],
    ['“out” cannot be used as a name here.', () => createFolder(folder, '../out')],
  ])('fails with the words %s', async (text, read) => {
    // If the call succeeds by mistake, its result is compared with the text, so the test fails
    // then too.
    const failure = await read().catch((error) => explainFailure(error, wordsFor('en-GB')))
    expect(failure).toBe(text)
  })
})

describe('a typed path', () => {
  // The second row shows that neither `..` nor the trailing space is tidied away; `folderExists`
  // is false there because `x` does not exist.
  test.each([
    ['new.md', (at: string) => `${at}/new.md`, 'missing', true],
    ['drafts/../x/./new .md ', (at: string) => `${at}/drafts/../x/./new .md `, 'missing', false],
    ['a.md', (at: string) => `${at}/a.md`, 'file', true],
    ['~', () => homedir(), 'folder', true],
    ['broken.md', (at: string) => `${at}/broken.md`, 'broken link', true],
  ])('%j stays as it was typed', async (typed, path, kind, folderExists) => {
    // A dangling link has to be told apart from a missing file, though both lead to nothing.
    symlinkSync(join(folder, 'nowhere'), join(folder, 'broken.md'))
    expect(await interpretPath(typed, folder)).toEqual({ path: path(folder), kind, folderExists })
  })

  test('is completed in the way in which it was begun', async () => {
    // The typed `./` stays, `D` finds `drafts` despite its case, and a folder gets a closing
    // slash.
    expect(await completePath('./D', folder, true)).toEqual(['./drafts/'])
    // An absolute path ignores the folder passed beside it, and `a.md` is not offered here.
    expect(await completePath(`${folder}/`, '/', false)).toEqual([`${folder}/drafts/`])
  })
})

test('a chooser starts as near to its default path as there are folders', async () => {
  // Neither `no` nor `such` exists, so the search climbs to `folder` and keeps just the last part
  // as the name.
  expect(await startAt(join(folder, 'no', 'such', 'x.md'), '/')).toEqual({ folder, name: 'x.md' })
  expect(await startAt(folder, '/')).toEqual({ folder, name: '' })
})
