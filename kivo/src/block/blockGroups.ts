import {
  appendGroup,
  bundleGroups,
  closeFarBundles,
  FAR,
  groupsInWindow,
  holdsSelection,
  lastGroupOf,
  openBundle,
  type SizedGroup,
} from '../page/groupBundles'
import { isLeftOut, keepLaidOut } from '../page/keepLaidOut'
import type { BlockState } from '../state/blockState'
import { estimateHeight } from './estimatedHeight'

/** The browser walks through the text of all groups near the window at each key; many groups cost, too. */
const GROUP_SIZE = 10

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
  private closing = 0

  /**
   * `onNear` is called with the elements that have come near the window. `readOn` adds blocks that are still to come, for
   * as long as more are needed.
   */
  constructor(
    private readonly root: HTMLElement,
    private readonly onNear: (elements: Iterable<Element>) => void,
    private readonly readOn: (needsMore: () => boolean) => void,
  ) {
    this.space.style.contentVisibility = 'auto'
    // New blocks push the space down, and the view must not follow it.
    this.space.style.overflowAnchor = 'none'
    root.addEventListener('contentvisibilityautostatechange', (event) => {
      if (!(event instanceof ContentVisibilityAutoStateChangeEvent)) return
      const { target, skipped } = event
      if (target === this.space && !skipped) this.showWindow()
      if (!(target instanceof HTMLElement) || target.parentElement?.parentElement !== root) return
      if (skipped) this.leave(target)
      else this.approach(target)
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
    const groups: SizedGroup[] = []
    for (let start = 0; start < states.length; start += GROUP_SIZE) {
      const members = states.slice(start, start + GROUP_SIZE)
      const height = members.reduce((sum, state) => sum + estimateHeight(state), 0)
      const group = createGroup(`auto ${height}px`)
      group.append(...elements.slice(start, start + GROUP_SIZE))
      groups.push({ group, height })
      this.height += height
    }
    const next = before && this.groupFrom(before)
    const neighbour = next ?? (this.space.parentElement ? this.space : lastGroupOf(this.root))
    bundleGroups(this.root, groups, next)
    // What is seen first is drawn at once; the browser reports only after the first frame which groups are near.
    if (!drawsFirst || !groups[0] || (neighbour && !this.near.has(neighbour))) return
    this.show(groups[0].group)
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

  /** The browser never leaves out what holds the caret, and may not report it as near. */
  showAround(element: Element): void {
    const group = element.closest('.pk-group')
    if (group && !this.near.has(group)) this.approach(group)
  }

  /**
   * After a jump the browser shows an empty frame, then one with plain text, before it reports which groups are near.
   * Returns the elements of the blocks in these groups.
   */
  showWindow(): Element[] {
    this.readOn(() => this.space.getBoundingClientRect().top < (1 + FAR) * innerHeight)
    const groups = groupsInWindow(this.root)
    for (const group of groups)
      if (!this.near.has(group)) this.show(group)
      else if (isLeftOut(group)) keepLaidOut(group)
    return groups.flatMap(({ children }) => [...children])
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

  /** Takes out elements that stand one behind the other. */
  removeAll(elements: readonly HTMLElement[]): void {
    for (let start = 0, end = 0; start < elements.length; start = end) {
      const group = elements[start]?.parentElement
      while (end < elements.length && elements[end]?.parentElement === group) end++
      if (group && group.childElementCount === end - start) {
        this.drop(group)
        continue
      }
      for (const element of elements.slice(start, end)) element.remove()
      if (group && group.childElementCount < GROUP_SIZE / 5) this.mergeIntoNeighbour(group)
    }
  }

  private show(group: HTMLElement): void {
    keepLaidOut(group)
    this.approach(group)
  }

  private approach(group: Element): void {
    openBundle(group.parentElement)
    this.near.add(group)
    this.onNear(group.children)
  }

  private leave(group: Element): void {
    this.near.delete(group)
    this.closing ||= requestAnimationFrame(() => {
      this.closing = 0
      closeFarBundles(this.root)
    })
  }

  /** The group that begins with the element: what stands before it there stays behind in its own. */
  private groupFrom(element: HTMLElement): Element | null {
    const group = element.parentElement
    const members = [...(group?.children ?? [])]
    const offset = members.indexOf(element)
    if (!group || offset === 0) return group
    const other = createGroup(group.style.containIntrinsicSize)
    if (this.near.has(group)) this.near.add(other)
    openBundle(group.parentElement)
    group.after(other)
    other.append(...members.slice(offset))
    return other
  }

  private groupAtEnd(): HTMLElement {
    const last = lastGroupOf(this.root)
    if (last instanceof HTMLElement && last.childElementCount < GROUP_SIZE) return last
    const group = createGroup('auto 0px')
    appendGroup(this.root, group)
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
    openBundle(group.parentElement)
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
    const bundle = group.parentElement
    this.near.delete(group)
    group.remove()
    if (bundle?.childElementCount === 0) bundle.remove()
    else openBundle(bundle)
  }
}

function createGroup(estimatedSize: string): HTMLElement {
  const group = document.createElement('div')
  group.className = 'pk-group'
  group.style.contentVisibility = 'auto'
  group.style.containIntrinsicSize = estimatedSize
  return group
}
