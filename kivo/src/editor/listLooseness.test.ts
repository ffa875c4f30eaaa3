/*
 * Parses Markdown into records, applies one edit to them, then applies the correction that
 * `looseningOperation` derives from the states before and after, and compares the `loose` flags of
 * the top-level lists. The edits are written as raw `ot-json1` operations, so the paths in the
 * table are indexes into the record tree.
 */
import { expect, test } from 'vitest'
import { KIVO_DEFAULT_OPTIONS } from '../config/options'
import { applyOperation } from '../state/applyOperation'
import { type BlockState, isAnyListState } from '../state/blockState'
import { MarkdownToState } from '../state/markdownToState'
import { looseningOperation } from './listLooseness'

const read = (markdown: string): readonly BlockState[] => new MarkdownToState({}).generate(markdown)
const paragraph = (text: string): BlockState => ({ name: 'paragraph', text })

/** The looseness of the top-level lists after an edit of the document. */
function loosenessAfter(markdown: string, edit: Parameters<typeof applyOperation>[1]): (boolean | null)[] {
  const before = read(markdown)
  const after = applyOperation(before, edit)
  // The correction's paths count in the edited state, so it is applied to `after`; `before` serves
  // just to find what changed.
  const corrected = applyOperation(after, looseningOperation(before, after, KIVO_DEFAULT_OPTIONS))
  // Blocks that are no lists give null, so the expected arrays also fix how many blocks remain and
  // that each is a list.
  return corrected.map((state) => (isAnyListState(state) ? state.meta.loose : null))
}

/**
 * Leads to the children of the first item in the first block. A following 1 puts a block behind
 * the item's paragraph; 0 and `text` reach into that paragraph.
 */
const firstItem = [0, 'children', 0, 'children']

// When `para` at index 1 is removed, the tight `- a` touches the loose list of `b` and `c`. Both
// have the marker `-` and neither is new, so the loose one decides for both. The list made from
// the text `a` is inserted as loose, yet ends up tight: it is new, holds one text and so follows
// the tasks below it.
test.each([
  ['a second paragraph makes its list loose', '- a\n- b', [...firstItem, 1, { i: paragraph('c') }], [true]],
  ['an empty one does not yet', '- a\n- b', [...firstItem, 1, { i: paragraph('') }], [false]],
  ['a nested list leaves it tight', '- a\n- b', [...firstItem, 1, { i: read('* c')[0] }], [false]],
  [
    'one with blank lines does too',
    '- a\n- b',
    [...firstItem, 1, { i: read('* c\n* d\n\n  e')[0] }],
    [false],
  ],
  [
    'one that is still empty does too',
    '- a\n- b',
    [
      ...firstItem,
      1,
      { i: { ...read('- c')[0], children: [{ name: 'list-item', children: [paragraph('')] }] } },
    ],
    [false],
  ],
  ['typing leaves it tight', '- a\n- b', [...firstItem, 0, 'text', { es: ['x'] }], [false]],
  [
    'adjacent lists of one kind become loose together',
    '- a\n\npara\n\n- b\n\n- c',
    [1, { r: true }],
    [true, true],
  ],
  [
    'a text that becomes an item follows the list of tasks below it',
    'a\n\n- [ ] b\n- [ ] c',
    [0, { r: true, i: { ...read('- a')[0], meta: { marker: '-', loose: true } } }],
    [false, false],
  ],
  ['lists of another kind stay', '- a\n\npara\n\n* b\n\n* c', [1, { r: true }], [false, true]],
  [
    'a check mark changes nothing',
    '- [ ] a\n- [ ] b',
    [0, 'children', 0, 'meta', 'checked', { r: false, i: true }],
    [false],
  ],
])('%s', (_, markdown, edit, expected) => {
  expect(loosenessAfter(markdown, edit)).toEqual(expected)
})
