/*
 * Drives a document state through edits and checks two things: that the content comes out right,
 * and that untouched records stay the same objects. Documents start from Markdown, or as bare
 * paragraph records where only the operations matter, and change through ot-json1 operations. The
 * checks then compare the records, the operation itself or the Markdown written back. `toBe` and
 * `includes` test identity here, while `toEqual` tests only content, so swapping one for the other
 * changes what is proven.
 */
import { editOp, type JSONOp, type } from 'ot-json1'
import { describe, expect, test } from 'vitest'
import { ChangeSource } from '../config/constants'
import { KIVO_DEFAULT_OPTIONS } from '../config/options'
import { seededNumbers } from '../testing/seededRandom'
import { diffText, diffToTextOp } from '../utils/textDiff'
import { applyOperation } from './applyOperation'
import type { BlockState } from './blockState'
import { createChangePayload, getPreviousDoc, isHistorySuppressed } from './changePayload'
import { JSONState } from './jsonState'
import { invertOn } from './operations'

const openState = (markdown: string): JSONState => new JSONState({ options: KIVO_DEFAULT_OPTIONS }, markdown)

const paragraph = (text: string): BlockState => ({ name: 'paragraph', text })

const numbered = (count: number): string[] => Array.from({ length: count }, (_, index) => `p${index}`)

describe('replacing the document', () => {
  const before = ['a', 'b', 'c', 'd']

  // Removals count places in the old document and insertions count them in the new one. In the
  // last case `d` is removed at 3, its old index, while `y` goes in at 4, behind `x`, `a`, `b` and
  // `c`.
  test.each<[what: string, after: string[], operation: JSONOp]>([
    ['by itself changes nothing', before, null],
    ['names a changed block', ['a', 'x', 'c', 'd'], [1, { r: paragraph('b'), i: paragraph('x') }]],
    [
      'removes blocks',
      ['a', 'b'],
      [
        [2, { r: paragraph('c') }],
        [3, { r: paragraph('d') }],
      ],
    ],
    ['inserts a block without touching those behind it', ['x', ...before], [0, { i: paragraph('x') }]],
    [
      'leaves those between two changes alone',
      ['x', 'a', 'b', 'c', 'y'],
      [
        [0, { i: paragraph('x') }],
        [3, { r: paragraph('d') }],
        [4, { i: paragraph('y') }],
      ],
    ],
  ])('%s', (_, after, operation) => {
    const state = openState(before.join('\n\n'))
    expect(state.buildReplaceOp(after.join('\n\n'))).toEqual(operation)
  })

  test('keeps the records of unchanged blocks, also in a long document in which much has moved', () => {
    const texts = numbered(3000)
    const state = openState(texts.join('\n\n'))
    const original = state.rawState
    // One block is put in front and `p2999` gives way to `last`, so 2999 of the 3000 records only
    // shift by one place and have to survive as the same objects.
    const moved = ['first', ...texts.slice(0, -1), 'last']
    const operation = state.buildReplaceOp(moved.join('\n\n'))
    state.apply(operation)

    expect(state.getMarkdown().trimEnd()).toBe(moved.join('\n\n'))
    expect(state.rawState.filter((record) => original.includes(record))).toHaveLength(2999)
    state.apply(invertOn(operation, original))
    expect(state.rawState.every((record, index) => record === original[index])).toBe(true)
  })
})

test('a change shares everything else with the document before it', () => {
  const state = openState('- a\n- b\n\ntext')
  const { revision } = state
  const [list, text] = state.rawState
  // The path leads through the list, its first item and that item's paragraph to the text; `['x']`
  // inserts at its start, so `a` becomes `xa`.
  const operation = editOp([0, 'children', 0, 'children', 0, 'text'], 'text-unicode', ['x'])
  const preview = state.preview(operation)
  expect(state.rawState[0]).toBe(list)

  state.apply(operation)
  // A null operation returns early, so the revision rises by one for both calls together.
  state.apply(null)
  expect(state.revision).toBe(revision + 1)
  // Holds because `apply` reuses the previewed result when it gets the same operation object on
  // the same state.
  expect(state.rawState).toBe(preview)
  expect(state.rawState[1]).toBe(text)
  expect(state.rawState[0]).toMatchObject({ children: [{ children: [paragraph('xa')] }, {}] })
})

test('random changes, taken back and made again, give the same documents', () => {
  const random = seededNumbers(7)
  // The emoji is one code point but two UTF-16 units, and `text-unicode` counts code points, so
  // mixed-up offsets show here.
  const characters = ['a', 'b', ' ', '😀', 'é', '\n']
  const randomText = () => Array.from({ length: random(6) }, () => characters[random(6)]).join('')
  const randomChange = (records: readonly BlockState[]): JSONOp => {
    const index = random(records.length)
    const [record] = records.slice(index)
    const text = record && 'text' in record ? record.text : ''
    switch (random(4)) {
      case 0:
        return [index, { i: paragraph(randomText()) }]
      case 1:
        // The last block is never removed, as the next change needs a record to pick.
        return records.length > 1 ? [index, { r: true }] : null
      default:
        return editOp([index, 'text'], 'text-unicode', diffToTextOp(diffText(text, randomText())))
    }
  }

  let document: readonly BlockState[] = numbered(6).map(paragraph)
  for (let round = 0; round < 200; round++) {
    const before = document
    let operation: JSONOp = null
    // Runs `random(5)` + 1 times: a draw of 3 makes four changes, each built on the document that
    // the one before left.
    for (let count = random(5); count >= 0; count--) {
      const change = randomChange(document)
      document = applyOperation(document, change)
      operation = type.compose(operation, change)
    }
    // A removal written as `r: true` doesn't carry what it took away, so inverting needs the
    // document from before the operation.
    const inverse = invertOn(operation, before)
    const restored = applyOperation(document, inverse)
    expect(applyOperation(before, operation)).toEqual(document)
    expect(restored).toEqual(before)
    expect(applyOperation(restored, invertOn(inverse, document))).toEqual(document)
    // Equal copies would pass the checks above; this one asks that records which outlived the
    // changes are still the same objects after the undo.
    expect(before.filter((record) => document.includes(record) && !restored.includes(record))).toEqual([])
  }
})

test('listeners get copies of the documents, made once', () => {
  const [before, after] = [[paragraph('a')], [paragraph('b')]]
  const change = createChangePayload(null, ChangeSource.User, before, after, false)
  expect(change.prevDoc).toEqual(before)
  expect(change.prevDoc[0]).not.toBe(before[0])
  expect(change.doc).toBe(change.doc)
  expect([getPreviousDoc(change), isHistorySuppressed(change)]).toEqual([before, true])
  expect(getPreviousDoc(change)).toBe(before)
})

test('a block of the file comes back in the lines of its author, however much has changed since', () => {
  const markdown = '*   loosely\n*   written\n\n|a|b|\n|-|-|'
  const state = openState(markdown)
  // These are deep copies, so the blocks put back below equal the original records without being
  // them.
  const [list, table] = state.getState()
  state.apply([
    [0, { r: true }],
    [1, { r: true }],
  ])
  // More rounds than the 100 readings that are remembered; the oldest entry, the file as opened,
  // is kept regardless.
  for (let count = 0; count < 150; count++) {
    state.apply([0, { i: paragraph('passing') }])
    state.apply([0, { r: true }])
  }
  state.apply([
    [0, { i: list }],
    [1, { i: table }],
  ])
  expect(state.getSource()).toBe(markdown)
})
