/*
 * Checks `applyOperation` and `invertOn` against ot-json1 on random documents. Each round composes
 * one to eight random changes into one operation while the library applies the same changes one by
 * one. Both ways must give equal documents, and the inverse must lead back. The result usually
 * becomes the next round's document, so a late failure depends on the rounds before it.
 */
import { editOp, type JSONOp, type } from 'ot-json1'
import { expect } from 'vitest'
import type { Path } from '../engine'
import { testRandomly } from '../testing/randomTest'
import { seededNumbers } from '../testing/seededRandom'
import { diffText, diffToTextOp } from '../utils/textDiff'
import { applyOperation } from './applyOperation'
import { type BlockState, childrenOf } from './blockState'
import { invertOn } from './operations'

type Records = readonly BlockState[]
type Random = (limit: number) => number

/**
 * The emoji takes two UTF-16 units but counts as one character in a text-unicode operation, so
 * offsets counted in units would show.
 */
const LETTERS = ['a', 'b', ' ', '😀', '\n']

const many = <T>(count: number, make: () => T): T[] => Array.from({ length: count }, make)

const randomText = (random: Random): string => many(random(5), () => LETTERS[random(5)]).join('')

const randomBlock = (random: Random, depth: number): BlockState =>
  depth < 3 && random(3) === 0
    ? { name: 'block-quote', children: many(1 + random(4), () => randomBlock(random, depth + 1)) }
    : { name: 'atx-heading', meta: { level: random(2) ? 1 : 6 }, text: randomText(random) }

/** A change like those of commands and keys, somewhere in the document. */
function randomChange(random: Random, records: Records, path: Path = []): JSONOp {
  // May be one past the end, where `block` is undefined and the change inserts, as it does in an
  // empty list.
  const index = random(records.length + 1)
  const block = records[index]
  const at = [...path, index]
  // Each level adds an index and 'children' to the path, so half its length is the depth: [2,
  // 'children'] gives 1.
  if (!block || random(4) === 0) return [...at, { i: randomBlock(random, path.length / 2) }]
  const children = childrenOf(block)
  if (children.length > 0 && random(4) > 0) return randomChange(random, children, [...at, 'children'])
  // With `true` the operation does not hold the old block, so taking it back needs the document.
  if (random(3) === 0) return [...at, { r: true, i: randomBlock(random, path.length / 2) }]
  if (random(3) === 0) return [...at, { r: block }]
  if (block.name !== 'atx-heading') return null
  // Levels are 1 or 6 here, so subtracting from 7 swaps them.
  if (random(2) === 0) return [...at, 'meta', 'level', { r: true, i: 7 - block.meta.level }]
  return editOp([...at, 'text'], 'text-unicode', diffToTextOp(diffText(block.text, randomText(random))))
}

const allRecords = (records: Records): BlockState[] =>
  records.flatMap((record) => [record, ...allRecords(childrenOf(record))])

testRandomly('an operation makes of a document what the library makes of it', [1, 2, 3, 4], (seed) => {
  const random: Random = seededNumbers(seed)
  let before: Records = many(6, () => randomBlock(random, 0))
  for (let round = 0; round < 500; round++) {
    let [after, operation]: [Records, JSONOp] = [before, null]
    for (let count = random(8); count >= 0; count--) {
      const change = randomChange(random, after)
      after = Reflect.apply(type.apply, type, [after, change])
      operation = type.compose(operation, change)
    }
    const result = applyOperation(before, operation)
    expect(result).toEqual(after)
    // Compares by identity: the result must reuse at least as many of the old record objects as
    // the library does.
    const known = new Set(allRecords(before))
    const shared = (records: Records): number =>
      allRecords(records).filter((record) => known.has(record)).length
    expect(shared(result)).toBeGreaterThanOrEqual(
      shared(Reflect.apply(type.apply, type, [before, operation])),
    )
    expect(applyOperation(result, invertOn(operation, before))).toEqual(before)
    before = result.length > 0 && result.length < 40 ? result : many(6, () => randomBlock(random, 0))
  }
})
