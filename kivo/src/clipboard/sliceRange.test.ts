import { expect, test } from 'vitest'
import { readWithCaret, writeWithCaret } from '../testing/caretInMarkdown'
import { placeOf } from './recordTree'
import { sliceRange } from './sliceRange'

const OPTIONS = { githubAlerts: true, footnote: true }

test.each([
  ['items stay a list', '- a\n- b¦c\n- d\n\ne¦f', '- c\n- d\n\ne'],
  ['paragraphs stay a quote', '> a¦b\n>\n> c¦d', '> b\n>\n> c'],
  ['nested items are a list of their own', '- a\n  - b¦c\n  - d¦e', '- c\n- d'],
  ['nested items stand beside later ones', '- a\n  - b¦c\n- d¦e', '- c\n- d'],
  ['a footnote stays one', '[^1]: a¦b\n\n    c\n\nd¦e', '[^1]: b\n\n    c\n\nd'],
  ['paragraphs of an alert are paragraphs', '> [!TIP]\n> a¦b\n>\n> c¦d', 'b\n\nc'],
  ['all of an alert is an alert', '> [!TIP]\n> ¦ab\n>\n> cd¦', '> [!TIP]\n> ab\n>\n> cd'],
  ['a heading is one from its first letter on', '# ¦a #\n\nb¦', '# a #\n\nb'],
  ['a part of a heading is text', '# a¦b #\n\nc¦', 'b\n\nc'],
  ['code stays code', '```js\na¦b\n```\n\nc¦d', '```js\nb\n```\n\nc'],
  ['a table is not torn apart', 'a¦b\n\n| c¦ | d |\n| --- | --- |', 'b\n\n| c   | d   |\n| --- | --- |'],
])('%s', (_, markdown, copied) => {
  const { records, points } = readWithCaret(markdown, '¦', OPTIONS)
  const [start, end] = points.map(placeOf)
  if (!start || !end) throw new Error('Two marks are needed')
  const slice = sliceRange(records, start, end)
  expect(writeWithCaret({ records: slice, points: [] }, '¦', OPTIONS)).toBe(copied)
})
