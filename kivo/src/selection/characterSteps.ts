import type { Content } from '../block/base/content'
import { CLASS_NAMES } from '../config/classNames'
import type { Engine, ResolvedTextSelection } from '../engine'
import { besideMark, formatsAround } from '../inline/formats/cutFormats'
import { partsMark } from '../inline/formats/wholeMarks'
import { parentElementOf } from '../inline/pagePosition'
import { isCaretPlace } from '../inline/renderer/caretPlace'
import { PREVIEW } from '../inline/renderer/preview'
import { isRightToLeft } from '../utils/dom'
import { isOsx } from '../utils/platform'
import { resolveEndpoint } from './dom'
import { behindIndentation } from './hiddenMarks'

/**
 * Moves the caret or, with Shift, the end of the selection by one character, and past the whole of a mark. Left to itself,
 * the browser would stop between the characters of that, and once more at a typeset formula, which stands
 * between two characters of its source.
 */
export function stepByCharacter(content: Content, event: KeyboardEvent, offset: number): void {
  const selection = document.getSelection()
  const isPlain = !event.ctrlKey && !event.altKey && !event.metaKey
  const isBesideMark = isInMark(content, offset - 1) || isInMark(content, offset + 1)
  const hasPreviews = content.domNode.getElementsByClassName(PREVIEW).length > 0
  if (!selection || !isPlain || !(isBesideMark || hasPreviews)) return
  event.preventDefault()
  for (let isOnTheWay = true; isOnTheWay; ) {
    const { focusNode, focusOffset } = selection
    selection.modify(
      event.shiftKey ? 'extend' : 'move',
      event.key === 'ArrowLeft' ? 'left' : 'right',
      'character',
    )
    const place = selection.focusNode && resolveEndpoint(selection.focusNode, selection.focusOffset)
    const isStopped = selection.focusNode === focusNode && selection.focusOffset === focusOffset
    isOnTheWay =
      !isStopped && place?.block === content && (place.offset === offset || isInMark(content, place.offset))
  }
}

/**
 * Extends a selection on in the direction of the text where it began. Left to itself, the browser would turn
 * back in code, which reads from the left in every document. True when it took the key.
 */
export function extendAsBegun(
  _kivo: Engine,
  event: KeyboardEvent,
  { anchor, focus }: ResolvedTextSelection,
): boolean {
  const { type, key, shiftKey, ctrlKey, altKey } = event
  const isSideways = key === 'ArrowLeft' || key === 'ArrowRight'
  if (type !== 'keydown' || !shiftKey || !isSideways || anchor.block === focus.block) return false
  const beganAtRight = isRightToLeft(anchor.block.domNode)
  if (beganAtRight === isRightToLeft(focus.block.domNode)) return false
  event.preventDefault()
  const direction = (key === 'ArrowLeft') === beganAtRight ? 'forward' : 'backward'
  document.getSelection()?.modify('extend', direction, (isOsx ? altKey : ctrlKey) ? 'word' : 'character')
  return true
}

const isInMark = (content: Content, offset: number): boolean =>
  partsMark(content.kivo.editor.inlineEngine.drawnTokensOf(content), offset) ||
  content.kivo.editor.closers.isInMark(content, offset)

/**
 * Moves the caret or, with Shift, the end of the selection to the start or end of its line. The browser would
 * put it behind the source of the line break, where a letter begins the next line. True when it took the key.
 */
export function stepToLineEdge(content: Content, event: KeyboardEvent): boolean {
  const { key, shiftKey, ctrlKey, altKey, metaKey } = event
  const selection = document.getSelection()
  const isPlain = (key === 'Home' || key === 'End') && !ctrlKey && !altKey && !metaKey
  if (!isPlain || !selection) return false
  const { inlineEngine, closers } = content.kivo.editor
  const { offset } = content.getCursor()?.focus ?? { offset: 0 }
  const tokens = inlineEngine.drawnTokensOf(content)
  const isInSource =
    besideMark(tokens, offset) !== offset ||
    formatsAround(tokens, offset).some(({ type }) => type === 'inline_math') ||
    closers.endOfMarks(content, offset) !== offset
  // What is shown only around the caret would have lines of its own, which only an author who writes there means.
  if (!isInSource) content.update()
  const isSetIn = key === 'Home' && /\n[ \t]/.test(content.text)
  if (!isSetIn && content.domNode.getElementsByTagName('br').length === 0) return false
  event.preventDefault()
  const alter = shiftKey ? 'extend' : 'move'
  const direction = key === 'Home' ? 'backward' : 'forward'
  // Beside a picture the caret can stand in a box of its own, which would be the line.
  for (let box = null; box !== selection.focusNode && isBesidePicture(selection.focusNode, direction); ) {
    box = selection.focusNode
    selection.modify(alter, direction, 'character')
  }
  selection.modify(alter, direction, 'lineboundary')
  const cursor = content.getCursor()
  if (!cursor) return true
  const { offset: reached } = cursor.focus
  const place =
    key === 'Home' ? behindIndentation(content, reached) : beforeBreak(content, selection, reached)
  if (place !== reached) content.setCursor(shiftKey ? cursor.anchor.offset : place, place, true)
  return true
}

/** The place before the source of a line break, where the browser has led behind that. */
function beforeBreak(content: Content, { focusNode: node, focusOffset }: Selection, offset: number): number {
  const isBehindSource =
    node instanceof Text && focusOffset === node.length && node.parentElement?.nextSibling?.nodeName === 'BR'
  return isBehindSource ? content.offsetAt({ node, offset: 0 }) : offset
}

function isBesidePicture(node: Node | null, direction: 'backward' | 'forward'): boolean {
  const box = parentElementOf(node)
  if (!box || !isCaretPlace(box)) return false
  const neighbor = direction === 'forward' ? box.nextElementSibling : box.previousElementSibling
  return neighbor?.matches(`.${CLASS_NAMES.PK_INLINE_IMAGE}`) === true
}
