import type { ColorScheme } from '../desktop'
import type { ContextMenuRequest } from '../pages'
import type { KeyPress, Shortcut } from '../windows'

/** The page's script asks for this file, which does not exist, to let the main side see whether it sees such requests. */
export const GATE_PROOF = 'gate.woff2'

/** A shortcut as the page knows it: what it matches, not what it runs. */
export type ShortcutKeys = Omit<Shortcut, 'run'>

export type Edge = 'n' | 's' | 'e' | 'w' | 'ne' | 'nw' | 'se' | 'sw'

/** What the shell's script in a page has to know of its window. */
export interface PageSettings {
  readonly shortcuts: readonly ShortcutKeys[]
  /** Counts the tables of shortcuts, so that a match of an older one is recognised. */
  readonly revision: number
  readonly reportsKeys: boolean
  /** The window has no system frame: the page's own title bar moves it and its edges resize it. */
  readonly movesWindow: boolean
  readonly resizesWindow: boolean
  /** The window manager carries on the drags that the page begins. */
  readonly handsDragsOver: boolean
}

/** What was under the pointer when a context menu was asked for. */
export type ContextMenuPlace = Omit<ContextMenuRequest, 'misspelledWord' | 'suggestions'>

/**
 * The browser has to let go of the pointer before a drag can be handed over to the window manager. It is taken back when
 * the button was released before the manager had the pointer.
 */
export type DragPhase = 'start' | 'move' | 'letGo' | 'handOver' | 'takeBack'

/** What the shell's script in a page reports to the main side, beside the messages of the application. */
export interface PageReports {
  /** Instead of the page, the browser shows that it could not be loaded. */
  loadFailed: [error: string]
  focus: []
  blur: []
  resize: []
  /** The pointer came into the page or pressed a button there; in coordinates of the screen. */
  pointer: [x: number, y: number]
  keyPress: [press: KeyPress]
  shortcut: [revision: number, index: number, press: KeyPress]
  contextMenu: [place: ContextMenuPlace]
  zoomGesture: [direction: 'in' | 'out']
  zoom: [factor: number]
  /**
   * The pointer drags the window, or one of its edges. At the start, where it took hold of the page; then how far it has
   * come from there.
   */
  dragWindow: [edge: Edge | null, phase: DragPhase, x: number, y: number]
  toggleMaximized: []
  /** The page's colour scheme changed: the system's own, or the one set for pages. */
  colorScheme: [scheme: ColorScheme]
}

/** The prefix that sets the shell's own messages apart from those of the application. */
export const OWN = 'shell:'

/** The request for the paths of the files that the page has left under `WAITING_FILES`. */
export const PATHS_REQUEST = `${OWN}paths`
export const WAITING_FILES = '__shellFiles'

/** The request for the tree of the form field that the overlay has left under `WAITING_FIELD`, which takes its place. */
export const FIELD_REQUEST = `${OWN}field`
export const WAITING_FIELD = '__shellField'

/** The message that brings a page its `PageSettings`. */
export const SETTINGS_MESSAGE = `${OWN}settings`
