import { CLASS_NAMES } from '../config/classNames'
import { canHoldCaret, caretStops, findContentDOM } from '../inline/pagePosition'

const HIDDEN_MARK = `.${CLASS_NAMES.PK_HIDE}.${CLASS_NAMES.PK_REMOVE}:not(.${CLASS_NAMES.PK_INLINE_IMAGE} *)`

/** The caret's rectangle: of a range its start, or with `preferEnd` its end. Null when nothing is selected. */
export function getCursorCoords(preferEnd = false): DOMRect | null {
  const selection = document.getSelection()
  if (!selection?.rangeCount) return null
  const range = selection.getRangeAt(0)
  if (range.collapsed) return caretRects(range).at(-1) ?? null
  const atEdge = [...(textAtEdge(range, preferEnd)?.getClientRects() ?? [])]
  const rects = atEdge.length > 0 ? atEdge : rectsOf(range)
  return (preferEnd ? rects.at(-1) : rects[0]) ?? null
}

/** What a range holds of the text in which it starts or ends, if it goes on beyond that: all of it takes long to measure. */
function textAtEdge(range: Range, isEnd: boolean): Range | null {
  const { startContainer, endContainer } = range
  const text = isEnd ? endContainer : startContainer
  if (startContainer === endContainer || !(text instanceof Text)) return null
  const edge = range.cloneRange()
  if (isEnd) edge.setStart(text, 0)
  else edge.setEnd(text, text.length)
  return edge.collapsed ? null : edge
}

/** The places at which the caret can be seen, or the end at which the selection is extended: two where a line wraps. */
export function focusRects(): DOMRect[] {
  const { focusNode, focusOffset = 0 } = document.getSelection() ?? {}
  if (!focusNode) return []
  const focus = document.createRange()
  focus.setStart(focusNode, focusOffset)
  return caretRects(focus)
}

/**
 * Where the caret is seen. At an offset where a line wraps that can be the end of the line or the start of the next one;
 * the browser knows, and tells only by the way in which it moves on. What is selected ends with a line, or begins with one.
 */
export function seenCaret(): DOMRect | null {
  const selection = document.getSelection()
  const [first, ...others] = focusRects()
  const last = others.at(-1)
  if (!selection || !first || !last || !isBelow(last, first)) return last ?? first ?? null
  const { focusNode, focusOffset } = selection
  if (!selection.isCollapsed) {
    const { endContainer, endOffset } = selection.getRangeAt(0)
    return endContainer === focusNode && endOffset === focusOffset ? first : last
  }
  selection.modify('extend', 'backward', 'lineboundary')
  if (selection.isCollapsed) return last
  // Where a line holds letters of both directions, its boundary may be further on.
  const { startContainer, startOffset } = selection.getRangeAt(0)
  const isLineStart = startContainer === focusNode && startOffset === focusOffset
  selection.collapse(focusNode, focusOffset)
  if (isLineStart) return last
  showAtLineEnd(selection)
  return first
}

/**
 * Where a line wraps, the browser shows a caret at the start of the next line, unless it has moved it to the
 * end itself. False where it cannot: that line begins with an element.
 */
export function showAtLineEnd(selection: Selection): boolean {
  const { focusNode, focusOffset } = selection
  if (focusOffset === 0) return false
  selection.collapse(focusNode, focusOffset - 1)
  selection.modify('move', 'forward', 'lineboundary')
  return true
}

/** The browser itself leaves the caret at the end of a line that it has wrapped behind an indent. */
export function showAtLineStart(selection: Selection): void {
  const caret = selection.getRangeAt(0)
  const [end, start] = caretRects(caret)
  const next = textBehind(caret)
  if (next && end && start && isBelow(start, end) && seenCaret()?.top === end.top) selection.collapse(next, 0)
}

export const middleOf = ({ top, bottom }: DOMRect): number => (top + bottom) / 2

/** Whether a place is on a later line than another. */
export const isBelow = (place: DOMRect, other: DOMRect): boolean => middleOf(place) > other.bottom

/** The places at which a caret can be seen: two where a line wraps, that at its end first. */
export function caretRects(caret: Range): DOMRect[] {
  const own = rectsOf(caret)
  const next = textBehind(caret)
  if (!next) return own
  const start = document.createRange()
  start.setStart(next, 0)
  const [place] = start.getClientRects()
  // Behind the end of a line of code, the browser gives no rectangle.
  return place && (!own[0] || isBelow(place, own[0])) ? [...own, place] : own
}

/** The text that goes on where the caret stands at the end of another one; between them stand hidden marks at most. */
function textBehind({ startContainer, startOffset }: Range): Text | null {
  const content = startOffset === startContainer.textContent?.length ? findContentDOM(startContainer) : null
  if (!content || !(startContainer instanceof Text)) return null
  for (const stop of caretStops(content, startContainer)) {
    if (!(stop instanceof Text)) return null
    if (stop.length === 0 || stop.parentElement?.matches(HIDDEN_MARK)) continue
    return canHoldCaret(stop) ? stop : null
  }
  return null
}

function rectsOf(range: Range): DOMRect[] {
  const rects = [...range.getClientRects()]
  return rects.length > 0 ? rects : [...rectsOnEmptyLine(range)]
}

/** Where no text is, the browser gives no rectangle for the caret; what stands behind it has one. */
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

/** The element in which the browser's selection starts. */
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
