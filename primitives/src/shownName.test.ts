/*
 * Checks that hidden signs are spelled out and right-to-left names are enclosed, while joined
 * emoji and accents stay as they are.
 */
import { expect, test } from 'vitest'
import { shownName, shownText } from './shownName'

test.each([
  ['invoice\u202efdp.sh', 'invoice[U+202E]fdp.sh'],
  ['a.pdf\n\u200b.sh', 'a.pdf␊[U+200B].sh'],
  ['חשבון 1.md', '\u2068חשבון 1.md\u2069'],
  ['Café 👩‍💻 “a”.md', 'Café 👩‍💻 “a”.md'],
])('%j is shown as %j', (name, shown) => {
  expect(shownName(name)).toBe(shown)
})

test('a message keeps its lines and the names that are shown already', () => {
  const shown = `Two lines:\n${shownName('חשבון.md')} is there.`
  expect(shownText(shown)).toBe(shown)
  // This enclosed name holds a hidden sign, so its enclosing signs are spelled out as well.
  expect(shownText(`${shown} No \u2068a\u202eb\u2069.`)).toBe(`${shown} No [U+2068]a[U+202E]b[U+2069].`)
})
