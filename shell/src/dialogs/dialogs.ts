import type { Unsubscribe } from '../desktop'
import type { OverlayHost } from '../overlay/overlay'
import type { DesktopWindow } from '../windows'
import { DialogPresenter } from './dialogPresenter'

export interface MessageBox {
  readonly type?: 'none' | 'info' | 'question' | 'warning' | 'error'
  readonly title?: string
  readonly message: string
  readonly detail?: string
  readonly buttons?: readonly string[]
  /** Index of the button that Enter chooses. */
  readonly defaultButton?: number
  /** Index of the button that Escape and the close button stand for; without it, the last. */
  readonly cancelButton?: number
  readonly checkbox?: { readonly label: string; readonly checked?: boolean }
  /** Takes away a box that has a window of its own, as its cancel button would. */
  readonly signal?: AbortSignal | undefined
}

export interface FileFilter {
  readonly name: string
  /** Without dots; "*" for every file. */
  readonly extensions: readonly string[]
}

export interface OpenBox {
  readonly title?: string
  readonly defaultPath?: string
  readonly buttonLabel?: string
  readonly choose: 'file' | 'files' | 'folder'
  readonly canCreateFolder?: boolean
  readonly filters?: readonly FileFilter[]
}

export interface SaveBox {
  readonly title?: string
  readonly defaultPath?: string
  readonly buttonLabel?: string
  readonly filters?: readonly FileFilter[]
  /** With its dot. A name without it gets it, before anything is asked about an existing file. */
  readonly extension?: string
}

/**
 * The window that a dialog is drawn in, and is modal to. One whose page can show nothing gets the dialog `before` it, in a
 * window of its own. With null, the dialog stands by itself.
 */
export type DialogParent = DesktopWindow | { readonly before: DesktopWindow } | null

export interface Dialogs {
  showMessage(parent: DialogParent, box: MessageBox): Promise<{ button: number; checked: boolean }>
  /** The chosen paths; empty when the user cancelled. */
  showOpen(parent: DialogParent, box: OpenBox): Promise<readonly string[]>
  /**
   * Resolves to the typed or chosen path, with `extension` added, or to null when the user cancelled. Without `extension`, a
   * new name that has no ending gets that of `defaultPath`. Asks before an existing file is replaced.
   */
  showSave(parent: DialogParent, box: SaveBox): Promise<string | null>
  /**
   * Shows the user a dialog that is still open: of that window, or of any; one that stands on its own counts for every
   * window. False when there is none.
   */
  bringToFront(window?: DesktopWindow): boolean
  onOpened(listener: () => void): Unsubscribe
  /**
   * Works before `ready` too. With `--headless` the text goes to standard error instead. The signal takes the box away when
   * what it says no longer holds.
   */
  showError(title: string, text: string, signal?: AbortSignal): Promise<void>
}

/** The dialogs of the desktop, drawn by the overlay of the window that they belong to or in a window of their own. */
export function createDialogs(host: OverlayHost): Dialogs {
  return new DialogPresenter(host)
}
