/*
 * Checks window placement with plain objects in place of real displays and windows: first how
 * stored bounds are fitted to a screen, then that normal bounds survive being applied and captured
 * while maximised.
 */
import { expect, test } from 'vitest'
import { applyWindowGeometry, captureWindowGeometry, fitWindowGeometry } from './windowGeometry'

/**
 * The second screen lies to the left of the first, hence its negative x.
 */
const screens = [
  { id: '1', workArea: { x: 0, y: 25, width: 1440, height: 875 } },
  { id: '2', workArea: { x: -1600, y: 0, width: 1600, height: 1000 } },
]

// Rows hold the stored bounds and display, then the expected ones. In the fifth, the second screen
// shares 500 × 600 with the window and the first only 300 × 575, so the second is chosen and x
// becomes 0 - 800 = -800.
test.each([
  ['far off any screen', [99999, -99999, 800, 600], '7', [640, 25, 800, 600], '1'],
  ['on the second screen', [-1500, 50, 1000, 800], '2', [-1500, 50, 1000, 800], '2'],
  ['larger than the screen', [0, 0, 5000, 5000], '1', [0, 25, 1440, 875], '1'],
  ['too small', [100, 100, 300, 200], null, [100, 100, 550, 350], '1'],
  ['mostly on the second screen', [-500, 0, 800, 600], null, [-800, 0, 800, 600], '2'],
  ['with a broken width', [10.4, 30.5, Number.NaN, 600], '1', [10, 31, 1200, 600], '1'],
] as const)('a window %s is put wholly on a screen', (_, stored, displayId, expected, chosen) => {
  const fitted = fitWindowGeometry(geometryOf(stored, displayId), screens, '1')
  expect(fitted).toEqual(geometryOf(expected, chosen))
})

test('a maximised window keeps the bounds that it returns to', () => {
  const window = {
    isMaximized: false,
    bounds: { x: 0, y: 0, width: 0, height: 0 },
    // Follows `bounds` even while maximised, so the later capture can get the old bounds only from
    // `previous`.
    get normalBounds() {
      return this.bounds
    },
    maximize() {
      this.isMaximized = true
    },
    unmaximize() {
      this.isMaximized = false
    },
  }
  const maximized = { ...geometryOf([40, 60, 875, 700], '1'), maximized: true }
  applyWindowGeometry(window, maximized, screens, '1')
  expect(captureWindowGeometry(window, screens, '1')).toEqual(maximized)
  window.bounds = { x: 0, y: 25, width: 1440, height: 875 }
  expect(captureWindowGeometry(window, screens, '1', maximized)).toEqual(maximized)
  window.unmaximize()
  // Once the window is no longer maximised, `previous` is ignored.
  expect(captureWindowGeometry(window, screens, '1', maximized).normalBounds).toBe(window.bounds)
})

function geometryOf(bounds: readonly [number, number, number, number], displayId: string | null) {
  const [x, y, width, height] = bounds
  return { normalBounds: { x, y, width, height }, maximized: false, displayId }
}
