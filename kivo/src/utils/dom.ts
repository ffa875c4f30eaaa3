/** Whether text begins at the right: what stands before or behind it is mirrored then. */
export const isRightToLeft = (element: Element): boolean => getComputedStyle(element).direction === 'rtl'

/** How a short way is scrolled: at once for those who want nothing to move. */
export const shortScroll = (): ScrollBehavior =>
  matchMedia('(prefers-reduced-motion: reduce)').matches ? 'instant' : 'smooth'

/** The nearest element, from `node` upwards, that scrolls its content; `node` when only the page does. */
export function findScrollContainer(node: Element): Element {
  for (
    let element: Element | null = node;
    element && element !== document.body && element !== document.documentElement;
    element = element.parentElement
  ) {
    const { overflowY } = getComputedStyle(element)
    if (overflowY === 'auto' || overflowY === 'scroll') return element
  }
  return node
}
