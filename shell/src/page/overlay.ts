/*
 * Draws menus, message boxes and file choosers over the page, and holds input back while earlier
 * input is still being worked on. The main side calls the registered handlers; the page's own
 * holds arrive as window events. Both kinds end up in the one `heldKeys`, which sends waiting
 * input back to the main side to be repeated. The menu bar and the spell checker are kept here
 * between calls, as later messages update, replace or remove them.
 */
import './closedPrototypes'
import type { DrawnChooser, DrawnItem, DrawnMessage, Point } from '../overlay/drawn'
import { type HeldInput, HOLD_BEGINS, HOLD_ENDS } from '../transport/heldInput'
import { FIELD_REQUEST, WAITING_FIELD } from '../transport/pageReports'
import { heldKeys } from './heldKeys'
import { register, request, send } from './overlayConnection'
import { onMenuKey, watchAltKey } from './ui/altKey'
import type { FileAccess } from './ui/fileAccess'
import { FileChooser } from './ui/fileChooser'
import { guardPageFocus } from './ui/keyboard'
import { MenuBar } from './ui/menuBar'
import { showMessageBox } from './ui/messageBox'
import { Misspellings } from './ui/misspellings'
import { PopupMenu } from './ui/popupMenu'
import { followTyping } from './ui/runningText'
import type { TextField } from './ui/textFields'
import { keepClicksTogether, withholdClicks, withholdTyping } from './withholding'

/** Where a menu opens that is given no position: at the last press of a mouse button. */
let lastPress: Point = { x: 0, y: 0 }
let menuBar: MenuBar | null = null
let misspellings: Misspellings | null = null

guardPageFocus()
watchAltKey()
withholdClicks()
keepClicksTogether(window)
withholdTyping(window)
followTyping(window)
const rememberPress = ({ clientX: x, clientY: y }: PointerEvent) => {
  lastPress = { x, y }
}
// Captured at the window, so a listener further in that stops the event cannot keep the position
// from being remembered.
window.addEventListener('pointerdown', rememberPress, true)

// Until this call nothing begins to wait on account of a hold. Afterwards `catchUp` is asked
// before the first waiting input is repeated, as its messages may begin another hold.
heldKeys.connect({ repeat: (input) => request('repeatInput', input), catchUp: () => request('catchUp') })
listenToPage(HOLD_BEGINS, (hold) => heldKeys.begin(hold))
listenToPage(HOLD_ENDS, (hold) => heldKeys.end(hold))
register('beginHold', (hold: number) => heldKeys.begin(hold))
register('endHold', (hold: number) => heldKeys.end(hold))
register('isHoldingKeys', () => heldKeys.isHolding)
// Taking empties this window's queue and drops its clicks; `putTyped` places the rest before
// whatever already waits in the window that receives it.
register('takeTyped', () => heldKeys.takeTyped())
register('putTyped', (typed: HeldInput[]) => heldKeys.putFirst(typed))

register('showMenu', async (items: DrawnItem[], at: Point | null, label: string) => {
  await documentBegun()
  // Without a position and before any press, the menu opens at 0, 0.
  return PopupMenu.show(items, at ?? lastPress, label)
})
// The items go to the popup and to the bar, if there is one.
register('updateMenu', (items: DrawnItem[]) => {
  PopupMenu.update(items)
  menuBar?.update(items)
})
register('closeMenu', () => PopupMenu.close())
register('showMenuBar', async (titles: DrawnItem[] | null) => {
  await documentBegun()
  showMenuBar(titles)
})
register('showMessage', async (box: DrawnMessage) => {
  await documentBegun()
  return showMessageBox(box, (growth) => send('fitWindow', growth))
})
register('chooseFiles', async (box: DrawnChooser) => {
  await documentBegun()
  return FileChooser.show(box, accessTo(box.channel))
})
// Without a bar the menu opens as a popup. The next keys are meant for it.
onMenuKey(() => {
  // The hold counts from the number of frames open now. With none open it is stored as 0 and keys
  // wait; once the menu raises the count to 1 the hold is suspended, and the waiting keys go to
  // the menu.
  if (!menuBar) heldKeys.holdInFrame(request('openMenu'))
})
register('checkSpelling', checkSpelling)
register('misspellingAt', (x: number, y: number) => misspellings?.wordAt(x, y) ?? null)
register('replaceMisspelling', (replacement: string) => misspellings?.replace(replacement))

function listenToPage(type: string, listener: (detail: unknown) => void): void {
  const handler = (event: Event) => {
    // Keeps the event from every listener that would come after this one, the page's included.
    event.stopImmediatePropagation()
    if (event instanceof CustomEvent) listener(event.detail)
  }
  window.addEventListener(type, handler, true)
}

/** This script runs before the page has a single element, and can be asked for something at once. */
function documentBegun(): Promise<void> {
  // Needed because the observer reports only later changes: with the root element already there,
  // it might wait forever.
  if (document.documentElement) return Promise.resolve()
  return new Promise((resolve) => {
    const observer = new MutationObserver(() => {
      observer.disconnect()
      resolve()
    })
    observer.observe(document, { childList: true })
  })
}

/** Also called when the dictionary or the user's words have changed. */
function checkSpelling(enabled: boolean): void {
  // Turning it on twice keeps the same instance and only makes it forget; turning it off drops the
  // instance, so `misspellingAt` then answers null.
  if (!enabled) {
    misspellings?.stop()
    misspellings = null
  } else if (misspellings) {
    misspellings.forget()
  } else {
    misspellings = new Misspellings((words) => ask('misspelled', words), openField)
  }
}

async function openField(field: TextField): Promise<ShadowRoot | null> {
  // The field is passed through a global property, and the result is read from the same property,
  // not from the reply. If field B is put there while A still waits, A's call finds something
  // whose host is not A and returns null. The property stays configurable so that the next call
  // can define it again.
  Object.defineProperty(globalThis, WAITING_FIELD, { value: field, configurable: true, writable: true })
  await ask(FIELD_REQUEST)
  const tree: unknown = Reflect.get(globalThis, WAITING_FIELD)
  // Another field can have taken its place meanwhile.
  return tree instanceof ShadowRoot && tree.host === field ? tree : null
}

function showMenuBar(titles: DrawnItem[] | null): void {
  if (!titles) {
    menuBar?.remove()
    menuBar = null
  } else if (menuBar) {
    menuBar.show(titles)
  } else {
    const source = {
      open: () => ask<DrawnItem[]>('openMenuBar'),
      closed: (chosen: number | null) => send('menuBarClosed', chosen),
    }
    // The callback clears the variable when the bar reports its own end, so the next titles build
    // a new bar and the menu key opens the popup again.
    menuBar = new MenuBar(titles, source, () => (menuBar = null))
  }
}

/** The main side's handlers return the types that `FileAccess` declares. */
function ask<Reply>(name: string, ...values: unknown[]): Promise<Reply> {
  // The cast checks nothing at run time, so a handler that changes its reply must be matched here
  // by hand.
  return request(name, ...values) as Promise<Reply>
}

/**
 * Each request name begins with the chooser's own channel: for "c", `open` asks for "c.open".
 */
function accessTo(channel: string): FileAccess {
  return {
    open: (path) => ask(`${channel}.open`, path),
    next: () => ask(`${channel}.next`),
    details: (folder, names) => ask(`${channel}.details`, folder, names),
    interpret: (typed, folder) => ask(`${channel}.interpret`, typed, folder),
    complete: (typed, folder, withFiles) => ask(`${channel}.complete`, typed, folder, withFiles),
    createFolder: (parent, name) => ask(`${channel}.createFolder`, parent, name),
  }
}
