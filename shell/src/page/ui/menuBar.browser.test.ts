/*
 * Drives a real menu bar in a browser with actual key presses and checks what it reports and what
 * it leaves on the page. The page guards are installed once, while each test gets a new page with
 * a focused input and a new bar. The bar reads its menus through `menus`, so a test can swap them
 * between two openings, and the chosen keys are collected in `closed`.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { DrawnItem } from '../../overlay/drawn'
import { watchAltKey } from './altKey'
import { guardPageFocus } from './keyboard'
import { MenuBar } from './menuBar'

/**
 * An item without children becomes a normal one, so a title made this way is chosen at once rather
 * than opened.
 */
const item = (key: number, label: string, items: DrawnItem[] = []): DrawnItem => {
  const type = items.length > 0 ? 'submenu' : 'normal'
  return { key, label, type, accelerator: '', enabled: true, checked: false, items }
}
const MENUS = [
  item(1, '&File', [item(2, 'New'), item(3, 'Save')]),
  item(4, '&Edit', [item(5, 'Undo'), item(6, 'Redo')]),
  item(7, '&Help', [item(8, 'About')]),
]

const closed = vi.fn()
let menus: DrawnItem[]
let bar: MenuBar

beforeAll(() => {
  guardPageFocus()
  watchAltKey()
})

beforeEach(() => {
  closed.mockClear()
  menus = MENUS
  document.body.innerHTML = '<header style="position: absolute; top: 0">first line</header><input>'
  document.querySelector('input')?.focus()
  bar = new MenuBar(MENUS, { open: async () => menus, closed }, () => {})
})

afterEach(() => bar.remove())

describe('the menu bar', () => {
  test.each([
    ['is reached by F10', '{F10}{ArrowDown}{ArrowDown}{Enter}', 3],
    ['is reached by Alt alone', '{Alt}{ArrowRight}{ArrowDown}{Enter}', 5],
    ['opens a menu by Alt with its access key', '{Alt>}e{/Alt}{ArrowDown}{Enter}', 6],
    ['goes from menu to menu', '{F10}{ArrowDown}{ArrowRight}{ArrowRight}{Enter}', 8],
    ['is left with Alt', '{F10}{Alt}', null],
  ])('%s', async (_, keys, chosen) => {
    await userEvent.keyboard(keys)
    await vi.waitFor(() => expect(closed.mock.calls).toEqual([[chosen]]), 60_000)
    // The letter must land in the input: leaving the bar gives the keyboard back to the page.
    await userEvent.keyboard('x')
    expect(document.querySelector('input')?.value).toBe('x')
  })

  test('keeps an open menu when another one takes its place, and shows that afterwards', async () => {
    await userEvent.keyboard('{F10}{ArrowDown}')
    // The File menu is open here, so these titles wait. ArrowRight still leads to Edit, and
    // ArrowDown from Undo to Redo, which is 6.
    menus = [item(11, '&Window')]
    bar.show(menus)
    await userEvent.keyboard('{ArrowRight}{ArrowDown}{Enter}')
    // One that the bar does not know of yet.
    menus = [item(12, '&Window')]
    await userEvent.keyboard('{F10}{Enter}')
    await vi.waitFor(() => expect(closed.mock.calls).toEqual([[6], [12]]), 60_000)
  })

  test('covers nothing of the page, and leaves nothing behind', () => {
    const header = document.querySelector('header')
    // The header is positioned against the body, which the bar has moved down by its height of 30.
    expect(header?.getBoundingClientRect().top).toBe(30)
    bar.remove()
    expect(header?.getBoundingClientRect().top).toBe(0)
    // Only the head and the body remain.
    expect(document.documentElement.children).toHaveLength(2)
  })
})
