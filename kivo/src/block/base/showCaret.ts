import { getCursorCoords } from '../../selection/cursorCoords'
import { findScrollContainer } from '../../utils/dom'
import type { Content } from './content'

/** Scrolls as far as it takes to see the caret, as the page does for its own moves of the caret. */
export function showCaret({ domNode }: Content): void {
  const caret = getCursorCoords() ?? domNode.getBoundingClientRect()
  const scroller = findScrollContainer(domNode)
  const isPage = scroller === domNode
  const { top, bottom } = isPage ? { top: 0, bottom: window.innerHeight } : scroller.getBoundingClientRect()
  const distance = Math.min(0, caret.top - top) + Math.max(0, caret.bottom - bottom)
  if (distance)
    (isPage ? document.scrollingElement : scroller)?.scrollBy({ top: distance, behavior: 'instant' })
}
