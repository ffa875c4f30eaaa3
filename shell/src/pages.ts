import type { Unsubscribe } from './desktop'
import type { ChannelOf, DeclaredPushes, MessageValue, ValuesOf } from './messages'
import type { DesktopWindow } from './windows'

export interface PageEvents {
  loaded: []
  loadFailed: [failure: { code: number; text: string; address: string }]
  /** The page's process ended. A clean exit has the reason `clean`; the window is still there unless `closed` follows. */
  gone: [end: { reason: 'clean' | 'crashed' | 'killed' | 'outOfMemory'; exitCode: number }]
  /** An empty page has taken the place of one that crashed. A dialog shown before could end up behind its window. */
  emptied: []
  /**
   * The page hangs before its window is shown; or, on X11, somebody tried to close a page that hangs, clicked the title
   * bar that it draws, or clicked one that has crashed. No `close` comes while a page hangs, and the dialogs that it
   * shows count as dismissed. `silence` is aborted when the page responds after all.
   */
  unresponsive: [silence: AbortSignal]
  contextMenu: [request: ContextMenuRequest]
  /** The wheel with Ctrl, or a pinch. */
  zoomGesture: [direction: 'in' | 'out']
  destroyed: []
}

export interface ContextMenuRequest {
  readonly x: number
  readonly y: number
  readonly isEditable: boolean
  /** The kind of form field under the pointer, or empty. */
  readonly inputFieldType: string
  readonly canEditRichly: boolean
  readonly canCut: boolean
  readonly canCopy: boolean
  readonly hasImage: boolean
  readonly selectedText: string
  readonly misspelledWord: string
  readonly suggestions: readonly string[]
}

export interface PdfOptions {
  /** A named paper, or a width and height in millimetres. */
  readonly paper?: 'A3' | 'A4' | 'A5' | 'Legal' | 'Letter' | 'Tabloid' | { width: number; height: number }
  readonly landscape?: boolean
  readonly printBackground?: boolean
}

export type EditCommand =
  'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'pasteAsPlainText' | 'delete' | 'selectAll'

/** The one document of a window. It never navigates, opens windows or embeds other pages. */
export interface Page {
  readonly window: DesktopWindow
  readonly isDestroyed: boolean
  /** It has crashed, and has not been loaded again. */
  readonly hasCrashed: boolean
  on<Name extends keyof PageEvents>(event: Name, listener: (...values: PageEvents[Name]) => void): Unsubscribe
  once<Name extends keyof PageEvents>(
    event: Name,
    listener: (...values: PageEvents[Name]) => void,
  ): Unsubscribe

  load(address: string): void
  /** Also brings a page back that hangs, or whose process is gone. */
  reload(): void
  zoomFactor: number
  toggleDevTools(): void
  /** Sends a message to the page. Until the page listens to the name, it waits. Dropped when the page has gone. */
  push<Name extends ChannelOf<DeclaredPushes>>(
    name: Name,
    ...values: ValuesOf<DeclaredPushes, Name, MessageValue[]>
  ): void
  /**
   * Resolves when the page has had every message so far, or has gone. Whoever has a lot to tell waits for it now and then, so
   * that replies and other messages need not wait for all of that.
   */
  caughtUp(): Promise<void>
  /** Runs an editing command as if chosen by the user, with its real clipboard and input events. */
  edit(command: EditCommand): void
  /**
   * What is typed and clicked in the page waits until `work` has ended, for some seconds at most. A menu or dialog that
   * opens meanwhile gets the keys at once, and so does a window that the work opens or brings to the front.
   */
  holdKeys(work: Promise<unknown>): void
  /** Replaces the misspelt word that the last context menu was opened on, as one undoable edit. */
  replaceMisspelling(replacement: string): void
  /**
   * Shows the print dialog. Resolves at every outcome; `printed` says that the dialog was there, since the browser does
   * not report what the user chose in it.
   */
  print(options?: { printBackground?: boolean }): Promise<{ printed: boolean; failure?: string }>
  printToPdf(options?: PdfOptions): Promise<Uint8Array>
}
