import { holdsSelection, inWindow } from './groupBundles'
import { keepLaidOut } from './keepLaidOut'

const GROUP_SIZE = 40
/** In every frame the browser checks each group that it may skip, so those where nobody has been yet are large. */
const FAR_GROUP_SIZE = 10 * GROUP_SIZE
const GROUP = 'pk-item-group'

/** An item of a list, or a row of a table. */
export interface Item {
  /** Whether the element is there already; else it is made when somebody asks for it. */
  readonly hasElement: boolean
  readonly domNode: HTMLElement
}

/** The children of a block that are in the window, or all if they are few. Of the groups of a long one few are measured. */
export function itemPartsInWindow({ children }: Element): HTMLElement[] {
  const parts = [...children].filter((part) => part instanceof HTMLElement)
  return parts.some(({ className }) => className === GROUP) ? inWindow(parts, 0) : parts
}

/**
 * The items of a long list stand in groups, and the browser lays out only those near the window: it would otherwise walk
 * all items in every frame, and count them anew for each that comes or goes. A group stays empty until the window comes
 * near or somebody asks for one of its items, so that a list opens as fast as it is read.
 */
export class ItemGroups {
  private readonly near = new Set<Element>()
  /** The items of the groups that are still empty. */
  private readonly waiting = new Map<HTMLElement, readonly Item[]>()
  private readonly groupOfWaiting = new Map<Item, HTMLElement>()
  private isNumbered = true

  /** `onNear` is called with the items that come near the window. */
  constructor(
    private readonly list: HTMLElement,
    private readonly onNear: (items: Iterable<Element>) => void,
  ) {
    this.gatherElements()
    list.addEventListener('contentvisibilityautostatechange', (event) => {
      const group = event.target instanceof HTMLElement ? event.target : null
      if (group?.parentElement !== list || !(event instanceof ContentVisibilityAutoStateChangeEvent)) return
      if (event.skipped) this.near.delete(group)
      else this.approach(group)
    })
  }

  isNear(item: Item): boolean {
    if (this.groupOfWaiting.has(item)) return false
    const holder = item.domNode.parentElement
    return holder !== null && (holder === this.list || this.near.has(holder))
  }

  /** After a jump the browser reports only behind the first frame which groups are near. */
  showWindow(): void {
    if (!this.list.checkVisibility({ contentVisibilityAuto: true })) return
    for (const part of itemPartsInWindow(this.list)) this.divide(part)
    for (const part of itemPartsInWindow(this.list)) {
      if (part.className !== GROUP || this.near.has(part)) continue
      keepLaidOut(part)
      this.approach(part)
    }
  }

  /** Gives an item its place on the page, and the others of its group theirs. */
  place(item: Item): void {
    const far = this.groupOfWaiting.get(item)
    if (far) this.divide(far)
    const group = this.groupOfWaiting.get(item)
    if (group) this.fill(group)
  }

  insert(items: readonly Item[], before: Item | null): void {
    const next = before?.domNode ?? null
    if (items.length < GROUP_SIZE) for (const { domNode } of items) this.insertElement(domNode, next)
    else this.insertGroups(items, next && this.partFrom(next), FAR_GROUP_SIZE)
    this.numberSoon()
  }

  remove(items: readonly Item[]): void {
    for (const item of items) {
      const group = this.groupOfWaiting.get(item)
      if (group) this.forget(item, group)
      else this.removeElement(item.domNode)
    }
    this.numberSoon()
  }

  /** The browser does not count what it has not laid out, so the first item of each group is told its number. */
  numberSoon(): void {
    if (!this.isNumbered || !(this.list instanceof HTMLOListElement)) return
    this.isNumbered = false
    queueMicrotask(() => this.number())
  }

  /** The browser drops a selection whose element is moved: the items around it stay where they are. */
  private gatherElements(): void {
    const items = [...this.list.children]
    for (let start = 0; start < items.length; start += GROUP_SIZE) {
      const members = items.slice(start, start + GROUP_SIZE)
      if (members.some(holdsSelection)) continue
      const group = this.createGroup()
      members[0]?.before(group)
      group.append(...members)
    }
  }

  private insertElement(element: HTMLElement, before: HTMLElement | null): void {
    before?.removeAttribute('value')
    const holder = before?.parentElement ?? this.lastGroup()
    holder.insertBefore(element, before)
    const isLarge = holder !== this.list && holder.childElementCount > 2 * GROUP_SIZE
    if (isLarge && document.getSelection()?.isCollapsed !== false)
      this.split(holder, holder.childElementCount >> 1)
  }

  private insertGroups(items: readonly Item[], next: Element | null, size: number): void {
    for (let start = 0; start < items.length; start += size) {
      const group = this.createGroup()
      this.await(group, items.slice(start, start + size))
      this.list.insertBefore(group, next)
    }
    requestAnimationFrame(() => this.showWindow())
  }

  /** The group stays empty until somebody comes near these items. */
  private await(group: HTMLElement, items: readonly Item[]): void {
    const height = `${2 * items.length}em`
    group.style.height = height
    group.style.containIntrinsicHeight = `auto ${height}`
    this.waiting.set(group, items)
    for (const item of items) this.groupOfWaiting.set(item, group)
  }

  /** Leaves a far group no more items than others have. It stays where it is: a selection may end there. */
  private divide(group: HTMLElement): void {
    const items = this.waiting.get(group)
    if (!items || items.length <= GROUP_SIZE) return
    this.await(group, items.slice(0, GROUP_SIZE))
    this.insertGroups(items.slice(GROUP_SIZE), group.nextElementSibling, GROUP_SIZE)
  }

  private approach(group: HTMLElement): void {
    this.divide(group)
    this.near.add(group)
    this.fill(group)
    this.onNear(group.children)
  }

  /** Near the window a group without its items keeps their height, or all that follow would come near as well. */
  private fill(group: HTMLElement): void {
    const items = this.waiting.get(group)
    if (!items) return
    this.waiting.delete(group)
    for (const item of items) this.groupOfWaiting.delete(item)
    group.append(...items.map(({ domNode }) => domNode))
    group.style.height = ''
    this.numberSoon()
  }

  private forget(item: Item, group: HTMLElement): void {
    const others = this.waiting.get(group)?.filter((other) => other !== item) ?? []
    this.groupOfWaiting.delete(item)
    this.waiting.set(group, others)
    if (others.length > 0) return
    this.waiting.delete(group)
    group.remove()
  }

  private removeElement(element: HTMLElement): void {
    const group = element.parentElement
    element.removeAttribute('value')
    element.remove()
    if (!group || group === this.list || group.childElementCount > 0) return
    this.near.delete(group)
    group.remove()
  }

  private lastGroup(): Element {
    const last = this.list.lastElementChild
    const isOpen = last instanceof HTMLElement && last.className === GROUP && !this.waiting.has(last)
    return isOpen && last.childElementCount < GROUP_SIZE ? last : this.list.appendChild(this.createGroup())
  }

  /** What begins with the element: its group, where what stands before it there goes into one of its own, or itself. */
  private partFrom(element: HTMLElement): Element {
    const group = element.parentElement
    if (!group || group === this.list) return element
    if (group.firstElementChild !== element) this.split(group, [...group.children].indexOf(element))
    return element.parentElement ?? element
  }

  private number(): void {
    this.isNumbered = true
    let next = Number(this.list.getAttribute('start') ?? 1)
    for (const part of this.list.children) {
      const waiting = part instanceof HTMLElement ? this.waiting.get(part) : undefined
      const isGroup = part.className === GROUP
      const first = isGroup ? part.firstElementChild : part
      if (first && first.getAttribute('value') !== String(next)) first.setAttribute('value', String(next))
      next += waiting?.length ?? (isGroup ? part.childElementCount : 1)
    }
  }

  /** Moves the items from `offset` on into a group of their own; where that would drop the selection, those before. */
  private split(group: Element, offset: number): void {
    const members = [...group.children]
    const [head, tail] = [members.slice(0, offset), members.slice(offset)]
    const other = this.createGroup()
    if (tail.some(holdsSelection)) {
      group.before(other)
      other.append(...head)
    } else {
      group.after(other)
      other.append(...tail)
    }
  }

  private createGroup(): HTMLElement {
    const group = document.createElement(this.list instanceof HTMLTableElement ? 'tbody' : 'div')
    group.className = GROUP
    group.style.contentVisibility = 'auto'
    group.style.containIntrinsicHeight = `auto ${2 * GROUP_SIZE}em`
    return group
  }
}
