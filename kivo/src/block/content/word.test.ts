import { expect, test } from 'vitest'
import { extractWord } from './word'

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
