/*
 * Checks which lines open a code block and what is read from them.
 */
import { expect, test } from 'vitest'
import { parseFenceLine } from './fence'

// A backtick in the info rules out only a fence of backticks.
test.each([
  ['```js x', { fenceChar: '`', fenceLength: 3, info: 'js x' }],
  ['   ~~~~ a`b', { fenceChar: '~', fenceLength: 4, info: ' a`b' }],
  ['```a`b', null],
  ['    ```', null],
  ['``a', null],
])('%j', (line, fence) => {
  expect(parseFenceLine(line)).toEqual(fence)
})
