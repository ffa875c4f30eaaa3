/*
 * Checks the excerpt shown for a search match, and where that match is found again in text edited
 * since the search.
 */
import { expect, test } from 'vitest'
import type { SearchMatch } from '#common/filesystem/search'
import { excerptOf, rangeInText } from './searchMatch'

/**
 * Lines and columns count from zero: "a fox" gives columns 2 to 5.
 */
function matchIn(lineText: string, line = 1): SearchMatch {
  const start = lineText.indexOf('fox')
  const range = [
    [line, start],
    [line, start + 3],
  ] as const
  return {
    matchText: 'fox',
    lineText,
    lineTextStart: 0,
    range,
    leadingContextLines: [],
    trailingContextLines: [],
  }
}

// Six code points fit before the match, so "a red " is whole; seven emoji and a space are cut to
// five and the space.
test.each([
  ['a red fox runs', 'a red '],
  ['the quick brown fox runs', '...brown '],
  ['😀😀😀😀😀😀😀 fox runs', '...😀😀😀😀😀 '],
])('the excerpt of "%s"', (line, before) => {
  expect(excerptOf(matchIn(line))).toMatchObject({ before, match: 'fox', after: ' runs' })
})

// In the fourth row the second "fox" wins, with two matching characters before it against one.
test.each([
  ['is as on the disk', 'a fox\na fox\na fox', 1, 2],
  ['has new lines above it', 'fox\n\n\n\na fox', 4, 2],
  ['was edited in that line', '\nnow a fox', 1, 6],
  ['has the same word before it in that line', '\na blue fox and a fox', 1, 17],
  ['has lost it, and nothing is selected', 'a cat\na dog', 1, 2, 0],
])('where a match is in a document that %s', (_, markdown, line, ch, length = 3) => {
  expect(rangeInText(matchIn('a fox'), markdown)).toEqual({
    anchor: { line, ch },
    focus: { line, ch: ch + length },
  })
})
