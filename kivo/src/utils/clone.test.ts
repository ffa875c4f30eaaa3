/*
 * Checks that deepClone keeps sharing and cycles inside the copy, apart from the source, and copes
 * with deep nesting.
 */
import { expect, test } from 'vitest'
import { deepClone } from './clone'

test('a copy shares nothing with its source and keeps what the source shares inside', () => {
  const list = [1, { text: 'a' }]
  const record: Record<string, unknown> = { first: list, second: list, date: new Date(0) }
  record.self = record
  const copy = deepClone(record)
  expect(copy).toEqual(record)
  expect(copy.first).not.toBe(list)
  expect(copy.first).toBe(copy.second)
  expect(copy.self).toBe(copy)
})

test('depth is no limit', () => {
  let nested: unknown[] = []
  for (let depth = 0; depth < 20_000; depth++) nested = [nested]
  // Looks at the outermost list only; toEqual would itself recurse through all 20,000 levels.
  expect(deepClone(nested)).toHaveLength(1)
})
