/*
 * Tests how a locale is matched to a supported language, and how a message is found and filled in.
 * The message tests read real files from a fresh temporary folder, a broken catalogue among them,
 * so that the fallbacks run too.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { matchSupportedLanguage } from '#common/i18n'
import { getTranslation, loadTranslations, setLocalesDirectory } from '.'

// Case does not matter but the separator does: DE-at gives de, de_AT gives null. For Chinese the
// script outranks the region, so zh-Hans-HK gives zh-CN although zh-HK gives zh-TW.
test.each([
  ['', null],
  ['en-GB', 'en'],
  ['zh', 'zh-CN'],
  ['zh-Hans-HK', 'zh-CN'],
  ['zh-HK', 'zh-TW'],
  ['zh-Hant', 'zh-TW'],
  ['pt-BR', 'pt'],
  ['DE-at', 'de'],
  ['de_AT', null],
  ['sv-SE', null],
])('the locale %j gets %j', (locale, language) => {
  expect(matchSupportedLanguage(locale)).toBe(language)
})

describe('messages', () => {
  let folder: string
  beforeEach(() => {
    folder = mkdtempSync(join(tmpdir(), 'quirelle-locales-'))
    const english = { menu: { file: 'File', twice: '{name}, {name} and {other}' } }
    writeFileSync(join(folder, 'en.json'), JSON.stringify(english))
    writeFileSync(join(folder, 'de.json'), JSON.stringify({ menu: { file: 'plain' } }))
    // With both German files there, this one has to win: menu.file is expected to be Datei, not
    // plain.
    writeFileSync(join(folder, 'de.min.json'), JSON.stringify({ menu: { file: 'Datei' } }))
    writeFileSync(join(folder, 'fr.json'), '{')
    setLocalesDirectory(folder)
    vi.spyOn(console, 'error').mockImplementation(() => {})
  })
  afterEach(() => {
    rmSync(folder, { recursive: true })
    vi.restoreAllMocks()
  })

  // Values go in literally: {other} and $& inside name are not expanded again. A key that names a
  // group, or that a readable de lacks, comes back as it is, whereas the unreadable fr falls back
  // to English.
  test.each([
    ['menu.file', 'en', {}, 'File'],
    ['menu.file', 'de', {}, 'Datei'],
    ['menu.twice', 'en', { name: '{other} $&', other: 1 }, '{other} $&, {other} $& and 1'],
    ['menu.twice', 'en', {}, '{name}, {name} and {other}'],
    ['menu.twice', 'en', { name: 'a', other: 'hs\u202efdp.sh' }, 'a, a and hs[U+202E]fdp.sh'],
    ['menu', 'en', {}, 'menu'],
    ['menu.file.constructor', 'en', {}, 'menu.file.constructor'],
    ['menu.twice', 'de', {}, 'menu.twice'],
    ['menu.file', 'fr', {}, 'File'],
    ['menu.file', '../de', {}, 'File'],
  ])('%s in %s with %j', (key, language, parameters, expected) => {
    expect(getTranslation(key, language, parameters)).toBe(expected)
  })

  // The folder has no sv file, and the second lookup must not log that again.
  test('a language that cannot be read is logged once', () => {
    for (const key of ['menu.file', 'menu.twice']) getTranslation(key, 'sv')
    expect(console.error).toHaveBeenCalledTimes(1)
  })

  test('without English the keys stand for themselves', () => {
    rmSync(join(folder, 'en.json'))
    expect(loadTranslations('sv')).toBeNull()
    expect(getTranslation('menu.file', 'sv')).toBe('menu.file')
  })
})
