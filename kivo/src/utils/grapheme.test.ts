import { expect, test } from 'vitest'
import { firstGraphemeLength, graphemeClusters, lastGraphemeLength } from './grapheme'

test('a family, a flag and a letter with its accent are one character each', () => {
  const text = '👨‍👩‍👧e\u0301🇩🇪'
  expect(Array.from(graphemeClusters(text), ({ start, end }) => text.slice(start, end))).toEqual([
    '👨‍👩‍👧',
    'e\u0301',
    '🇩🇪',
  ])
  expect([firstGraphemeLength(text), lastGraphemeLength(text)]).toEqual([8, 4])
  expect([firstGraphemeLength(''), lastGraphemeLength('')]).toEqual([0, 0])
})
