import { EVENT_KEYS } from '../../config/constants'
import type { SelectionEndpoint } from '../../engine'
import { caretAt, getNodeAndOffset } from '../../inline/pagePosition'
import { layOutLines } from '../../page/keepLaidOut'
import {
  caretRects,
  focusRects,
  isBelow,
  middleOf,
  seenCaret,
  showAtLineEnd,
  showAtLineStart,
} from '../../selection/cursorCoords'
import { placeAtPoint, resolveEndpoint } from '../../selection/dom'
import { behindIndentation, caretBesideMarks } from '../../selection/hiddenMarks'
import { scrollToSee, showCaret } from '../../selection/showCaret'
import { isRightToLeft } from '../../utils/dom'
import { lastGraphemeLength } from '../../utils/grapheme'
import type { Content } from './content'

const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/

type Place = Pick<SelectionEndpoint, 'block' | 'offset'>
type Direction = 'backward' | 'forward'

/**
 * The column that is kept from line to line, by a caret or the end of a selection that is seen at `seen`. From the start of
 * a line it leads to the starts of others, however far they are set in.
 */
export function keptColumn({ block, offset }: Place, seen: DOMRect | null): number {
  const measure = (): number => {
    const lineStart = isRightToLeft(block.domNode) ? Infinity : -Infinity
    const isAtStart =
      !seen || offset <= block.firstPlace || offset === offsetInColumn(block, lineStart, middleOf(seen))
    return isAtStart ? lineStart : seen.left
  }
  return block.scrollPage?.caretColumn.keep(measure) ?? measure()
}

/** Whether a key leads by a line up or down. */
export const isLineKey = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean =>
  (key === EVENT_KEYS.ArrowUp || key === EVENT_KEYS.ArrowDown) && !ctrlKey && !altKey && !metaKey

/**
 * With Shift, moves the end of the selection to the next line, in whichever text that is; without, the caret, which leaves the
 * selection there. The browser knows the lines, but not our column.
 */
export function moveSelectionByLine(event: KeyboardEvent, end: Place): void {
  const selection = document.getSelection()
  const x = keptColumn(end, seenCaret())
  const [first, last = first] = focusRects()
  if (!selection || !first || !last) return
  event.preventDefault()
  const isForward = event.key === EVENT_KEYS.ArrowDown
  const isAtWrap = isBelow(last, first) && end.offset < end.block.text.length
  const isLineEnd = isAtWrap && Math.abs(first.left - x) < Math.abs(last.left - x)
  const line = isLineEnd ? first : last
  // Where a line wraps, the browser may take the end of one for the start of the next, and the other way round.
  if (isAtWrap) selection.modify('extend', isLineEnd ? 'backward' : 'forward', 'character')
  selection.modify(event.shiftKey ? 'extend' : 'move', isForward ? 'forward' : 'backward', 'line')

  const reached = selection.focusNode && resolveEndpoint(selection.focusNode, selection.focusOffset)
  const places = focusRects()
  const next = isForward
    ? places.find((place) => isBelow(place, line))
    : places.findLast((place) => isBelow(line, place))
  // In the first and the last line of the document, the browser has gone on to its end.
  if (!reached || !next) return
  const { block } = reached
  const { top } = block.domNode.getBoundingClientRect()
  scrollToSee(block.domNode, next)
  const y = middleOf(next) + block.domNode.getBoundingClientRect().top - top
  const offset = offsetInColumn(block, x, y)
  if (offset === null || offset === reached.offset) return
  // Where a line begins with a picture, the nearest place may be the one that is left.
  if (block === end.block && (isForward ? offset <= end.offset : offset >= end.offset)) return
  const { startContainer, startOffset } = rangeAt(block, offset)
  if (event.shiftKey) selection.extend(startContainer, startOffset)
  else setCursorOnLine(block, offset, y)
}

/** Moves the caret to the next line of its text, as near to the column `x` as there is a place; false at the last line. */
export function moveByLine(content: Content, direction: Direction, x: number): boolean {
  const selection = document.getSelection()
  const offset = content.getCursor()?.start.offset
  const seen = seenCaret()
  if (!selection || offset === undefined || !seen) return false
  const isForward = direction === 'forward'
  const places = caretRects(rangeAt(content, offset))
  // Beside an element the browser may tell how high that is.
  let line = places.find(({ left }) => Math.abs(left - seen.left) < 1) ?? places.at(-1) ?? seen
  const isWrap = places.length > 1 && !isAgainstLine(content, offset)
  const isOnward = (other: number): boolean =>
    other === offset ? isWrap : isForward ? other > offset : other < offset

  let reached: SelectionEndpoint | null = null
  while (!reached || !isOnward(reached.offset)) {
    // The browser knows its lines, also those out of sight, but not the column from before our own move.
    selection.modify('move', direction, 'line')
    reached = selection.focusNode && resolveEndpoint(selection.focusNode, selection.focusOffset)
    const next = seenCaret()
    if (reached?.block !== content || !next || !(isForward ? isBelow(next, line) : isBelow(line, next))) {
      content.setCursor(offset, offset, true)
      const beside = placeBeside(content, line, direction, x)
      if (!beside || !isOnward(beside.offset)) return false
      // At the end of the line before, the same offset could be shown where it was.
      if (beside.offset === offset && !isForward) setCursorBefore(content, offset)
      else setCursorOnLine(content, beside.offset, beside.y)
      showCaret(content)
      return true
    }
    line = next
  }
  showCaret(content)
  const y = middleOf(seenCaret() ?? line)
  const place = offsetInColumn(content, x, y)
  if (place !== null && place !== reached.offset && isOnward(place)) setCursorOnLine(content, place, y)
  else if (reached.offset === offset && !isForward) setCursorBefore(content, offset)
  else content.setCursor(reached.offset, reached.offset, true)
  return true
}

/** The place in the next line of a text. Where a line wraps before an element, the browser may miss that. */
function placeBeside(
  content: Content,
  line: DOMRect,
  direction: Direction,
  x: number,
): { readonly offset: number; readonly y: number } | null {
  const isForward = direction === 'forward'
  const y = isForward ? line.bottom + line.height / 2 : line.top - line.height / 2
  const { top, bottom } = content.domNode.getBoundingClientRect()
  const offset = top < y && y < bottom ? offsetInColumn(content, x, y) : null
  const places = offset === null ? [] : caretRects(rangeAt(content, offset))
  const isNext = places.some((place) => (isForward ? isBelow(place, line) : isBelow(line, place)))
  return offset !== null && isNext ? { offset, y } : null
}

/** Whether letters run against their text: the browser shows no caret at the end of their line. */
function isAgainstLine({ domNode, text }: Content, offset: number): boolean {
  return RIGHT_TO_LEFT.test(text.slice(Math.max(0, offset - 2), offset)) !== isRightToLeft(domNode)
}

/** Puts the caret into the first or last line of a text, as near to the column `x` as there is a place behind `start`. */
export function enterLine(content: Content, edge: 'first' | 'last', x: number, start = 0): boolean {
  const { domNode, scrollPage } = content
  scrollPage?.showForCaretIn(content)
  layOutLines(edge === 'first' ? domNode.firstElementChild : domNode.lastElementChild)
  const height = Number.parseFloat(getComputedStyle(domNode).lineHeight)
  const { top, bottom } = domNode.getBoundingClientRect()
  scrollToSee(domNode, edge === 'first' ? { top, bottom: top + height } : { top: bottom - height, bottom })
  const box = domNode.getBoundingClientRect()
  const y = edge === 'first' ? box.top + 1 : box.bottom - 1
  const place = box.height > 0 ? offsetInColumn(content, x, y) : null
  if (place === null) return false
  setCursorOnLine(content, Math.max(start, place), y)
  return true
}

/** The place in a line of a text that is nearest to the column `x`. */
export function offsetInColumn(content: Content, x: number, y: number): number | null {
  const { left, right } = content.domNode.getBoundingClientRect()
  const column = Math.max(left + 1, Math.min(x, right - 1))
  // Of lines that a scroll has just brought into the window, the browser knows only the element that holds them.
  layOutLines(caretAt(document, column, y)?.node)
  const place = placeAtPoint(document, column, y)
  return place?.block === content ? behindIndentation(content, caretBesideMarks(content, place.offset)) : null
}

/** Where a line wraps, the browser has two places for the caret, and may show it at the wrong one. */
export function setCursorOnLine(content: Content, offset: number, y: number): void {
  const [end, start] = caretRects(rangeAt(content, offset))
  content.setCursor(offset, offset, true)
  const selection = document.getSelection()
  if (!selection || !end || !start || !isBelow(start, end)) return
  if (y > end.bottom) showAtLineStart(selection)
  // With the marks around the caret, the line may wrap elsewhere.
  else if (!showAtLineEnd(selection) || content.getCursor()?.start.offset !== offset)
    setCursorBefore(content, offset)
}

/** Before the last character of a line, which may be an emoji. */
function setCursorBefore(content: Content, offset: number): void {
  const place = offset - lastGraphemeLength(content.text.slice(0, offset))
  content.setCursor(place, place, true)
}

function rangeAt({ domNode }: Content, offset: number): Range {
  const place = getNodeAndOffset(domNode, offset)
  const range = document.createRange()
  range.setStart(place.node, place.offset)
  return range
}
