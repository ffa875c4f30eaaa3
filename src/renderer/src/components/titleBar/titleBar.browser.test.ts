import { wordCount } from 'kivo'
import { expect, test } from 'vitest'
import '../../testing/fakeMain'
import { countInPieces, formatCountPair, formatTimestamp } from './statistics'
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
  expect(formatCountPair(1024, null, 'no such tag')).toBe('1,024')
  expect(formatCountPair(Number.NaN, undefined, 'en')).toBe('0')
  expect(formatTimestamp(0, 'en')).toBeNull()
  expect(formatTimestamp(Date.UTC(2020, 5, 15), 'de')).toContain('.06.2020')
})

test.each([1, 7, 100_000])('a text that is counted in pieces of %i has the counts of the whole', (length) => {
  const markdown = '\n\n# One\n\n\n\ntwo 漢字 three\nfour\n\n \n\n- five\n\n\n'.repeat(2000)
  const counting = countInPieces(markdown.match(new RegExp(`[^]{1,${length}}`, 'g')) ?? [])
  let step = counting.next()
  expect(step.done).toBe(false)
  while (!step.done) step = counting.next()
  expect(step.value).toEqual(wordCount(markdown))
})
