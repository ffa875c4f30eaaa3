/*
 * Pins down the text that the title bar shows: window titles, breadcrumbs, formatted counts and
 * times, and the word count behind them. The word count runs over a text in pieces and again over
 * the same text joined, so a boundary that alters the result is noticed.
 */
import { KIVO_DEFAULT_OPTIONS } from 'kivo'
import { expect, test } from 'vitest'
import { countInPieces } from '../../store/editor/countWords'
import '../../testing/fakeMain'
import { formatCountPair, formatTimestamp } from './statistics'
import { buildWindowTitle, pathBreadcrumb } from './titles'

test.each([
  ['notes.md', 'book', 'notes.md - book - Quirelle', 'notes.md - book'],
  [undefined, 'book', 'book - Quirelle', 'book'],
  [undefined, '', 'Quirelle', ''],
])('the window of %s in "%s" has its title', (filename, project, other, mac) => {
  expect([false, true].map((isMac) => buildWindowTitle(filename, project, isMac))).toEqual([other, mac])
})

test.each([
  ['/a/b/c/d/e.md', '/', ['b', 'c', 'd']],
  ['C:\\Users\\1\\Desktop\\112.md', '\\', ['Users', '1', 'Desktop']],
  ['/e.md', '/', []],
  ['', '/', []],
])('the breadcrumb of "%s"', (pathname, separator, folders) => {
  expect(pathBreadcrumb(pathname, separator)).toEqual(folders)
})

test('counts and times are written in the language, whatever they are', () => {
  expect(formatCountPair(1024, 0, 'de')).toBe('0 / 1.024')
  // The tag is malformed, so `Intl` throws and the English format steps in.
  expect(formatCountPair(1024, null, 'no such tag')).toBe('1,024')
  expect(formatCountPair(Number.NaN, undefined, 'en')).toBe('0')
  expect(formatTimestamp(0, 'en')).toBeNull()
  // Midnight UTC is still the 14th in western time zones, so the day is left out.
  expect(formatTimestamp(Date.UTC(2020, 5, 15), 'de')).toContain('.06.2020')
})

/**
 * Two words in each of 400 items make 800; the box and the asterisks add none.
 */
const LIST = Array.from({ length: 400 }, () => '- [ ] *two* words')

// In the first row each of the two Chinese characters counts as a word, which makes 7.
test.each([
  ['blocks', ['# One\n\n---', '\n\ntwo 漢字 **three**', '\n', '\n\n- [x] five six\n'], 7],
  ['items of a long list', [LIST.slice(0, 9).join('\n'), `\n${LIST.slice(9).join('\n')}`, '\n'], 800],
  ['the same after an edit', [`${LIST.slice(0, 9).join('\n')}\n`, LIST.slice(9).join('\n')], 800],
  ['a quote between fences', ['one', '\n\n>>>\n', 'two\n\nthree\n', '>>>', '\n\nfour'], 4],
  ['parts of a long quote', ['> one\n', '>\n> two\n>\n> three'], 3],
])('a text in pieces has the counts of the whole: %s', (_, pieces, word) => {
  const count = (of: readonly string[]) => {
    const counting = countInPieces(of, { ...KIVO_DEFAULT_OPTIONS, multilineBlockquote: true })
    let step = counting.next()
    while (!step.done) step = counting.next()
    return step.value
  }
  expect(count(pieces)).toEqual(count([pieces.join('')]))
  // Equal counts could both be wrong; the fixed number rules that out.
  expect(count(pieces).word).toBe(word)
})
