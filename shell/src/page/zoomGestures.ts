import type { Report } from './index'

/** Reports the wheel with Ctrl, and the pinch that arrives as the same. The browser would zoom all windows at once. */
export function reportZoomGestures(report: Report): void {
  const refuseZoom = (event: WheelEvent) => {
    if (!event.ctrlKey) return
    event.preventDefault()
    if (event.deltaY !== 0) report('zoomGesture', event.deltaY < 0 ? 'in' : 'out')
  }
  window.addEventListener('wheel', refuseZoom, { passive: false, capture: true })
}
