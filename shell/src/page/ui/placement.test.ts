/*
 * Checks with plain numbers where menus open and when a pointer counts as heading for a submenu.
 */
import { describe, expect, test } from 'vitest'
import { isHeadingFor, placeAtPoint, placeBeside } from './placement'

const space = { width: 800, height: 600 }
const menu = { width: 200, height: 300 }

test.each([
  ['opens to the right and below', { x: 100, y: 100 }, { x: 100, y: 100 }],
  ['opens to the left and above in the far corner', { x: 790, y: 590 }, { x: 590, y: 290 }],
  ['moves where there is room on neither side', { x: 100, y: 299 }, { x: 100, y: 296 }],
])('a menu at a point %s', (_, point, place) => {
  expect(placeAtPoint(point, menu, space)).toEqual(place)
})

test('a submenu opens on the other side when the first has no room', () => {
  const item = { x: 500, y: 550, width: 180, height: 26 }
  // To the right, 680 + 200 passes 796, so x is 500 - 200; below, 545 + 300 does too, so y is 600
  // - 4 - 300.
  expect(placeBeside(item, menu, space, 5)).toEqual({ x: 300, y: 296 })
})

describe('a pointer on its way to a submenu', () => {
  const submenu = { x: 300, y: 100, width: 200, height: 200 }
  test.each([
    ['slantwise', { x: 200, y: 110 }, { x: 220, y: 130 }, true],
    ['too steeply', { x: 200, y: 110 }, { x: 205, y: 140 }, false],
    ['away from it', { x: 200, y: 110 }, { x: 190, y: 110 }, false],
  ])('%s', (_, from, to, expected) => {
    // Slantwise, a fifth of the way is gone: the triangle there reaches from 108 to 148, and 130
    // is inside.
    expect(isHeadingFor(submenu, from, to)).toBe(expected)
  })
})
