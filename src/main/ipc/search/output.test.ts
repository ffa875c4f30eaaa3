/*
 * Sends one huge match message in chunks through Splitter and the match reader together.
 */
import { expect, test } from 'vitest'
import type { FileMatches } from '#common/filesystem/search'
import { createMatchReader, Splitter } from './output'

test('of a line with a million matches the first ones are kept', () => {
  const files: FileMatches[] = []
  const output = new Splitter(
    '\n',
    createMatchReader((file) => files.push(file), 2),
  )
  const match = '{"match":{"text":"a"},"start":0,"end":1},'
  output.push(Buffer.from('{"type":"begin","data":{"path":{"text":"long.md"}}}\n'))
  output.push(Buffer.from('{"type":"match","data":{"lines":{"text":"aa"},"line_number":1,"submatches":['))
  // 41 bytes a million times exceed the 33,554,432 of LONGEST_PIECE, so the message loses its end
  // and withSubmatches must close the JSON.
  for (let count = 0; count < 100; count += 1) output.push(Buffer.from(match.repeat(10_000)))
  output.push(Buffer.from(']}}\n{"type":"end","data":{"stats":{"matches":1000000}}}\n'))
  // matchCount comes from the end message, not from the matches kept.
  expect(files).toMatchObject([{ filePath: 'long.md', matchCount: 1_000_000, matches: { length: 2 } }])
})
