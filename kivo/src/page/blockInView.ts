import type { Parent } from '../block/base/parent'
import type { BlockNode, Engine } from '../engine'
import { getBlock } from './getBlock'
import { groupsInWindow } from './groupBundles'
import { itemPartsInWindow } from './itemGroups'

interface Found {
  readonly block: Parent
  /** Where the document and the block begin, from the top of the view. */
  readonly top: number
  readonly blockTop: number
}

/** What was found last in each document: it stays there while somebody types, and a search measures many blocks. */
const found = new WeakMap<Element, Found>()

/**
 * The first block that begins in the view; inside one that fills it, such as a long list, the first that does so there. Null
 * when no block is in view.
 */
export function blockInView(root: Element, view: DOMRect): BlockNode | null {
  const top = root.getBoundingClientRect().top - view.top
  const last = found.get(root)
  // Once it has been scrolled away, the browser would have to lay it out to measure it.
  if (last?.top === top && isStillFirst(last, view)) return last.block
  const block = firstOf(groupsInWindow(root), view)
  if (block) found.set(root, { block, top, blockTop: block.domNode.getBoundingClientRect().top - view.top })
  return block
}

function isStillFirst({ block: { domNode }, blockTop }: Found, view: DOMRect): boolean {
  const isThere = domNode.getBoundingClientRect().top - view.top === blockTop
  return blockTop >= 0 && isThere && domNode.isConnected && isInView(domNode, view)
}

function isInView(element: Element, view: DOMRect): boolean {
  const { top, bottom } = element.getBoundingClientRect()
  return bottom > view.top && top < view.bottom
}

/** Only groups in the view are opened: the browser would have to lay out the others. */
function firstOf(elements: readonly Element[], view: DOMRect): Parent | null {
  const isShown = (element: Element) => isInView(element, view)
  const blocks = elements
    .filter(isShown)
    .flatMap((element) => (getBlock(element) ? element : [...element.children].filter(isShown)))
    .flatMap((element) => getBlock(element) ?? [])
    .filter((block) => block.isParent())
  const first = blocks.find(({ domNode }) => domNode.getBoundingClientRect().top >= view.top)
  const filling = blocks[0]
  return first ?? (filling && firstOf(itemPartsInWindow(filling.domNode), view)) ?? filling ?? null
}

/** The top-level block nearest to a height in the window: also between two of them, beside them and below the last one. */
export function nearestBlock({ editor: { scrollPage } }: Engine, y: number): Parent | null {
  if (!scrollPage) return null
  const shown = groupsInWindow(scrollPage.domNode)
    .flatMap(({ children }) => [...children])
    .filter((element) => element.checkVisibility())
  const distances = shown.map((element) => {
    const { top, bottom } = element.getBoundingClientRect()
    return { block: getBlock(element), distance: Math.max(top - y, y - bottom) }
  })
  const nearest = distances.sort((a, b) => a.distance - b.distance)[0]?.block
  return nearest?.isParent() ? nearest : null
}
