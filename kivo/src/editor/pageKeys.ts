import { countBefore } from '@quirelle/primitives'
import type { Content } from '../block/base/content'
import { keptColumn, offsetInColumn, setCursorOnLine } from '../block/base/lineMoves'
import type { Parent } from '../block/base/parent'
import type { TreeNode } from '../block/base/treeNode'
import type { Engine, ResolvedTextSelection, SelectionEndpoint } from '../engine'
import { caretAt } from '../inline/pagePosition'
import { getBlock } from '../page/getBlock'
import { middleOf, seenCaret } from '../selection/cursorCoords'
import { createTextSelectionState } from '../selection/state'
import { findScrollContainer } from '../utils/dom'
import { isOsx } from '../utils/platform'

/** Of the view's height: a few lines stay in sight. */
const PAGE = 0.875
/** In pixels, less than a line. */
const STEP = 12

type Place = Pick<SelectionEndpoint, 'block' | 'offset'>

let isDrawn = true

/**
 * Scrolls by a page, and takes the caret, or with Shift the end of the selection, along. The browser's own keys go from
 * line to line, and leave the caret behind at the first line that is a picture. On macOS these keys only scroll.
 */
export function moveByPage(kivo: Engine, event: KeyboardEvent, selection: ResolvedTextSelection): boolean {
  const direction = pageDirection(event)
  if (!direction) return false
  const { scrollPage } = kivo.editor
  const { anchor, focus } = selection
  const scroller = findScrollContainer(focus.block.domNode)
  if (!scrollPage || scroller === focus.block.domNode) return false
  event.preventDefault()
  event.stopPropagation()
  // A held key can repeat faster than pages are laid out, and the window would stand still until it is let go.
  if (event.repeat && !isDrawn) return true
  isDrawn = false
  requestAnimationFrame(() => {
    isDrawn = true
  })

  const view = scroller.getBoundingClientRect()
  const caret = seenCaret() ?? focus.block.domNode.getBoundingClientRect()
  const column = keptColumn(focus, caret)
  const { scrollTop } = scroller
  const distance = direction * PAGE * view.height
  scroller.scrollBy({ top: distance, behavior: 'instant' })
  const height = middleOf(caret) - (scroller.scrollTop - scrollTop)
  // At an end of the document the caret goes the rest of the way.
  const y = height + distance
  scrollPage.showWindowNow()
  // After a scroll without the caret, the view has to come back to it first.
  if (direction > 0 ? height > view.bottom : height < view.top) return true

  // A long line of code may reach out of the view.
  const x = Math.max(view.left, Math.min(column, view.right - 1))
  const isOnward = (place: Place): boolean => direction * compare(focus, place) > 0
  const [place, line] = placeNear(x, y, view, isOnward) ?? [
    placeBeside(scrollPage, direction, view, isOnward),
    y,
  ]
  if (!place) return true
  const { block, offset } = place
  if (event.shiftKey) kivo.editor.selection.setSelection(createTextSelectionState(anchor, { block, offset }))
  else setCursorOnLine(block, offset, line)
  return true
}

function pageDirection({ type, key, ctrlKey, metaKey, altKey }: KeyboardEvent): 1 | -1 | null {
  if (type !== 'keydown' || isOsx || ctrlKey || metaKey || altKey) return null
  return key === 'PageDown' ? 1 : key === 'PageUp' ? -1 : null
}

export const isPageMove = (event: KeyboardEvent): boolean => pageDirection(event) !== null

/** The place in a text that is seen in the column `x`, as near to the height `y` as there is one, and its height. */
function placeNear(
  x: number,
  y: number,
  { top, bottom, height }: DOMRect,
  isOnward: (place: Place) => boolean,
): [Place, number] | null {
  const start = Math.min(Math.max(y, top + STEP), bottom - STEP)
  for (let distance = 0; distance < height; distance += STEP)
    for (const line of new Set([start + distance, start - distance])) {
      const block = line > top && line < bottom ? textAt(x, line) : null
      const offset = block && offsetInColumn(block, x, line)
      if (block && offset !== null && isOnward({ block, offset })) return [{ block, offset }, line]
    }
  return null
}

/** The text that is seen at a height, also when the column runs beside it. */
function textAt(x: number, y: number): Content | null {
  let block: TreeNode | null | undefined = blockAt(x, y)
  while (block?.isParent() && !block.isScrollPage)
    block = block.find(
      countBefore(block.children, ({ domNode }) => domNode.getBoundingClientRect().bottom < y),
    )
  const box = block?.domNode.getBoundingClientRect()
  return block?.isContent() && box && isSeen(box) && holds(box, y) ? block : null
}

/**
 * The innermost block at a point that holds others or a text. Beside and below all blocks, the browser would
 * name the nearest.
 */
function blockAt(x: number, y: number): Parent | null {
  for (let node = caretAt(document, x, y)?.node ?? null; node; node = node.parentNode) {
    const block = node instanceof Element ? getBlock(node) : undefined
    if (block?.isParent() && holds(block.domNode.getBoundingClientRect(), y)) return block
  }
  return null
}

const holds = ({ top, bottom }: DOMRect, y: number): boolean => top <= y && y <= bottom

/**
 * Where no text is seen, the caret goes to the one before the picture or diagram that fills the view, or else behind it;
 * in the empty space below the document, to the last one.
 */
function placeBeside(
  page: Parent,
  direction: 1 | -1,
  { left, right, top, bottom }: DOMRect,
  isOnward: (place: Place) => boolean,
): Place | null {
  let filling = page
  for (let line = top + STEP; line < bottom && filling === page; line += STEP)
    filling = blockAt((left + right) / 2, line) ?? page
  for (const step of [-direction, direction]) {
    let text = step > 0 ? filling.firstContentInDescendant() : filling.lastContentInDescendant()
    while (text && !isSeen(text.domNode.getBoundingClientRect()))
      text = step > 0 ? text.nextContentInContext(true) : text.previousContentInContext(true)
    const place = text && { block: text, offset: step > 0 ? text.firstPlace : text.text.length }
    if (place && isOnward(place)) return place
  }
  return null
}

/** The source of a preview takes no room. */
const isSeen = ({ width }: DOMRect): boolean => width > 0

/** Above zero when `other` comes later in the document. */
function compare(place: Place, other: Place): number {
  if (place.block === other.block) return other.offset - place.offset
  const position = place.block.domNode.compareDocumentPosition(other.block.domNode)
  return position & Node.DOCUMENT_POSITION_FOLLOWING ? 1 : -1
}
