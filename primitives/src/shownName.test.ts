import { expect, test } from 'vitest'
import { shownName } from './shownName'

test.each([
  ['invoice\u202efdp.sh', 'invoice[U+202E]fdp.sh'],
  ['a.pdf\n\u200b.sh', 'a.pdf␊[U+200B].sh'],
  ['חשבון 1.md', '\u2068חשבון 1.md\u2069'],
  ['Café 👩‍💻 “a”.md', 'Café 👩‍💻 “a”.md'],
])('%j is shown as %j', (name, shown) => {
  expect(shownName(name)).toBe(shown)
})
