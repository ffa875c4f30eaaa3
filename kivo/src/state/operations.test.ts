/*
 * Checks that a list growing from 1 to 20,000 blocks, or shrinking back, is replaced by a single
 * component whose inverse restores it.
 */
import { expect, test } from 'vitest'
import { applyOperation } from './applyOperation'
import type { BlockState } from './blockState'
import { invertOn, replacementOf } from './operations'

const paragraphs = (count: number): BlockState[] =>
  Array.from({ length: count }, (_, index) => ({ name: 'paragraph', text: String(index) }))

test.each([
  [1, 20_000],
  [20_000, 1],
])('%i blocks become %i in one step, which can be taken back', (from, to) => {
  const [before, after] = [paragraphs(from), paragraphs(to)]
  const operation = replacementOf(before, after)
  // The first block is shared, so 19,999 changes times 20,000 entries exceed the copying limit.
  expect(operation).toHaveLength(1)
  expect(applyOperation(before, operation)).toEqual(after)
  expect(applyOperation(after, invertOn(operation, before))).toEqual(before)
})
