import { holdsSelection } from './groupBundles'

const GROUP_SIZE = 40
const GROUP = 'pk-item-group'

/**
 * The items of a long list stand in groups, and the browser lays out only those near the window: it would otherwise walk
 * all items in every frame, and count them anew for each that comes or goes.
 */
export class ItemGroups {
  private readonly near = new Set<Element>()
  private isNumbered = true

  /** `onNear` is called with the items that come near the window. */
  constructor(
    private readonly list: HTMLElement,
    onNear: (items: Iterable<Element>) => void,
  ) {
    this.gatherItems()
    list.addEventListener('contentvisibilityautostatechange', (event) => {
      const group = event.target instanceof Element ? event.target : null
      if (group?.parentElement !== list || !(event instanceof ContentVisibilityAutoStateChangeEvent)) return
      if (event.skipped) this.near.delete(group)
      else this.near.add(group)
      if (!event.skipped) onNear(group.children)
    })
  }

  isNear({ parentElement: holder }: Element): boolean {
    return holder !== null && (holder === this.list || this.near.has(holder))
  }

  insert(item: HTMLElement, before: HTMLElement | null): void {
    before?.removeAttribute('value')
    const holder = before?.parentElement ?? this.lastGroup()
    holder.insertBefore(item, before)
    if (holder !== this.list && holder.childElementCount > 2 * GROUP_SIZE) split(holder)
    this.numberSoon()
  }

  remove(item: HTMLElement): void {
    const group = item.parentElement
    item.removeAttribute('value')
    item.remove()
    if (group && group !== this.list && group.childElementCount === 0) {
      this.near.delete(group)
      group.remove()
    }
    this.numberSoon()
  }

  /** The browser does not count what it has not laid out, so the first item of each group is told its number. */
  numberSoon(): void {
    if (!this.isNumbered || !(this.list instanceof HTMLOListElement)) return
    this.isNumbered = false
    queueMicrotask(() => this.number())
  }

  /** The page drops a selection whose element is moved: the items around it stay where they are. */
  private gatherItems(): void {
    const items = [...this.list.children]
    for (let start = 0; start < items.length; start += GROUP_SIZE) {
      const members = items.slice(start, start + GROUP_SIZE)
      if (members.some(holdsSelection)) continue
      const group = createGroup()
      members[0]?.before(group)
      group.append(...members)
    }
    this.numberSoon()
  }

  private lastGroup(): Element {
    const last = this.list.lastElementChild
    if (last?.className === GROUP && last.childElementCount < GROUP_SIZE) return last
    return this.list.appendChild(createGroup())
  }

  private number(): void {
    this.isNumbered = true
    let next = Number(this.list.getAttribute('start') ?? 1)
    for (const part of this.list.children) {
      const isGroup = part.className === GROUP
      const first = isGroup ? part.firstElementChild : part
      if (first?.getAttribute('value') !== String(next)) first?.setAttribute('value', String(next))
      next += isGroup ? part.childElementCount : 1
    }
  }
}

function split(group: Element): void {
  const members = [...group.children]
  const half = members.length >> 1
  const moved = [members.slice(half), members.slice(0, half)].find((part) => !part.some(holdsSelection))
  if (!moved) return
  const other = createGroup()
  if (moved[0] === members[0]) group.before(other)
  else group.after(other)
  other.append(...moved)
}

function createGroup(): HTMLElement {
  const group = document.createElement('div')
  group.className = GROUP
  group.style.contentVisibility = 'auto'
  group.style.containIntrinsicHeight = `auto ${2 * GROUP_SIZE}em`
  return group
}
