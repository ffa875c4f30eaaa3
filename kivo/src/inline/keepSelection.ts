import { getNodeAndOffset, offsetAt, type PagePosition } from './pagePosition'

let isNothingSelected = false

/**
 * Draws many texts. While nothing is selected, the browser would lay out the page anew each time it is asked
 * about that.
 */
export function drawMany(draw: () => void): void {
  const wasKnown = isNothingSelected
  isNothingSelected ||= !document.getSelection()?.anchorNode
  try {
    draw()
  } finally {
    isNothingSelected = wasKnown
  }
}

/**
 * Changes how an element, or some parts of it, show their text; the browser's selection stays at the same
 * characters of the element. `stays` may name a part that holds such a character before and after: only from
 * there it has to be counted.
 */
export function keepSelection(
  element: Element,
  change: () => void,
  parts: readonly Element[] = [element],
  stays: (end: PagePosition) => Element | null = () => null,
): void {
  const selection = isNothingSelected ? null : document.getSelection()
  const before = selection && endsOf(selection)
  if (!selection || !before?.some(({ node }) => parts.some((part) => part.contains(node)))) {
    change()
    return
  }
  const areEdges = before.map(isEdgeOfLines)
  const roots = before.map((end) => (element.contains(end.node) ? (stays(end) ?? element) : null))
  const offsets = before.map((end, index) => (roots[index] ? offsetAt(roots[index], end) : null))
  change()
  const after = endsOf(selection)
  const [anchor, focus] = before.map((end, index) => {
    const [root, offset] = [roots[index] ?? null, offsets[index] ?? null]
    if (areEdges[index]) return { node: end.node, offset: end.offset && end.node.childNodes.length }
    // The same node can hold other characters now.
    if (!root || offset === null) return end
    const hasStayed = isSamePosition(end, after?.[index]) && offsetAt(root, end) === offset
    return hasStayed ? end : getNodeAndOffset(root, offset)
  })
  if (!anchor || !focus || (isSamePosition(anchor, after?.[0]) && isSamePosition(focus, after?.[1]))) return
  selection.setBaseAndExtent(anchor.node, anchor.offset, focus.node, focus.offset)
}

/**
 * Of a selection that goes on beyond a part of a long text, the browser has no more than these: it still ends
 * at their edge.
 */
const isEdgeOfLines = ({ node, offset }: PagePosition): boolean =>
  node instanceof Element &&
  node.matches('.pk-code-piece, .pk-passage') &&
  (offset === 0 || offset === node.childNodes.length)

function endsOf({ anchorNode, anchorOffset, focusNode, focusOffset }: Selection): PagePosition[] | null {
  if (!anchorNode || !focusNode) return null
  return [
    { node: anchorNode, offset: anchorOffset },
    { node: focusNode, offset: focusOffset },
  ]
}

const isSamePosition = (a: PagePosition, b: PagePosition | undefined): boolean =>
  a.node === b?.node && a.offset === b.offset
