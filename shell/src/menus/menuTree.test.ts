/*
 * Tests a menu tree without any window: the stage does nothing, so only lookup, change reports,
 * radio groups and the drawn result are checked.
 */
import { describe, expect, test, vi } from 'vitest'
import type { MenuItem } from './menus'
import { type MenuStage, MenuTree } from './menuTree'

const stage: MenuStage = { popUp: async () => {}, close: () => {} }
const separator: MenuItem = { type: 'separator' }
const build = (...items: MenuItem[]) => new MenuTree(items, stage)

describe('a menu', () => {
  test('finds items at any depth and reports their changes once', () => {
    const menu = build({
      label: 'File',
      submenu: [{ label: 'Recent', submenu: [{ id: 'clear', enabled: false }] }],
    })
    const changed = vi.fn()
    menu.onChange(changed)
    const item = menu.item('clear')
    if (item) item.enabled = true
    // The second assignment changes nothing, so the listener on the outermost menu, two levels
    // above the item, hears of one change.
    if (item) item.enabled = true
    expect(menu.item('clear')?.enabled).toBe(true)
    expect(changed).toHaveBeenCalledTimes(1)
    expect(menu.item('nowhere')).toBe(null)
  })

  test('unchecks the other radio items up to the separators', () => {
    const radio = (id: string, checked = false): MenuItem => ({ id, type: 'radio', checked })
    // Checking c clears b, which stands between the same two separators; a and d lie beyond them
    // and stay checked.
    const menu = build(radio('a', true), separator, radio('b', true), radio('c'), separator, radio('d', true))
    const c = menu.item('c')
    if (c) c.checked = true
    expect(menu.items.filter((item) => item.checked).map((item) => item.id)).toEqual(['a', 'c', 'd'])
  })

  test('draws no separator that separates nothing, and no submenu without items', () => {
    const hidden = { label: 'hidden', visible: false }
    // Its only item is hidden, so the submenu is not drawn either, and the separators around it
    // shrink to one.
    const empty: MenuItem = { label: 'empty', submenu: [hidden], role: 'services' }
    const menu = build(
      separator,
      { label: 'a' },
      separator,
      empty,
      separator,
      { label: 'b' },
      separator,
      hidden,
    )
    expect(menu.draw().map((item) => item.label || item.type)).toEqual(['a', 'separator', 'b'])
  })
})
