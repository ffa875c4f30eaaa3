import { CLASS_NAMES } from '../config/classNames'
import { isCaretPlace } from './renderer/caretPlace'
import { isHiddenEnd } from './renderer/hiddenEnd'
import { PREVIEW } from './renderer/preview'

/**
 * A place in the page. Places and offsets into a block's text stand for each other by one rule: a content element holds
 * every character of the text, once and in order. Only previews show text that is not the block's.
 */
export interface PagePosition {
  readonly node: Node
  readonly offset: number
}

export const parentElementOf = (node: Node | null): Element | null =>
  node instanceof Element ? node : (node?.parentElement ?? null)

/** The element of the text that holds the node. */
export const findContentDOM = (node: Node | null): HTMLElement | null =>
  parentElementOf(node)?.closest<HTMLElement>('span.pk-content') ?? null

/** The text that an element holds of its block. */
export function getTextContent(element: Element): string {
  const previews = element.getElementsByClassName(PREVIEW)
  if (previews.length === 0) return element.textContent
  const between = document.createRange()
  between.setStart(element, 0)
  let text = ''
  for (const preview of previews) {
    between.setEndBefore(preview)
    text += between.toString()
    between.setStartAfter(preview)
  }
  between.setEnd(element, element.childNodes.length)
  return text + between.toString()
}

/** The offset into an element's text that a position inside it stands for. */
export function offsetAt(element: Element, { node, offset }: PagePosition): number {
  if (element.getElementsByClassName(PREVIEW).length === 0 && element.contains(node))
    return fromRange((range) => {
      range.setStart(element, 0)
      range.setEnd(node, offset)
      return range.toString().length
    })
  const preview = parentElementOf(node)?.closest(`.${PREVIEW}`)
  const next = preview ?? node.childNodes[offset]
  let length = 0
  if (!next) length = node instanceof Element ? getTextContent(node).length : offset
  const texts = textsOf(element)
  texts.currentNode = next ?? node
  for (let text = texts.previousNode(); text instanceof Text; text = texts.previousNode())
    length += text.length
  return length
}

let shared: Range | undefined

/** At each change of the page, the browser adapts every range that was ever made and is not yet collected: so there is one. */
export function fromRange<T>(read: (range: Range) => T): T {
  shared ??= document.createRange()
  const found = read(shared)
  // It would hold on to a text that is gone.
  shared.setEnd(document, 0)
  return found
}

/** Walks through the texts of an element that belong to its block. */
export function textsOf(element: Element): TreeWalker {
  const hasPreviews = element.getElementsByClassName(PREVIEW).length > 0
  return document.createTreeWalker(element, NodeFilter.SHOW_TEXT, hasPreviews ? isOwnText : null)
}

const isOwnText = (text: Node): number =>
  text.parentElement?.closest(`.${PREVIEW}`) ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_ACCEPT

/** The offset at which a node inside a content element begins. */
export const getOffsetOfParagraph = (node: Node, content: Element): number =>
  node === content || !node.parentNode
    ? 0
    : offsetAt(content, {
        node: node.parentNode,
        offset: Array.prototype.indexOf.call(node.parentNode.childNodes, node),
      })

/**
 * The position in the page of an offset into the text of an element. Between two texts it is the end of the first, unless
 * the caret would not be seen there or would stand on the line before.
 */
export function getNodeAndOffset(element: Element, offset: number): PagePosition {
  const passed = textsBefore(element, offset)
  let rest = offset - passed.length
  let before: Text | null = null
  let isBehindLineBreak = false
  for (const stop of caretStops(element, passed.last)) {
    if (stop instanceof Text) {
      if (stop.length === 0) continue
      if (rest === 0) {
        if (!before || isBehindLineBreak || (!canHoldCaret(before) && canHoldCaret(stop)))
          return { node: stop, offset: 0 }
        return { node: before, offset: before.length }
      }
      if (rest < stop.length) return { node: stop, offset: rest }
      rest -= stop.length
      before = stop
      isBehindLineBreak = stop.data.endsWith('\n') || isHiddenEnd(stop)
    } else if (rest === 0) {
      if (stop.nodeName !== 'BR') return { node: stop, offset: 0 }
      isBehindLineBreak = true
    }
  }
  if (rest > 0) return getNodeAndOffset(element, offset - rest)
  return before ? { node: before, offset: before.length } : { node: element, offset: 0 }
}

/** The texts that end before the offset: in a long paragraph, nearly all that have to be looked at. */
function textsBefore(element: Element, offset: number): { last: Node; length: number } {
  const passed: { last: Node; length: number } = { last: element, length: 0 }
  const texts = textsOf(element)
  for (let text = texts.nextNode(); text instanceof Text; text = texts.nextNode()) {
    if (passed.length + text.length >= offset) break
    passed.length += text.length
    passed.last = text
  }
  return passed
}

/** The texts behind `from`, the places made for the caret and the line breaks, in order. */
export function* caretStops(element: Element, from: Node): Generator<Node> {
  const shown = NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT
  const stops = document.createTreeWalker(element, shown, (node) => {
    if (!(node instanceof Element)) return NodeFilter.FILTER_ACCEPT
    if (node.classList.contains(PREVIEW)) return NodeFilter.FILTER_REJECT
    return node.nodeName === 'BR' || isCaretPlace(node) ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP
  })
  stops.currentNode = from
  for (let stop = stops.nextNode(); stop; stop = stops.nextNode()) yield stop
}

/** Whether a caret in the node would be seen, and could be written at. */
export const canHoldCaret = (node: Node | null): boolean =>
  !parentElementOf(node)?.closest(`.${CLASS_NAMES.PK_HIDE}, .${CLASS_NAMES.PK_INLINE_IMAGE}`)

/** The position of the caret that a click at a point of the window would give. */
export function caretAt(page: Document, x: number, y: number): PagePosition | null {
  const caret = page.caretPositionFromPoint(x, y)
  return caret && { node: caret.offsetNode, offset: caret.offset }
}
