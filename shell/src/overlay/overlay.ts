import type { Desktop, Unsubscribe } from '../desktop'
import type { Menu, MenuItem } from '../menus/menus'
import type { MessageValue } from '../messages'
import type { Spelling } from '../spelling/spelling'
import type { DesktopWindow, WindowOptions } from '../windows'

/**
 * The shell's own script in one page, where menus, boxes and underlines are drawn. It lives in a world of its own: it
 * shares the page's elements and events, and the page can neither see nor call it. It runs before any other script of
 * the page, so a listener that it adds to `window` for the capture phase receives every event first; what it stops
 * there (`stopImmediatePropagation`) reaches neither the shortcuts nor the page. Such a listener must also prevent the
 * browser's default action.
 */
export interface Overlay {
  /** False while the page loads, after its process ended and once its window is gone. */
  readonly isAlive: boolean
  /**
   * Runs the function that the page side registered under that name, with a user gesture, and returns its result. Waits
   * for a page that is still loading; rejects when the function throws and when the page closes before it has replied.
   */
  call(name: string, ...values: MessageValue[]): Promise<unknown>
  /** Listens to what the page side sends under that name. Stays in force when the page is loaded again. */
  on(name: string, listener: (...values: never[]) => void): Unsubscribe
  /** Handles the page side's requests of that name; a handler that throws rejects them. One handler per name. */
  handle(name: string, handler: (...values: never[]) => unknown): Unsubscribe
}

/**
 * What the core gives to the parts of the shell that draw: `createMenus(host)` in menus.ts, `createDialogs(host)` in
 * dialogs.ts and `createSpelling(host)` in spelling.ts.
 */
export interface OverlayHost {
  /** Only to be used after `createDesktop` has returned. */
  readonly desktop: Desktop
  /** The folder of the built `overlay.js` and `spelling.js`. */
  readonly resources: string
  /** Headless: messages that would wait for the user go to standard error. */
  readonly isHeadless: boolean
  overlayOf(window: DesktopWindow): Overlay
  /** Called each time an overlay has started: in a new window, and again after every load of its page. */
  onOverlayStarted(listener: (window: DesktopWindow, overlay: Overlay) => void): Unsubscribe
  /**
   * Opens a window of the shell's own: an empty page with nothing but its overlay. It is not among the desktop's
   * windows and raises none of the desktop's events; its own events, bounds, `close` and `destroy` work as always.
   */
  openOwnWindow(options: WindowOptions): DesktopWindow
}

/** What `createMenus(host)` returns. */
export interface Menus {
  create(items: readonly MenuItem[]): Menu
  /**
   * Shows the menu as the bar of a window with a system frame; null takes the bar away. The core calls it when a window
   * gets another menu and whenever the window's overlay has started.
   */
  showBar(window: DesktopWindow, menu: Menu | null): void
}

/** What `createSpelling(host)` returns. */
export interface PageSpelling extends Spelling {
  /** The misspelt word at a point of the page, in CSS pixels, with its suggestions. */
  wordAt(window: DesktopWindow, x: number, y: number): Promise<Misspelling | null>
  /** Replaces the word that `wordAt` found last in that window, as one undoable edit. */
  replace(window: DesktopWindow, replacement: string): void
}

export interface Misspelling {
  readonly word: string
  readonly suggestions: readonly string[]
}
