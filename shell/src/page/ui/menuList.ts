/*
 * Draws one menu as elements and keeps its selection in the document's focus rather than in a
 * field. `draw` rebuilds the elements and a map from item keys to them, through which the other
 * methods find the selected item, the item under a pointer or an item's box. Keyboard selection
 * runs over the usable items only. The helpers at the end also serve the menu bar and the menu
 * stack.
 */
import type { DrawnItem, Point } from '../../overlay/drawn'
import { type Build, builderOf, icon } from './dom'
import { parseMenuLabel, plainMenuLabel } from './menuLabel'
import { type Box, MARGIN, type Size } from './placement'

/**
 * `check` and `radio` are named after the item types, since `#drawMark` looks them up by type.
 */
const ICONS = {
  check: 'M3.5 8.5 6.5 11.5 12.5 4.5',
  radio: 'M8 5.2a2.8 2.8 0 1 0 0 5.6 2.8 2.8 0 0 0 0-5.6',
  more: 'M6 4.5 9.5 8 6 11.5',
}

const ROLES = {
  normal: 'menuitem',
  submenu: 'menuitem',
  check: 'menuitemcheckbox',
  radio: 'menuitemradio',
  separator: 'separator',
}

/** One open menu: a list of items, of which the focused one is selected. */
export class MenuList {
  readonly element: HTMLElement
  readonly #build: Build
  /**
   * Holds no separators, so those can be neither selected nor hit by the pointer.
   */
  readonly #elements = new Map<number, HTMLElement>()

  constructor(
    private readonly document: Document,
    name: string,
    public items: readonly DrawnItem[],
  ) {
    this.#build = builderOf(document)
    this.element = this.#build('div', { class: 'menu', role: 'menu', tabindex: '-1', 'aria-label': name })
    this.draw(items)
  }

  draw(items: readonly DrawnItem[]): void {
    // Read before the elements are replaced, because the focus goes with the old ones. The item is
    // selected again by its key; if it has gone, the menu itself takes the focus.
    const { selected } = this
    this.items = items
    this.#elements.clear()
    // One check or radio item gives every item a mark, empty if need be, so that the labels line
    // up.
    const hasMarks = items.some((item) => item.type === 'check' || item.type === 'radio')
    this.element.replaceChildren(...items.map((item) => this.#drawItem(item, hasMarks)))
    if (selected) this.select(selected.key)
  }

  #drawItem(item: DrawnItem, hasMarks: boolean): HTMLElement {
    if (item.type === 'separator') return this.#build('div', { class: 'separator', role: 'separator' })
    const element = this.#build('div', { class: 'item', role: ROLES[item.type], tabindex: '-1' })
    if (!item.enabled) element.setAttribute('aria-disabled', 'true')
    if (hasMarks) element.append(this.#drawMark(item))
    if (item.type === 'check' || item.type === 'radio')
      element.setAttribute('aria-checked', String(item.checked))
    element.append(drawLabel(this.#build, item.label))
    if (item.accelerator) {
      element.setAttribute('aria-keyshortcuts', item.accelerator)
      element.append(this.#build('span', { class: 'accelerator', 'aria-hidden': 'true' }, item.accelerator))
    }
    if (item.type === 'submenu') {
      element.setAttribute('aria-haspopup', 'menu')
      element.setAttribute('aria-expanded', 'false')
      element.append(this.#build('span', { class: 'more' }, icon(this.document, ICONS.more)))
    }
    this.#elements.set(item.key, element)
    return element
  }

  #drawMark(item: DrawnItem): HTMLElement {
    const mark = this.#build('span', { class: item.type === 'radio' ? 'mark dot' : 'mark' })
    if (item.checked && (item.type === 'check' || item.type === 'radio')) {
      mark.append(icon(this.document, ICONS[item.type]))
    }
    return mark
  }

  get selected(): DrawnItem | null {
    const focused = this.document.activeElement
    return this.items.find((item) => this.#elements.get(item.key) === focused) ?? null
  }

  /** Selects an item, or none for null; the menu has the focus either way. */
  select(key: number | null): void {
    // An unknown key falls back to the menu element, as null does. Key 0 is still looked up.
    const element = (key !== null && this.#elements.get(key)) || this.element
    element.focus({ preventScroll: true })
    if (element !== this.element) element.scrollIntoView({ block: 'nearest' })
  }

  /** Selects the next item that can be chosen, from the selected one on and around the ends. */
  step(by: 1 | -1): void {
    const usable = this.#usableItems
    const { selected } = this
    // Without a selection the start lies just outside the list. With three usable items, down
    // gives (-1 + 1 + 3) % 3 = 0, the first, and up gives (3 - 1 + 3) % 3 = 2, the last.
    const at = selected ? usable.indexOf(selected) : by > 0 ? -1 : usable.length
    const next = usable[(at + by + usable.length) % usable.length]
    if (next) this.select(next.key)
  }

  selectEnd(end: 'first' | 'last'): void {
    const item = this.#usableItems.at(end === 'first' ? 0 : -1)
    if (item) this.select(item.key)
  }

  get #usableItems(): readonly DrawnItem[] {
    return this.items.filter((item) => item.type !== 'separator' && item.enabled)
  }

  itemWithAccessKey(letter: string): DrawnItem | undefined {
    return this.#usableItems.find((item) => sameLetter(parseMenuLabel(item.label).accessKey, letter))
  }

  /** Selects the next item, after the selected one, whose label starts with the text. */
  selectByText(text: string): void {
    const usable = this.#usableItems
    const { selected } = this
    // A single letter starts after the selected item, longer text at it. With "Save" selected and
    // "Save As" next, "s" moves to "Save As" and "sa" stays there. The text must be in lower case,
    // as only the label is converted.
    const start = selected ? usable.indexOf(selected) + (text.length > 1 ? 0 : 1) : 0
    const inOrder = [...usable.slice(start), ...usable.slice(0, start)]
    const match = inOrder.find((item) => plainMenuLabel(item.label).toLowerCase().startsWith(text))
    if (match) this.select(match.key)
  }

  /**
   * Disabled items are returned too, so callers check `enabled`. Outside an item the result is
   * null.
   */
  itemAt(target: Element): DrawnItem | null {
    const element = target.closest('.item')
    return this.items.find((item) => this.#elements.get(item.key) === element) ?? null
  }

  markExpanded(expanded: number | null): void {
    for (const [key, element] of this.#elements) {
      // Only submenu items carry the attribute; null marks them all as collapsed.
      if (element.hasAttribute('aria-expanded'))
        element.setAttribute('aria-expanded', String(key === expanded))
    }
  }

  boxOf(key: number): Box | null {
    return this.#elements.get(key)?.getBoundingClientRect() ?? null
  }

  /**
   * The height is limited to what remains below `place.y`, less the margin. `MenuStack` therefore
   * calls this first at 0, 0 to measure the menu with the full height, then with the final place.
   */
  moveTo(place: Point, space: Size): void {
    this.element.style.left = `${Math.round(place.x)}px`
    this.element.style.top = `${Math.round(place.y)}px`
    this.element.style.maxHeight = `${space.height - place.y - MARGIN}px`
  }
}

export function drawLabel(build: Build, label: string): HTMLElement {
  const { before, accessKey, after } = parseMenuLabel(label)
  const letter = build('span', { class: 'access-key' }, accessKey)
  // Isolated and left to right, so the three parts keep their order whatever the direction around
  // them. "&File" gives an empty text, the span with "F", and "ile".
  const text = build('bdi', { dir: 'ltr' }, before, ...(accessKey ? [letter] : []), after)
  return build('span', { class: 'label' }, text)
}

/**
 * A label without an access key has an empty one, which must match nothing.
 */
export function sameLetter(one: string, other: string): boolean {
  return one !== '' && one.toLowerCase() === other.toLowerCase()
}
