/*
 * Works out a window's next zoom factor from the page's present one and sends it to the page. A
 * missing window is ignored.
 */
import type { DesktopWindow } from 'shell'

const STEP = 0.125
const LARGEST = 2
const SMALLEST = 0.5

export function zoomIn(window: DesktopWindow | null | undefined): void {
  // Stops at the limit: 1.95 + 0.125 would be 2.075, so 2 is sent.
  if (window) sendZoom(window, Math.min(LARGEST, window.page.zoomFactor + STEP))
}

export function zoomOut(window: DesktopWindow | null | undefined): void {
  if (window) sendZoom(window, Math.max(SMALLEST, window.page.zoomFactor - STEP))
}

export function resetZoom(window: DesktopWindow | null | undefined): void {
  if (window) sendZoom(window, 1)
}

/** The page applies the factor and stores it. */
function sendZoom(window: DesktopWindow, factor: number): void {
  window.page.push('lv::window-zoom', factor)
}
