import type { Content } from '../block/base/content'
import { findScrollContainer } from '../utils/dom'
import { focusRects } from './cursorCoords'

/** Scrolls as far as it takes to see the caret, or the end of the selection, as the browser does for its own moves. */
export function showCaret({ domNode }: Content): void {
  const caret = focusRects().at(-1) ?? domNode.getBoundingClientRect()
  scrollToSee(domNode, caret)
  // Wide tables and code scroll sideways by themselves.
  const page = findScrollContainer(domNode)
  for (let box: Element | null = domNode; box && box !== page; box = box.parentElement) {
    if (box.scrollWidth <= box.clientWidth) continue
    const { left, right } = box.getBoundingClientRect()
    box.scrollBy({
      left: Math.min(caret.left - left, Math.max(0, caret.right - right)),
      behavior: 'instant',
    })
  }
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
