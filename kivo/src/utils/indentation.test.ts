/*
 * Checks that a tab's width depends on the column where it begins, whether indentation is
 * measured, written or removed.
 */
import { expect, test } from 'vitest'
import { indentationWidth, indentWithTabs, removeIndent } from './indentation'

test('tabs reach to the next tab stop, wherever they begin', () => {
  expect([indentationWidth('\t', 2), indentationWidth('  \t')]).toEqual([2, 4])
  // From column 3, a tab reaches 4 and one space reaches 5.
  expect([indentWithTabs(6), indentWithTabs(3), indentWithTabs(2, 3)]).toEqual(['\t  ', '   ', '\t '])
})

test.each([
  ['\tx', 4, 0, 'x'],
  ['\tx', 2, 0, '  x'],
  ['\tx', 4, 2, 'x'],
  ['  x', 4, 0, 'x'],
])('%j without %i columns from column %i', (line, columns, start, expected) => {
  expect(removeIndent(line, columns, start)).toBe(expected)
})
