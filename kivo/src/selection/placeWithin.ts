import { caretAt, getNodeAndOffset } from '../inline/pagePosition'
import { caretRects } from './cursorCoords'
import { resolveEndpoint } from './dom'

/** What a reader sees first of a block that fills the view: a letter of its text, or an element of what that shows. */
export type PlaceWithin = { readonly offset: number } | { readonly steps: readonly number[] }

/** What stands at the height `y` of the window. */
export function placeWithin(block: Element, y: number): PlaceWithin | null {
  const preview = shownPreview(block)
  if (preview) return { steps: stepsTo(preview, y) }
  const { left, width } = block.getBoundingClientRect()
  const caret = caretAt(document, left + width / 2, y)
  const place = caret && resolveEndpoint(caret.node, caret.offset)
  return place && block.contains(place.block.domNode) ? { offset: place.offset } : null
}

/** Where that begins now. Of a preview that is still being drawn, the part that will hold it. */
export function topOfPlace(block: Element, place: PlaceWithin): number | undefined {
  if ('steps' in place) {
    let element = shownPreview(block)
    for (const step of place.steps) element = element?.children[step] ?? element
    return element?.getBoundingClientRect().top
  }
  const content = block.querySelector('span.pk-content')
  if (!content) return undefined
  const { node, offset } = getNodeAndOffset(content, place.offset)
  const range = document.createRange()
  range.setStart(node, offset)
  return caretRects(range).at(-1)?.top
}

/** While the caret is in a block with a preview, its source is shown instead. */
function shownPreview(block: Element): Element | null {
  const preview = block.querySelector('.pk-html-preview')
  return preview?.checkVisibility() ? preview : null
}

/** The steps to the innermost element at this height, from child to child. */
function stepsTo(root: Element, y: number): number[] {
  const steps: number[] = []
  let element: Element | undefined = root
  while (element && element.getBoundingClientRect().top < y) {
    const step: number = [...element.children].findIndex((child) => bottomOf(child) > y)
    if (step < 0) break
    steps.push(step)
    element = element.children[step]
  }
  return steps
}

/** Of some elements only the children have a box. */
function bottomOf(element: Element): number {
  const { lastElementChild: last } = element
  return last && element.getClientRects().length === 0
    ? bottomOf(last)
    : element.getBoundingClientRect().bottom
}
