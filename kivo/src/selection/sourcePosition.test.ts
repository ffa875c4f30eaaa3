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
  const point = pointAtSource(MARKDOWN, { line, ch }, read)
  expect(point).toEqual({ path, offset })
  expect(sourceOfPoint(read(MARKDOWN), { path, offset }, write)).toEqual({ line, ch })
})

test('places that the document does not have are refused', () => {
  expect(pointAtSource(MARKDOWN, { line: 99, ch: 0 }, read)).toBe(null)
  expect(sourceOfPoint(read(MARKDOWN), { path: [99, 'text'], offset: 0 }, write)).toBe(null)
})
