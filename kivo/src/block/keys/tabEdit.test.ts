/*
 * Checks the pure text side of Tab: which text results, and where both ends of the selection land
 * in it.
 */
import { expect, test } from 'vitest'
import { editTab } from './tabEdit'

// Inputs are text, anchor, focus, tab size, then the flags for unindenting and for whole lines.
// With six blanks and a tab of four, anchor 1 lies in the removed part and falls to 0, while focus
// 7 becomes 3.
test.each<[string, Parameters<typeof editTab>, [string, number, number]]>([
  ['a caret gets an indentation', ['abc', 1, 1, 4], ['a    bc', 5, 5]],
  ['a selection in a line gives way to one', ['abc', 1, 2, 'tab'], ['a\tc', 2, 2]],
  ['selected lines are indented', ['a\nb', 0, 3, 2], ['  a\n  b', 2, 7]],
  ['a selection stays backward', ['a\nb', 3, 0, 2], ['  a\n  b', 7, 2]],
  ['empty lines stay empty', ['a\n\nb', 0, 4, 2], ['  a\n\n  b', 2, 8]],
  ['a line that the selection only reaches is left alone', ['a\nb', 0, 2, 2], ['  a\nb', 2, 4]],
  ['lines lose one tab', ['\t\ta', 3, 3, 4, true], ['\ta', 2, 2]],
  ['lines lose as many blanks as a tab has', ['      a\nb', 1, 7, 4, true], ['  a\nb', 0, 3]],
  ['an empty line is indented at the caret', ['a\n\nb', 2, 2, 2, false, true], ['a\n  \nb', 4, 4]],
])('%s', (_, input, [text, anchor, focus]) => {
  expect(editTab(...input)).toEqual({ text, anchor, focus })
})

test('a long text costs one pass', () => {
  const lines = 'a line of a long log\n'.repeat(50_000)
  expect(editTab(lines, 0, lines.length, 2).text).toBe('  a line of a long log\n'.repeat(50_000))
})
