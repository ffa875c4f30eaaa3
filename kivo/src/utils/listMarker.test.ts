/*
 * Pins how list markers are read, written and matched against the list above. A bare letter can be
 * a letter or a roman numeral depending on the list's style, and several cases here guard that
 * ambiguity.
 */
import { describe, expect, test } from 'vitest'
import {
  continuesList,
  formatListMarker,
  type ListMarker,
  type ListStyle,
  minSpacesAfterMarker,
  outlineLevel,
  parseListMarker,
} from './listMarker'

const marker = (style: ListStyle, value: number, delimiter: ListMarker['delimiter'] = '.'): ListMarker => ({
  value,
  style,
  delimiter,
})

// Without a list style, a lone letter other than i is alphabetic, so "v." gives 22. Longer letter
// bodies are tried as roman numerals, which is why "ab." fails. Decimals stop at nine digits.
test.each<[string, ListStyle | undefined, ListMarker | null]>([
  ['IV.', undefined, marker('upper-roman', 4)],
  ['(a)', undefined, marker('lower-alpha', 1, '()')],
  ['3)', undefined, marker('decimal', 3, ')')],
  ['#.', undefined, marker('default', 1)],
  ['i.', undefined, marker('lower-roman', 1)],
  ['v.', undefined, marker('lower-alpha', 22)],
  ['v.', 'lower-roman', marker('lower-roman', 5)],
  ['1234567890.', undefined, null],
  ['ab.', undefined, null],
  ['(a', undefined, null],
  ['a', undefined, null],
  ['a.b.', undefined, null],
])('%s in a list of style %s', (text, style, expected) => {
  expect(parseListMarker(text, style)).toEqual(expected)
})

// A first "V." would be read as a letter, so 5 is written as 5 / 5 = 1, "I", five times. Letters
// wrap after 26, so 27 gives "a".
describe('a marker is written so that it is read the same', () => {
  test.each<[ListMarker, string, string]>([
    [marker('upper-roman', 5), 'IIIII.', 'V.'],
    [marker('upper-roman', 1), 'I.', 'I.'],
    [marker('lower-alpha', 27), 'a.', 'a.'],
    [marker('default', 7), '#.', '#.'],
    [marker('decimal', 3, '()'), '(3)', '(3)'],
  ])('%j', (written, first, later) => {
    expect(formatListMarker(written, 'first')).toBe(first)
    expect(formatListMarker(written)).toBe(later)
  })
})

test('initials and page numbers need two spaces to be numbers', () => {
  const spaces = [
    minSpacesAfterMarker(marker('upper-alpha', 1)),
    minSpacesAfterMarker(marker('upper-alpha', 1, ')')),
    minSpacesAfterMarker(marker('upper-roman', 1)),
    minSpacesAfterMarker(marker('upper-roman', 2)),
    minSpacesAfterMarker(marker('lower-alpha', 16), '5'),
    minSpacesAfterMarker(marker('lower-alpha', 16), 'a'),
  ]
  expect(spaces).toEqual([2, 1, 2, 1, 2, 1])
})

test('a list goes on with what its style can read', () => {
  // "i." also reads as the ninth letter, so it joins an alphabetic list, whereas "a." is no roman
  // numeral.
  expect(continuesList(marker('lower-alpha', 1), marker('lower-roman', 1))).toBe(true)
  expect(continuesList(marker('lower-roman', 1), marker('lower-alpha', 1))).toBe(false)
  expect(continuesList(marker('decimal', 1), marker('decimal', 2, ')'))).toBe(false)
})

test('an outline ends with its last level', () => {
  // Depths are clamped to 0 through 6.
  expect(outlineLevel(-1)).toBe(outlineLevel(0))
  expect(outlineLevel(9)).toBe(outlineLevel(6))
})
