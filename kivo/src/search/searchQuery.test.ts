/*
 * Tables of cases check three things: search in a plain text, search in what a reader sees of
 * Markdown, and the filling in of a replacement. In the first two tables one string with braces is
 * both input and expectation. Stripped of its braces it is the text to search, and the matches
 * found in that are marked with braces again for the comparison. No searched text can therefore
 * hold a brace of its own.
 */
import { describe, expect, test } from 'vitest'
import { parseInline } from '../inline/parseInline'
import { readingSpans } from '../inline/readingSpans'
import { matchReadingSpans } from './readingMatches'
import { buildRegexValue } from './replacement'
import { SearchQuery } from './searchQuery'

const WORD = { isWholeWord: true }
const REGEXP = { isRegexp: true }

/** The text with the matches in braces. */
function mark(text: string, matches: readonly { start: number; end: number }[]): string {
  let result = ''
  let position = 0
  // Matches have to come in order and without overlap, as each slice begins where the match before
  // it ended. One without width leaves an empty pair: "b*" on "ab" matches at 0, from 1 to 2 and
  // at 2, which gives "{}a{b}{}".
  for (const { start, end } of matches) {
    result += `${text.slice(position, start)}{${text.slice(start, end)}}`
    position = end
  }
  return result + text.slice(position)
}

describe('a query finds', () => {
  test.each<[string, string, string, ConstructorParameters<typeof SearchQuery>[1]?]>([
    ['letters of both cases', 'apple', '{Apple} and {apple}'],
    ['the capitals of a dotted and a dotless letter', 'izmir, ığdır', '{İzmir, Iğdır}; {İZMİR, IĞDIR}'],
    ['letters of one case when asked to', 'apple', 'Apple and {apple}', { isCaseSensitive: true }],
    ['literal text', 'a.b$', '{a.b$} aXb$'],
    ['dates and blanks that look the same', '15. May 1 000', '{15\\. May 1\u00a0000} {15. May 1 000}'],
    ['apostrophes of either form', "l'eau", "{l'eau} {l’eau}"],
    ['one form alone', "'", "l{'}eau l’eau"],
    ['signs that are no marks', 'a_b*', '{a\\_b\\*} {a_b*} a*b*'],
    ['what an expression means', 'a.b', '{a.b} {aXb}', REGEXP],
    ['whole words', 'cat', 'a {cat} in a category, {cat}', WORD],
    ['whole words of any script', 'кот', '{кот} и котёнок, {кот}', WORD],
    ['no word that an accent or a digit goes on', 'cafe', 'cafe\u0301 cafe1 {cafe}', WORD],
    ['whole words with signs at their ends', 'c++', '{c++}, abc++', WORD],
    ['the alternative that is a whole word', 'cat|category', '{category}', { ...WORD, ...REGEXP }],
    ['whole words by an expression in the older syntax', 'é\\-b', '{é-b} éé-b é-bé', { ...WORD, ...REGEXP }],
    ['words of any script by an expression', '\\b\\w+šk\\b|[\\w]+ū\\w', '{vyšk} višky, {tūk}; {кūт}', REGEXP],
    ['those by one in the older syntax', '\\w+\\-[\\w-.]+', '{šū-lė.ž}, b', REGEXP],
    ['nothing for an expression with a mistake', '(', '()', REGEXP],
    ['letters whose accents are characters of their own', 'größe', '{gro\u0308ße} {Größe}'],
    ['no letter without its accent', 'e', 'e\u0301 {e}'],
    ['the whole character by an expression', 'e', '{e\u0301} {e}', REGEXP],
    ['no half of an end of line', '\n', 'a\r\nb{\n}'],
    ['places without width', 'b*', '{}a{b}{}', REGEXP],
  ])('%s', (_, value, expected, options) => {
    const text = expected.replace(/[{}]/g, '')
    const matches = new SearchQuery(value, options).matchString(text)
    // A match carries its index and its text but no end, so the end is the index plus the length.
    expect(
      mark(
        text,
        matches.map(({ index, match }) => ({ start: index, end: index + match.length })),
      ),
    ).toBe(expected)
  })
})

// The places found are those in the source: "r&d" covers the seven characters of "R&amp;D". Unlike
// above, "b*" gives no empty matches here.
test.each<[string, string, string, ConstructorParameters<typeof SearchQuery>[1]?]>([
  ['text across marks', 'hello world', '{Hello **world}** &amp; team'],
  ['the whole source of a character', 'r&d', '{R&amp;D}'],
  ['no address of a link', 'b', '[a](b) {b}'],
  ['nothing across a picture', 'a  c', 'a ![b](b) c'],
  ['the start of a paragraph only at its start', '^a', '$x$a', REGEXP],
  ['the end of a paragraph only at its end', 'a$', 'a$x$ {a}', REGEXP],
  ['nothing without width', 'b*', 'a{b}', REGEXP],
])('a reader finds %s', (_, value, expected, options) => {
  const text = expected.replace(/[{}]/g, '')
  const matches = matchReadingSpans(readingSpans(parseInline(text)), new SearchQuery(value, options))
  expect(mark(text, matches)).toBe(expected)
})

// A number takes as many digits as there are groups for: with one group that caught "1", "$12" is
// "$1" and a literal 2, and "$3" stays as written. A group that took no part gives nothing.
test.each([
  ['cat([0-9]+)', 'cat10', 'dog$1', 'dog10'],
  ['cat([0-9]+)', 'cat1', '$0-$12-$3', 'cat1-12-$3'],
  ['(a)|(b)', 'a', '<$2>', '<>'],
  ['a', 'a', '$$ $& \\$0', '$$ $& \\$0'],
])('%s on %s replaced by %s gives %s', (value, text, replacement, expected) => {
  // Only the first match counts; without one, the comparison below fails on undefined.
  const [match] = new SearchQuery(value, REGEXP).matchString(text)
  expect(match && buildRegexValue(match, replacement)).toBe(expected)
})
