/*
 * Checks that a change found from two texts and a caret is the smallest one at the right place,
 * and that places move along with changes.
 */
import { expect, test } from 'vitest'
import { changedText, placeAfter, textChange } from './textChange'

// The `|` marks the caret in the text after the edit.
test.each<[what: string, before: string, after: string, start: number, end: number, insert: string]>([
  ['typed among equal letters', 'aaa', 'aa|aa', 1, 1, 'a'],
  ['deleted among equal letters', 'aaa', 'a|a', 1, 2, ''],
  ['typed over others', 'a bcd e', 'a x| e', 2, 5, 'x'],
  ['written before the caret', 'a ** b', 'a  **| b', 2, 2, ' '],
  ['an emoji in the place of one like it', '😀', '😁|', 0, 2, '😁'],
  ['nothing', 'a', 'a|', 1, 1, ''],
])('what an input has changed: %s', (_, before, marked, start, end, insert) => {
  const after = marked.replace('|', '')
  const change = textChange(before, after, marked.indexOf('|'))
  expect(change).toEqual({ start, end, insert })
  expect(changedText(before, [change])).toBe(after)
})

test('places follow several changes at once', () => {
  const changes = [
    { start: 1, end: 1, insert: '**' },
    { start: 3, end: 5, insert: '' },
    { start: 5, end: 5, insert: '**' },
  ]
  expect(changedText('a bcde', changes)).toBe('a** b**e')
  // Place 4 lies in the removed stretch and lands where it was: 4 + 2 - 1 = 5, the same as place
  // 3.
  expect([0, 1, 2, 3, 4, 5, 6].map((place) => placeAfter(changes, place))).toEqual([0, 3, 4, 5, 5, 7, 8])
  expect([1, 5].map((place) => placeAfter(changes, place, true))).toEqual([1, 5])
})
