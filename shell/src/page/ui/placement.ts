import type { Point } from '../../overlay/drawn'

export interface Size {
  readonly width: number
  readonly height: number
}

export interface Box extends Point, Size {}

/** What menus keep free at the edges of the window. */
export const MARGIN = 4

/** Where a menu opens at a point: below and to the right of it, or where there is room. */
export function placeAtPoint(point: Point, size: Size, space: Size): Point {
  return {
    x: fit(point.x, point.x - size.width, size.width, space.width),
    y: fit(point.y, point.y - size.height, size.height, space.height),
  }
}

/** Where a menu opens below the title of a bar. */
export function placeBelow(title: Box, size: Size, space: Size): Point {
  const right = title.x + title.width
  return { x: fit(title.x, right - size.width, size.width, space.width), y: title.y + title.height }
}

/** Where a submenu opens: beside its item, with its first item on the same line. `inset` is the menu's upper padding. */
export function placeBeside(item: Box, size: Size, space: Size, inset: number): Point {
  const right = item.x + item.width
  return {
    x: fit(right, item.x - size.width, size.width, space.width),
    y: fit(item.y - inset, space.height - MARGIN - size.height, size.height, space.height),
  }
}

/**
 * The first of two positions at which the length fits; if neither does, the nearest to the first that the space allows.
 */
function fit(first: number, second: number, length: number, space: number): number {
  const hasRoom = (start: number) => start >= MARGIN && start + length <= space - MARGIN
  if (hasRoom(first)) return first
  if (hasRoom(second)) return second
  return Math.max(MARGIN, Math.min(first, space - MARGIN - length))
}

/**
 * Whether a pointer that has gone from one point to the next is on its way to a submenu: inside the triangle of the
 * first point and the submenu's near side.
 */
export function isHeadingFor(submenu: Box, from: Point, to: Point): boolean {
  const isRight = submenu.x >= from.x
  const edge = isRight ? submenu.x : submenu.x + submenu.width
  const whole = edge - from.x
  const gone = to.x - from.x
  if (whole === 0 || gone === 0 || Math.sign(whole) !== Math.sign(gone) || Math.abs(gone) > Math.abs(whole)) {
    return false
  }
  const share = gone / whole
  const upper = from.y + (submenu.y - from.y) * share
  const lower = from.y + (submenu.y + submenu.height - from.y) * share
  return to.y >= upper && to.y <= lower
}
