/*
 * Checks the page for each window type: a missing or unknown category leads to the general one.
 */
import { expect, test } from 'vitest'
import { parseSettingsPage } from './router'

test.each([
  ['settings/images', '/preference/images'],
  ['settings', '/preference/general'],
  ['settings/spelling', '/preference/general'],
])('a window of the type %s opens on %s', (type, path) => {
  expect(parseSettingsPage(type)).toBe(path)
})
