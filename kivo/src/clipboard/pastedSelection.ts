import { BLOCKS } from './pastedWhiteSpace'

/**
 * What browsers copy as HTML can lack the space between words that stand beside one another on the page, and goes on to the end of
 * the page when the selection ends in a section that folds. The text beside it tells, as far as both have the same letters.
 */
export function followText(body: Element, text: string): void {
  const goesOn = body.querySelector('details') !== null
  let place = 0
  let before: Shown | null = null
  let isApart = true
  for (const node of shownIn(body)) {
    let isFirst = true
    for (const character of node instanceof Text ? node.data : node.alt || node.title) {
      if (!character.trim()) {
        isApart = true
        continue
      }
      const end = place
      while (place < text.length && !text[place]?.trim()) place++
      if (place >= text.length && before && isFirst && goesOn) removeBehind(body, before, node)
      if (!text.startsWith(character, place)) return
      if (isFirst && place > end && !isApart && isBesideText(before, node)) node.before(' ')
      place += character.length
      isFirst = false
      isApart = false
    }
    before = node
  }
}

/** A text, or a picture, of which the text beside the HTML has the description. */
type Shown = Text | HTMLImageElement

/** What is folded stands in the HTML only. */
function shownIn(body: Element): Shown[] {
  const walker = body.ownerDocument.createTreeWalker(body, NodeFilter.SHOW_ALL, (node) =>
    node instanceof Element && node.matches('details:not([open]) > :not(summary)')
      ? NodeFilter.FILTER_REJECT
      : NodeFilter.FILTER_ACCEPT,
  )
  const shown: Shown[] = []
  for (let node = walker.nextNode(); node; node = walker.nextNode())
    if (node instanceof Text || node instanceof HTMLImageElement) shown.push(node)
  return shown
}

/** Whether two texts stand in the same line. */
function isBesideText(before: Shown | null, node: Shown): boolean {
  const block = (text: Shown) => text.parentElement?.closest(BLOCKS)
  if (!before || block(before) !== block(node)) return false
  const between = node.ownerDocument.createRange()
  between.setStartAfter(before)
  between.setEndBefore(node)
  return between.cloneContents().querySelector('br') === null
}

/** Removes all from `node` on, with the elements that begin there. */
function removeBehind(body: Element, before: Shown, node: Shown): void {
  let first: Element | Shown = node
  while (first.parentElement && !first.parentElement.contains(before)) first = first.parentElement
  const rest = body.ownerDocument.createRange()
  rest.setStartBefore(first)
  rest.setEndAfter(body.lastChild ?? first)
  rest.deleteContents()
}
