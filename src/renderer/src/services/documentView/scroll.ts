import { avoidsMotion } from '../../util'

/** In pixels: a distance this short is jumped, not animated. */
const SHORT_DISTANCE = 6

const running = new WeakMap<Element, number>()

/** Scrolls an element to `to` within `duration` milliseconds. A later call takes over. */
export function animatedScrollTo(
  element: Element,
  to: number,
  duration: number,
  onEnd: () => void = () => {},
): void {
  cancelAnimationFrame(running.get(element) ?? 0)
  running.delete(element)
  const from = element.scrollTop
  const start = performance.now()
  const end = () => {
    running.delete(element)
    element.scrollTop = to
    onEnd()
  }
  const step = () => {
    const elapsed = performance.now() - start
    if (elapsed >= duration) return end()
    element.scrollTop = Math.floor(from + (to - from) * ease(elapsed / duration))
    running.set(element, requestAnimationFrame(step))
  }
  if (duration === 0 || Math.abs(to - from) <= SHORT_DISTANCE || avoidsMotion()) end()
  else running.set(element, requestAnimationFrame(step))
}

/** Quadratic, in and out. */
function ease(progress: number): number {
  return progress < 0.5 ? 2 * progress ** 2 : 1 - 2 * (1 - progress) ** 2
}
