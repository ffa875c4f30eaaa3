import { CLASS_NAMES } from '../../config/classNames'
import { EVENT_KEYS } from '../../config/constants'
import { withPairedMarks } from '../../inline/formats/tokenRanges'
import { nextWord } from '../../inline/formats/wordsAcrossMarks'
import { tokenEvents } from '../../inline/projections'
import { type InlineToken, isBreakTag } from '../../inline/token'
import { stepByCharacter } from '../../selection/characterSteps'
import { seenCaret } from '../../selection/cursorCoords'
import { caretBesideMarks } from '../../selection/hiddenMarks'
import { showCaret } from '../../selection/showCaret'
import { emptyStates } from '../../state/blockState'
import { isRightToLeft } from '../../utils/dom'
import { isOsx } from '../../utils/platform'
import { createBlock } from './blockTypes'
import type { Content, ContentCursor } from './content'
import { enterLine, isLineKey, keptColumn, moveByLine, moveSelectionByLine } from './lineMoves'

type Direction = 'backward' | 'forward'

/** Moves the caret by lines, and where it must cross into another block. The browser moves it sideways. */
export function arrowHandler(content: Content, event: KeyboardEvent): void {
  const cursor = content.getCursor()
  if (!cursor) return
  const direction = directionOf(content.domNode, event.key)
  if (event.shiftKey) revealNeighbour(content, cursor, direction)
  const isVertical = event.key === EVENT_KEYS.ArrowUp || event.key === EVENT_KEYS.ArrowDown
  if (!isVertical && stepPastMarks(content, event, cursor, direction)) return
  const isByLine = isLineKey(event)
  if (isByLine && (event.shiftKey || !cursor.isCollapsed)) moveSelectionByLine(event, cursor.focus)
  if (event.shiftKey && !isVertical) stepByCharacter(content, event, cursor.focus.offset)
  if (event.shiftKey || !cursor.isCollapsed) return
  const offset = cursor.start.offset
  if (!isByLine && !isAtEdge(content, offset, direction)) {
    stepByCharacter(content, event, offset)
    return
  }

  event.preventDefault()
  event.stopPropagation()
  const x = isVertical ? keptColumn(cursor.focus, seenCaret()) : undefined
  if (x !== undefined && moveByLine(content, direction, x)) return
  // Code reads from the left also in a document that does not, whose order the blocks keep.
  if (directionOf(content.kivo.domNode, event.key) === 'forward') moveToNext(content, event, x)
  else moveToPrevious(content, event, offset, x)
}

/** Goes on by a word, or past a line break, where the browser would stop at marks; true when it did. */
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

function directionOf(element: Element, key: string): Direction {
  if (key === EVENT_KEYS.ArrowUp) return 'backward'
  if (key === EVENT_KEYS.ArrowDown) return 'forward'
  return (key === EVENT_KEYS.ArrowLeft) === isRightToLeft(element) ? 'forward' : 'backward'
}

function isAtEdge(content: Content, offset: number, direction: Direction): boolean {
  return offset === (direction === 'backward' ? 0 : content.text.length)
}

function moveToPrevious(content: Content, event: KeyboardEvent, offset: number, x: number | undefined): void {
  const target = content.previousContentInContext(true)
  if (target) {
    const end = entryOffset(target, event)
    content.update()
    if (x === undefined || !enterLine(target, 'last', x)) target.setCursor(end, end, true)
    showCaret(target)
  } else if (x !== undefined && offset !== 0) content.setCursor(0, 0, true)
}

function moveToNext(content: Content, event: KeyboardEvent, x: number | undefined): void {
  const target = content.nextContentInContext(true) ?? appendParagraph(content)
  if (!target) return
  const start = entryOffset(target, event)
  content.update()
  if (x === undefined || !enterLine(target, 'first', x, start)) target.setCursor(start, start, true)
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

/** The browser extends the selection with Shift, but not into what a folded heading hides. */
function revealNeighbour(content: Content, cursor: ContentCursor, direction: Direction): void {
  const edge = direction === 'backward' ? cursor.start : cursor.end
  if (!isAtEdge(content, edge.offset, direction)) return
  const neighbour =
    direction === 'backward' ? content.previousContentInContext() : content.nextContentInContext()
  neighbour?.reveal()
}

/** Where the caret lands when an arrow key moves it into `block`: downwards into a heading, behind its "#" marker. */
export function entryOffset(block: Content, { key }: KeyboardEvent): number {
  if (key === EVENT_KEYS.ArrowDown) return block.firstPlace
  return directionOf(block.domNode, key) === 'forward' ? 0 : block.text.length
}
