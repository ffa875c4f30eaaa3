import { expect, test } from 'vitest'
import '../assets/style.css'
import { press } from '../testing/press'

/** With the text of the first two, the browser would delete the whole table. */
const TEXTS = [
  '| ¦abc¦ |\n| ---- |',
  '> - | ¦abc¦ |\n>   | ---- |',
  '| abc  |\n| ---- |\n| ¦abc¦ |',
  '# ¦abc¦',
  '- [ ] ¦abc¦',
  '[^1]: ¦abc¦',
  '```sh\n¦abc¦\n```',
  '```¦abc¦\nsh\n```',
  '$$\n¦abc¦\n$$',
]

test.each([
  'Backspace "xyz"',
  'Delete <x xyz>',
  'ArrowRight Control+Backspace "xyz"',
  'ArrowLeft Control+Delete "xyz"',
  'Control+x "xyz"',
  '"xyz"',
])('%s writes where all of a text was', async (keys) => {
  for (const before of TEXTS)
    expect(await press(keys, before, { footnote: true })).toBe(before.replace('¦abc¦', 'xyz¦'))
})
