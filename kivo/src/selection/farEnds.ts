import { countBefore } from '@quirelle/primitives'
import type { SelectionEndpoint } from '../engine'
import { findContentDOM, getNodeAndOffset, type PagePosition, parentElementOf } from '../inline/pagePosition'
import { groupsInWindow, NEAR, openBundle } from '../page/groupBundles'
import { isSkippable, keepLaidOut, reportNear } from '../page/keepLaidOut'
import { caretRects } from './cursorCoords'
import { isBehindPreview } from './passSources'

/**
 * Where the browser's selection ends, in place of a real end that is further away: at the start or the end of an element,
 * also after that has been drawn anew.
 */
export interface StandIn {
  readonly node: Element
  readonly edge: 'start' | 'end'
  readonly end: SelectionEndpoint
}

/** Null for an end that the browser's selection has at its real place. */
export interface StandIns {
  readonly anchor: StandIn | null
  readonly focus: StandIn | null
}

export const positionOf = ({ node, edge }: Pick<StandIn, 'node' | 'edge'>): PagePosition => ({
  node,
  offset: edge === 'start' ? 0 : node.childNodes.length,
})

/** These hold nothing but parts. */
const BUNDLE = '.pk-bundle, .pk-passages'
/** What the browser can skip by itself: groups of blocks, and the items, rows and lines of a long one. */
const PART = `[style*="content-visibility"]:not(${BUNDLE}), .pk-code-piece, .pk-passage, .pk-html-part`
/** Among so few elements some may be out of sight, or not stand one below the other. */
const FEW = 20

/**
 * The browser lays out all that is selected, which takes seconds in a long document. So it gets no more
 * of a selection than lies near the window, or near its focus; the edges of that part stand in for ends
 * further away.
 */
export function standInsFor(
  anchor: SelectionEndpoint,
  focus: SelectionEndpoint,
  around: 'window' | 'focus',
): StandIns {
  const [from, to] = [linesAt(anchor), linesAt(focus)]
  const [root, part] = [to.closest('.pk-container'), to.closest(PART)]
  const isShort = part?.contains(from) && !part.querySelector(PART)
  if (!root || !part || from === to || isShort) return { anchor: null, focus: null }
  const isForward = isBefore(from, to)
  const [first, last] = isForward ? [from, to] : [to, from]
  const near = around === 'window' ? partsInWindow(root) : null
  const isNear = near && !isBefore(near.bottom, first) && !isBefore(last, near.top)
  const beside = partBeside(part, isForward ? 'previousElementSibling' : 'nextElementSibling') ?? part
  const [top, bottom] = isNear ? [near.top, near.bottom] : isForward ? [beside, part] : [part, beside]

  const [startsAt, endsAt] = isForward ? [anchor, focus] : [focus, anchor]
  const start: StandIn | null = isBefore(first, top)
    ? { node: top, edge: 'start', end: startsAt }
    : edgeOfSource(startsAt, endsAt, 'end')
  const end: StandIn | null = isBefore(bottom, last)
    ? { node: bottom, edge: 'end', end: endsAt }
    : edgeOfSource(endsAt, startsAt, 'start')
  return isForward ? { anchor: start, focus: end } : { anchor: end, focus: start }
}

/**
 * A source that hides behind its preview is never near the window, but would be laid out up to the edge where the selection
 * leaves it.
 */
function edgeOfSource(
  end: SelectionEndpoint,
  other: SelectionEndpoint,
  edge: StandIn['edge'],
): StandIn | null {
  const { block } = end
  if (block === other.block || !isBehindPreview(block)) return null
  const lines = linesAt(end)
  const beside = edge === 'start' ? lines.previousElementSibling : lines.nextElementSibling
  return beside?.matches('.pk-code-piece') ? { node: block.domNode, edge, end } : null
}

/** The part before or behind another one, which may stand in the next bundle. */
function partBeside(part: Element, side: 'previousElementSibling' | 'nextElementSibling'): Element | null {
  if (part[side]) return part[side]
  const bundle = part.parentElement?.matches(BUNDLE) ? part.parentElement[side] : null
  return (side === 'nextElementSibling' ? bundle?.firstElementChild : bundle?.lastElementChild) ?? null
}

/** The text that holds an end of the selection; of a long one, some of its lines. */
export function linesAt({ block, offset }: SelectionEndpoint): Element {
  const { node } = getNodeAndOffset(block.domNode, offset)
  return parentElementOf(node)?.closest('.pk-code-piece, .pk-passage') ?? block.domNode
}

/** Whether all of an element stands before another one. */
const isBefore = (element: Element, other: Element): boolean =>
  (element.compareDocumentPosition(other) & ~Node.DOCUMENT_POSITION_IMPLEMENTATION_SPECIFIC) ===
  Node.DOCUMENT_POSITION_FOLLOWING

/** The first and the last part near the window. */
function partsInWindow(root: Element): { readonly top: Element; readonly bottom: Element } | null {
  const groups = groupsInWindow(root, NEAR)
  const [first, last] = [groups[0], groups.at(-1)]
  if (!first || !last) return null
  return { top: innermostAt(first, -NEAR * innerHeight), bottom: innermostAt(last, (1 + NEAR) * innerHeight) }
}

function innermostAt(part: Element, y: number): Element {
  let element = part
  while (element.querySelector(PART)) {
    const inner = childAt(element, y)
    if (!inner) break
    const isEmpty = !inner.hasChildNodes()
    // After a jump the part may still be empty: the browser would take a selection of it for a caret.
    if (isEmpty) reportNear(inner)
    // Drawn, it may have another height, and others behind it.
    if (!isEmpty || !inner.hasChildNodes()) element = inner
  }
  return element
}

/** Of the elements in another one, that which reaches down to a height of the window. */
function childAt({ children }: Element, y: number): Element | undefined {
  const stacked =
    children.length > FEW
      ? children
      : [...children].filter((child) => child.getBoundingClientRect().height > 0)
  const index = countBefore(stacked, (child) => child.getBoundingClientRect().bottom <= y)
  return stacked[Math.min(index, stacked.length - 1)]
}

/** Far from the window the browser has no lines and letters to move the caret by, and drops what is typed. */
export function layOutAround(node: Node): void {
  let element = parentElementOf(node)
  if (!element || !findContentDOM(element) || isSeen(element)) return
  openBundle(element.closest<HTMLElement>('.pk-bundle'))
  for (; element; element = element.parentElement) if (isSkippable(element)) keepLaidOut(element)
}

/**
 * From the edge of a part, a key leads into the one beside it, or deletes there. Of one that is skipped the browser knows
 * nothing, and would go on in the next that it has laid out.
 */
export function layOutBeside(end: PagePosition): void {
  if (isCaretInWindow(end)) return
  for (let element = parentElementOf(end.node); element; element = element.parentElement)
    if (isSkippable(element))
      for (const part of [
        partBeside(element, 'previousElementSibling'),
        element,
        partBeside(element, 'nextElementSibling'),
      ])
        for (const skipped of [part?.parentElement, part]) if (isSkippable(skipped)) keepLaidOut(skipped)
}

function isCaretInWindow({ node, offset }: PagePosition): boolean {
  if (!parentElementOf(node)?.checkVisibility({ contentVisibilityAuto: true })) return false
  const range = document.createRange()
  range.setStart(node, offset)
  const [caret] = caretRects(range)
  return caret !== undefined && caret.bottom > 0 && caret.top < innerHeight
}

/** What is selected counts as visible wherever it is, but may be laid out with the next frame only. */
function isSeen(element: Element): boolean {
  const { top, bottom } = element.getBoundingClientRect()
  return bottom > 0 && top < innerHeight && element.checkVisibility({ contentVisibilityAuto: true })
}
