/*
 * Checks which backslashes survive when line breaks become tags.
 */
import { expect, test } from 'vitest'
import { onOneLine } from './oneLine'

// Two backslashes before a line feed are an escaped one, so both stay.
test.each([
  ['a\nb\r\nc', 'a<br/>b<br/>c'],
  ['a\\\nb', 'a<br/>b'],
  ['**a\\\nb**\\\n\\*c', '**a<br/>b**<br/>\\*c'],
  ['a\\\\\nb', 'a\\\\<br/>b'],
  ['`a\\\nb`', '`a\\<br/>b`'],
])('%j on one line is %j', (text, line) => {
  expect(onOneLine(text, '<br/>')).toBe(line)
})
