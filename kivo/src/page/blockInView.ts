import type { BlockNode } from '../engine'
import { getBlock } from './getBlock'
import { groupsInWindow } from './groupBundles'
import { itemPartsInWindow } from './itemGroups'

/**
 * The first block that begins in the view; inside one that fills it, such as a long list, the first that does so there. Null
 * when no block is in view.
 */
export function blockInView(root: Element, view: DOMRect): BlockNode | null {
  return firstOf(groupsInWindow(root), view)
}

/** Only groups in the view are opened: the browser would have to lay out the others. */
function firstOf(elements: readonly Element[], view: DOMRect): BlockNode | null {
  const isInView = (element: Element): boolean => {
    const { top, bottom } = element.getBoundingClientRect()
    return bottom > view.top && top < view.bottom
  }
  const blocks = elements
    .filter(isInView)
    .flatMap((element) => (getBlock(element) ? element : [...element.children].filter(isInView)))
    .flatMap((element) => getBlock(element) ?? [])
    .filter((block) => block.isParent())
  const first = blocks.find(({ domNode }) => domNode.getBoundingClientRect().top >= view.top)
  const filling = blocks[0]
  return first ?? (filling && firstOf(itemPartsInWindow(filling.domNode), view)) ?? filling ?? null
}
