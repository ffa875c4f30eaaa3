import type { ColorScheme } from '../desktop'
import type { KeyPress, Shortcut } from '../windows'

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
}

/** What was under the pointer when a context menu was asked for. */
export interface ContextMenuPlace {
  readonly x: number
  readonly y: number
  readonly isEditable: boolean
  readonly inputFieldType: string
  readonly canEditRichly: boolean
  readonly canCut: boolean
  readonly canCopy: boolean
  readonly hasImage: boolean
  readonly selectedText: string
}

/** What the shell's script in a page tells the main side, beside the messages of the application. */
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
  dragWindow: [edge: Edge | null, phase: 'start' | 'move', x: number, y: number]
  toggleMaximized: []
  /** The page sees other colours: the system's own, or those that it is told to see. */
  colorScheme: [scheme: ColorScheme]
}

/** Sets the shell's own messages apart from those of the application. */
export const OWN = 'shell:'

/** The request for the paths of the files that the page has left under `WAITING_FILES`. */
export const PATHS_REQUEST = `${OWN}paths`
export const WAITING_FILES = '__shellFiles'

/** The request for the tree of the form field that the overlay has left under `WAITING_FIELD`, which takes its place. */
export const FIELD_REQUEST = `${OWN}field`
export const WAITING_FIELD = '__shellField'

/** The request to press a `HeldKey` again. */
export const KEY_REQUEST = `${OWN}key`

/** A key press that had to wait in the page. */
export type HeldKey = Pick<
  KeyPress,
  'key' | 'code' | 'ctrlKey' | 'altKey' | 'shiftKey' | 'metaKey' | 'repeat' | 'altGraph'
> & { readonly keyCode: number }

/** Tells a key that is pressed again from a new one: of real keys, only modifiers lie "on the left". */
export const REPEATED_KEY_LOCATION = 1

/** The message that brings a page its `PageSettings`. */
export const SETTINGS_MESSAGE = `${OWN}settings`
