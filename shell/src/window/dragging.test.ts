/*
 * Checks draggedBounds against a table of drags that all begin at the same rectangle.
 */
import { expect, test } from 'vitest'
import type { Edge } from '../transport/pageReports'
import { draggedBounds } from './dragging'

const start = { x: 100, y: 200, width: 600, height: 400 }

// In the last row 600 - 900 is below the minimum, so the width becomes 200 and the left edge stops
// at 100 + 600 - 200 = 500.
test.each<[string, Edge | null, number, number, number[]]>([
  ['the whole window moves', null, 30, -20, [130, 180, 600, 400]],
  ['the right edge takes the width', 'e', 30, 99, [100, 200, 630, 400]],
  ['the left edge takes the place too', 'w', 30, 99, [130, 200, 570, 400]],
  ['a corner takes both', 'nw', -10, -20, [90, 180, 610, 420]],
  ['the far edge stays at the smallest size', 'nw', 900, 900, [500, 400, 200, 200]],
])('%s', (_, edge, x, y, [left, top, width, height]) => {
  expect(draggedBounds(start, edge, x, y, { width: 200, height: 200 })).toEqual({
    x: left,
    y: top,
    width,
    height,
  })
})
