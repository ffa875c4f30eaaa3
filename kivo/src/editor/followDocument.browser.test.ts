/*
 * Puts random changes through the editor and compares its block tree with two references: the
 * document state, and the elements that a rebuild from that state gives. Random blocks make up a
 * document, random operations on it are composed into one, and the editor applies that in a single
 * update. The random numbers come from a fixed seed, so a failing round comes back on the next
 * run. Errors that the editor merely logs are collected and fail the test at the end.
 */
import { type JSONOp, type } from 'ot-json1'
import { afterEach, expect, test } from 'vitest'
import { ChangeSource } from '../config/constants'
import type { Path } from '../engine'
import type { Kivo } from '../kivo'
import { applyOperation } from '../state/applyOperation'
import { type BlockState, childrenOf } from '../state/blockState'
import { openEditor, treeState } from '../testing/editor'
import { seededRandom } from '../testing/seededRandom'
import { namespace } from '../utils/logger'

let kivo: Kivo
afterEach(() => kivo.destroy())

type Random = () => number
const pick = <T>(random: Random, values: readonly T[]): T => values[Math.floor(random() * values.length)] as T

function randomBlock(random: Random, depth = 0): BlockState {
  const text = pick(random, ['', 'one', 'two words', 'a\nb'])
  const children = () =>
    Array.from({ length: 1 + Math.floor(random() * 3) }, () => randomBlock(random, depth + 1))
  // Text stands twice among the five kinds, so it comes up in two of five draws. From depth 3 on
  // it is the sole kind, which ends the recursion.
  switch (pick(random, depth > 2 ? ['text'] : ['text', 'text', 'heading', 'quote', 'list'])) {
    case 'heading':
      return { name: 'atx-heading', meta: { level: pick(random, [1, 2, 3]) }, text: `# ${text}` }
    case 'quote':
      return { name: 'block-quote', children: children() }
    case 'list':
      return {
        name: 'task-list',
        meta: { marker: '-', loose: true },
        children: [
          { name: 'task-list-item', meta: { checked: random() < 0.5 }, children: children() },
          { name: 'task-list-item', meta: { checked: random() < 0.5 }, children: children() },
        ],
      }
    default:
      return { name: 'paragraph', text }
  }
}

/** A change somewhere in the document: a block comes, goes, is replaced, or has its text or a property edited. */
function randomOperation(random: Random, records: readonly BlockState[], path: Path = []): JSONOp {
  const index = Math.floor(random() * records.length)
  const block = records[index]
  if (!block) return null
  const nested = childrenOf(block)
  if (nested.length > 0 && random() < 0.6)
    return randomOperation(random, nested, [...path, index, 'children'])
  // A list may hold nothing but items, so a random block is not put beside an item or in its
  // place. Items can still be removed, down to the last one.
  const isFreeToChange = !block.name.endsWith('item')
  // Each level of nesting adds an index and 'children' to the path: a path of four entries means
  // depth 2.
  const inserted = randomBlock(random, path.length / 2)
  if (isFreeToChange && random() < 0.3) return [...path, index, { i: inserted }]
  if (isFreeToChange && random() < 0.3) return [...path, index, { r: true, i: inserted }]
  if (records.length > 1 && random() < 0.3) return [...path, index, { r: true }]
  if ('text' in block) return [...path, index, 'text', { es: [pick(random, ['x', 'yz'])] }]
  if (block.name === 'task-list-item')
    return [...path, index, 'meta', 'checked', { r: true, i: !block.meta.checked }]
  return null
}

/** The elements of the blocks, all of them drawn, with plain text in them. */
function shownBlocks(): string[] {
  kivo.editor.scrollPage?.ensureRendered()
  const copy = kivo.domNode.cloneNode(true)
  if (!(copy instanceof Element)) return []
  for (const content of copy.querySelectorAll('.pk-content')) content.replaceChildren(content.textContent)
  // The blocks are taken out of their groups, so a tree that was edited may be divided into groups
  // differently from one built anew.
  return [...copy.querySelectorAll('.pk-group > *')].map((element) => element.outerHTML)
}

test('the tree follows any change and ends as if it had been built anew', () => {
  kivo = openEditor('one\n\ntwo')
  const failures: unknown[] = []
  namespace.setSink((level, _, ...message) => level === 'error' && failures.push(message))
  const random = seededRandom(11)
  for (let round = 0; round < 160; round++) {
    // Documents grow from 1 block in round 0 to 18 in round 140, as the length 18.5 is cut to a
    // whole number.
    if (round % 20 === 0) kivo.setContent(Array.from({ length: 1 + round / 8 }, () => randomBlock(random)))
    let operation: JSONOp = null
    for (let edits = 1 + Math.floor(random() * 5); edits > 0; edits--) {
      // The next edit is drawn from the state with the earlier ones applied, because its path
      // counts positions there; composing needs the edits in that order.
      const records = applyOperation(kivo.editor.jsonState.rawState, operation)
      operation = type.compose(operation, randomOperation(random, records))
    }
    kivo.editor.updateContents(operation, null, ChangeSource.Api)

    expect(treeState(kivo)).toEqual(kivo.getState())
    const shown = shownBlocks()
    kivo.editor.rebuild()
    expect(shown).toEqual(shownBlocks())
  }
  namespace.setSink()
  expect(failures).toEqual([])
})
