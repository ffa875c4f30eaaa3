/*
 * Checks zooming by the wheel and fitting into a viewport as plain arithmetic, without a page.
 */
import { expect, test } from 'vitest'
import { fitScale, IDENTITY, wheelZoomFactor, zoomAt } from './zoomPan'

/**
 * The pointer is 150 pixels right of the centre and 80 below it, so a scale of 16 moves the
 * content by 150 * (1 - 16) = -2250 and 80 * (1 - 16) = -1200.
 */
const turn = (deltas: readonly number[]) =>
  deltas.reduce(
    (state, deltaY) => zoomAt(state, wheelZoomFactor({ deltaY, ctrlKey: false }), 550, 380, 400, 300),
    IDENTITY,
  )

test.each([
  ['stops at the largest scale', [-9000], { scale: 16, x: -2250, y: -1200 }],
  ['stops at the smallest scale', [9000], { scale: 0.1, x: 135, y: 72 }],
  ['comes back in any steps', [-600, 200, 200, 200], IDENTITY],
])('the wheel keeps the point under the pointer and %s', (_, deltas, { scale, x, y }) => {
  expect(turn(deltas)).toEqual({ scale: expect.closeTo(scale), x: expect.closeTo(x), y: expect.closeTo(y) })
})

test.each([
  [100, 50, 1],
  [1600, 600, 0.5],
  [400, 2400, 0.25],
  [0, 0, 1],
])('content of %i by %i fits into 800 by 600 at %d', (width, height, scale) => {
  expect(fitScale({ width, height }, { width: 800, height: 600 })).toBe(scale)
})
