/*
 * Runs the popup menu in a real browser, with real keys, above a page whose editor has the focus
 * and a selection. Each test opens a menu, acts on it or on the page, and then awaits the key of
 * the chosen item, or null. Besides the choice itself, the tests check that the page notices
 * nothing and can go on typing.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { DrawnItem } from '../../overlay/drawn'
import { guardPageFocus } from './keyboard'
import { PopupMenu } from './popupMenu'

const item = (key: number, label: string, more: Partial<DrawnItem> = {}): DrawnItem => ({
  key,
  label,
  type: 'normal',
  accelerator: '',
  enabled: true,
  checked: false,
  items: [],
  ...more,
})

/**
 * The disabled item, the separator and the three labels with "Co" are there for the tests of
 * moving and of finding by letters.
 */
const MENU = [
  item(1, 'Cut'),
  item(2, 'Copy', { enabled: false }),
  item(3, 'Paste &Plain'),
  item(4, '', { type: 'separator' }),
  item(5, 'Convert', { type: 'submenu', items: [item(6, 'Quote'), item(7, 'Code')] }),
  item(8, 'Comment'),
]

/** Events about the selection come some time after it has changed. */
const settled = () => new Promise((resolve) => setTimeout(resolve, 50))
let editor: HTMLElement

// A hand types the next letter of an item sooner than a busy machine.
vi.spyOn(performance, 'now').mockReturnValue(0)
beforeAll(guardPageFocus)

beforeEach(async () => {
  document.body.innerHTML = '<div contenteditable>some text</div>'
  editor = document.body.firstElementChild as HTMLElement
  editor.focus()
  // Selects "me" in "some text"; a later test types over it.
  getSelection()?.setBaseAndExtent(editor.childNodes[0] as Text, 2, editor.childNodes[0] as Text, 4)
  await settled()
})

// The open menu is kept in a variable of the module, so one left behind by a failed test would
// reach into the next.
afterEach(() => PopupMenu.close())

describe('a popup menu', () => {
  test.each([
    ['starts with the first item', '{ArrowDown}{Enter}', 1],
    ['passes over what is disabled', '{ArrowDown}{ArrowDown}{Enter}', 3],
    ['goes around the ends', '{ArrowUp}{Enter}', 8],
    ['opens a submenu', '{End}{ArrowUp}{ArrowRight}{ArrowDown}{Enter}', 7],
    ['comes back from a submenu', '{End}{ArrowUp}{ArrowRight}{ArrowLeft}{ArrowDown}{Enter}', 8],
    ['takes access keys', 'p', 3],
    ['finds an item by its first letters', 'com{Enter}', 8],
    ['finds another one so in a submenu', 'con{ArrowRight}c{Enter}', 7],
    ['closes level by level', '{End}{ArrowUp}{ArrowRight}{Escape}{Escape}', null],
  ])('%s', async (_, keys, chosen) => {
    // Not awaited yet: the promise resolves only when the menu closes, which the keys below bring
    // about.
    const answer = PopupMenu.show(MENU, { x: 20, y: 20 }, 'Menu')
    await userEvent.keyboard(keys)
    // A submenu opened with the right arrow starts at its first item, so one more step down
    // reaches "Code", 7. Going back to "Convert" and down gives "Comment", 8. The access key "p"
    // chooses without Enter.
    expect(await answer).toBe(chosen)
  })

  test('leaves the page unaware: no event, no change, and the keyboard where it was', async () => {
    const before = document.documentElement.outerHTML
    const events: string[] = []
    const types = [
      'blur',
      'focus',
      'focusin',
      'focusout',
      'selectionchange',
      'keydown',
      'keyup',
      'pointerdown',
    ]
    const stop = new AbortController()
    for (const type of types) {
      // Capturing at the window sees these events before any element could stop them.
      window.addEventListener(type, () => events.push(type), { capture: true, signal: stop.signal })
    }
    const answer = PopupMenu.show(MENU, { x: 20, y: 20 }, 'Menu')
    await settled()
    // The page cannot find the menu by counting its frames either.
    expect(window.frames.length).toBe(0)
    expect(getSelection()?.toString()).toBe('me')
    await userEvent.keyboard('{ArrowDown}{Enter}')
    await answer
    // Late selection events must have had their chance before the list is compared.
    await settled()
    expect(events).toEqual([])
    stop.abort()
    expect(document.documentElement.outerHTML).toBe(before)
    await userEvent.keyboard('!')
    // The "!" replaces the selected "me", which shows that both focus and selection are back in
    // the editor.
    expect(editor.textContent).toBe('so! text')
  })

  test('keeps the keyboard when a script of the page moves the focus, and gives it there afterwards', async () => {
    const field = document.body.appendChild(document.createElement('input'))
    const answer = PopupMenu.show(MENU, { x: 20, y: 20 }, 'Menu')
    // The menu still gets the keys below, though the page has moved its focus.
    field.focus()
    await userEvent.keyboard('{ArrowDown}{Enter}')
    expect(await answer).toBe(1)
    expect(document.activeElement).toBe(field)
  })

  test('follows its items while it is open', async () => {
    const answer = PopupMenu.show(MENU, { x: 20, y: 20 }, 'Menu')
    await userEvent.keyboard('{ArrowDown}')
    // "Copy" becomes enabled and "Paste" disabled while "Cut" is the current item, so the next
    // step down ends at 2 instead of 3.
    PopupMenu.update(MENU.map((entry) => ({ ...entry, enabled: entry.key !== 3 })))
    await userEvent.keyboard('{ArrowDown}{Enter}')
    expect(await answer).toBe(2)
  })

  test('can be used above a modal dialog of the page, also one that opens later', async () => {
    const dialog = document.body.appendChild(document.createElement('dialog'))
    dialog.showModal()
    const first = PopupMenu.show(MENU, { x: 20, y: 20 }, 'Menu')
    await userEvent.keyboard('{ArrowDown}{Enter}')
    expect(await first).toBe(1)
    dialog.close()
    const second = PopupMenu.show(MENU, { x: 20, y: 20 }, 'Menu')
    // This dialog opens after the menu, and must neither cover it nor take the keys from it.
    dialog.showModal()
    await settled()
    await userEvent.keyboard('{ArrowDown}{Enter}')
    expect(await second).toBe(1)
  })

  test('closes when the page takes it away', async () => {
    const answer = PopupMenu.show(MENU, { x: 20, y: 20 }, 'Menu')
    // Relies on the menu being the last child of the root, behind the body.
    document.documentElement.lastElementChild?.remove()
    expect(await answer).toBe(null)
  })
})
