/*
 * Builds a tree of live items from a menu description and turns it into the records that are
 * drawn. Each item keeps its changeable properties in one record; a setter that really changes
 * something replaces the record and announces it from the item's menu up to the root. Drawing goes
 * down the same tree and leaves out hidden items, empty submenus and loose separators. Showing and
 * closing are passed to the stage, which all menus of a tree share.
 */
import { TypedEmitter } from '@quirelle/primitives'
import type { DrawnItem, Point } from '../overlay/drawn'
import type { DesktopWindow } from '../windows'
import { acceleratorLabel } from './accelerators'
import type { LiveMenuItem, Menu, MenuItem, MenuRole } from './menus'

type ShownItem = Pick<LiveMenuItem, 'label' | 'accelerator' | 'enabled' | 'visible' | 'checked'>

/** Shows menus. The tree itself knows no window. */
export interface MenuStage {
  popUp(menu: MenuTree, window: DesktopWindow, position?: Point): Promise<void>
  close(menu: MenuTree): void
}

/** A built menu. Items are never added or removed, but their properties can change. */
export class MenuTree implements Menu {
  readonly items: readonly MenuTreeItem[]
  readonly #events = new TypedEmitter<{ change: [] }>()

  constructor(
    items: readonly MenuItem[],
    private readonly stage: MenuStage,
    private readonly parent: MenuTree | null = null,
  ) {
    this.items = items.map((item) => new MenuTreeItem(item, this, stage))
  }

  item(id: string): MenuTreeItem | null {
    return this.#find((item) => item.id === id)
  }

  itemWithKey(key: number): MenuTreeItem | null {
    return this.#find((item) => item.key === key)
  }

  /**
   * Searches depth first: an item is tested before its submenu, and the submenu before the next
   * sibling. Where several items match, the first in that order wins, so a repeated id hides the
   * later item.
   */
  #find(matches: (item: MenuTreeItem) => boolean): MenuTreeItem | null {
    for (const item of this.items) {
      if (matches(item)) return item
      const found = item.submenu ? item.submenu.#find(matches) : null
      if (found) return found
    }
    return null
  }

  popUp(window: DesktopWindow, position?: Point): Promise<void> {
    return this.stage.popUp(this, window, position)
  }

  close(): void {
    this.stage.close(this)
  }

  /** Listens to changes of any item, at any depth. */
  onChange(listener: () => void): () => void {
    return this.#events.on('change', listener)
  }

  announceChange(): void {
    this.#events.emit('change')
    this.parent?.announceChange()
  }

  /** A radio item's companions: its neighbours up to the next separator on either side. */
  companionsOf(item: MenuTreeItem): readonly MenuTreeItem[] {
    const at = this.items.indexOf(item)
    const start = this.items.findLastIndex((other, index) => index < at && other.type === 'separator')
    const end = this.items.findIndex((other, index) => index > at && other.type === 'separator')
    // Without a separator before the item, start is -1 and the slice begins at 0. For c in [radio
    // a, separator, radio b, radio c], start is 1 and end is -1, so the slice runs from 2 to the
    // end and b alone remains.
    return this.items
      .slice(start + 1, end < 0 ? undefined : end)
      .filter((other) => other !== item && other.type === 'radio')
  }

  draw(): DrawnItem[] {
    return withoutLooseSeparators(this.items.filter((item) => item.isDrawn)).map((item) => item.draw())
  }
}

/**
 * Shared by all trees, so items of different menus never have the same key. The first key is 1.
 */
let lastKey = 0

class MenuTreeItem implements LiveMenuItem {
  readonly key = ++lastKey
  readonly id: string | undefined
  readonly type: LiveMenuItem['type']
  readonly role: MenuRole | undefined
  readonly submenu: MenuTree | null
  readonly choose: MenuItem['choose']
  #shown: ShownItem

  constructor(
    source: MenuItem,
    private readonly menu: MenuTree,
    stage: MenuStage,
  ) {
    this.id = source.id
    this.type = source.type ?? (source.submenu ? 'submenu' : 'normal')
    this.role = source.role
    this.choose = source.choose
    this.submenu = this.type === 'submenu' ? new MenuTree(source.submenu ?? [], stage, menu) : null
    this.#shown = {
      label: source.label ?? '',
      accelerator: source.accelerator ?? '',
      enabled: source.enabled ?? true,
      visible: source.visible ?? true,
      checked: source.checked ?? false,
    }
  }

  get label(): string {
    return this.#shown.label
  }
  set label(label: string) {
    this.#show({ label })
  }

  get accelerator(): string {
    return this.#shown.accelerator
  }
  set accelerator(accelerator: string) {
    this.#show({ accelerator })
  }

  get enabled(): boolean {
    return this.#shown.enabled
  }
  set enabled(enabled: boolean) {
    this.#show({ enabled })
  }

  get visible(): boolean {
    return this.#shown.visible
  }
  set visible(visible: boolean) {
    this.#show({ visible })
  }

  get checked(): boolean {
    return this.#shown.checked
  }
  set checked(checked: boolean) {
    if (checked && this.type === 'radio') {
      // The companions go first, each with its own announcement, so a listener can see the group
      // with nothing checked. Setting them to false does not enter this branch again.
      for (const companion of this.menu.companionsOf(this)) companion.checked = false
    }
    this.#show({ checked })
  }

  /** A submenu with nothing in it would lead nowhere. */
  get isDrawn(): boolean {
    // The question passes down through nested submenus, so one that holds only an empty submenu
    // vanishes too.
    return (
      this.visible &&
      (!this.submenu || this.submenu.items.some((item) => item.type !== 'separator' && item.isDrawn))
    )
  }

  #show(change: Partial<ShownItem>): void {
    const next = { ...this.#shown, ...change }
    const keys = Object.keys(change) as (keyof typeof change)[]
    if (keys.every((key) => next[key] === this.#shown[key])) return
    this.#shown = next
    this.menu.announceChange()
  }

  draw(): DrawnItem {
    return {
      key: this.key,
      type: this.type,
      label: this.label,
      accelerator: acceleratorLabel(this.accelerator, process.platform),
      enabled: this.enabled,
      checked: this.checked,
      items: this.submenu?.draw() ?? [],
    }
  }
}

/** Hidden items can leave separators at the ends or side by side; those would only look like a fault. */
function withoutLooseSeparators(items: readonly MenuTreeItem[]): readonly MenuTreeItem[] {
  // A missing neighbour counts as a separator, so one at the start is dropped like the second of
  // two in a row.
  const separates = (item: MenuTreeItem | undefined) => !item || item.type === 'separator'
  const single = items.filter((item, index) => !separates(item) || !separates(items[index - 1]))
  // After the first pass at most one loose separator is left, at the end: [sep, a, sep, sep, b,
  // sep] has become [a, sep, b, sep] and now loses its last. An empty list stays empty.
  return separates(single.at(-1)) ? single.slice(0, -1) : single
}
