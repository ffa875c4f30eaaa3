/*
 * Runs extractWord and findWord on texts in which `|` marks the offset: its index is passed on,
 * and the text is searched without it.
 */
import { expect, test } from 'vitest'
import { extractWord, findWord } from './word'

test.each([
  ['a|bc def', 'abc'],
  ['abc| def', null],
  ['abc def|', 'def'],
  ['it costs -3|.5 now', '-3.5'],
  ['naïve_|word, yes', 'naïve_word'],
  ['日本|語 です', '日本語'],
  ['|', null],
  ['a |  b', null],
])('the word at %s is %s', (text, word) => {
  expect(extractWord(text.replace('|', ''), text.indexOf('|'))?.word ?? null).toBe(word)
})

// In "teh teh|" the search starts at 7 - 3 = 4, so the second word is found.
test.each([
  ['a t|eh b', 'teh', 2],
  ['a |teh b', 'teh', 2],
  ['a teh|, b', 'teh', 2],
  ['teh teh|', 'teh', 4],
  ["it dosen'|t work", "dosen't", 3],
  ['**日本|語**', '日本語', 2],
  ['a teh | b', 'teh', null],
  ['a teh|n b', 'teh', null],
  ['a ateh| b', 'teh', null],
  ['|', '', null],
])('in %j, %j begins at %s', (text, word, start) => {
  expect(findWord(text.replace('|', ''), word, text.indexOf('|'))).toBe(start)
})
