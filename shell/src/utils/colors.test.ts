/*
 * Checks that `parseColor` drops alpha parts, doubles short hex digits, rounds fractions and gives
 * null where no colour is found.
 */
import { expect, test } from 'vitest'
import { parseColor } from './colors'

test.each([
  ['#20304a', { r: 32, g: 48, b: 74 }],
  ['#20304aff', { r: 32, g: 48, b: 74 }],
  ['#fa0', { r: 255, g: 170, b: 0 }],
  ['rgb(1, 2, 3)', { r: 1, g: 2, b: 3 }],
  ['rgba(250 128.4 0 / 50%)', { r: 250, g: 128, b: 0 }],
  ['transparent', null],
  [undefined, null],
])('%s', (text, color) => {
  expect(parseColor(text)).toEqual(color)
})
