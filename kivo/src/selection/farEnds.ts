import type { SelectionEndpoint } from '../engine'
import { findContentDOM, type PagePosition } from '../inline/pagePosition'
import { FAR, groupsInWindow, groupsOf, openBundle } from '../page/groupBundles'
import { keepLaidOut } from '../page/keepLaidOut'

/** Where the browser's selection ends, in place of a real end that is further away. */
export interface StandIn extends PagePosition {
  readonly end: SelectionEndpoint
}

/** Null for an end that the browser's selection has at its real place. */
export interface StandIns {
  readonly anchor: StandIn | null
  readonly focus: StandIn | null
}

/**
 * The browser lays out all that is selected, which takes seconds in a long document. So the page gets no more of a selection
 * than lies near the window, or near its focus; the edges of that part stand in for ends further away.
 */
export function standInsFor(
  anchor: SelectionEndpoint,
  focus: SelectionEndpoint,
  around: 'window' | 'focus',
): StandIns {
  const [from, to] = [groupOf(anchor), groupOf(focus)]
  const root = to?.closest('.pk-container')
  if (!from || !to || !root || from === to) return { anchor: null, focus: null }
  const groups = groupsOf(root)
  const isForward = groups.indexOf(from) < groups.indexOf(to)
  const between = isForward
    ? groups.slice(groups.indexOf(from), groups.indexOf(to) + 1)
    : groups.slice(groups.indexOf(to), groups.indexOf(from) + 1)

  const inWindow: Element[] =
    around === 'window' ? groupsInWindow(root, FAR).filter((group) => between.includes(group)) : []
  const shown = inWindow.length > 0 ? inWindow : isForward ? between.slice(-2) : between.slice(0, 2)
  const [top = to, bottom = top] = [shown[0], shown.at(-1)]
  const [start, end] = [
    { node: top, offset: 0 },
    { node: bottom, offset: bottom.childNodes.length },
  ]
  return {
    anchor: shown.includes(from) ? null : { ...(isForward ? start : end), end: anchor },
    focus: shown.includes(to) ? null : { ...(isForward ? end : start), end: focus },
  }
}

/** The top-level blocks stand in groups on the page, of which those far from the window are not laid out. */
const groupOf = ({ block }: SelectionEndpoint): Element | null =>
  block.outMostBlock?.domNode.parentElement ?? null

/** Far from the window the browser has no lines and letters to move the caret by, and drops what is typed. */
export function layOutAround(node: Node): void {
  let element: HTMLElement | null = findContentDOM(node)
  if (!element || isSeen(element)) return
  openBundle(element.closest<HTMLElement>('.pk-bundle'))
  for (; element; element = element.parentElement)
    if (element.style.contentVisibility === 'auto') keepLaidOut(element)
}

/** What is selected counts as visible wherever it is, but may be laid out with the next frame only. */
function isSeen(element: Element): boolean {
  const { top, bottom } = element.getBoundingClientRect()
  return bottom > 0 && top < innerHeight && element.checkVisibility({ contentVisibilityAuto: true })
}
