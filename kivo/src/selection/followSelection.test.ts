/*
 * Checks where a caret or a selection lands when its document is exchanged for another version.
 * Both versions are Markdown with ‸ at the ends of what is selected; a single ‸ is a caret. The
 * first is read into records and points, the second is brought in as an operation on those
 * records, and the followed points are written back as ‸ to be compared. A smaller table checks at
 * which index an empty paragraph finds room.
 */
import { describe, expect, test } from 'vitest'
import { applyOperation } from '../state/applyOperation'
import { replacementOf } from '../state/operations'
import { readWithCaret, writeWithCaret } from '../testing/caretInMarkdown'
import { followSelection, roomForCaret } from './followSelection'

/** The document `after`, with the caret that stood in `before`. */
function follow(before: string, after: string): string {
  const { records, points } = readWithCaret(before, '‸', {})
  const [anchor, focus = anchor] = points
  if (!anchor || !focus) throw new Error('No caret')
  const { records: read } = readWithCaret(after, '‸', {})
  // Blocks that have stayed are found by the identity of their records. So the new version is made
  // from the old records; those read afresh are other objects and would match none.
  const next = applyOperation(records, replacementOf(records, read))
  const selection = followSelection({ kind: 'text', anchor, focus }, records, next)
  if (selection?.kind !== 'text') return after
  // With one ‸, the focus has defaulted to the very object of the anchor, so identity tells a
  // caret, which is written once.
  const ends = anchor === focus ? [selection.anchor] : [selection.anchor, selection.focus]
  return writeWithCaret({ records: next, points: ends }, '‸', {})
}

describe('the caret stays with its text when another program', () => {
  test.each([
    ['adds a paragraph on top', '# My title‸', 'New\n\n# My title‸'],
    ['adds one that begins alike', '# M‸y title', 'My day\n\n# M‸y title'],
    ['adds an item', '- one\n- two‸\n- three', '- zero\n- one\n- two‸\n- three'],
    ['writes on behind it', 'one word‸', 'one word‸ and more'],
    ['writes on at the word', 'one ‸word and more', 'one ‸new word and more'],
    ['writes on at the start', 'one\n\n‸word and more', 'one\n\nnew ‸word and more'],
    ['changes both ends', 'first\n\ntext of mi‸ne\n\nlast', 'other\n\nthing\n\ntext of mi‸ne\n\nnew end'],
    ['changes the word', 'the quick brown‸ fox jumps over', 'the quick red‸ fox jumps over'],
    ['puts a picture there', 'the quick brown‸ fox jumps', 'the quick ![a](b.png)‸ fox jumps'],
    ['moves the paragraph', 'a text that mo‸ves\n\nb\n\nc', 'b\n\nc\n\na text that mo‸ves'],
    ['writes it in its own form', '* one **two**‸ three\n* 4', '-   one __two__‸\n    three\n\n-   4'],
    ['joins lines', 'one two\nthree‸ four', 'one two three‸ four'],
    ['removes the paragraph', 'one first\n\nthe second‸ text\n\nthree', 'one first‸\n\nthree'],
    ['removes all', 'one‸', '‸'],
    ['removes an empty item', '- one.\n- ‸', '- one.‸'],
    ['removes the word', 'a text with some‸ words in it', 'a text with‸ words in it'],
    [
      'adds a row',
      '| a | b |\n| - | - |\n| 1 | ‸ |\n| 2 | x |',
      '| a | b |\n| - | - |\n| 0 | y |\n| 1 | ‸ |\n| 2 | x |',
    ],
    ['writes on around a selection', 'one ‸selected‸ word', 'zero one new ‸selected‸ new word'],
    ['changes a language', '```js‸\nx\n```', 'a\n\n```js‸\nx\n```'],
  ])('%s', (_, before, after) => {
    // The expected text is read and written in the same way, so that only the place of the caret
    // counts, not the form of the Markdown.
    const expected = readWithCaret(after, '‸', {})
    expect(follow(before, after.replaceAll('‸', ''))).toBe(writeWithCaret(expected, '‸', {}))
  })
})

test.each([
  ['one\n\ntwo', 0],
  ['---\ntitle: a\n---\n\n# a', 1],
])('an empty document that becomes %j has room for the caret at %i', (written, place) => {
  const [before, after] = ['', written].map((text) => readWithCaret(text, '‸', { frontMatter: true }).records)
  // The caret is in block 0, which has no block above it to follow. So its room is 0 before "one",
  // but 1 when front matter takes index 0.
  const caret = { path: [0, 'text'], offset: 0 }
  expect(roomForCaret({ kind: 'text', anchor: caret, focus: caret }, before ?? [], after ?? [])).toBe(place)
})
