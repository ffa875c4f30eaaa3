/*
 * Each text shows the caret as |, which is removed before the call; its index is the offset that
 * findWord gets.
 */
import { expect, test } from 'vitest'
import { findWord } from './word'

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
