import { decodeHTML } from 'entities/decode'
import { caretAt, fromRange, type PagePosition } from '../../../inline/pagePosition'
import { outside, within } from '../../../selection/besideText'
import { isRightToLeft } from '../../../utils/dom'
import { LongHtml } from './longHtml'

/**
 * The pieces of a source. The first group holds what nobody sees: tags, except those that the sanitiser shows as text, and the
 * line break at the start of a `pre`.
 */
const PIECES =
  /(<!--[\s\S]*?(?:-->|$)|<[/!?]?(?!(?:style|script|title)\b)[a-z](?:"[^"]*"|'[^']*'|[^"'<>])*>|(?<=<pre[^<>]*>)\n)|&#?\w+;?|[^<&]+|[<&]/gi

/** The place in a preview that is nearest to a point of the window. `target` is the element there. */
export function placeAt(target: Element, x: number, y: number): PagePosition | null {
  const { left, right, top, bottom } = nearestBox(target, x, y)
  // Above and below the letters, the browser would see only an end of the text.
  const height = within(y, top, bottom, 1)
  const place = caretAt(document, x, height)
  // Beside a table it would answer with a place outside, and behind an item that holds a list, with the start of the item.
  const isBehind = isRightToLeft(target) ? x < left : x > right
  const isCertain = place?.node instanceof Text && (place.offset > 0 || !isBehind)
  const nearest = isCertain ? place : caretAt(document, within(x, left, right, 1), height)
  // That may be out of sight.
  return nearest && target.contains(nearest.node) ? nearest : caretAt(document, x, y)
}

/** Of a text, or of an element without content. Above all the height counts: cells stand side by side. */
function nearestBox(node: Node, x: number, y: number): DOMRect {
  let [nearest, least]: [Node | null, number] = [null, Number.POSITIVE_INFINITY]
  for (const child of node.childNodes) {
    const { left, right, top, bottom, height } = boxOf(child)
    const distance = 10_000 * outside(y, top, bottom) + outside(x, left, right)
    if (height > 0 && distance < least) [nearest, least] = [child, distance]
  }
  return nearest ? nearestBox(nearest, x, y) : boxOf(node)
}

const boxOf = (node: Node): DOMRect =>
  node instanceof Element
    ? node.getBoundingClientRect()
    : fromRange((range) => {
        range.selectNodeContents(node)
        return range.getBoundingClientRect()
      })

/**
 * Where the source of an HTML block says what stands at a place of its preview. For this the source is read once more, and each
 * tag has its end in the source as an attribute: behind the last tag before the place, only letters have to be counted.
 */
export function sourceOffsetOf(place: PagePosition, preview: Element, source: string): number {
  const marked = source.replace(PIECES, (piece: string, _, index: number) =>
    piece.replace(/^<\w[^\s/>]*/, `$& tabindex=${index + piece.length}`),
  )
  const html = new LongHtml(() => {})
  // In a document of its own, pictures are not loaded.
  const twin = document.implementation.createHTMLDocument().body
  twin.append(html.read(marked, false))
  let node: Node = twin
  for (const step of stepsTo(place.node, preview)) {
    const child = node.childNodes[step]
    if (!child) break
    node = child
    // A part may begin with the text behind a tag of the one before.
    for (const part of [node.previousSibling, node]) if (part instanceof HTMLElement) html.fill(part)
  }
  const before = document.createRange()
  before.selectNodeContents(twin)
  before.setEnd(node, Math.min(place.offset, node instanceof Text ? node.length : node.childNodes.length))
  let [lastTag, start]: [Element, number] = [twin, 0]
  for (const element of twin.querySelectorAll('[tabindex]')) {
    const end = Number(element.getAttribute('tabindex'))
    // The browser repeats a tag that is left open, and its attribute.
    if (end > start && before.isPointInRange(element, 0)) [lastTag, start] = [element, end]
  }
  before.setStart(lastTag, 0)
  const isAtStart = node instanceof Text && place.offset === 0
  return offsetBehind(before.toString().length, source, start, isAtStart)
}

/** From child to child. */
function stepsTo(node: Node, root: Node): number[] {
  const { parentNode } = node
  if (node === root || !parentNode) return []
  return [...stepsTo(parentNode, root), Array.prototype.indexOf.call(parentNode.childNodes, node)]
}

/** Where the source has shown so many letters from `start` on, or where the next one stands. */
function offsetBehind(letters: number, source: string, start: number, isAtNext: boolean): number {
  let left = letters
  let end = start
  for (const { 0: piece, 1: unseen, index } of source.matchAll(PIECES)) {
    if (index < start || unseen) continue
    if (left === 0 && !isAtNext) break
    const text = decodeHTML(piece)
    if (left < text.length) return text === piece ? index + left : index
    left -= text.length
    end = index + piece.length
  }
  return end
}
