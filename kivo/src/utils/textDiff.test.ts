/*
 * Checks that diffs become operations which count whole characters, by applying them with the
 * library itself.
 */
import { type as textType } from 'ot-text-unicode'
import { expect, test } from 'vitest'
import { diffText, diffToTextOp } from './textDiff'

test.each([
  ['abc', 'ac', [1, { d: 'b' }]],
  ['a', 'a😀b', [1, '😀b']],
  ['😀x', '😀y', [1, { d: 'x' }, 'y']],
  // Two emoji that share half of their units
  ['a😀', 'a😁', [1, { d: '😀' }, '😁']],
  ['same', 'same', []],
])('the edit from %j to %j counts characters', (before, after, operation) => {
  expect(diffToTextOp(diffText(before, after))).toEqual(operation)
  expect(textType.apply(before, operation)).toBe(after)
})

test('two long texts without anything in common do not take long', () => {
  const [before, after] = ['ab', 'cd'].map((pair) => pair.repeat(50_000))
  // 100,000 by 100,000 characters exceed `MAX_COMPARISONS`, so the middle is replaced as a whole;
  // the kept `y` at the end needs no step.
  const operation = diffToTextOp(diffText(`x${before}y`, `x${after}y`))
  expect(operation).toEqual([1, { d: before }, after])
})
