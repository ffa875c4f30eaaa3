/*
 * Checks fitting and centring against one made-up display that is lower than the windows asked
 * for.
 */
import type { Display } from 'shell'
import { expect, test } from 'vitest'
import { centerWindowOptions, fitWindowOptions } from './windowOptions'

test('a new window is no larger than a small display', () => {
  const area = { x: 0, y: 0, width: 1280, height: 600 }
  const display: Display = { id: '1', bounds: area, workArea: area, scale: 1.5, primary: true }
  const desktop = { displayNearestToPointer: () => display }
  expect(fitWindowOptions(desktop, { width: 1200, height: 800 })).toEqual({ width: 1200, height: 600 })
  const centered = centerWindowOptions(desktop, { width: 950, height: 650 })
  // The height is cut from 650 to 600 before centring, so y is 0 and x is (1280 - 950) / 2 = 165.
  expect(centered).toEqual({ x: 165, y: 0, width: 950, height: 600 })
})
