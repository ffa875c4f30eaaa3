/*
 * Checks three folders of JSON texts against the list of supported languages and against English.
 * Nested objects are flattened to dotted keys; then keys, placeholders and characters are compared
 * with the English file, and texts equal to English are reported unless a list here excuses them.
 * A last test looks at what the dialogs are given for each language.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { type Catalogue, getSupportedLanguages } from '#common/i18n'
import { wordsFor } from '../../../shell/src/words/words'
import { staticFolder } from '../places'

/** Names, units and signs, which any language may leave as they are. */
const NAMES = new Set([
  ...['Quirelle', 'Markdown', 'HTML', 'Mermaid', 'Plantuml', 'Front Matter', 'PicGo-Core', 'Liber', 'OK'],
  ...['—', 'A → Z', 'Z → A', 'CRLF(Windows)', 'LF(Linux/Mac)'],
])
/**
 * Keys whose text may equal the English one: those under .general.language. unless the next part
 * begins with title or label, and those that end in InstallCommand.
 */
const NAME_KEYS = /\.general\.language\.(?!title|label)|InstallCommand$/

/** The texts for which a language's software uses the English word, or the same spelling. */
const SAME_AS_ENGLISH: Readonly<Record<string, readonly string[]>> = {
  de: ['Editor', 'Emoji', 'Format', 'Link', 'Name', 'Orange', 'Rich Text', 'Zoom'],
  es: ['Editor', 'General', 'Zoom'],
  fr: [
    'Document',
    'Extensions',
    'Format',
    'Image',
    'Menu',
    'Notification',
    'Options',
    'Orange',
    'Page',
    'Services',
    'Simple',
    'Style',
    'Zoom',
  ],
  it: ['Computer', 'Editor', 'Emoji', 'File', 'Link', 'Menu', 'Zoom', 'file'],
  nl: [
    'Computer',
    'Diagram',
    'Document',
    'Editor',
    'Emoji',
    'Help',
    'Link',
    'Menu',
    'Spelling...',
    'Subscript',
    'Superscript',
    'Zoom',
  ],
  pl: ['Diagram', 'Emoji', 'Format', 'Link', 'Menu', 'folder'],
  pt: ['Editor', 'Link', 'Menu', 'Rich Text', 'Zoom'],
  ru: [],
  tr: ['Emoji'],
  ja: [],
  ko: ['CRLF(Windows)', 'LF(Linux/Mac)'],
  'zh-CN': [],
  'zh-TW': [],
}

/**
 * Joins nested names with dots, so { menu: { file: 'File' } } becomes the single entry menu.file;
 * the prefix handed to a nested call already ends in a dot.
 */
function flatten(catalogue: Catalogue, prefix = ''): Map<string, string> {
  return new Map(
    Object.entries(catalogue).flatMap(([name, value]) =>
      typeof value === 'string' ? [[prefix + name, value]] : [...flatten(value, `${prefix}${name}.`)],
    ),
  )
}

/**
 * Sorted, because a translation may put its placeholders in another order. Repeats are kept, so
 * {name} once where English has it twice is a mismatch.
 */
function placeholders(text = ''): string[] {
  return [...text.matchAll(/\{[^}]*\}/g)].map(([token]) => token).sort()
}

describe.each([
  ["the application's catalogues", join(staticFolder, 'locales')],
  ["the engine's dictionaries", join(import.meta.dirname, '../../../kivo/src/locales')],
  ["the desktop's words", join(import.meta.dirname, '../../../shell/src/words')],
])('%s', (_, folder) => {
  const languages = getSupportedLanguages()
  const textsOf = (language: string) =>
    flatten(JSON.parse(readFileSync(join(folder, `${language}.json`), 'utf8')))
  const english = textsOf('en')

  test('are those of the supported languages', () => {
    const files = readdirSync(folder).filter((name) => name.endsWith('.json'))
    expect(files.sort()).toEqual(languages.map((language) => `${language}.json`).sort())
  })

  test.each(languages)('%s has every text, with the placeholders of the English one', (language) => {
    const texts = textsOf(language)
    expect([...texts.keys()].sort()).toEqual([...english.keys()].sort())
    for (const [key, text] of texts) {
      expect(placeholders(text), key).toEqual(placeholders(english.get(key)))
      // Rejects an empty text, blanks at either end, and a backslash, @ or | anywhere.
      expect(text, key).toMatch(/^(?=\S)[^\\@|]*(?<=\S)$/)
    }
  })

  test.each(languages.filter((language) => language !== 'en'))('%s leaves nothing in English', (language) => {
    // An excuse from SAME_AS_ENGLISH holds for the whole text and one language only: Zoom may stay
    // in de, but would be listed for pl.
    const left = [...textsOf(language)].filter(
      ([key, text]) =>
        text === english.get(key) &&
        !(NAME_KEYS.test(key) || NAMES.has(text) || SAME_AS_ENGLISH[language]?.includes(text)),
    )
    expect(left).toEqual([])
  })
})

// Compares identity, not content: a language is listed when it gets the very object that English
// gets.
test("the desktop's dialogs speak every language", () => {
  const others = getSupportedLanguages().filter((language) => language !== 'en')
  expect(others.filter((language) => wordsFor(language) === wordsFor('en'))).toEqual([])
})
