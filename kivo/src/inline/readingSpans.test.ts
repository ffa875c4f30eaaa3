/*
 * Source is turned into the spans that a reader sees, and a selection in source offsets into the
 * seen text. Emoji names are loaded first, because an unknown name is shown as its source.
 */
import { beforeAll, expect, test } from 'vitest'
import { loadEmojiNames } from '../utils/emoji'
import { parseInline } from './parseInline'
import { readingSpans, selectedReadingText } from './readingSpans'

beforeAll(loadEmojiNames)

const spansOf = (text: string) => readingSpans(parseInline(text))

test.each([
  ['Hello **world** &amp; team.', 'Hello world & team.'],
  ['[*a* link](b "c") and <http://d.e>', 'a link and http://d.e'],
  ['`a\nb` :smile: :nothing:\\\n*c\\\\*', 'a b 😄 :nothing:\nc\\'],
  ['a<br>b</i> ![x](y) $z$ <u>v</u>', 'a\nb</i>   '],
  ['[](empty) ends  ', '[](empty) ends'],
])('%j reads %j', (source, expected) => {
  const spans = spansOf(source)
  expect(spans.map(({ text }) => text).join('')).toBe(expected)
  // Only spans as long as their source match it character by character; `&` for `&amp;` is left
  // out. Line feeds count as blanks, since code shows them so.
  for (const { text, start, end } of spans)
    if (text.length === end - start)
      expect(source.slice(start, end).replace(/\n/g, ' ')).toBe(text.replace(/\n/g, ' '))
})

test('selected text is what is seen of it; with a picture or a formula in it there is none', () => {
  const source = 'Hello **world** &amp; $x$'
  const spans = spansOf(source)
  // Offset 18 lies inside `&amp;`, which spans 16 to 21 and is taken whole, while `Hello ` is cut
  // at 1.
  expect(selectedReadingText(spans, 1, 18)).toBe('ello world &')
  expect(selectedReadingText(spans, 0, source.length)).toBe('')
})
