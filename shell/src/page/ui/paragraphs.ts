import { countBefore } from '@quirelle/primitives'

const INLINE = new Set(
  'a abbr b bdi bdo cite code data del dfn em font i ins kbd label mark q s samp small span strike strong sub sup time u var'
    .toUpperCase()
    .split(' '),
)
/** From this many children on, a binary search is faster. */
const MANY = 24
/** From this many characters on, only the part of a text node near the window is read. */
const LONG_TEXT = 10_000

/** A part of a text node: where it begins there, and where it stands in the text of its paragraph. */
interface Piece {
  readonly node: Text
  readonly from: number
  readonly at: number
}

/** The text that stands directly in one element, without the elements below it that are paragraphs of their own. */
export interface ParagraphText {
  readonly text: string
  readonly pieces: readonly Piece[]
}

/** Of a long paragraph only what is in the window or up to `margin` pixels from it: it is read at each key. */
export function readParagraph(element: Element, margin = Number.POSITIVE_INFINITY): ParagraphText {
  const pieces: Piece[] = []
  let text = ''
  const read = (parent: Element) => {
    const [first, behind] = nodesNear(parent, margin)
    for (let child = first; child && child !== behind; child = child.nextSibling) {
      if (child instanceof Text) {
        const [from, to] = partNear(child, margin)
        pieces.push({ node: child, from, at: text.length })
        text += child.data.slice(from, to)
      } else if (child instanceof Element) {
        // What stands within a format belongs to its text, as it is laid out.
        const isOfText = parent === element ? isInline(child) : INLINE.has(child.nodeName)
        if (isOfText && !isExempt(child)) read(child)
        else text += '\n'
      }
    }
  }
  read(element)
  return { text, pieces }
}

export function rangeOf({ pieces }: ParagraphText, start: number, end: number): StaticRange | null {
  const first = pieces[countBefore(pieces, ({ at }) => at <= start) - 1]
  const last = pieces[countBefore(pieces, ({ at }) => at < end) - 1]
  if (!first || !last) return null
  return new StaticRange({
    startContainer: first.node,
    startOffset: first.from + start - first.at,
    endContainer: last.node,
    endOffset: last.from + end - last.at,
  })
}

/** Where a point of the page's text is in the paragraph, or -1. */
export function offsetIn({ pieces }: ParagraphText, node: Node | null, offset: number): number {
  const piece = pieces.find((candidate) => candidate.node === node)
  return piece ? piece.at + offset - piece.from : -1
}

/** The paragraphs below an element that are in the window or up to `margin` pixels from it. */
export function paragraphsNear(element: Element, margin: number): Element[] {
  const found: Element[] = []
  const top = -margin
  const bottom = window.innerHeight + margin
  const visit = (parent: Element) => {
    found.push(parent)
    const { children } = parent
    for (let index = firstBelow(children, top); index < children.length; index++) {
      const child = children[index]
      if (!child || isInline(child)) continue
      const box = child.getBoundingClientRect()
      if (box.top > bottom) {
        // Floating things may stand anywhere; among many children the rest is further down.
        if (children.length >= MANY) break
        continue
      }
      if (box.bottom >= top && !isExempt(child)) visit(child)
    }
  }
  visit(element)
  return found
}

/** The first of an element's nodes near the window, and the one behind the last. */
function nodesNear(parent: Element, margin: number): [first: ChildNode | null, behind: ChildNode | null] {
  const { firstChild } = parent
  // Counting them takes less than making a list for each small element.
  if (margin === Number.POSITIVE_INFINITY || parent.childElementCount < MANY) return [firstChild, null]
  const { children } = parent
  const first = firstBelow(children, -margin)
  const behind = countBefore(children, (child) => !isBelow(child.getBoundingClientRect(), margin))
  const above = children[first - 1]
  return [above ? above.nextSibling : firstChild, children[behind] ?? null]
}

/** Where the part of a text node near the window begins and ends. */
function partNear(node: Text, margin: number): [from: number, to: number] {
  if (margin === Number.POSITIVE_INFINITY || node.length < LONG_TEXT) return [0, node.length]
  const range = new Range()
  const boxAt = (offset: number): DOMRect => {
    range.setStart(node, offset)
    range.setEnd(node, offset + 1)
    return range.getBoundingClientRect()
  }
  return [
    countBefore(node.data, (_, offset) => boxAt(offset).bottom < -margin),
    countBefore(node.data, (_, offset) => !isBelow(boxAt(offset), margin)),
  ]
}

const isBelow = ({ top }: DOMRect, margin: number): boolean => top > window.innerHeight + margin

/** Children stand below one another, so that the first one near the window is found without asking all of them. */
function firstBelow(children: HTMLCollection, top: number): number {
  if (children.length < MANY) return 0
  return countBefore(children, (child) => child.getBoundingClientRect().bottom < top)
}

/**
 * A span can stand in lines of its own too: one that holds the whole text of a paragraph, or a part of a long text, which
 * has a style of its own. The browser takes too long to be asked about all others at each key.
 */
function isInline(element: Element): boolean {
  if (!INLINE.has(element.nodeName)) return false
  const canBeBlock = element.hasAttribute('style') || !INLINE.has(element.parentElement?.nodeName ?? '')
  return !canBeBlock || getComputedStyle(element).display !== 'block'
}

function isExempt(element: Element): boolean {
  return element.getAttribute('spellcheck') === 'false' || element.getAttribute('contenteditable') === 'false'
}
