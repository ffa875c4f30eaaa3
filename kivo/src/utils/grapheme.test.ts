/*
 * Checks how texts are divided into characters and how much of the last one Backspace takes.
 */
import { expect, test } from 'vitest'
import { firstGraphemeLength, graphemeClusters, lastGraphemeLength, lastSignLength } from './grapheme'

test('a family, a flag and a letter with its accent are one character each', () => {
  const text = '👨‍👩‍👧e\u0301🇩🇪'
  expect(Array.from(graphemeClusters(text), ({ start, end }) => text.slice(start, end))).toEqual([
    '👨‍👩‍👧',
    'e\u0301',
    '🇩🇪',
  ])
  // In UTF-16 units: three emoji of two and two joiners make 8, two flag letters of two make 4.
  expect([firstGraphemeLength(text), lastGraphemeLength(text)]).toEqual([8, 4])
  expect([firstGraphemeLength(''), lastGraphemeLength('')]).toEqual([0, 0])
})

test.each([
  ['👨‍👩‍👧', ''],
  ['🇩🇪', ''],
  ['1️⃣', ''],
  ['e\u0301', ''],
  ['हिन्दी', 'हिन्द'],
  ['ที่', 'ที'],
  ['دٌ', 'د'],
])('Backspace behind %s leaves "%s"', (text, left) => {
  expect(text.slice(0, -lastSignLength(text))).toBe(left)
})
