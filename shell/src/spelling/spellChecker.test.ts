import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { describe, expect, test } from 'vitest'
import { dictionaryFor, findDictionaries } from './dictionaries'
import { SpellChecker } from './spellChecker'

const dictionaries = findDictionaries(dirname(fileURLToPath(import.meta.url)))

test('dictionaries are found among the installed packages', () => {
  expect([...dictionaries.keys()]).toContain('en-US')
  // A regional code falls back to its plain language: `de-DE` finds the entry for `de`.
  expect(dictionaryFor('de-DE', new Map([['de', '/german']]))).toBe('/german')
  expect(dictionaryFor('xx', dictionaries)).toBe(null)
})

const load = (code: string) => SpellChecker.load(dictionaryFor(code, dictionaries) ?? '', code)

test.each([
  ['de', 'Haustürschlüssel', 'Schlüsel'],
  ['es', 'corazón', 'corazon'],
  ['fr', 'aujourd’hui', 'fenètre'],
  ['it', 'perché', 'finestrra'],
  ['ko', '안녕하세요', '안녕하세욬'],
  ['nl', 'fietsenmakerswinkel', 'ziekenhuiz'],
  ['pl', 'książka', 'ksiązka'],
  ['pt', 'coração', 'coraçao'],
  ['ru', 'здравствуйте', 'здраствуйте'],
  ['tr', 'kitaplarımız', 'pencerre'],
])('%s accepts %s and rejects %s', async (code, right, wrong) => {
  const checker = await load(code)
  // Both words go in together, so a checker that accepts or rejects everything fails here.
  expect(checker.misspelled([right, wrong])).toEqual([wrong])
})

// The dot and the hyphen reach the dictionary as part of the word: `bzw.` passes, `bzw` does not.
test.each([
  ['de', ['bzw.', 'Arbeits-'], ['bzw', 'Arbeits', 'Schlüsel.', 'Schlüsel-']],
  ['fr', ['week-end'], ['week', 'fenètre-end']],
  ['nl', ['enz.'], ['enz']],
])('%s accepts abbreviations and compounds only as they are written', async (code, right, wrong) => {
  expect((await load(code)).misspelled([...right, ...wrong])).toEqual(wrong)
})

describe('checking English', async () => {
  const checker = await load('en-US')

  test('finds what is misspelt, whatever the apostrophes, and leaves other scripts alone', () => {
    const words = ['receive', 'recieve', "don't", 'don’t', 'Writing', 'привет', '東京']
    expect(checker.misspelled(words)).toEqual(['recieve'])
    expect(checker.suggestions('recieve')).toContain('receive')
  })

  test('accepts own words at the start of a sentence and as owners', () => {
    checker.useOwnWords(['qwert', 'Zorblat'])
    // Lower case is tried as well, never upper case: `Qwert` matches `qwert`, but `zorblat` does
    // not match `Zorblat`.
    expect(checker.misspelled(['Qwert', 'qwert’s', 'Zorblat', 'zorblat'])).toEqual(['zorblat'])
  })
})
