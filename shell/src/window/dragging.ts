import type { Rectangle } from '../desktop'
import type { Edge } from '../transport/pageReports'

/** The bounds of a window after the pointer has dragged one of its edges, or all of it, from where they were. */
export function draggedBounds(
  start: Rectangle,
  edge: Edge | null,
  x: number,
  y: number,
  minimum: { readonly width: number; readonly height: number },
): Rectangle {
  if (!edge) return { ...start, x: start.x + x, y: start.y + y }
  const grown = (side: string, opposite: string, distance: number) =>
    edge.includes(side) ? distance : edge.includes(opposite) ? -distance : 0
  const width = Math.max(minimum.width, start.width + grown('e', 'w', x))
  const height = Math.max(minimum.height, start.height + grown('s', 'n', y))
  return {
    // The edge across from the dragged one stays where it is.
    x: edge.includes('w') ? start.x + start.width - width : start.x,
    y: edge.includes('n') ? start.y + start.height - height : start.y,
    width,
    height,
  }
}
