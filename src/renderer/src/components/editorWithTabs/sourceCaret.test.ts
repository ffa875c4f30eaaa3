/*
 * Runs adjustCursor over small Markdown texts and compares the line and column it returns. Each
 * row holds a title, a text, the caret before and the caret expected after; both count from zero.
 */
import { expect, test } from 'vitest'
import { adjustCursor } from './sourceCaret'

// In '| a | b |' the last pipe is at 8 and a blank precedes it, so 9 becomes 7; in '|a|word|' the
// pipe is at 7, directly behind the word, and 8 becomes 7.
test.each([
  ['a blank line: the end of the one above', 'one\n\ntwo', [1, 0], [0, 3]],
  ['nothing above: the start of the one below', '\n\ntwo', [0, 0], [2, 0]],
  ['only blank lines', '\n \n', [1, 1], [1, 0]],
  ['a blank line below a fence', '```js\nx\n```\n', [3, 0], [1, 1]],
  ['before the first cell', '| a | b |', [0, 0], [0, 1]],
  ['behind the last cell', '| a | b |', [0, 9], [0, 7]],
  ['behind a last cell without padding', '|a|word|', [0, 8], [0, 7]],
  ['the delimiter row', '| a | b |\n| - | - |\n| c | d |', [1, 4], [2, 1]],
  ['the delimiter row of an empty table', '| a | b |\n| - | - |\n', [1, 4], [1, 4]],
  ['an opening fence', '```js\nlet x\n```', [0, 2], [1, 0]],
  ['a closing fence at the end', '```js\nlet x\n```', [2, 1], [1, 5]],
  ['a formula', '$$\nx^2\n$$', [0, 0], [1, 0]],
  ['the marker of a list', '- item', [0, 0], [0, 2]],
  ['no list', '-item', [0, 1], [0, 1]],
  ['text that only holds a marker', 'a - b', [0, 1], [0, 1]],
] as const)('a caret of the source finds its place: %s', (_, text, [line, ch], expected) => {
  // On the first or last line, the neighbour outside the text comes out as undefined.
  const lines = text.split('\n')
  const { [line - 1]: before, [line]: own, [line + 1]: after } = lines
  const adjusted = adjustCursor({ line, ch }, before, own, after, (index) => lines[index], lines.length)
  expect([adjusted.line, adjusted.ch]).toEqual(expected)
})
