/** The caret's rectangle: of a range its start, or with `preferEnd` its end. Null when nothing is selected. */
export function getCursorCoords(preferEnd = false): DOMRect | null {
  const selection = document.getSelection()
  if (!selection?.rangeCount) return null
  const range = selection.getRangeAt(0)
  const own = range.getClientRects()
  const rects = own.length > 0 ? own : rectsOnEmptyLine(range)
  return (range.collapsed || preferEnd ? rects[rects.length - 1] : rects[0]) ?? null
}

/** Where no text is, the page gives no rectangle for the caret; what stands behind it has one. */
function rectsOnEmptyLine({ startContainer, startOffset }: Range): DOMRectList {
  const following = document.createRange()
  following.setStart(startContainer, startOffset)
  if (startContainer instanceof Text) {
    following.setEnd(startContainer, Math.min(startOffset + 1, startContainer.length))
    return following.getClientRects()
  }
  const child = startContainer.childNodes[startOffset]
  const element = child instanceof Element ? child : startContainer
  return element instanceof Element ? element.getClientRects() : following.getClientRects()
}

/** How many visual lines of the element lie above and below the caret. */
export function getCursorYOffset(element: Element): { topOffset: number; bottomOffset: number } {
  const caret = getCursorCoords()
  if (!caret) return { topOffset: 0, bottomOffset: 0 }
  const { top, height } = element.getBoundingClientRect()
  const lineHeight = Number.parseFloat(getComputedStyle(element).lineHeight)
  return {
    topOffset: Math.floor((caret.top - top) / lineHeight),
    bottomOffset: Math.round((top + height - lineHeight - caret.top) / lineHeight),
  }
}

/** The element in which the page's selection starts. */
export function getSelectionStart(): Element | null {
  const node = document.getSelection()?.anchorNode ?? null
  return node instanceof Element ? node : (node?.parentElement ?? null)
}

/** What floating tools take for an element to stand beside. */
interface ToolReference {
  getBoundingClientRect(): DOMRect
  readonly width: number
  readonly height: number
  readonly clientWidth: number
  readonly clientHeight: number
}

export const referenceTo = (rect: DOMRect): ToolReference => ({
  getBoundingClientRect: () => rect,
  width: rect.width,
  height: rect.height,
  clientWidth: rect.width,
  clientHeight: rect.height,
})

/** The caret as it stands now, as a place for floating tools. */
export function getCursorReference(): ToolReference | null {
  const rect = getCursorCoords()
  return rect && referenceTo(rect)
}
