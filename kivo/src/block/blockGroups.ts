import { CLASS_NAMES } from '../config/classNames'
import type { BlockState } from '../state/blockState'
import { estimateHeight } from './estimatedHeight'
import { keepLaidOut } from './keepLaidOut'

/** The browser walks through the text of all groups near the window at each key; many groups cost, too. */
const GROUP_SIZE = 20

/**
 * The root's element holds the top-level blocks in groups, and the browser lays out and paints only the groups near the
 * window: what a key press costs would otherwise grow with the document. Groups exist on the page only; no block, record
 * or path knows them.
 */
export class BlockGroups {
  private readonly near = new Set<Element>()
  /** Keeps the space of blocks that are still to come, so that the scroll bar stays steady. */
  private readonly space = document.createElement('div')
  private height = 0

  /** `onNear` is called with the elements that have come near the window; null stands for those that are still to come. */
  constructor(
    private readonly root: HTMLElement,
    private readonly onNear: (elements: Iterable<Element> | null) => void,
  ) {
    this.space.style.contentVisibility = 'auto'
    root.addEventListener('contentvisibilityautostatechange', (event) => {
      if (!(event instanceof ContentVisibilityAutoStateChangeEvent)) return
      if (!(event.target instanceof HTMLElement) || event.target.parentElement !== root) return
      if (event.skipped) this.near.delete(event.target)
      else if (event.target === this.space) this.onNear(null)
      else this.approach(event.target)
    })
  }

  clear(): void {
    this.near.clear()
    this.height = 0
    this.root.replaceChildren()
  }

  /** Adds the elements of many records, before another element or at the end. The first are drawn if they may be seen. */
  insertAll(
    elements: readonly HTMLElement[],
    states: readonly BlockState[],
    before: HTMLElement | null,
    drawsFirst: boolean,
  ): void {
    const groups: HTMLElement[] = []
    for (let start = 0; start < states.length; start += GROUP_SIZE) {
      const members = states.slice(start, start + GROUP_SIZE)
      const height = members.reduce((sum, state) => sum + estimateHeight(state), 0)
      const group = createGroup(`auto ${height}px`)
      group.append(...elements.slice(start, start + GROUP_SIZE))
      groups.push(group)
      this.height += height
    }
    const next = before && this.groupFrom(before)
    const neighbour = next ?? this.root.lastElementChild
    if (next) next.before(...groups)
    else this.root.append(...groups)
    // What is seen first is drawn at once; the browser tells only after the first frame which groups are near.
    if (!drawsFirst || !groups[0] || (neighbour && !this.near.has(neighbour))) return
    keepLaidOut(groups[0])
    this.approach(groups[0])
  }

  /** Leaves room for the part of the document, from 1 to 0, that is still to come. */
  reserveSpace(remainder: number): void {
    this.space.style.height = `${(this.height * remainder) / (1 - remainder)}px`
    if (remainder > 0) this.root.append(this.space)
    else this.space.remove()
  }

  isNear(element: Element): boolean {
    const group = element.closest('.pk-group')
    return group !== null && this.near.has(group)
  }

  /** The browser never leaves out what holds the caret, and may not tell that this is near. */
  showAround(element: Element): void {
    const group = element.closest('.pk-group')
    if (group && !this.near.has(group)) this.approach(group)
  }

  /** After a jump the browser shows an empty frame, then one with plain text, before it tells which groups are near. */
  showWindow(): void {
    const isFar = (group: Element) => group !== this.space && !this.near.has(group)
    for (const group of groupsInWindow([...this.root.children]).filter(isFar)) {
      if (group instanceof HTMLElement) keepLaidOut(group)
      this.approach(group)
    }
  }

  /** The elements of the top-level blocks near the window. */
  *nearElements(): Generator<Element> {
    for (const group of this.near) yield* group.children
  }

  insert(element: HTMLElement, before: HTMLElement | null): void {
    const group = before?.parentElement ?? this.groupAtEnd()
    group.insertBefore(element, before)
    if (group.childElementCount > 2 * GROUP_SIZE) this.split(group)
  }

  remove(element: HTMLElement): void {
    const group = element.parentElement
    element.remove()
    if (!group) return
    if (group.childElementCount === 0) this.drop(group)
    else if (group.childElementCount < GROUP_SIZE / 5) this.mergeIntoNeighbour(group)
  }

  private approach(group: Element): void {
    this.near.add(group)
    this.onNear(group.children)
  }

  /** The group that begins with the element: what stands before it there stays behind in its own. */
  private groupFrom(element: HTMLElement): Element | null {
    const group = element.parentElement
    const members = [...(group?.children ?? [])]
    const offset = members.indexOf(element)
    if (!group || offset === 0) return group
    const other = createGroup(group.style.containIntrinsicSize)
    if (this.near.has(group)) this.near.add(other)
    group.after(other)
    other.append(...members.slice(offset))
    return other
  }

  private groupAtEnd(): HTMLElement {
    const last = this.root.lastElementChild
    if (last instanceof HTMLElement && last.childElementCount < GROUP_SIZE) return last
    const group = createGroup('auto 0px')
    this.root.append(group)
    this.near.add(group)
    return group
  }

  private split(group: HTMLElement): void {
    const members = [...group.children]
    const half = members.length >> 1
    const moved = [members.slice(half), members.slice(0, half)].find((part) => !part.some(holdsSelection))
    if (!moved) return
    const other = createGroup(group.style.containIntrinsicSize)
    if (this.near.has(group)) this.near.add(other)
    if (moved[0] === members[0]) group.before(other)
    else group.after(other)
    other.append(...moved)
  }

  private mergeIntoNeighbour(group: Element): void {
    const members = [...group.children]
    const { previousElementSibling: previous, nextElementSibling: next } = group
    const neighbour = [previous, next].find(
      (other) => other && other.childElementCount + members.length <= GROUP_SIZE,
    )
    if (!neighbour || this.near.has(neighbour) !== this.near.has(group) || members.some(holdsSelection))
      return
    if (neighbour === previous) neighbour.append(...members)
    else neighbour.prepend(...members)
    this.drop(group)
  }

  private drop(group: Element): void {
    this.near.delete(group)
    group.remove()
  }
}

/** Of groups in the order of the page, those in the window or within `margin` of its heights. Only a few are measured. */
export function groupsInWindow(all: readonly Element[], margin = 0): Element[] {
  // What is folded away has no place.
  const groups = all.filter(({ classList }) => !classList.contains(CLASS_NAMES.PK_FOLDED_CONTENT))
  let [first, end] = [0, groups.length]
  while (first < end) {
    const middle = (first + end) >> 1
    if ((groups[middle]?.getBoundingClientRect().bottom ?? 0) > -margin * innerHeight) end = middle
    else first = middle + 1
  }
  const found: Element[] = []
  for (let group = groups[first]; group; group = groups[first + found.length]) {
    if (group.getBoundingClientRect().top >= (1 + margin) * innerHeight) break
    found.push(group)
  }
  return found
}

function createGroup(estimatedSize: string): HTMLElement {
  const group = document.createElement('div')
  group.className = 'pk-group'
  group.style.contentVisibility = 'auto'
  group.style.containIntrinsicSize = estimatedSize
  return group
}

/** The page drops a selection whose element is moved. */
function holdsSelection(element: Element): boolean {
  const selection = document.getSelection()
  return element.contains(selection?.anchorNode ?? null) || element.contains(selection?.focusNode ?? null)
}
