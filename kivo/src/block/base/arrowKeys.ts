import { CLASS_NAMES } from '../../config/classNames'
import { EVENT_KEYS } from '../../config/constants'
import { withPairedMarks } from '../../inline/formats/tokenRanges'
import { nextWord } from '../../inline/formats/wordsAcrossMarks'
import { tokenEvents } from '../../inline/projections'
import { type InlineToken, isBreakTag } from '../../inline/token'
import { keepLaidOut } from '../../page/keepLaidOut'
import { stepPastPreviews } from '../../selection/characterSteps'
import { getCursorCoords, getCursorYOffset } from '../../selection/cursorCoords'
import { offsetInBlockAtPoint, placeAtPoint } from '../../selection/dom'
import { caretBesideMarks } from '../../selection/hiddenMarks'
import { showCaret } from '../../selection/showCaret'
import { emptyStates } from '../../state/blockState'
import { isRightToLeft } from '../../utils/dom'
import { isOsx } from '../../utils/platform'
import { createBlock } from './blockTypes'
import type { Content, ContentCursor } from './content'

type Direction = 'backward' | 'forward'

/** Moves the caret where it must cross into another block; inside a block the page moves it. */
export function arrowHandler(content: Content, event: KeyboardEvent): void {
  const cursor = content.getCursor()
  if (!cursor) return
  const direction = directionOf(content, event.key)
  if (event.shiftKey) revealNeighbour(content, cursor, direction)
  const isVertical = event.key === EVENT_KEYS.ArrowUp || event.key === EVENT_KEYS.ArrowDown
  if (!isVertical && stepPastMarks(content, event, cursor, direction)) return
  if (event.shiftKey && !isVertical) stepPastPreviews(content, event)
  if (event.shiftKey || !cursor.isCollapsed) return
  const offset = cursor.start.offset
  const x = isVertical ? content.scrollPage?.caretColumn.keep(caretX(content)) : undefined

  if (!isVertical && !isAtEdge(content, offset, direction)) {
    stepPastPreviews(content, event)
    return
  }
  if (isVertical && hasLineBeyond(content, offset, direction)) {
    if (x !== undefined && returnToColumn(content, offset, direction, x)) event.preventDefault()
    return
  }

  event.preventDefault()
  event.stopPropagation()
  if (direction === 'backward') moveToPrevious(content, offset, isVertical, x)
  else moveToNext(content, event, x)
}

/** Goes on by a word, or past a line break, where the page would stop at marks; true when it did. */
function stepPastMarks(
  content: Content,
  event: KeyboardEvent,
  { anchor, focus, isCollapsed }: ContentCursor,
  direction: Direction,
): boolean {
  const { ctrlKey, altKey, metaKey, shiftKey } = event
  const isByWord = isOsx ? altKey && !ctrlKey : ctrlKey && !altKey
  const isPlain = !ctrlKey && !altKey && (shiftKey || isCollapsed)
  if (metaKey || !(isByWord || isPlain)) return false
  const tokens = content.kivo.editor.inlineEngine.drawnTokensOf(content)
  const isBackward = direction === 'backward'
  const place = isByWord
    ? nextWord(content.text, tokens, focus.offset, isBackward)
    : pastBreakTag(tokens, focus.offset, isBackward)
  if (place === null) return false
  event.preventDefault()
  const caret = caretBesideMarks(content, place)
  const { start, end } = shiftKey
    ? withPairedMarks(tokens, {
        start: Math.min(anchor.offset, place),
        end: Math.max(anchor.offset, place),
      })
    : { start: caret, end: caret }
  if (place < anchor.offset) content.setCursor(end, start, true)
  else content.setCursor(start, end, true)
  return true
}

/** The other side of a line break that is a tag: behind its source, the caret would be seen on the line before. */
function pastBreakTag(tokens: readonly InlineToken[], offset: number, isBackward: boolean): number | null {
  for (const { token } of tokenEvents(tokens)) {
    const { start, end } = token.range
    if (isBreakTag(token) && offset === (isBackward ? end : start)) return isBackward ? start : end
  }
  return null
}

function directionOf(content: Content, key: string): Direction {
  if (key === EVENT_KEYS.ArrowUp) return 'backward'
  if (key === EVENT_KEYS.ArrowDown) return 'forward'
  return (key === EVENT_KEYS.ArrowLeft) === isRightToLeft(content.domNode) ? 'forward' : 'backward'
}

/** On an empty line the browser returns no rectangle for the caret, which then stands where lines start. */
function caretX(content: Content): number {
  const { left, right } = content.domNode.getBoundingClientRect()
  return getCursorCoords()?.x ?? (isRightToLeft(content.domNode) ? right - 1 : left)
}

function isAtEdge(content: Content, offset: number, direction: Direction): boolean {
  return offset === (direction === 'backward' ? 0 : content.text.length)
}

/** Whether the text has another visual line on that side of the caret. */
function hasLineBeyond({ domNode, text }: Content, offset: number, direction: Direction): boolean {
  const beyond = direction === 'backward' ? text.slice(0, offset) : text.slice(offset)
  // On an empty line the browser returns no rectangle to measure by.
  if (!getCursorCoords() && beyond.includes('\n')) return true
  const { topOffset, bottomOffset } = getCursorYOffset(domNode)
  return (direction === 'backward' ? topOffset : bottomOffset) > 0
}

/**
 * The browser remembers only the column in which the engine put the caret; after a short line the caret belongs further
 * right.
 */
function returnToColumn(content: Content, offset: number, direction: Direction, x: number): boolean {
  const caret = getCursorCoords()
  // The caret stands between letters, so it is seldom in the column exactly.
  if (!caret || Math.abs(caret.x - x) < caret.height / 2) return false
  const lineHeight = Number.parseFloat(getComputedStyle(content.domNode).lineHeight)
  const middle = (caret.top + caret.bottom) / 2
  const place = placeAtPoint(
    document,
    x,
    direction === 'backward' ? middle - lineHeight : middle + lineHeight,
  )
  if (place?.block !== content || place.offset < offset !== (direction === 'backward')) return false
  const caretOffset = caretBesideMarks(content, place.offset)
  content.setCursor(caretOffset, caretOffset, true)
  return true
}

function moveToPrevious(content: Content, offset: number, isVertical: boolean, x: number | undefined): void {
  const target = content.previousContentInContext(true)
  if (!target) {
    if (isVertical && offset !== 0) content.setCursor(0, 0, true)
    return
  }
  const nearest = offsetInColumn(target, x, 'bottom')
  enter(content, target, nearest ?? target.text.length)
}

function moveToNext(content: Content, event: KeyboardEvent, x: number | undefined): void {
  const target = content.nextContentInContext(true) ?? appendParagraph(content)
  if (!target) return
  const start = entryOffset(target, event)
  const nearest = offsetInColumn(target, x, 'top')
  enter(content, target, Math.max(start, nearest ?? start))
}

/** The place in the first or last line of a text that is nearest to a column. */
function offsetInColumn(target: Content, x: number | undefined, edge: 'top' | 'bottom'): number | null {
  if (x === undefined) return null
  target.scrollPage?.showForCaretIn(target)
  const { firstElementChild, lastElementChild } = target.domNode
  const lines = edge === 'top' ? firstElementChild : lastElementChild
  // The lines of a source would be laid out with the next frame only.
  if (lines instanceof HTMLElement && lines.style.contentVisibility === 'auto') keepLaidOut(lines)
  const offset = offsetInBlockAtPoint(document, target, x, edge)
  return offset === null ? null : caretBesideMarks(target, offset)
}

function enter(from: Content, target: Content, offset: number): void {
  from.update()
  target.setCursor(offset, offset, true)
  showCaret(target)
}

/** A new paragraph below the last block, so that the caret can leave it; an empty last block needs none. */
function appendParagraph(content: Content): Content | null {
  const { kivo, scrollPage } = content
  if (
    !content.text ||
    !scrollPage ||
    content.closestBlock('atx-heading')?.domNode.matches(`.${CLASS_NAMES.PK_FOLDED}`)
  )
    return null
  return scrollPage.insertBefore(createBlock(kivo, emptyStates.paragraph)).firstContentInDescendant()
}

/** The page extends the selection with Shift, but not into what a folded heading hides. */
function revealNeighbour(content: Content, cursor: ContentCursor, direction: Direction): void {
  const edge = direction === 'backward' ? cursor.start : cursor.end
  if (!isAtEdge(content, edge.offset, direction)) return
  const neighbour =
    direction === 'backward' ? content.previousContentInContext() : content.nextContentInContext()
  neighbour?.reveal()
}

/** Where the caret lands when an arrow key moves it into `block`: downwards into a heading, behind its "#" marker. */
export function entryOffset(block: Content, { key }: KeyboardEvent): number {
  return key === EVENT_KEYS.ArrowDown ? block.firstPlace : 0
}
