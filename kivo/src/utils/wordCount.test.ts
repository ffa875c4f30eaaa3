/*
 * Compares all four counts at once on texts where they differ: "one\n\n\ntwo" has 9 units, 3 of
 * them line feeds, which leaves 6 characters in 2 paragraphs.
 */
import { expect, test } from 'vitest'
import { wordCount } from './wordCount'

test.each([
  ['', { word: 0, paragraph: 0, character: 0, all: 0 }],
  ['one\n\n\ntwo', { word: 2, paragraph: 2, character: 6, all: 9 }],
  ['one\ntwo\u3000three', { word: 3, paragraph: 1, character: 11, all: 13 }],
  ['中文 ab', { word: 3, paragraph: 1, character: 4, all: 5 }],
  // An ideograph inside a word does not split it.
  ['ab中cd', { word: 2, paragraph: 1, character: 5, all: 5 }],
])('%j', (text, count) => {
  expect(wordCount(text)).toEqual(count)
})
