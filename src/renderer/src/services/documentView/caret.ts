/** Where the end of the selection that moves is on the page. */
export function caretTop(container: Element): number | null {
  const { focusNode, focusOffset } = getSelection() ?? {}
  if (!focusNode || focusOffset === undefined || !container.contains(focusNode)) return null
  const range = document.createRange()
  range.setStart(focusNode, focusOffset)
  const ownPlace = [...range.getClientRects()].at(-1)
  if (ownPlace) return ownPlace.top
  // In an empty line the caret has no place of its own.
  const line = focusNode instanceof Element ? focusNode : focusNode.parentElement
  return [...(line?.getClientRects() ?? [])].at(-1)?.top ?? null
}

/** The largest error in the browser's estimate of the height above a view, before it has laid that out. */
export const WRONG_GUESS = 0.1
/** After this many frames it has laid out what has come into the view. */
const SETTLING_FRAMES = 10
/** Where a caret comes back into the view, in pixels from its edge. */
const EDGE = 100
/** Where the line that is written stands in typewriter mode: below the upper edge of the window, in pixels. */
export const TYPEWRITER_LINE = 320
/** For this many milliseconds diagrams and pictures may still come. */
const LATE_HEIGHTS = 5000
/** A paste may come from a menu, which the page sees nothing else of. */
const USER_EVENTS = ['keydown', 'pointerdown', 'wheel', 'paste']

let holding: AbortController | null = null

/** Scrolls to where the caret stands at `place`, and keeps it there: with `page`, as `holdPlace` does. */
export function holdCaret(container: HTMLElement, place: number, page?: Element): Promise<void> {
  return holdPlace(container, place, () => caretPlace(container), page)
}

/** Lets the view stand where it is. */
export function endHold(): void {
  holding?.abort()
}

/** How far below the upper edge of a view the typewriter line is: in a low view, in the middle. */
export function typewriterPlace(container: Element): number {
  const { top, height } = container.getBoundingClientRect()
  return Math.min(TYPEWRITER_LINE - top, height / 2)
}

/** Brings a caret that was put somewhere else to the typewriter line. */
export function showCaret(container: HTMLElement): void {
  void holdCaret(container, typewriterPlace(container))
}

/**
 * Scrolls to where something stands at `place` below the upper edge, in pixels, and keeps it there while the browser finds
 * out how high a document is that is shown anew. The user's own moves end that. With `page`, the place is also kept
 * when diagrams and pictures change that element's height a moment later.
 */
export async function holdPlace(
  container: HTMLElement,
  place: number,
  currentPlace: () => number | null,
  page?: Element,
): Promise<void> {
  holding?.abort()
  const user = new AbortController()
  const { signal } = user
  holding = user
  for (const name of USER_EVENTS)
    window.addEventListener(name, () => user.abort(), { capture: true, passive: true, signal })
  const correct = () => {
    const current = currentPlace()
    if (current !== null) container.scrollTop += current - place
  }
  for (let frame = 0; frame < SETTLING_FRAMES && !signal.aborted; frame += 1) {
    correct()
    await new Promise(requestAnimationFrame)
  }
  if (page && !signal.aborted) await followHeight(container, page, correct, signal)
  user.abort()
}

/** Calls `correct` at each change of the page's height, until the time is up or somebody else scrolls. */
function followHeight(
  container: Element,
  page: Element,
  correct: () => void,
  signal: AbortSignal,
): Promise<void> {
  let { scrollTop, scrollHeight } = container
  const observer = new ResizeObserver(() => {
    correct()
    scrollTop = container.scrollTop
    scrollHeight = container.scrollHeight
  })
  observer.observe(page)
  return new Promise((resolve) => {
    const end = () => {
      observer.disconnect()
      clearTimeout(timer)
      resolve()
    }
    const scrolled = () => {
      if (container.scrollTop !== scrollTop && container.scrollHeight === scrollHeight) end()
    }
    const timer = setTimeout(end, LATE_HEIGHTS)
    signal.addEventListener('abort', end)
    container.addEventListener('scroll', scrolled, { passive: true, signal })
  })
}

/** After a start nobody knows where the caret stood. One that is just out of the view was in it. */
export function returnToCaret(container: HTMLElement): void {
  const caret = caretPlace(container)
  if (caret === null) return
  const { clientHeight, scrollTop } = container
  const slack = WRONG_GUESS * scrollTop
  if (caret < -slack || caret > clientHeight + slack) return
  if (caret < 0) void holdCaret(container, EDGE)
  else void holdCaret(container, caret < clientHeight ? caret : clientHeight - EDGE)
}

/** How far below the upper edge of the view the caret stands, in pixels. */
export function caretPlace(container: Element): number | null {
  const caret = caretTop(container)
  return caret === null ? null : caret - container.getBoundingClientRect().top
}
