/*
 * Tests MenuPresenter without a real page. Fake overlays answer its calls directly, so a test
 * decides what is chosen and what happens between drawing a menu and the answer. Popups are tested
 * through the answer to showMenu, the menu bar through the handlers that the presenter registers.
 */
import { describe, expect, test, vi } from 'vitest'
import type { DrawnItem } from '../overlay/drawn'
import type { Overlay, OverlayHost } from '../overlay/overlay'
import type { DesktopWindow } from '../windows'
import { MenuPresenter } from './menuPresenter'

/**
 * Serves only as a key for the presenter's maps and for comparison, so it needs no members.
 */
const window = {} as DesktopWindow

/** An overlay in which somebody chooses the item with that label as soon as a menu opens. */
function presenterWhere(choose: (items: readonly DrawnItem[]) => number | null): MenuPresenter {
  const overlay: Overlay = {
    isAlive: true,
    // Being async, it turns an error thrown by choose into a rejected call, as when a page closes.
    call: async (name, ...values) => (name === 'showMenu' ? choose(values[0] as DrawnItem[]) : undefined),
    on: () => () => {},
    handle: () => () => {},
  }
  return new MenuPresenter({
    desktop: { language: 'en' },
    overlayOf: () => overlay,
  } as unknown as OverlayHost)
}

describe('a popup menu', () => {
  test('has run what was chosen, with the item already switched, when it reports its closing', async () => {
    const events: unknown[] = []
    const presenter = presenterWhere((items) => items[0]?.key ?? null)
    const menu = presenter.create([
      { label: 'Wrap', type: 'check', choose: (item, on) => events.push([item.checked, on === window]) },
    ])
    // The closing is recorded once popUp resolves, so the expected order shows that the item ran
    // before that.
    await menu.popUp(window).then(() => events.push('closed'))
    expect(events).toEqual([[true, true], 'closed'])
  })

  test('runs nothing when an item was disabled meanwhile, or when the page has gone', async () => {
    const choose = vi.fn()
    const items = [{ id: 'save', label: 'Save', choose }]
    // Runs after the menu was drawn, so the item is still enabled in the drawing but disabled when
    // its key comes back.
    const slow = presenterWhere((drawn) => {
      const save = menu.item('save')
      if (save) save.enabled = false
      return drawn[0]?.key ?? null
    })
    const menu = slow.create(items)
    await menu.popUp(window)
    const gone = presenterWhere(() => {
      throw new Error('The page has gone')
    })
    await gone.create(items).popUp(window)
    expect(choose).not.toHaveBeenCalled()
  })
})

test('what is chosen below the menu bar counts, though the window got another menu meanwhile', () => {
  // Collects the handlers by name, so that the test can play the part of the page.
  const overlay = new Map<string, (...values: unknown[]) => unknown>()
  const listen = (name: string, listener: () => unknown) => {
    overlay.set(name, listener)
    return () => {}
  }
  const presenter = new MenuPresenter({
    overlayOf: () => ({ call: async () => {}, on: listen, handle: listen }),
  } as unknown as OverlayHost)
  const choose = vi.fn()
  const build = () => presenter.create([{ label: 'File', submenu: [{ label: 'Save', choose }] }])
  presenter.showBar(window, build())
  const [file] = (overlay.get('openMenuBar')?.() ?? []) as DrawnItem[]
  presenter.showBar(window, build())
  // The key comes from the first menu, which was open when the second replaced it; looking it up
  // in the new menu would not find the item that was shown.
  overlay.get('menuBarClosed')?.(file?.items[0]?.key)
  expect(choose).toHaveBeenCalledOnce()
})
