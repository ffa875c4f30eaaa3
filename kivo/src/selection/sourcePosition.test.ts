import { expect, test } from 'vitest'
import type { BlockState } from '../state/blockState'
import { ExportMarkdown } from '../state/exportMarkdown'
import { MarkdownToState } from '../state/markdownToState'
import { pointAtSource, sourceOfPoint } from './sourcePosition'

const read = (markdown: string) => new MarkdownToState({}).generate(markdown)
const write = (records: readonly BlockState[]) => new ExportMarkdown({}).generate(records)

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

test('places that the document does not have are refused', () => {
  expect(pointAtSource(MARKDOWN, { line: 99, ch: 0 }, read(MARKDOWN), read)).toBe(null)
  expect(sourceOfPoint(read(MARKDOWN), { path: [99, 'text'], offset: 0 }, write)).toBe(null)
})
