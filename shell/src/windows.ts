import type { Rectangle, Refusable, Unsubscribe } from './desktop'
import type { Menu } from './menus/menus'
import type { Page } from './pages'

export interface WindowOptions {
  readonly title?: string
  readonly width?: number
  readonly height?: number
  readonly minimumWidth?: number
  readonly minimumHeight?: number
  /** Where the window opens; without it the system decides. */
  readonly x?: number
  readonly y?: number
  /** False: the page draws its own title bar. Where a system frame cannot be removed, `hasFrame` stays true. */
  readonly frame?: boolean
  readonly icon?: string
  /** Painted before the page paints. */
  readonly backgroundColor?: string
  readonly resizable?: boolean
  readonly minimizable?: boolean
  readonly fullScreenable?: boolean
  readonly fullScreen?: boolean
  /** False: the window stays out of sight until `show`. */
  readonly show?: boolean
  /** The window that this one stays in front of, whichever of the two is clicked. */
  readonly before?: DesktopWindow | null
}

export interface WindowEvents {
  /** The page has painted for the first time. */
  readyToShow: []
  focus: []
  blur: []
  move: []
  resize: []
  /** The size has stayed the same for a moment. */
  resizeEnd: []
  maximize: []
  unmaximize: []
  enterFullScreen: []
  leaveFullScreen: []
  /** Somebody or something wants the window closed: its button, Alt+F4, `close()`. Refusing keeps it open. */
  close: [request: Refusable]
  /** The window is gone. Raised once, whatever made it go. */
  closed: []
  /** A key press that reached the page and was no shortcut of the window. */
  keyPress: [press: KeyPress]
}

/** A key press, as the page's event had it. */
export interface KeyPress {
  readonly type: 'keydown'
  readonly key: string
  readonly code: string
  readonly ctrlKey: boolean
  readonly altKey: boolean
  readonly shiftKey: boolean
  readonly metaKey: boolean
  readonly altGraph: boolean
  readonly numLock: boolean
  readonly repeat: boolean
  readonly isComposing: boolean
}

/**
 * One key combination that the application takes from the page. Matched in the page itself, at the moment of the key
 * press, so that neither the page nor the browser ever acts on it.
 */
export interface Shortcut {
  /** Matches `event.key`, compared without regard to letter case, or `event.code` when it is one. */
  readonly key?: string
  readonly code?: string
  readonly ctrl?: boolean
  readonly alt?: boolean
  readonly shift?: boolean
  readonly meta?: boolean
  /** False: a held key runs it once. */
  readonly repeat?: boolean
  readonly run: (press: KeyPress) => void
}

/** Setters take effect in the order in which they are called; getters return the last known state. */
export interface DesktopWindow {
  /** Known before the page's address is built; never used again in this process. */
  readonly id: number
  readonly page: Page
  readonly options: WindowOptions
  readonly hasFrame: boolean
  readonly isDestroyed: boolean
  on<Name extends keyof WindowEvents>(
    event: Name,
    listener: (...values: WindowEvents[Name]) => void,
  ): Unsubscribe

  show(): void
  /** Shows the window behind the one in use, which keeps the keyboard. */
  showBehind(): void
  hide(): void
  focus(): void
  /** Brings the window above all others. */
  raise(): void
  minimize(): void
  restore(): void
  maximize(): void
  unmaximize(): void
  fullScreen: boolean
  alwaysOnTop: boolean
  title: string
  bounds: Rectangle
  /** The bounds that the window has, or will have again, when it is neither maximised nor minimised nor full screen. */
  readonly normalBounds: Rectangle
  readonly isVisible: boolean
  readonly isFocused: boolean
  readonly isMinimized: boolean
  readonly isMaximized: boolean
  /** Shown as a menu bar where the window has a system frame. F10 and Alt open it in every window. */
  menu: Menu | null
  /** Replaces the window's whole table. */
  setShortcuts(shortcuts: readonly Shortcut[]): void

  /** Raises `close`, which can be refused. */
  close(): void
  /** Closes without asking. */
  destroy(): void
}
