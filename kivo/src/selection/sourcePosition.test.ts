/*
 * Checks the mapping between a line and column of Markdown and an offset in the block records, in
 * both directions. The real reader and writer are passed in, since the mapping puts a mark into
 * one form, converts it and looks for the mark in the other. Some tables make the round trip;
 * others check one direction, where several places share one answer or there is none.
 */
import { expect, test } from 'vitest'
import type { BlockState } from '../state/blockState'
import { ExportMarkdown } from '../state/exportMarkdown'
import { MarkdownToState } from '../state/markdownToState'
import { pointAtBlankLine, pointAtSource, sourceOfPoint } from './sourcePosition'

const read = (markdown: string) => new MarkdownToState({}).generate(markdown)
const write = (records: readonly BlockState[]) => new ExportMarkdown({}).generate(records)

/**
 * Written once by the exporter, because `sourceOfPoint` without a source answers with positions in
 * the exporter's own layout.
 */
const MARKDOWN = write(
  read(
    '# Heading\n\nabc *def* 😀 g\n\n- item\n  more\n\n```js\ncode\n```\n\n| a | b |\n| - | - |\n| c | d |',
  ),
)

test.each<[number, number, (number | string)[], number]>([
  [0, 3, [0, 'text'], 3],
  [2, 13, [1, 'text'], 13],
  [5, 3, [2, 'children', 0, 'children', 0, 'text'], 6],
  [7, 5, [3, 'meta', 'lang'], 2],
  [13, 9, [4, 'children', 1, 'children', 1, 'text'], 1],
])('line %i, column %i leads to %j at %i and back', (line, ch, path, offset) => {
  const point = pointAtSource(MARKDOWN, { line, ch }, read(MARKDOWN), read)
  expect(point).toEqual({ path, offset })
  expect(sourceOfPoint(read(MARKDOWN), { path, offset }, write)).toEqual({ line, ch })
})

test.each<[string, number, number, (number | string)[], number]>([
  ['the mark of an item', 4, 0, [2, 'children', 0, 'children', 0, 'text'], 0],
  ['a blank line', 6, 0, [2, 'children', 0, 'children', 0, 'text'], 9],
  ['the end of code', 9, 2, [3, 'text'], 4],
  ['the line below the header of a table', 12, 5, [4, 'children', 0, 'children', 1, 'text'], 1],
])('%s leads to the text next to it', (_, line, ch, path, offset) => {
  expect(pointAtSource(MARKDOWN, { line, ch }, read(MARKDOWN), read)).toEqual({ path, offset })
})

// The second list is record 3, as empty paragraphs are skipped when texts are paired; column 4
// less the 2 of "- " is offset 2.
test('a list that an empty paragraph parts is one in the Markdown', () => {
  const empty: BlockState = { name: 'paragraph', text: '' }
  const records = [empty, ...read('- one'), empty, ...read('- two')]
  const point = pointAtSource('- one\n- two', { line: 1, ch: 4 }, records, read)
  expect(point).toEqual({ path: [3, 'children', 0, 'children', 0, 'text'], offset: 2 })
})

// Below all texts the path names a record one past the end, which need not exist yet.
test.each<[string, number, (number | string)[] | null, number?]>([
  ['# one\n', 1, [1, 'text'], 0],
  ['one\n\n\n', 2, [1, 'text'], 0],
  ['- one\n\n', 2, [1, 'text'], 0],
  ['```\na\n\nb\n```\n', 2, [0, 'text'], 2],
  ['$$\na\n\nb\n$$\n', 2, [0, 'text'], 2],
  ['one\n\ntwo\n', 1, null],
  ['one\n\n\n\ntwo\n', 2, null],
])('the blank line of %j at %i leads to %j', (markdown, line, path, offset) => {
  expect(pointAtBlankLine(markdown, line, read(markdown), read)).toEqual(path && { path, offset })
})

// Without a line break at the end there is no line below, so the first case stays behind "one", at
// column 3.
test.each<[string, number, number, number]>([
  ['one', 1, 0, 3],
  ['one\n', 1, 1, 0],
  ['a|b\n-|-\nc|d\n', 1, 3, 0],
  ['one\n\ntwo\n', 1, 1, 0],
  ['one\n', 0, 0, 0],
])('an empty paragraph in %j at %i leads to line %i, column %i', (source, index, line, ch) => {
  const records = read(source).toSpliced(index, 0, { name: 'paragraph', text: '' })
  expect(sourceOfPoint(records, { path: [index, 'text'], offset: 0 }, write, source)).toEqual({ line, ch })
})

test('places that the document does not have are refused', () => {
  expect(pointAtSource(MARKDOWN, { line: 99, ch: 0 }, read(MARKDOWN), read)).toBe(null)
  expect(sourceOfPoint(read(MARKDOWN), { path: [99, 'text'], offset: 0 }, write)).toBe(null)
})

test.each([
  ['blank lines', 'one\n\n\n\n\nt‸wo'],
  ['the start of a text', 'one\n\n\n\n\n‸two'],
  ['the end of a text', 'one\n\n\n\ntwo.‸\n\n\n\nthree'],
  ['a list with wide marks', '*   one\n*   two\n    * ‸three\n'],
  ['a table without padding', 'a|b\n-|-\nlong text|12‸3\nc|d\n'],
  ['a lazy quote', '> one\ntwo\nthr‸ee\n'],
  ['front matter right above the text', '---\na: 1\n---\n# He‸ad\n'],
  ['a lone return', 'one\rtwo\r\rth‸ree\n'],
  ['no letters at all', '1\n\n\n\n2‸3\n\n\n\n4'],
])('the caret is found in the text of its author: %s', (_, marked) => {
  const source = marked.replace('‸', '')
  const above = marked.slice(0, marked.indexOf('‸')).split('\n')
  const position = { line: above.length - 1, ch: above.at(-1)?.length ?? 0 }
  const point = pointAtSource(source, position, read(source), read)
  expect(point && sourceOfPoint(read(source), point, write, source)).toEqual(position)
})
