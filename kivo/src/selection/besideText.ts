import type { Content } from '../block/base/content'
import { CLASS_NAMES } from '../config/classNames'
import type { Engine, SelectionEndpoint } from '../engine'
import { findContentDOM } from '../inline/pagePosition'
import { getBlock } from '../page/getBlock'
import { isRightToLeft } from '../utils/dom'
import { lineBounds } from '../utils/range'
import { caretRects, showAtLineEnd } from './cursorCoords'
import { placeAtPoint } from './dom'
import { caretBesideMarks } from './hiddenMarks'
import { isBehindPreview } from './passSources'
import { comparePaths, contentPath, inOrder } from './state'
import { isTableCell } from './tableBlocks'

const TEXT = 'span.pk-content'
/** Words of the engine's own, which do nothing. */
const TITLES = `.pk-alert-title, .${CLASS_NAMES.PK_FOOTNOTE_INPUT}`
/** These act on a click themselves. */
const OWN_CLICKS = `[contenteditable="false"]:not(${TITLES}), input, button, a`

/** A press beside the texts, until the caret is where it leads. */
interface Press {
  readonly place: SelectionEndpoint
  readonly y: number
}

/**
 * A click beside a text, in the margins or between two blocks, leads into the line that is nearest, and to the end of it that
 * is. The browser would go by the order of the elements. It has to listen before those who read the selection.
 */
export function leadClicksIntoText(kivo: Engine): void {
  const { eventCenter, domNode } = kivo
  let press: Press | null = null
  /** Whether the first of several clicks was beside the texts: the others may only be because the text has moved. */
  let isBeside = false

  /** Once the browser has put its caret somewhere. */
  const settle = (): void => {
    const settled = press
    press = null
    if (!settled || !kivo.isBlockInDocument(settled.place.block) || !kivo.hasFocus()) return
    const { block, offset } = settled.place
    block.setCursor(offset, offset, true)
    showOnLine(settled.y)
  }

  eventCenter.attachDOMEvent(domNode, 'mousedown', (event: MouseEvent) => {
    press = null
    const { target, clientX: x, clientY: y, detail, shiftKey } = event
    if (kivo.isReadOnly || shiftKey || !(target instanceof Element)) return
    const isOutside = !findContentDOM(target) && !target.closest(OWN_CLICKS) && !isOnScrollBar(event)
    if (detail <= 1) isBeside = isOutside
    const element = target.closest(TITLES)?.parentElement ?? target
    const place = isOutside && isBeside ? placeInText(nearestText(element, x, y), x, y) : null
    if (!place) return
    // The menu of the right button is meant for what it is opened on.
    if (event.button === 2 && isSelected(kivo, place)) {
      event.preventDefault()
      return
    }
    const { block, offset } = place
    if (detail > 1) {
      event.preventDefault()
      const [start, end] = detail === 2 ? [offset, offset] : lineBounds(block.text, offset)
      block.setCursor(start, end, true)
    } else {
      press = { place, y }
      setTimeout(settle)
    }
  })
  for (const name of ['mousemove', 'contextmenu', 'mouseup'] as const)
    eventCenter.attachDOMEvent(document, name, settle, true)
}

function isSelected({ editor: { selection } }: Engine, place: SelectionEndpoint): boolean {
  const cell = place.block.closestBlock('table.cell')
  if (selection.tableContext) return isTableCell(cell) && selection.table.isSelected(cell)
  const ends = selection.getTextSelection()
  if (!ends || ends.isCollapsed) return false
  const [start, end] = inOrder(ends)
  const compare = (other: SelectionEndpoint) =>
    comparePaths(place.path, other.path) || place.offset - other.offset
  return compare(start) >= 0 && compare(end) <= 0
}

/** Where a line wraps, its end and the start of the next one are one place. */
function showOnLine(y: number): void {
  const selection = document.getSelection()
  const [end, start] = selection?.rangeCount ? caretRects(selection.getRangeAt(0)) : []
  if (selection && end && start && y < end.bottom) showAtLineEnd(selection)
}

/** The place in a text that is nearest to a point of the window. */
export function placeInText(text: Element | null, x: number, y: number): SelectionEndpoint | null {
  const block = getBlock(text)
  if (!text || !block?.isContent()) return null
  const { left, right, top, bottom } = text.getBoundingClientRect()
  const endpoint = (offset: number): SelectionEndpoint => ({ block, offset, path: contentPath(block) })
  const source = hiddenSourceAround(block)
  if (source) {
    const shown = source.getBoundingClientRect()
    return endpoint(x < shown.left + shown.width / 2 ? 0 : block.text.length)
  }
  const height = within(y, top, bottom, 1)
  // Beside a picture there is a place for the caret, of a pixel.
  const besidePlace = within(x, left, right, 2)
  const isPicture = document.elementFromPoint(besidePlace, height)?.closest(`.${CLASS_NAMES.PK_INLINE_IMAGE}`)
  const place = placeAtPoint(document, isPicture ? besidePlace : within(x, left, right, 1), height)
  if (place?.block === block)
    return endpoint(Math.max(caretBesideMarks(block, place.offset), block.firstPlace))
  const isAtStart = x < left !== isRightToLeft(text)
  return endpoint(isAtStart ? block.firstPlace : block.text.length)
}

/** The block of a source that is out of sight behind its preview. */
export const hiddenSourceAround = (text: Content): Element | null =>
  isBehindPreview(text) ? text.domNode.closest(`figure:not(.${CLASS_NAMES.PK_ACTIVE})`) : null

export const within = (value: number, start: number, end: number, inset: number): number =>
  Math.min(Math.max(value, start + inset), end - inset)

/** Above all the height counts: cells stand side by side. */
export function nearestText(element: Element, x: number, y: number): Element | null {
  if (element.matches(TEXT)) return element
  const holders = [...element.children].filter((child) => child.matches(TEXT) || child.querySelector(TEXT))
  let [nearest, least]: [Element | null, number] = [null, Number.POSITIVE_INFINITY]
  for (const child of holders) {
    if (child.getClientRects().length === 0) continue
    const { left, right, top, bottom } = child.getBoundingClientRect()
    const distance = 10_000 * outside(y, top, bottom) + outside(x, left, right)
    if (distance < least) [nearest, least] = [child, distance]
  }
  return nearest && nearestText(nearest, x, y)
}

export const outside = (value: number, start: number, end: number): number =>
  Math.max(0, start - value, value - end)

/** The browser reports a press on the scroll bar of an element as one on the element. */
export function isOnScrollBar({ target, offsetX, offsetY }: MouseEvent): boolean {
  if (!(target instanceof HTMLElement) || getComputedStyle(target).overflow === 'visible') return false
  // These sizes lack the fraction of a pixel that an element may have.
  return offsetX < 0 || offsetX >= target.clientWidth + 1 || offsetY >= target.clientHeight + 1
}
