import { countBefore } from 'primitives'

const INLINE = new Set(
  'a abbr b bdi bdo cite code data del dfn em font i ins kbd label mark q s samp small span strike strong sub sup time u var'
    .toUpperCase()
    .split(' '),
)
/** From this many children on, a binary search is faster. */
const MANY = 24

/** A part of a text node, and where it stands in the text of its paragraph. */
interface Piece {
  readonly node: Text
  readonly at: number
}

/** The text that stands directly in one element, without the elements below it that are paragraphs of their own. */
export interface ParagraphText {
  readonly text: string
  readonly pieces: readonly Piece[]
}

export function readParagraph(element: Element): ParagraphText {
  const pieces: Piece[] = []
  let text = ''
  const read = (parent: Element) => {
    for (const child of parent.childNodes) {
      if (child instanceof Text) {
        pieces.push({ node: child, at: text.length })
        text += child.data
      } else if (child instanceof Element) {
        if (isInline(child) && !isExempt(child)) read(child)
        else text += '\n'
      }
    }
  }
  read(element)
  return { text, pieces }
}

export function rangeOf({ pieces }: ParagraphText, start: number, end: number): StaticRange | null {
  const from = pieces.findLast((piece) => piece.at <= start)
  const to = pieces.findLast((piece) => piece.at < end)
  if (!from || !to) return null
  return new StaticRange({
    startContainer: from.node,
    startOffset: start - from.at,
    endContainer: to.node,
    endOffset: end - to.at,
  })
}

/** Where a point of the page's text is in the paragraph, or -1. */
export function offsetIn({ pieces }: ParagraphText, node: Node | null, offset: number): number {
  const piece = pieces.find((candidate) => candidate.node === node)
  return piece ? piece.at + offset : -1
}

/** The paragraph that a node of an editable element stands in. */
export function paragraphOf(node: Node, host: Element): Element | null {
  let element = node instanceof Element ? node : node.parentElement
  while (element && element !== host && isInline(element)) element = element.parentElement
  return element && host.contains(element) && !isExemptWithin(element, host) ? element : null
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

/** Children stand below one another, so that the first one near the window is found without asking all of them. */
function firstBelow(children: HTMLCollection, top: number): number {
  if (children.length < MANY) return 0
  return countBefore(children, (child) => child.getBoundingClientRect().bottom < top)
}

function isInline(element: Element): boolean {
  return INLINE.has(element.nodeName)
}

function isExempt(element: Element): boolean {
  return element.getAttribute('spellcheck') === 'false' || element.getAttribute('contenteditable') === 'false'
}

function isExemptWithin(element: Element, host: Element): boolean {
  for (let current: Element | null = element; current && current !== host; current = current.parentElement) {
    if (isExempt(current)) return true
  }
  return false
}
