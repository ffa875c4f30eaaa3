/*
 * Checks that headings read from a Markdown text carry the right content and source offset, and
 * that an anchor leads to the line its heading starts on. In the table, caret signs mark the
 * expected offsets and are taken out before the text is read.
 */
import { expect, test } from 'vitest'
import { KIVO_DEFAULT_OPTIONS } from '../config/options'
import { offsetOfAnchor, readOutline } from './sourceOutline'

function outlineOf(markdown: string) {
  const reading = readOutline(markdown, KIVO_DEFAULT_OPTIONS)
  // Stepped by hand, since a for...of loop would discard the value that the generator returns at
  // its end.
  let step = reading.next()
  while (!step.done) step = reading.next()
  return step.value.map(({ item, offset }) => [item.content, offset])
}

/** Each heading begins at a caret sign. */
test.each([
  ['both kinds', '‸# a\n\ntext\n\n‸b\nc\n---\n\n‸   ### d', ['a', 'b c', 'd']],
  ['front matter', '---\ntitle: x\n# note\n---\n‸# a\n', ['a']],
  ['code, quotes and lists', '~~~\n```\n# no\n~~~\n> # no\n\n- # no\n\n#no\n\n‸# a\n\n\n', ['a']],
  ['a definition above and a reference within', '[v]: /url\n‸[v] *one*\n===\n', ['v one']],
  ['lone returns', 'text\r\r‸# a\rtext\n‸# b\n', ['a', 'b']],
  ['a text that is read in parts', `‸# a\n\n${'word '.repeat(5000)}\n\n`.repeat(5), Array(5).fill('a')],
])('headings of a source with %s', (_, marked, contents) => {
  // Every earlier sign shifts a position by one, so the count of signs before it is subtracted:
  // signs at 0 and 12 stand for offsets 0 and 11.
  const offsets = Array.from(marked.matchAll(/‸/g), ({ index }, before) => index - before)
  expect(outlineOf(marked.replaceAll('‸', ''))).toEqual(contents.map((text, at) => [text, offsets[at]]))
})

test('an anchor leads to its heading in the source, also within a quote', () => {
  const markdown = '---\na: b\n---\n\n# Usage\n\n> text\n>\n> ## Usage\n\n## Tea & cake\n'
  const lineAt = (anchor: string) => {
    const offset = offsetOfAnchor(markdown, anchor, KIVO_DEFAULT_OPTIONS)
    return offset === null ? null : markdown.slice(offset).split('\n')[0]
  }
  expect(['usage', 'usage-1', 'tea--cake', 'none'].map(lineAt)).toEqual([
    '# Usage',
    '> ## Usage',
    '## Tea & cake',
    null,
  ])
})
