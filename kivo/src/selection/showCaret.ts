import type { Content } from '../block/base/content'
import { findScrollContainer } from '../utils/dom'
import { getCursorCoords } from './cursorCoords'

/** Scrolls as far as it takes to see the caret, as the browser does for its own moves of the caret. */
export function showCaret({ domNode }: Content): void {
  scrollToSee(domNode, getCursorCoords() ?? domNode.getBoundingClientRect())
}

/** Scrolls what holds the element until a stretch of the window is seen; of one that is too high, the top. */
export function scrollToSee(
  domNode: Element,
  stretch: { readonly top: number; readonly bottom: number },
): void {
  const scroller = findScrollContainer(domNode)
  const isPage = scroller === domNode
  const { top, bottom } = isPage ? { top: 0, bottom: window.innerHeight } : scroller.getBoundingClientRect()
  const distance = Math.min(stretch.top - top, Math.max(0, stretch.bottom - bottom))
  if (distance)
    (isPage ? document.scrollingElement : scroller)?.scrollBy({ top: distance, behavior: 'instant' })
}
