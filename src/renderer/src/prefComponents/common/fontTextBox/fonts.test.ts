/*
 * Covers the pure font helpers without a page: reading a list, writing it and reading it back, and
 * putting the bundled font before the system's.
 */
import { expect, test } from 'vitest'
import { withBundledFonts } from './bundledFonts'
import { parseFontFamilies, serializeFontFamilies } from './fontFamilies'

test('a font-family list is read with its quotes, commas and gaps', () => {
  expect(parseFontFamilies(`Open Sans, "Font, With Comma",, 'PingFang SC' , sans-serif`)).toEqual([
    'Open Sans',
    'Font, With Comma',
    'PingFang SC',
    'sans-serif',
  ])
})

// The pattern at the end shows that `Sans-Serif` keeps its capitals and goes unquoted, while the
// name before it closes with a quote.
test('any name survives writing and reading, and a generic family gets no quotes', () => {
  const names = ['Say "Hi"', 'Back\\slash', "It's", 'Sans-Serif']
  const list = serializeFontFamilies(names)
  expect(parseFontFamilies(list)).toEqual(names)
  expect(list).toMatch(/", Sans-Serif$/)
})

test.each([
  [['Arial'], false, ['Open Sans', 'Arial']],
  [['Menlo'], true, ['DejaVu Sans Mono', 'Menlo']],
  [['Arial', 'Open Sans'], false, ['Arial', 'Open Sans']],
])('the bundled font is offered once beside %j', (system, onlyMonospace, offered) => {
  expect(withBundledFonts(system, onlyMonospace)).toEqual(offered)
})
