import type { Content } from '../block/base/content'
import { CLASS_NAMES } from '../config/classNames'
import type { SelectionEndpoint } from '../engine'
import { caretAt, findContentDOM, getNodeAndOffset, parentElementOf } from '../inline/pagePosition'
import type { SourceRange } from '../inline/token'
import { getBlock } from '../page/getBlock'
import { lineBounds } from '../utils/range'
import { segmentAt } from '../utils/words'
import { contentPath } from './state'

/** The place in the document that a position in the page stands for; null outside the text of a block. */
export function resolveEndpoint(node: Node, offset: number): SelectionEndpoint | null {
  const element = findContentDOM(node)
  const block = getBlock(element)
  if (!element || !block?.isContent() || !block.outMostBlock) return null
  return { block, path: contentPath(block), offset: block.offsetAt({ node, offset }) }
}

const PICTURE = `.${CLASS_NAMES.PK_INLINE_IMAGE}`
const WHOLE = `.${CLASS_NAMES.PK_MATH}.${CLASS_NAMES.PK_HIDE}, ${PICTURE}`

/**
 * The place in the document at a point of the window. The browser does not distinguish the two sides of a typeset
 * formula or of a picture.
 */
export function placeAtPoint(page: Document, x: number, y: number): SelectionEndpoint | null {
  const caret = caretAt(page, x, y)
  // A picture that fills the line has the browser's caret always behind it.
  const whole =
    parentElementOf(caret?.node ?? null)?.closest(WHOLE) ?? page.elementFromPoint(x, y)?.closest(PICTURE)
  if (!whole) return caret && resolveEndpoint(caret.node, caret.offset)
  const { left, right } = whole.getBoundingClientRect()
  return resolveEndpoint(whole, x < (left + right) / 2 ? 0 : whole.childNodes.length)
}

/** A part of the text of a block. */
export interface TextSpan extends SourceRange {
  readonly block: Content
}

/** The word that holds the letter behind an offset, or what stands there between two words; empty at the end of a line. */
export function wordAt(block: Content, offset: number): TextSpan {
  const word = segmentAt(block.text, offset)
  if (!word || word.segment.startsWith('\n')) return { block, start: offset, end: offset }
  return { block, start: word.index, end: word.index + word.segment.length }
}

/** The same for the letter at a point of the window. */
export function wordAtPoint(page: Document, x: number, y: number): TextSpan | null {
  const { block, offset } = placeAtPoint(page, x, y) ?? {}
  if (!block || offset === undefined) return null
  // The place is the gap between letters that is nearest.
  const isBehind = offset > 0 && isAcross(block, offset - 1, x)
  return wordAt(block, isBehind ? offset - 1 : offset)
}

function isAcross({ domNode }: Content, offset: number, x: number): boolean {
  const [from, to] = [getNodeAndOffset(domNode, offset), getNodeAndOffset(domNode, offset + 1)]
  const letter = document.createRange()
  letter.setStart(from.node, from.offset)
  letter.setEnd(to.node, to.offset)
  return [...letter.getClientRects()].some(({ left, right }) => left <= x && x < right)
}

/** The line of a block's text, from line feed to line feed, at a point of the window. */
export function lineAtPoint(page: Document, x: number, y: number): TextSpan | null {
  const caret = caretAt(page, x, y)
  const place = caret && resolveEndpoint(caret.node, caret.offset)
  if (!place) return null
  const [start, end] = lineBounds(place.block.text, place.offset)
  return { block: place.block, start, end }
}
