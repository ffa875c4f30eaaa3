/*
 * Checks how escapes and references are decoded, and that an encoded title decodes to its source.
 */
import { expect, test } from 'vitest'
import { decodeMarkdownString, encodeLinkTitle, escapeLinkAttribute } from './markdownEscape'

test.each([
  ['\\&amp; &amp;amp;', '&amp; &amp;'],
  ['&#x1F600;&#0;&#xD800;&#9999999;', '😀\ufffd\ufffd\ufffd'],
  ['&nosuchname; &copy &copy;', '&nosuchname; &copy ©'],
  ['\\a \\\\ \\"', '\\a \\ "'],
])('%j stands for %j', (source, text) => {
  expect(decodeMarkdownString(source)).toBe(text)
})

test('what is written is read back', () => {
  const text = 'a\\b &amp; <"c">\t'
  // The backslash before `b` stays single, as it escapes only punctuation; the tab becomes a
  // reference.
  expect(escapeLinkAttribute(text)).toBe('a\\b \\&amp; <"c">&#9;')
  expect(decodeMarkdownString(encodeLinkTitle(text))).toBe(text)
})
