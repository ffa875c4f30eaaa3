/*
 * Checks `recordChanges` in two ways: random pairs of lists show that its changes lead from one to
 * the other, and fixed cases show which changes it chooses. Records come from one shared alphabet,
 * so the same letter is the same object in both lists.
 */
import { expect, test } from 'vitest'
import { seededRandom } from '../testing/seededRandom'
import type { BlockState } from './blockState'
import { recordChanges } from './recordChanges'

const records = 'abcdefghijklmnopqrstuvwxyz'
  .split('')
  .map((text): BlockState => ({ name: 'paragraph', text }))

/** A random selection of the records in random order, some of them twice. */
function randomList(random: () => number): BlockState[] {
  // Gives zero to seven records out of the first eleven, as 26 * 0.4 is 10.4, so the lists often
  // overlap and repeat records.
  const length = Math.floor(random() * 8)
  return Array.from({ length }, () => records[Math.floor(random() * records.length * 0.4)] as BlockState)
}

function applyChanges(before: readonly BlockState[], after: readonly BlockState[]): BlockState[] {
  const list = [...before]
  // Positions count in the list as changed so far, so the order matters. A change with both
  // records replaces, one with a single record removes or inserts.
  for (const { position, before: leaving, after: coming } of recordChanges(before, after)) {
    if (leaving) expect(list[position]).toBe(leaving)
    list.splice(position, leaving ? 1 : 0, ...(coming ? [coming] : []))
  }
  return list
}

test('changes applied one after the other lead from any list to any other', () => {
  const random = seededRandom(1)
  for (let round = 0; round < 5000; round++) {
    const before = randomList(random)
    const after = randomList(random)
    expect(applyChanges(before, after)).toEqual(after)
  }
})

// In the expected changes 'b>x' puts x in the place of b, 'b>' removes b, and '>b' inserts it.
test.each([
  ['an edited record gives its place to the new one', 'abc', 'axc', ['b>x']],
  ['a record that left is the only change', 'abcd', 'acd', ['b>']],
  ['records that came are the only changes', 'ad', 'abcd', ['>b', '>c']],
  ['scattered edits stay apart', 'abcde', 'xbydz', ['a>x', 'c>y', 'e>z']],
])('%s', (_, before, after, expected) => {
  const list = (text: string) =>
    text.split('').map((letter) => records['abcdefghijklmnopqrstuvwxyz'.indexOf(letter)] as BlockState)
  const letter = (state?: BlockState) => (state && 'text' in state ? state.text : '')
  const changes = [...recordChanges(list(before), list(after))]
  expect(changes.map((change) => `${letter(change.before)}>${letter(change.after)}`)).toEqual(expected)
})
