import { keepLaidOut } from '../page/keepLaidOut'
import { type Passage, reserveLines } from './passage'
import { element } from './renderer/element'

/** How many passages a bundle gets; others may come in between them until there are twice as many. */
const BUNDLE_SIZE = 30

/**
 * At each key the browser looks at every element that it may skip, and walks through them for the selection. So the
 * passages of a text stand in bundles, which it skips as a whole. The browser drops a selection whose element
 * is moved: those that stand there stay.
 */
export function arrangePassages(root: HTMLElement, passages: readonly Passage[]): void {
  const wanted = new Set<Node>(passages.map((passage) => passage.element))
  for (const bundle of [...root.childNodes]) {
    const unwanted = [...bundle.childNodes].filter((node) => !wanted.has(node))
    if (unwanted.length === bundle.childNodes.length || !isBundle(bundle)) bundle.remove()
    else for (const node of unwanted) node.remove()
  }
  let last: HTMLElement | null = null
  for (const { element, isNear } of passages) {
    if (!root.contains(element)) {
      const bundle = bundleBehind(root, last)
      bundle.insertBefore(element, last?.parentNode === bundle ? last.nextSibling : bundle.firstChild)
      if (isNear) keepLaidOut(bundle)
    }
    last = element
  }
  const lines = new Map<HTMLElement | null, number>()
  for (const { element, lines: more } of passages)
    lines.set(element.parentElement, (lines.get(element.parentElement) ?? 0) + more)
  for (const [bundle, count] of lines) if (bundle) reserveLines(bundle, count)
}

/** The bundle for a new passage behind `last`. */
function bundleBehind(root: HTMLElement, last: HTMLElement | null): HTMLElement {
  const bundle = last?.parentElement
  const isAtEnd = !last?.nextSibling
  if (bundle && bundle.childElementCount < (isAtEnd ? 1 : 2) * BUNDLE_SIZE) return bundle
  const next = element('span', 'pk-passages')
  next.style.contentVisibility = 'auto'
  if (bundle) bundle.after(next)
  else root.prepend(next)
  // They may be in the window.
  if (!isAtEnd) keepLaidOut(next)
  while (last?.nextSibling) next.append(last.nextSibling)
  return next
}

export const isBundle = (node: Node | null): boolean =>
  node instanceof Element && node.className === 'pk-passages'
