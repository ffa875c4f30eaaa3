/*
 * These tests check the walk over parsed tokens, the texts and HTML made from it, and the parsing
 * and writing of colour styles. One source that mixes formats, a line break, links, an image,
 * emoji, an entity, an escape and an autolink goes through both the plain text and the HTML, so
 * their results can be compared piece by piece. The emoji names have to be loaded first, as
 * `:smile:` is expected as a picture.
 */
import { beforeAll, expect, test } from 'vitest'
import { loadEmojiNames } from '../utils/emoji'
import { colorSpanOpenTag, parseColorStyle } from './colorStyle'
import { parseInline } from './parseInline'
import { tokenEvents, tokensToInlineHtml, tokensToLabel, tokensToPlainText } from './projections'

beforeAll(loadEmojiNames)

const SOURCE = '**a & `b`**  \n[c *d*](e) x^2^ ![f](g) :smile: :none: &lt;\\* <h@i.jk>'

test('the text that a reader sees', () => {
  expect(tokensToPlainText(parseInline(SOURCE))).toBe('a & b c d x2 f 😄 :none: <* h@i.jk')
  expect(tokensToPlainText(parseInline('a\\\nb'), '\n')).toBe('a\nb')
  // Only tags that count as text show up: the unclosed `<b>` stays, the pair `<u>` gives just its
  // content, the comment nothing, and `<br>` one blank.
  expect(tokensToLabel(parseInline('a<br>b <b> <u>c</u> <!-- d -->'))).toBe('a b <b> c ')
})

test('a label as HTML keeps its emphasis and escapes its text', () => {
  expect(tokensToInlineHtml(parseInline(SOURCE))).toBe(
    '<strong>a &amp; <code>b</code></strong> c <em>d</em> x<sup>2</sup> f 😄 :none: &lt;* h@i.jk',
  )
})

test('a walk visits children between entering and leaving their token', () => {
  const steps = (descend?: () => boolean) =>
    Array.from(
      tokenEvents(parseInline('*a*'), descend),
      ({ token, exiting }) => (exiting ? '/' : '') + token.type,
    )
  expect(steps()).toEqual(['em', 'text', '/text', '/em'])
  // A token whose children are refused is still entered and left, so callers can rely on pairs.
  expect(steps(() => false)).toEqual(['em', '/em'])
})

// Names and values are trimmed and lowercased, and a later duplicate wins. One foreign property or
// an empty value makes the whole style null, not just that part.
test.each([
  [' COLOR : Red ; background-color:#FFF;', { color: 'red', backgroundColor: '#fff' }],
  ['color:red;color:blue', { color: 'blue', backgroundColor: null }],
  ['color:red;font-weight:bold', null],
  ['color:', null],
])('the colours of the style %j', (style, expected) => {
  expect(parseColorStyle(style)).toEqual(expected)
})

test('a colour span is written without blanks', () => {
  expect(colorSpanOpenTag({ color: 'red', backgroundColor: '#fff' })).toBe(
    '<span style="color:red;background-color:#fff">',
  )
})
