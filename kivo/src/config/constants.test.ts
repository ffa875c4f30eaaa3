/*
 * Checks each address pattern against texts that it must accept and texts that it must refuse.
 */
import { expect, test } from 'vitest'
import { DATA_URL_REG, IMAGE_EXT_REG, URL_REG } from './constants'

test.each([
  [
    URL_REG,
    ['https://a.bc/d', 'HTTP://localhost:8080/a', 'http://[::1]/a', 'https://münchen.de/a'],
    ['https://a.bc', 'ftp://a.bc/d', 'a.bc/d'],
  ],
  [IMAGE_EXT_REG, ['a.PNG', 'a.jpg?b'], ['a.png#b', 'a.pngx']],
  [
    DATA_URL_REG,
    ['data:image/png;base64,iVBORw0K', 'data:image/svg+xml;a=b;base64,aa=='],
    ['data:image/png;base64,iVBORw0K '],
  ],
])('%s', (pattern, accepted, refused) => {
  // Comparing the filtered list with an empty one makes a failure show the very texts that were
  // misjudged.
  expect(accepted.filter((text) => !pattern.test(text))).toEqual([])
  expect(refused.filter((text) => pattern.test(text))).toEqual([])
})
