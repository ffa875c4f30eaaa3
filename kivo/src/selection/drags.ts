import type { Content } from '../block/base/content'
import { CLASS_NAMES } from '../config/classNames'
import type { Engine, SelectionEndpoint } from '../engine'
import { findContentDOM } from '../inline/pagePosition'
import { getBlock } from '../page/getBlock'
import { lineBounds } from '../utils/range'
import { hiddenSourceAround, isOnScrollBar, nearestText, placeInText } from './besideText'
import { placeAtPoint, wordAt } from './dom'
import { caretBesideMarks } from './hiddenMarks'
import { isBehindPreview, textBeside } from './passSources'
import { comparePaths, contentPath } from './state'
import type { TextSelection } from './textSelection'

/** In pixels: a shorter way is a click of an unsteady hand. */
export const LEAST_DRAG = 4

/** What is drawn in the place of a source. */
const DRAWING = '[contenteditable="false"]'

const PICTURE = `.${CLASS_NAMES.PK_INLINE_IMAGE}`

/** With Shift, the browser extends no selection to these. */
const UNEXTENDED = 'a, img'

/** A press of the button, until it is up again. */
interface Press {
  readonly x: number
  readonly y: number
  /** The drawing that it is on. */
  readonly drawing: Element | null
  /** Where the selection begins; null where the browser knows it, as with words. */
  start: SelectionEndpoint | null
  /** A second click selects by words, a third one by lines. */
  readonly clicks: number
  /** The word or the line that such a click has selected. */
  unit: readonly [start: SelectionEndpoint, end: SelectionEndpoint] | null
  isDragged: boolean
  /** Whether something has been selected from there. */
  hasSelected: boolean
}

/**
 * Where the pointer is not on a text, the browser ends a selection at the start of the next block, or in a drawing, where no
 * key reaches it; and it forgets a start that is beside a text or at hidden marks. What it shows then is not what it selects.
 * So both ends of what the mouse selects are led into the texts. It has to listen before those who read the selection.
 */
export function keepDragsInText(kivo: Engine, text: TextSelection): void {
  const { eventCenter, domNode } = kivo
  let press: Press | null = null
  let pointer = { x: 0, y: 0 }
  /** What the last clicks without Shift have selected: one with Shift goes on from there. */
  let clicked: Pick<Press, 'clicks' | 'unit'> = { clicks: 1, unit: null }

  const extend = (): void => {
    const { image, tableContext } = kivo.editor.selection
    if (!press?.isDragged || !document.getSelection()?.focusNode || image || tableContext) return
    const { x, y } = pointer
    const target = document.elementFromPoint(x, y)
    const { unit, clicks } = press
    const from = unit?.[0] ?? press.start ?? text.start
    if (!from || !kivo.isBlockInDocument(from.block) || press.drawing?.contains(target)) return
    const place = findContentDOM(target) ? placeAtPoint(document, x, y) : placeBetween(kivo, from, x, y)
    const to = place && target?.closest(PICTURE) ? besidePicture(place, from) : place
    const [first, last] = to && unit ? byUnits(unit, to, clicks) : [from, to]
    const start = last && besideDrawing(first, last, press.drawing !== null)
    const end = start && besideDrawing(last, start)
    if (!end) return
    text.extend(start, end)
    press.hasSelected = true
  }

  eventCenter.attachDOMEvent(domNode, 'mousedown', (event: MouseEvent) => {
    const { button, target, clientX: x, clientY: y, detail, shiftKey } = event
    press = null
    if (button !== 0 || kivo.isReadOnly || event.defaultPrevented || isOnScrollBar(event)) return
    if (!(target instanceof Element) || target.closest('input, button')) return
    const drawing = shiftKey ? null : target.closest(DRAWING)
    const drawn = findContentDOM(drawing)
      ? placeAtPoint(document, x, y)
      : drawing && placeInText(nearestText(domNode, x, y), x, y)
    const start = shiftKey ? text.start : drawn
    if (shiftKey && target.closest(UNEXTENDED)) event.preventDefault()
    if (!shiftKey) clicked = { clicks: detail, unit: null }
    else if (clicked.clicks > 1) clicked.unit ??= text.ends
    const isOnward = clicked.unit?.some(
      (end) => end.block === start?.block && end.offset === start.offset && !text.isCaret,
    )
    const by = isOnward ? clicked : { clicks: detail, unit: null }
    press = { x, y, drawing, start, ...by, isDragged: shiftKey, hasSelected: false }
    pointer = { x, y }
  })
  eventCenter.attachDOMEvent(
    document,
    'mousemove',
    ({ buttons, clientX: x, clientY: y }) => {
      if (buttons === 0) press = null
      if (!press) return
      // By now the press has put the caret there, or selected something.
      if (press.clicks > 1 && !text.isCaret) press.unit ??= text.ends
      else if (text.isCaret) press.start ??= text.start
      press.isDragged ||= Math.hypot(x - press.x, y - press.y) >= LEAST_DRAG
      pointer = { x, y }
      extend()
    },
    true,
  )
  eventCenter.attachDOMEvent(document, 'selectionchange', extend)
  // Beside the texts, the browser takes a press for one on what has been selected since, and would drag that away.
  eventCenter.attachDOMEvent(domNode, 'dragstart', (event: DragEvent) => {
    if (press?.hasSelected) event.preventDefault()
  })
  eventCenter.attachDOMEvent(
    document,
    'mouseup',
    () => {
      extend()
      press = null
    },
    true,
  )
}

/** Where a selection ends beside the texts: in the line beside the pointer, or, between two blocks, in the one that it has reached. */
function placeBetween(kivo: Engine, from: SelectionEndpoint, x: number, y: number): SelectionEndpoint | null {
  const view = kivo.domNode.getBoundingClientRect()
  const height = Math.min(Math.max(y, view.top + 1), view.bottom - 1)
  const near = getBlock(nearestText(kivo.domNode, x, height))
  if (!near?.isContent()) return null
  const isForward = comparePaths(from.path, contentPath(near)) < 0
  for (let text: Content | null = near; text; text = textBeside(text, !isForward, true)) {
    const source = hiddenSourceAround(text)
    const { top, bottom } = (source ?? text.domNode.parentElement ?? text.domNode).getBoundingClientRect()
    if (text !== from.block && (isForward ? height < top : height > bottom)) continue
    return source ? edgeOf(text, isForward && height > bottom) : placeInText(text.domNode, x, height)
  }
  return null
}

/** The ends of a selection that goes on from a word or a line to the one at another place. */
function byUnits(
  [start, end]: NonNullable<Press['unit']>,
  to: SelectionEndpoint,
  clicks: number,
): readonly [SelectionEndpoint, SelectionEndpoint] {
  const { block, offset } = to
  const order = comparePaths(to.path, start.path)
  const isBackward = order < 0 || (order === 0 && offset < start.offset)
  if (order === 0 && !isBackward && offset <= end.offset) return [start, end]
  const [first, last] = clicks > 2 ? lineBounds(block.text, offset) : wordBounds(block, offset, isBackward)
  return isBackward ? [end, { ...to, offset: first }] : [start, { ...to, offset: last }]
}

/** The word that a selection has reached. */
function wordBounds(block: Content, offset: number, isBackward: boolean): readonly [number, number] {
  const { start, end } = wordAt(block, isBackward ? offset : Math.max(0, offset - 1))
  return [start, offset > 0 ? end : 0]
}

const edgeOf = (block: Content, isEnd: boolean): SelectionEndpoint => ({
  block,
  path: contentPath(block),
  offset: isEnd ? block.text.length : block.firstPlace,
})

/** A selection that has only reached a picture's text ends in the one beside it: what replaces it would join the two. */
function besidePicture(end: SelectionEndpoint, { block: start, path }: SelectionEndpoint): SelectionEndpoint {
  const { block, offset } = end
  const isForward = comparePaths(path, end.path) < 0
  const isReached = block !== start && caretBesideMarks(block, offset) === edgeOf(block, !isForward).offset
  const beside = isReached && textBeside(block, !isForward, true)
  return beside ? edgeOf(beside, isForward) : end
}

/**
 * Nobody sees where in the source of a drawing a selection ends. One that goes on to the end of the source takes in the drawing,
 * and shows that; any other end there is led to the text beside it.
 */
function besideDrawing(
  end: SelectionEndpoint,
  other: SelectionEndpoint,
  isOn = false,
): SelectionEndpoint | null {
  if (!isBehindPreview(end.block)) return end
  if (end.block === other.block) return hiddenSourceAround(end.block) ? null : end
  const isFirst = comparePaths(end.path, other.path) < 0
  if (!isFirst && !isOn && end.offset === end.block.text.length) return end
  let block: Content | null = end.block
  while (block && block !== other.block && isBehindPreview(block)) block = textBeside(block, isFirst, true)
  return block && !isBehindPreview(block) ? edgeOf(block, !isFirst) : null
}
