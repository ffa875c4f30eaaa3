import type { DrawnItem, Point } from '../../overlay/drawn'
import { plainMenuLabel } from './menuLabel'
import { MenuList, sameLetter } from './menuList'
import { type Box, isHeadingFor, placeBeside, type Size } from './placement'

const SUBMENU_DELAY = 140
/** If the pointer rests this long on its way to a submenu, the item under it is selected after all. */
const REST_DELAY = 280
const TYPING_PAUSE = 900
const MENU_PADDING = 5

type Place = (size: Size, space: Size) => Point

interface Level {
  readonly list: MenuList
  /** The item that this submenu belongs to. */
  readonly parent: number | null
}

interface MenuStackOwner {
  choose(item: DrawnItem): void
  /** Escape in the first menu, or a click beside all of them. */
  dismiss(): void
  /** Left or Right where there is no menu to go to. */
  leave?(direction: 'left' | 'right'): void
}

/** A menu with the submenus that are open from it, and all that the keyboard and the pointer do there. */
export class MenuStack {
  #levels: Level[] = []
  #timer = 0
  #typed = ''
  #typedAt = 0
  #pointer = { x: 0, y: 0 }
  /** Where the pointer was when it was first seen, or was last pressed. */
  #pressed: Point | null = null

  constructor(
    private readonly document: Document,
    private readonly owner: MenuStackOwner,
  ) {}

  get isOpen(): boolean {
    return this.#levels.length > 0
  }

  /** Opens the first menu where `place` says, once its size is known. */
  open(name: string, items: readonly DrawnItem[], place: Place, select: 'first' | 'none'): MenuList {
    this.close()
    return this.#push(name, items, null, place, select)
  }

  close(): void {
    clearTimeout(this.#timer)
    for (const { list } of this.#levels) list.element.remove()
    this.#levels = []
  }

  /** Draws the open menus anew, from what their items have become. A submenu whose item has gone closes. */
  update(items: readonly DrawnItem[]): void {
    let current: readonly DrawnItem[] = items
    for (const [depth, { list, parent }] of this.#levels.entries()) {
      if (parent !== null) {
        const owner = current.find((item) => item.key === parent)
        if (!owner?.enabled) {
          this.#closeFrom(depth)
          return
        }
        current = owner.items
      }
      list.draw(current)
      list.markExpanded(this.#levels[depth + 1]?.parent ?? null)
    }
  }

  #push(
    name: string,
    items: readonly DrawnItem[],
    parent: number | null,
    place: Place,
    select: 'first' | 'none',
  ): MenuList {
    const list = new MenuList(this.document, name, items)
    this.document.body.append(list.element)
    const space = { width: this.document.body.clientWidth, height: this.document.body.clientHeight }
    list.moveTo({ x: 0, y: 0 }, space)
    const { width, height } = list.element.getBoundingClientRect()
    list.moveTo(place({ width, height }, space), space)
    this.#levels.push({ list, parent })
    if (select === 'first') list.selectEnd('first')
    else if (parent === null) list.select(null)
    return list
  }

  #openSubmenu(depth: number, item: DrawnItem, select: 'first' | 'none'): void {
    clearTimeout(this.#timer)
    const level = this.#levels[depth]
    const box = level?.list.boxOf(item.key)
    if (!level || !box || !item.enabled) return
    if (this.#levels[depth + 1]?.parent !== item.key) {
      this.#closeFrom(depth + 1)
      const place: Place = (size, space) => placeBeside(box, size, space, MENU_PADDING)
      this.#push(plainMenuLabel(item.label), item.items, item.key, place, select)
      level.list.markExpanded(item.key)
    } else if (select === 'first') {
      this.#levels[depth + 1]?.list.selectEnd('first')
    }
  }

  #closeFrom(depth: number): void {
    for (const { list } of this.#levels.splice(depth)) list.element.remove()
    this.#levels.at(-1)?.list.markExpanded(null)
  }

  #activate(depth: number, item: DrawnItem, select: 'first' | 'none'): void {
    if (!item.enabled) return
    if (item.type === 'submenu') this.#openSubmenu(depth, item, select)
    else this.owner.choose(item)
  }

  /** The menu that the keyboard acts on: the last one with a selected item, or the first. */
  get #activeDepth(): number {
    return Math.max(
      0,
      this.#levels.findLastIndex(({ list }) => list.element.contains(this.document.activeElement)),
    )
  }

  /** True when the key was the menu's. */
  keyDown(event: KeyboardEvent): boolean {
    const depth = this.#activeDepth
    const list = this.#levels[depth]?.list
    if (!list) return false
    clearTimeout(this.#timer)
    const { selected } = list
    const keys: Record<string, () => void> = {
      ArrowDown: () => list.step(1),
      ArrowUp: () => list.step(-1),
      Tab: () => list.step(event.shiftKey ? -1 : 1),
      Home: () => list.selectEnd('first'),
      End: () => list.selectEnd('last'),
      Enter: () => selected && this.#activate(depth, selected, 'first'),
      ArrowRight: () => {
        if (selected?.type === 'submenu') this.#openSubmenu(depth, selected, 'first')
        else this.owner.leave?.('right')
      },
      ArrowLeft: () => {
        if (depth > 0) this.#backTo(depth - 1)
        else this.owner.leave?.('left')
      },
      Escape: () => {
        if (depth > 0) this.#backTo(depth - 1)
        else this.owner.dismiss()
      },
    }
    const act = keys[event.key]
    if (act) {
      act()
      // The next letter looks for another item, perhaps in another menu.
      this.#typed = ''
    } else if (event.key === ' ' && !this.#isTyping) keys.Enter?.()
    else if (event.key.length === 1 && !event.ctrlKey && !event.metaKey) this.#type(depth, list, event.key)
    else return false
    return true
  }

  #backTo(depth: number): void {
    const item = this.#levels[depth + 1]?.parent ?? null
    this.#closeFrom(depth + 1)
    this.#levels[depth]?.list.select(item)
  }

  get #isTyping(): boolean {
    return this.#typed !== '' && performance.now() - this.#typedAt < TYPING_PAUSE
  }

  #type(depth: number, list: MenuList, letter: string): void {
    const isContinued = this.#isTyping
    const item = isContinued ? undefined : list.itemWithAccessKey(letter)
    if (item) {
      list.select(item.key)
      this.#activate(depth, item, 'first')
      return
    }
    const repeats = isContinued && sameLetter(this.#typed, letter)
    this.#typed = isContinued && !repeats ? this.#typed + letter.toLowerCase() : letter.toLowerCase()
    this.#typedAt = performance.now()
    list.selectByText(this.#typed)
  }

  pointerMove(event: PointerEvent): void {
    const from = this.#pointer
    this.#pointer = { x: event.clientX, y: event.clientY }
    this.#pressed ??= this.#pointer
    if (from.x === this.#pointer.x && from.y === this.#pointer.y) return
    const depth = this.#depthOf(event)
    const level = this.#levels[depth]
    if (!level) return
    const open = this.#levels[depth + 1]
    const submenu: Box | undefined = open?.list.element.getBoundingClientRect()
    clearTimeout(this.#timer)
    const point = () => this.#pointAt(depth, event.target as Element)
    if (submenu && isHeadingFor(submenu, from, this.#pointer)) this.#timer = this.#after(REST_DELAY, point)
    else point()
  }

  #pointAt(depth: number, target: Element): void {
    const level = this.#levels[depth]
    if (!level) return
    const item = level.list.itemAt(target)
    const open = this.#levels[depth + 1]
    if (!item) return
    if (item.enabled) level.list.select(item.key)
    else level.list.select(null)
    if (open?.parent === item.key) return
    this.#timer = this.#after(SUBMENU_DELAY, () => {
      if (item.type === 'submenu' && item.enabled) this.#openSubmenu(depth, item, 'none')
      else this.#closeFrom(depth + 1)
    })
  }

  pointerDown(event: PointerEvent): void {
    this.#pressed = { x: event.clientX, y: event.clientY }
    if (this.#depthOf(event) < 0) this.owner.dismiss()
    else event.preventDefault()
  }

  /** Chooses on release, so that an item can also be reached with the button held. */
  pointerUp(event: PointerEvent): void {
    const depth = this.#depthOf(event)
    const item = this.#levels[depth]?.list.itemAt(event.target as Element)
    if (!item) return
    // The release of the click that opened the menu chooses nothing.
    const { x, y } = this.#pressed ?? this.#pointer
    const hasMoved = Math.hypot(event.clientX - x, event.clientY - y) > 4
    if (event.button === 0 || hasMoved) this.#activate(depth, item, 'none')
  }

  #depthOf(event: Event): number {
    return this.#levels.findIndex(({ list }) => list.element.contains(event.target as Node))
  }

  #after(delay: number, run: () => void): number {
    return window.setTimeout(run, delay)
  }
}
