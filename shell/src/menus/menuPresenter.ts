import type { Point } from '../overlay/drawn'
import { notify } from '../overlay/notify'
import type { Menus, Overlay, OverlayHost } from '../overlay/overlay'
import type { DesktopWindow } from '../windows'
import { wordsFor } from '../words/words'
import { performRole } from './menuRoles'
import type { Menu, MenuItem } from './menus'
import { type MenuStage, MenuTree } from './menuTree'

interface Bar {
  menu: MenuTree | null
  /** What is open below the bar. It stays the same when the window gets another menu meanwhile. */
  open: MenuTree | null
  stopFollowing: () => void
  /** Ends the updates of the menus that are open below the bar. */
  stopUpdating: () => void
}

const nothing = () => {}

/** Shows built menus in the overlays of windows, keeps open ones up to date and runs what is chosen. */
export class MenuPresenter implements Menus, MenuStage {
  /** The menu that is open as a popup, by window. */
  readonly #popups = new Map<DesktopWindow, MenuTree>()
  readonly #bars = new WeakMap<DesktopWindow, Bar>()

  constructor(private readonly host: OverlayHost) {}

  create(items: readonly MenuItem[]): Menu {
    return new MenuTree(items, this)
  }

  async popUp(menu: MenuTree, window: DesktopWindow, position?: Point): Promise<void> {
    const overlay = this.host.overlayOf(window)
    this.#popups.set(window, menu)
    const stopUpdating = update(overlay, menu)
    try {
      const label = wordsFor(this.host.desktop.language).menu
      const chosen = await overlay.call('showMenu', menu.draw(), position ?? null, label)
      if (typeof chosen === 'number') this.#choose(menu, chosen, window)
    } catch {
      // The page closed while its menu was open: nothing was chosen.
    } finally {
      stopUpdating()
      if (this.#popups.get(window) === menu) this.#popups.delete(window)
    }
  }

  close(menu: MenuTree): void {
    for (const [window, open] of this.#popups) {
      if (open === menu) notify(this.host.overlayOf(window), 'closeMenu')
    }
  }

  showBar(window: DesktopWindow, menu: Menu | null): void {
    const bar = this.#bars.get(window) ?? this.#addBar(window)
    const overlay = this.host.overlayOf(window)
    bar.stopFollowing()
    bar.stopUpdating()
    bar.menu = menu instanceof MenuTree ? menu : null
    bar.stopFollowing = bar.menu ? followTitles(overlay, bar.menu) : nothing
    notify(overlay, 'showMenuBar', bar.menu ? titlesOf(bar.menu) : null)
  }

  #addBar(window: DesktopWindow): Bar {
    const bar: Bar = { menu: null, open: null, stopFollowing: nothing, stopUpdating: nothing }
    const overlay = this.host.overlayOf(window)
    overlay.handle('openMenuBar', () => {
      bar.stopUpdating()
      bar.open = bar.menu
      if (bar.open) bar.stopUpdating = update(overlay, bar.open)
      return bar.open?.draw() ?? []
    })
    overlay.on('menuBarClosed', (chosen: number | null) => {
      bar.stopUpdating()
      if (bar.open && typeof chosen === 'number') this.#choose(bar.open, chosen, window)
    })
    this.#bars.set(window, bar)
    return bar
  }

  #choose(menu: MenuTree, key: number, window: DesktopWindow): void {
    const item = menu.itemWithKey(key)
    if (!item?.enabled) return
    if (item.type === 'check') item.checked = !item.checked
    if (item.type === 'radio') item.checked = true
    try {
      if (item.role) performRole(item.role, this.host.desktop, window)
      item.choose?.(item, window)
    } catch (error) {
      // An error of the application: it is rethrown, and the menu closes all the same.
      queueMicrotask(() => {
        throw error
      })
    }
  }
}

/** Changes made in the same turn are sent as one message. */
function whenSettled(menu: MenuTree, run: () => void): () => void {
  let waiting = false
  return menu.onChange(() => {
    if (waiting) return
    waiting = true
    setImmediate(() => {
      waiting = false
      run()
    })
  })
}

function update(overlay: Overlay, menu: MenuTree): () => void {
  return whenSettled(menu, () => notify(overlay, 'updateMenu', menu.draw()))
}

/** A closed bar shows the titles alone; what is in the menus is asked for when one is opened. */
function titlesOf(menu: MenuTree) {
  return menu.draw().map((title) => ({ ...title, items: [] }))
}

function followTitles(overlay: Overlay, menu: MenuTree): () => void {
  let shown = JSON.stringify(titlesOf(menu))
  return whenSettled(menu, () => {
    const titles = titlesOf(menu)
    const next = JSON.stringify(titles)
    if (next === shown) return
    shown = next
    notify(overlay, 'showMenuBar', titles)
  })
}
