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

test('a list that an empty paragraph parts is one in the Markdown', () => {
  const empty: BlockState = { name: 'paragraph', text: '' }
  const records = [empty, ...read('- one'), empty, ...read('- two')]
  const point = pointAtSource('- one\n- two', { line: 1, ch: 4 }, records, read)
  expect(point).toEqual({ path: [3, 'children', 0, 'children', 0, 'text'], offset: 2 })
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
