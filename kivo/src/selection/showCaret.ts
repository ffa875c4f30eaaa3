import type { Content } from '../block/base/content'
import { findScrollContainer } from '../utils/dom'
import { focusRects } from './cursorCoords'

/** Scrolls as far as it takes to see the caret, or the end of the selection, as the browser does for its own moves. */
export function showCaret({ domNode }: Content): void {
  scrollToSee(domNode, focusRects().at(-1) ?? domNode.getBoundingClientRect())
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
