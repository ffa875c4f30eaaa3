/*
 * Checks which Markdown is left of a document between two marks. The marks become places, a
 * function passed in may first trim the records, and the slice between the places is written as
 * Markdown again. The first group slices the records as they are; the other two first trim tables
 * or code as a cut does.
 */
import { expect, test } from 'vitest'
import { readWithCaret, writeWithCaret } from '../testing/caretInMarkdown'
import { type Place, placeOf, type Records } from './recordTree'
import { withSelectedCells } from './selectedCells'
import { withSelectedCode } from './selectedCode'
import { sliceRange } from './sliceRange'

const OPTIONS = { githubAlerts: true, footnote: true }

function slice(markdown: string, select: (records: Records, start: Place, end: Place) => Records): string {
  const { records, points } = readWithCaret(markdown, '¦', OPTIONS)
  const [start, end] = points.map(placeOf)
  if (!start || !end) throw new Error('Two marks are needed')
  // The places are not adjusted after the trimming. That works because a trimmed block is replaced
  // by exactly one record, so the top-level indexes stay valid.
  const sliced = sliceRange(select(records, start, end), start, end)
  return writeWithCaret({ records: sliced, points: [] }, '¦', OPTIONS)
}

// Each case gives its name, the marked document and the expected slice. For a list from 3 on that
// is entered at its second item, the number becomes 3 + 1 = 4, while a list from 1 on starts at 1
// again. In "# ab #" the title begins at offset 2: a start there keeps the heading, a start at 3
// leaves the paragraph "b".
test.each([
  ['items stay a list', '- a\n- b¦c\n- d\n\ne¦f', '- c\n- d\n\ne'],
  ['paragraphs stay a quote', '> a¦b\n>\n> c¦d', '> b\n>\n> c'],
  ['nested items are a list of their own', '- a\n  - b¦c\n  - d¦e', '- c\n- d'],
  ['nested items keep their marks', '- a\n  1. b¦c\n  2. d¦e', '1. c\n2. d'],
  ['items in a quote are a list of their own', '> a\n>\n> - b¦c\n> - d¦e', '- c\n- d'],
  ['also the last one with its line end', '> 1. a\n> 2. ¦b\n\n¦c', '1. b'],
  ['the last text of an item with its line end has no mark', '- a\n\n  ¦b\n\n¦c', 'b'],
  ['also above another item', '1. a\n\n   ¦b\n\n2. ¦c', 'b'],
  ['later items keep numbers to which people refer', '3. a\n4. ¦b\n5. c¦', '4. b\n5. c'],
  ['steps are counted anew', '1. a\n2. ¦b\n3. c¦', '1. b\n2. c'],
  ['a line end further in is an empty item', '- a\n  - b¦\n- c¦', '- \n- c'],
  ['the line end of the item around is an empty item', '- a¦\n  - b\n  - c¦', '- \n- b\n- c'],
  ['also where that is numbered', '1. a¦\n   - b\n   - c¦', '- \n- b\n- c'],
  ['a paragraph below the first line of an item has no mark', '- a¦\n\n  b¦\n\n- c', 'b'],
  ['nor has a quote', '- a¦\n\n  > b¦\n\n- c', '> b'],
  ['nested items stand beside later ones', '- a\n  - b¦c\n- d¦e', '- c\n- d'],
  ['tasks leave the mark of the item around them', '- a\n  - [ ] ¦b\n  - ¦c', '- [ ] b'],
  ['tasks stand beside later items', '- a\n  - [ ] ¦b\n- c¦', '- [ ] b\n- c'],
  ['bullets stay bullets among numbers', '1. a\n   - b¦c\n   - d\n2. e¦f', '- c\n- d\n1. e'],
  ['numbers stay numbers among bullets', '- a\n  1. ¦b\n  2. c\n- d\n\ne¦f', '1. b\n2. c\n- d\n\ne'],
  ['each level keeps its marks', '- a\n  1. b\n     - ¦c\n  2. d\n- e¦', '- c\n1. d\n- e'],
  ['the name of a footnote stays with its rest', '[^1]: a¦b\n\n    c\n\nd¦e', 'b\n\nc\n\nd'],
  ['a whole footnote has its name', '[^1]: ¦a\n\n    b\n\nc¦d', '[^1]: a\n\n    b\n\nc'],
  ['paragraphs of an alert are paragraphs', '> [!TIP]\n> a¦b\n>\n> c¦d', 'b\n\nc'],
  ['all of an alert is an alert', '> [!TIP]\n> ¦ab\n>\n> cd¦', '> [!TIP]\n> ab\n>\n> cd'],
  ['a heading is one from its first letter on', '# ¦a #\n\nb¦', '# a #\n\nb'],
  ['a part of a heading is text', '# a¦b #\n\nc¦', 'b\n\nc'],
  ['code stays code', '```js\na¦b\n```\n\nc¦d', '```js\nb\n```\n\nc'],
  ['nothing is taken of a table above which the selection ends', '¦a\n\n| ¦b | c |\n| --- | --- |', 'a'],
  ['nor below which it begins', '| b | c¦ |\n| --- | --- |\n\na¦', 'a'],
  ['a table is not torn apart', 'a¦b\n\n| c¦ | d |\n| --- | --- |', 'b\n\n| c   | d   |\n| --- | --- |'],
])('%s', (_, markdown, copied) => {
  // The records pass through untrimmed, so a table with an end inside it comes out whole.
  expect(slice(markdown, (records) => records)).toBe(copied)
})

/**
 * Each cell is a letter found nowhere else in the table, so replacing that letter puts a mark at
 * exactly one cell.
 */
const TABLE = '| b | c |\n| --- | --- |\n| d | e |\n| f | g |'

// With the mark before "d", the second row is left without text and goes, so only the header
// remains. From "e" on, the header row goes instead, and the row with "e" becomes the header, its
// first cell empty. The case of the whole table pads each letter to three places, the width in
// which cells are written.
test.each([
  ['down to a cell', `a¦\n\n${TABLE.replace('d', '¦d')}`, '| b   | c   |\n| --- | --- |'],
  [
    'down to the end of a cell',
    `¦a\n\n${TABLE.replace('d', 'd¦')}`,
    'a\n\n| b   | c   |\n| --- | --- |\n| d   |     |',
  ],
  ['from a cell on', `${TABLE.replace('e', '¦e')}\n\na¦`, '|     | e   |\n| --- | --- |\n| f   | g   |\n\na'],
  [
    'from cell to cell',
    TABLE.replace('c', '¦c').replace('d', 'd¦'),
    '|     | c   |\n| --- | --- |\n| d   |     |',
  ],
  ['with a whole table', `¦a\n\n${TABLE.replace('g', 'g¦')}`, `a\n\n${TABLE.replace(/\b\w\b/g, '$&  ')}`],
  ['down to a table', `¦a\n\n${TABLE.replace('b', '¦b')}`, 'a'],
])('a cut takes no other cells along: %s', (_, markdown, cut) => {
  expect(slice(markdown, withSelectedCells)).toBe(cut)
})

// A mark within "js" divides the language: up to it, "j" is left as a paragraph and the code is
// gone; from it on, the code stays with the language "s".
test.each([
  ['down to a language', '¦a\n\n```¦js\nb\n```', 'a'],
  ['down into a language', '¦a\n\n```j¦s\nb\n```', 'a\n\nj'],
  ['from a language on', '```j¦s\na\n```\n\nb¦', '```s\na\n```\n\nb'],
])('a cut takes no code along that stays: %s', (_, markdown, cut) => {
  expect(slice(markdown, withSelectedCode)).toBe(cut)
})
