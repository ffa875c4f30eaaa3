/*
 * Checks how labels split at their access key, including a doubled ampersand and one that marks no
 * letter.
 */
import { expect, test } from 'vitest'
import { parseMenuLabel } from './menuLabel'

test.each([
  ['&File', '', 'F', 'ile'],
  ['Save &As…', 'Save ', 'A', 's…'],
  ['Research && Development', 'Research & Development', '', ''],
  ['Salt & Pepper', 'Salt & Pepper', '', ''],
])('%s', (label, before, accessKey, after) => {
  expect(parseMenuLabel(label)).toEqual({ before, accessKey, after })
})
