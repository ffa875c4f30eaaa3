/*
 * Two tables and a last test pin how a command line is split: which arguments of the process are
 * the user's own, and what each becomes as an option or a path.
 */
import { describe, expect, test } from 'vitest'
import { parseArgs, userArguments } from './parser'

describe('userArguments', () => {
  test.each([
    ['the program alone', ['quirelle', 'a.md'], false, undefined, ['a.md']],
    [
      'a generic program',
      ['node', '/app', '--user-data-dir', '/p'],
      true,
      undefined,
      ['--user-data-dir', '/p'],
    ],
    [
      'options before the entry',
      ['node', '--inspect=0', '/app', '/notes'],
      true,
      '/app',
      ['--inspect=0', '/notes'],
    ],
    ['the entry again as a path', ['node', '/app', '/app'], true, '/app', ['/app']],
  ])('%s', (_, argv, isGeneric, entry, expected) => {
    // Only one position is dropped: of ['/app', '/app'] the second stays, as a path to open.
    expect(userArguments(argv, isGeneric, entry)).toEqual(expected)
  })
})

describe('parseArgs', () => {
  test.each([
    [['--read-only', 'note.md'], { '--read-only': true, _: ['note.md'] }],
    [['-v', 'a', '-v'], { '--verbose': 2, _: ['a'] }],
    [['--foo', '--headless', 'a'], { _: ['--foo', '--headless', 'a'] }],
    [['file:///my%20notes/caf%C3%A9.md', '/b.md'], { _: ['/my notes/café.md', '/b.md'] }],
    [['file://host/note.md'], { _: ['file://host/note.md'] }],
  ])('%j', (argv, expected) => {
    expect(parseArgs(argv)).toEqual(expected)
  })

  // Permissive parsing lets unknown options through, but a known one that lacks its value still
  // throws.
  test('refuses an option without its value', () => {
    expect(() => parseArgs(['--user-data-dir'])).toThrow('--user-data-dir')
  })
})
