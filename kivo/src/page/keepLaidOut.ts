let pinnedInFrame = 0

export const isSkippable = (node: Node | null | undefined): node is HTMLElement =>
  node instanceof HTMLElement && node.style.contentVisibility === 'auto'

/** Whether the browser lays out nothing of what an element holds, be it drawn before it came near. */
export const isLeftOut = ({ firstElementChild }: Element): boolean =>
  firstElementChild?.checkVisibility({ contentVisibilityAuto: true }) === false

/** Until the next frame the browser may leave an element out of the layout that the user types in already. */
export function keepLaidOut({ style }: HTMLElement): void {
  style.contentVisibility = 'visible'
  requestAnimationFrame((frame) => {
    // It may have gone elsewhere, where it is always laid out.
    if (style.contentVisibility !== 'visible') return
    if (frame !== pinnedInFrame) pinSelection()
    pinnedInFrame = frame
    style.contentVisibility = 'auto'
  })
}

/**
 * Until the next frame the browser goes past an element, also one that is selected. What has no boxes costs it nothing, while
 * it would lay out what it only skips anew for each line in there.
 */
export function keepSkipped({ style }: HTMLElement): void {
  style.display = 'none'
  requestAnimationFrame(() => {
    pinSelection()
    style.display = ''
  })
}

/**
 * The browser works out where a key has moved the selection when it is first asked, from the layout, and keeps that. Asked
 * just after an element may be skipped again, it would report the edge of that element.
 */
function pinSelection(): void {
  const selection = document.getSelection()
  if (selection?.rangeCount) selection.getRangeAt(0)
}

/** Lays out lines that the browser may leave out until the next frame. */
export function layOutLines(lines: Node | null | undefined): void {
  if (!isSkippable(lines)) return
  keepLaidOut(lines)
  reportNear(lines)
}

/** Tells those who draw what comes near the window, for the browser reports it late, or not any more. */
export function reportNear(element: Element): void {
  const report = { skipped: false, bubbles: true }
  element.dispatchEvent(new ContentVisibilityAutoStateChangeEvent('contentvisibilityautostatechange', report))
}
