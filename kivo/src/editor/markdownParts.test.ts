/*
 * Reads long texts through `MarkdownParts` until nothing remains and compares the joined records
 * with those of a single `MarkdownToState` run, or with the source text. The texts are padded well
 * beyond 60,000 characters, since `MarkdownParts.of` returns null for shorter ones and nothing
 * would be split.
 */
import { expect, test } from 'vitest'
import { KIVO_DEFAULT_OPTIONS } from '../config/options'
import type { BlockState } from '../state/blockState'
import { JSONState } from '../state/jsonState'
import { MarkdownToState } from '../state/markdownToState'
import { MarkdownParts } from './markdownParts'

/**
 * One repetition has 37 characters, so 1000 of them make 37,000, more than a whole part.
 */
const filler = (lines: number): string => 'Some text that goes on for a while.\n\n'.repeat(lines)

/** Blocks that swallow a blank line and the heading behind it, or may look as if they did. */
const BLOCKS = [
  '```js\ncode\n\n# not a heading\n\n```',
  '<!-- comment\n\n# not a heading\n\n-->',
  '<pre>\n\n# not a heading\n\n</pre>',
  '$$\nx\n\n# not a heading\n\n$$',
  'text\n$$\nx\n\n# not a heading\n\n$$',
  '- item\n\n  ```\n  code\n\n# a heading after all',
  '> quote',
  '| a |\n|---|\n| b |',
  '    indented\n\n    # code',
  '```\n```',
]

test.each([
  ['a badge', '[![badge](a.svg)](b)', '', true],
  ['HTML that is open across parts', '<details>', '</details>\n\n> [!TIP]\n> b', true],
  ['a definition of the marker', '', '[!note]: /there', false],
])('with alerts and %s, parts are the records of the whole', (_, start, end, isInParts) => {
  const options = { ...KIVO_DEFAULT_OPTIONS, githubAlerts: true }
  const markdown = `${start}\n\n${filler(1000)}> [!NOTE]\n> a\n\n${filler(1000)}${end}`
  const parts = MarkdownParts.of(markdown, options)
  const records: BlockState[] = []
  while (parts && parts.remainder > 0) records.push(...parts.read())
  // Where `of` returns null the loop never runs and `records` stays empty, which is how the case
  // that must not be split is recognised.
  expect(records).toEqual(isInParts ? new MarkdownToState(options).generate(markdown) : [])
})

test.each(BLOCKS)('parts are the records of the whole around %j', (block) => {
  // A part ends at the first boundary behind 30,000 characters. Each round moves the block a little against that place.
  const above = `---\nfront: matter\n---\n\n${filler(800)}`
  for (let start = 29_960; start <= 30_000; start += 3) {
    // The run of `x` puts the block at offset `start` exactly: `above` has 29,623 characters, so
    // for 29,960 it takes 335 letters and two line feeds.
    const markdown = `${above}${'x'.repeat(start - above.length - 2)}\n\n${block}\n\n# Heading\n\n${filler(1000)}# End\n\n---\n\na\n\n---`
    const parts = MarkdownParts.of(markdown, KIVO_DEFAULT_OPTIONS)
    const records: BlockState[] = []
    let count = 0
    for (; parts && parts.remainder > 0; count++) records.push(...parts.read())
    // Makes sure that the text really was divided; a single part would equal the whole without
    // testing any boundary.
    expect(count).toBeGreaterThan(1)
    expect(records).toEqual(new MarkdownToState(KIVO_DEFAULT_OPTIONS).generate(markdown))
  }
})

test('blank lines stay as their author wrote them where one part ends and the next begins', () => {
  // These 120,000 characters have a line with one space before each place where a part may end, so
  // every cut falls right behind such a line.
  const markdown = 'Some text that goes on for a while.\n\n \n\n'.repeat(3000)
  const parts = MarkdownParts.of(markdown, KIVO_DEFAULT_OPTIONS)
  const records: BlockState[] = []
  while (parts && parts.remainder > 0) records.push(...parts.read())
  expect(new JSONState({ options: KIVO_DEFAULT_OPTIONS }, '').getSource(records)).toBe(markdown)
})
