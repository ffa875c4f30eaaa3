/*
 * Exercises `PreferenceFile` against real files: what it reads at construction, what it refuses,
 * and what an update leaves on disk. Every test gets a temporary folder of its own and usually
 * puts a file there before constructing the object, since the file is read only once. Results are
 * checked both through the object and by parsing the file again, because the two may differ:
 * unknown members exist only on disk.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { preferenceRules } from '#common/preferences/schema'
import { RECOVERY_DEFAULTS } from '#common/types/preferences'
import shippedDefaults from '../../../static/preference.json'
import { PreferenceFile } from './preferenceFile'

let folder: string
let path: string
// `path` has to match the name that `PreferenceFile` joins to its folder, or the prepared contents
// would not be found.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-preferences-'))
  path = join(folder, 'preferences.json')
})
afterEach(() => rmSync(folder, { recursive: true }))

/**
 * Parses the file anew at each call and throws if there is none, so using it also proves that
 * something was written.
 */
const stored = () => JSON.parse(readFileSync(path, 'utf8'))

test('a new installation has the defaults and no file until something changes', () => {
  const file = new PreferenceFile(folder, { dark: true })
  expect(file.exists).toBe(false)
  expect(file.get()).toMatchObject({ theme: 'dark', language: '', fileSortBy: 'created', cjkEmphasis: true })
  expect(file.update({ fontSize: 20 })).toMatchObject({ status: 'persisted', preferences: { fontSize: 20 } })
  // The second object is not told `dark`, yet equals the first: an update stores the complete set
  // of values, including the dark theme, and not just the patch.
  expect(new PreferenceFile(folder).get()).toEqual(file.get())
  // A spread leaves a key where it first came in, so the file follows the order in which
  // `preferenceDefaults` merges its sources.
  expect(Object.keys(stored()).slice(-2)).toEqual(['defaultDirectoryToOpen', 'language'])
  // The mask drops the file type bits: 0o100600 becomes 0o600, readable and writable by the owner
  // alone. Windows has no such mode bits.
  if (process.platform !== 'win32') expect(statSync(path).mode & 0o777).toBe(0o600)
})

test('what wins over the defaults of the rules differs from them only on purpose', () => {
  const winning = [...Object.entries(shippedDefaults), ...Object.entries(RECOVERY_DEFAULTS)]
  // Compared as JSON so that arrays count by content. A key without a rule or a default yields
  // undefined, which equals no string, and is therefore listed too.
  const differing = winning.filter(
    ([key, value]) => JSON.stringify(value) !== JSON.stringify(preferenceRules[key]?.default),
  )
  // An exact match: a new difference fails the test, and so does one that has disappeared.
  expect(Object.fromEntries(differing)).toEqual({
    fileSortBy: 'created',
    wrapCodeBlocks: false,
    codeBlockLineNumbers: false,
    followSystemTheme: true,
    defaultDirectoryToOpen: '',
    language: 'en',
  })
})

test('only the bad value is dropped, and unknown members stay', () => {
  writeFileSync(path, '\uFEFF{"legacy":{"value":4},"fontSize":"large","autoSave":true,"tocPosition":"right"}')
  const file = new PreferenceFile(folder)
  expect(file.get()).toMatchObject({ fontSize: 16, autoSave: true, tocPosition: 'right' })
  expect(file.get()).not.toHaveProperty('legacy')
  file.update({ zoom: 1.5 })
  // `fontSize` is now 16 on disk as well, because the values in use are spread over the raw
  // members. `legacy` comes from the raw members, which go first and so keep it in front.
  expect(stored()).toMatchObject({ legacy: { value: 4 }, fontSize: 16, autoSave: true, zoom: 1.5 })
  expect(Object.keys(stored())[0]).toBe('legacy')
})

test.each(['', '\0\0'])('a file that holds nothing but %j is written anew', (content) => {
  writeFileSync(path, content)
  expect(new PreferenceFile(folder).update({ fontSize: 20 })).toMatchObject({ status: 'persisted' })
  expect(stored()).toMatchObject({ fontSize: 20 })
})

// The first content fails in `JSON.parse`; the other two parse, but are no plain object.
test.each(['{bad', '[]', 'null'])('a file that holds %j is left alone', (content) => {
  writeFileSync(path, content)
  const file = new PreferenceFile(folder)
  expect(file.readOnly).toBe(true)
  expect(file.get().fontSize).toBe(16)
  expect(file.update({ fontSize: 20 })).toEqual({ status: 'failed', reason: 'storage-unavailable' })
  // The patch is checked before the state of the file, so a bad value is reported as such even
  // when nothing could be stored.
  expect(file.update({ fontSize: 99 })).toEqual({ status: 'failed', reason: 'invalid-data' })
  expect(readFileSync(path, 'utf8')).toBe(content)
})

test('a folder in its place is left alone', () => {
  mkdirSync(path)
  // Reading a folder fails with a code other than `ENOENT`, the only one taken to mean a new
  // installation.
  expect(new PreferenceFile(folder).readOnly).toBe(true)
})

test('a failed write changes nothing', () => {
  const write = () => {
    throw new Error('disk full')
  }
  const file = new PreferenceFile(folder, { write })
  expect(file.update({ fontSize: 20 })).toEqual({ status: 'failed', reason: 'storage-unavailable' })
  // The new values are taken over only after the write has returned, so memory never runs ahead of
  // the disk.
  expect(file.get().fontSize).toBe(16)
})

test('callers get copies', () => {
  const file = new PreferenceFile(folder)
  const patterns = ['cache']
  file.update({ searchExclusions: patterns })
  // Changes the caller's array after the update and then a returned one; either would show up in
  // the last line if a clone were missing.
  patterns.push('a')
  file.get().searchExclusions.push('b')
  expect(file.getItem('searchExclusions')).toEqual(['cache'])
})

describe('update', () => {
  test.each([
    { tabSize: 'tab', zoom: 1.5, editorFontFamily: '' },
    { treePathExcludePatterns: ['**/{drafts,archive}/**', ' leading space.md', ''] },
    { codeFontFamily: 'DejaVu Sans - Mono' },
    {},
  ])('takes %j', (patch) => {
    expect(new PreferenceFile(folder).update(patch).status).toBe('persisted')
    // The empty patch matches any object, but reading still requires that the file was written.
    expect(stored()).toMatchObject(patch)
  })

  // Each case is wrapped in an array of its own because `test.each` spreads arrays into arguments:
  // a bare `['autoSave']` would arrive as a string. One bad member spoils the whole patch, as with
  // the valid `fontSize` beside `unknown`.
  test.each<[unknown]>([
    [{ zoom: 99 }],
    [{ fontSize: Number.NaN }],
    [{ fontSize: 20, unknown: true }],
    [{ searchExclusions: ['a', 1] }],
    [{ defaultEncoding: 'unknown' }],
    [{ trimTrailingNewline: '2' }],
    [{ editorFontFamily: '   ' }],
    [{ editorFontFamily: `${'a -'.repeat(5000)} ` }],
    [{ plantumlServer: 'ftp://a' }],
    [{ constructor: 1 }],
    [['autoSave']],
    [null],
  ])('refuses %j', (patch) => {
    expect(new PreferenceFile(folder).update(patch)).toEqual({ status: 'failed', reason: 'invalid-data' })
  })
})
