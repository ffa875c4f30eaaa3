/*
 * Checks which words remain of a Markdown text, and that a long one is read in several parts.
 */
import { expect, test } from 'vitest'
import { KIVO_DEFAULT_OPTIONS } from '../config/options'
import { readText } from './readText'

const OPTIONS = { ...KIVO_DEFAULT_OPTIONS, footnote: true, githubAlerts: true, superSubScript: true }
/**
 * Empty parts are dropped before joining, or a text without words would leave stray blank lines.
 */
const read = (markdown: string) => [...readText(markdown, OPTIONS)].filter(Boolean).join('\n\n')

// The table without its delimiter row is read as a paragraph, whose pipes become tabs.
test.each([
  ['## Plan for *May* ##\n\n---\n\nSetext\n===', 'Plan for May\n\nSetext'],
  ['- [ ] buy milk\n- [x] call **home**\n  1. soon', 'buy milk\ncall home\n\nsoon'],
  ['| a b | c |\n| :-- | - |\n| \\| | `d` |', 'a b\tc\n|\td'],
  ['| a<br/>b |\n| --- |', 'a b'],
  ['\n| a b | c |\n| d | e |', 'a b \t c \t\n\t d \t e'],
  ['> [!NOTE]\n> text', 'text'],
  ['a [link](http://x.y "t") ![picture](p.png) <u>under</u> $x^2$ &amp; H~2~O[^1]', 'a link  under  & H2O1'],
  ['[^1]: the note\n\n[ref]: http://x.y', 'the note'],
  [
    '```js\nlet x // # y\n```\n\n$$\nx\n$$\n\n<div class="a">\nseen <b>words</b>\n</div>',
    'let x // # y\n\nseen words',
  ],
  ['\n\n\n', ''],
])('of %j, people read %j', (markdown, text) => {
  expect(read(markdown)).toBe(text)
})

// Each copy has 20 characters, so the text has 200,000, far above the 4000 at which a part is
// closed.
test('a long text comes in parts that are the whole together', () => {
  const markdown = 'one *two*\n\n# Three\n\n'.repeat(10_000)
  expect([...readText(markdown, OPTIONS)].length).toBeGreaterThan(5)
  expect(read(markdown)).toBe('one two\n\nThree\n\n'.repeat(10_000).trimEnd())
})
