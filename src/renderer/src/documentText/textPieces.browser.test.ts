/*
 * Checks the piecewise handling of long texts against the plain way of doing it: edits against the
 * joined text, hashes against hashing the whole, and comparison and trimming against small tables.
 * The first two share a generated book that is long enough for the worker.
 */
import { expect, test } from 'vitest'
import { applyEdits } from '#common/textEdits'
import { getHash } from '../util'
import { textHash } from './textHash'
import { adjustEnd, documentText, editsBetween, isSameText } from './textPieces'

const lines = (part: number) =>
  Array.from({ length: 30 }, (_, line) => `Words of part ${part}, in line ${line}.\n`)
/**
 * Another `bullet` changes one line per section and leaves the rest, like a document written out
 * in another style. The emoji takes two UTF-16 units, so lengths and offsets differ from a count
 * of characters.
 */
const section = (index: number, bullet = '-') =>
  `\n## Part ${index}\n\n${bullet} an item 😀\n\n${lines(index).join('')}`
/**
 * Each section has at least 840 characters, so the book has over 330,000 and even its last 300
 * sections exceed the 100,000 from which the worker is used.
 */
const BOOK = Array.from({ length: 400 }, (_, index) => section(index))

// The number is the most characters that the edits may insert. One key may cost 1, a removed piece
// 0, and two distant changes 200, which rules out sending the sections between them. For an
// unrelated text only the result counts.
test.each([
  ['a key', BOOK, BOOK.with(200, `${BOOK[200]}x`), 1],
  ['a piece that is gone', BOOK, BOOK.toSpliced(7, 1), 0],
  ['a piece that is there twice', BOOK, BOOK.toSpliced(7, 0, section(7)), 2000],
  ['edits far apart', BOOK, BOOK.with(3, `x${BOOK[3]}`).with(390, `y${BOOK[390]}`), 200],
  ['a text that is written anew', [BOOK.map((_, index) => section(index, '*  ')).join('')], BOOK, 30_000],
  ['another text', ['x'.repeat(300_000)], BOOK, Number.POSITIVE_INFINITY],
  ['no text', BOOK, [''], 0],
])('the edits for %s give the new text, and are small', async (_, before, after, most) => {
  const edits = await editsBetween(before, after)
  expect(applyEdits(before.join(''), edits)).toBe(after.join(''))
  expect(edits.reduce((sum, { text }) => sum + text.length, 0)).toBeLessThanOrEqual(most)
})

test('a long text has the same hash from the worker, edit after edit', async () => {
  // All four are asked for before the first answer, so the edits must reach the worker in this
  // order, each relative to the text before it.
  const texts = [BOOK, BOOK.with(200, 'é😀'), BOOK.slice(100), BOOK]
  const hashes = texts.map((pieces) => textHash(documentText(pieces)))
  expect(await Promise.all(hashes)).toEqual(
    await Promise.all(texts.map((pieces) => getHash(pieces.join('')))),
  )
})

// Pieces may be cut differently: `a`, `bc` and `ab`, `c` first differ in pieces of unequal length,
// so the whole texts decide. With `bc` and `bd` the lengths are equal, which settles it at once.
test.each([
  [['a', 'bc'], ['a', 'bc'], true],
  [['a', 'bc'], ['a', 'bd'], false],
  [['a', 'bc'], ['ab', 'c'], true],
  [['a', 'bc'], ['ab', 'd'], false],
  [['a', 'b'], ['a', '', 'b'], true],
  [['ab'], ['ab', ''], true],
  [['ab', ''], ['ab'], true],
  [['a'], ['a', 'b'], false],
])('whether %j and %j are the same text: %s', (one, other, isSame) => {
  expect(isSameText(documentText(one), documentText(other))).toBe(isSame)
})

// Mode 0 drops all line ends at the end, mode 1 leaves one. They may be spread over several
// pieces, and a text that already fits keeps its pieces, as `a`, `\n` does in mode 1.
test.each([
  [['a\n', '\nb\n\n'], 0, ['a\n', '\nb']],
  [['a\n', '\nb\n\n'], 1, ['a\n', '\nb\n']],
  [['a\n', '\n'], 0, ['a']],
  [['a', '\n'], 0, ['a']],
  [['a', '\n'], 1, ['a', '\n']],
  [['a\n', '\n'], 1, ['a\n']],
] as const)('the end of %j is adjusted in mode %i', (pieces, mode, adjusted) => {
  expect(adjustEnd(documentText(pieces), mode).pieces).toEqual(adjusted)
})
