/*
 * Translates between a stored window geometry and a real window on the displays that exist now. On
 * the way in, broken numbers are replaced, a display is chosen, and size and position are limited
 * to its work area before the window is touched. On the way out, the normal bounds are read and
 * the display is worked out from them. Both ways choose the display through `displayFor`, which
 * needs at least one and throws without any.
 */
import type { DesktopWindow, Display, Rectangle } from 'shell'
import type { WindowGeometry } from '#common/applicationState/records'

/** A display as window placement sees it. */
export type Screen = Pick<Display, 'id' | 'workArea'>

type PlacedWindow = Pick<DesktopWindow, 'bounds' | 'normalBounds' | 'isMaximized' | 'maximize' | 'unmaximize'>

const MINIMUM = { width: 550, height: 350 }
const DEFAULT_BOUNDS: Rectangle = { x: 0, y: 0, width: 1200, height: 800 }

/** The area that two rectangles share. */
function overlap(a: Rectangle, b: Rectangle): number {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x)
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y)
  // Each side is negative when the rectangles lie apart in that direction. Without the limits, two
  // negative sides would multiply to a positive area.
  return Math.max(0, width) * Math.max(0, height)
}

/** The preferred display while it exists, else the one that shows most of the window, else the primary one. */
function displayFor(
  bounds: Rectangle,
  displays: readonly Screen[],
  preferredId: string | null,
  primaryId: string,
): Screen {
  const [nearest, ...others] = displays
  if (!nearest) throw new Error('No displays available')
  const preferred = displays.find((display) => display.id === preferredId)
  if (preferred) return preferred
  const shared = (display: Screen) => overlap(bounds, display.workArea)
  // Only a strictly larger share replaces the best so far, so on a tie the earlier display wins.
  const largest = others.reduce((best, other) => (shared(other) > shared(best) ? other : best), nearest)
  if (shared(largest) > 0) return largest
  return displays.find((display) => display.id === primaryId) ?? nearest
}

/** The geometry, moved and if necessary shrunk to fit the work area of a display that exists now. */
export function fitWindowGeometry(
  geometry: WindowGeometry,
  displays: readonly Screen[],
  primaryId: string,
): WindowGeometry {
  const stored = finiteBounds(geometry.normalBounds)
  const display = displayFor(stored, displays, geometry.displayId, primaryId)
  const area = display.workArea
  // The work area has the last word over the minimum: on one 500 wide, the window gets 500 and not
  // 550.
  const width = Math.min(area.width, Math.max(MINIMUM.width, stored.width))
  const height = Math.min(area.height, Math.max(MINIMUM.height, stored.height))
  // The inner limit keeps the right and bottom edges inside, the outer one the left and top. On an
  // area from 0 to 1440, a window 800 wide gets an x from 0 to 640. The size was limited first, so
  // this range cannot be reversed.
  const normalBounds = {
    x: Math.round(Math.max(area.x, Math.min(stored.x, area.x + area.width - width))),
    y: Math.round(Math.max(area.y, Math.min(stored.y, area.y + area.height - height))),
    width: Math.round(width),
    height: Math.round(height),
  }
  return { normalBounds, maximized: geometry.maximized, displayId: display.id }
}

/**
 * Replaces each broken number by itself: a width of NaN becomes 1200, while x, y and height stay
 * as stored.
 */
function finiteBounds(bounds: Rectangle): Rectangle {
  const orDefault = (name: keyof Rectangle) =>
    Number.isFinite(bounds[name]) ? bounds[name] : DEFAULT_BOUNDS[name]
  return { x: orDefault('x'), y: orDefault('y'), width: orDefault('width'), height: orDefault('height') }
}

/** Also a maximised window gets its normal bounds: those it returns to. */
export function applyWindowGeometry(
  window: PlacedWindow,
  geometry: WindowGeometry,
  displays: readonly Screen[],
  primaryId: string,
): void {
  const fitted = fitWindowGeometry(geometry, displays, primaryId)
  // The bounds are set while the window is not maximised, and maximising comes last, so that the
  // fitted bounds are those it returns to.
  if (window.isMaximized) window.unmaximize()
  window.bounds = fitted.normalBounds
  if (fitted.maximized) window.maximize()
}

export function captureWindowGeometry(
  window: PlacedWindow,
  displays: readonly Screen[],
  primaryId: string,
  previous?: WindowGeometry,
): WindowGeometry {
  const maximized = window.isMaximized
  // A maximised window keeps the normal bounds of the capture before; without one, the window's
  // own answer is taken.
  const normalBounds = maximized && previous ? previous.normalBounds : window.normalBounds
  // No display is preferred here: the one that shows most of the normal bounds is noted, even if
  // the window was stored with another.
  return { normalBounds, maximized, displayId: displayFor(normalBounds, displays, null, primaryId).id }
}
