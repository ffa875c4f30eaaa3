/*
 * Checks which words are picked out of a text, where they stand, and which compound they belong
 * to.
 */
import { expect, test } from 'vitest'
import { wordsIn } from './textWords'

test.each([
  ["It isn't “well-known”, is it?", ['It', "isn't", 'well', 'known', 'is', 'it']],
  ['See https://example.org/path, notes.md and a@b.org.', ['See', 'and']],
  ['README of JavaScript v2 and H2O', ['of', 'and']],
  ['naïve Straße cafe\u0301', ['naïve', 'Straße', 'cafe\u0301']],
])('%s', (text, words) => {
  const found = wordsIn(text)
  expect(found.map((word) => word.text)).toEqual(words)
  // The positions count from the start of the whole text, not of the chunk.
  expect(found.map((word) => text.slice(word.start, word.end))).toEqual(words)
})

test('a word knows what it is a part of', () => {
  const compounds = wordsIn("Arbeits- und Wochenenden, le week-end (usw.) 'so'.").map(
    ({ compound }) => compound,
  )
  // "week-end" stands here twice, once for each of its two words.
  expect(compounds).toEqual(['Arbeits-', 'und', 'Wochenenden', 'le', 'week-end', 'week-end', 'usw.', 'so'])
})
