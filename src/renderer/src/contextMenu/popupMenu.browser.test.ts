/*
 * Opens two menus in a row against a fake main process and replays its messages, to show that
 * clicks and closings reach the right menu.
 */
import { expect, test, vi } from 'vitest'
import type { PopupMenuItem } from '#common/bridge/pageGlobals'
import { main } from '../testing/fakeMain'
import { popupContextMenu, SEPARATOR } from './popupMenu'

test('a menu runs the chosen one of its own items, until it is closed', () => {
  const shown: (readonly PopupMenuItem[])[] = []
  Object.assign(desktopBridge, { windowControl: { popupMenu: (menu: PopupMenuItem[]) => shown.push(menu) } })
  const [own, other] = [vi.fn(), vi.fn()]
  popupContextMenu([{ id: 'rename', click: other }])
  // The null is dropped, so the parent of the submenu ends up at index 2 of what is shown.
  const items = [null, { enabled: false }, SEPARATOR, { submenu: [{ id: 'rename', click: own }] }]
  popupContextMenu<string>(items, undefined, 'payload')
  expect(shown[1]).toMatchObject([{ enabled: false, checked: false }, SEPARATOR, { enabled: true }])

  // The second takes the place of the first.
  main.push('lv::menu::closed', { windowId: 7 })
  // The id has to be read from the shown menu, because a running number is appended to `rename`.
  const click = { windowId: 7, id: shown[1]?.[2]?.submenu?.[0]?.id }
  main.push('lv::menu::click', click)
  main.push('lv::menu::closed', { windowId: 7 })
  // The second closing has ended the listening, so this click must add no call.
  main.push('lv::menu::click', click)
  expect([own.mock.calls, other.mock.calls]).toEqual([[['payload']], []])
})
