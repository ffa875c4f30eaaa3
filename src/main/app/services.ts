import type { DesktopWindow, Page } from 'shell'
import type { OpenFileOptions } from '../../common/applicationState/protocol'
import type { FileRecord } from '../../common/filesystem/watchRecords'
import type { RootWatch } from '../events'
import type { EditorWindow } from '../windows/editorWindow'

/**
 * What start-up, windows and file services ask of the session, the commands and the menus. The classes behind these
 * interfaces are chosen in `providers.ts`.
 */

/** One path to open, from the command line, the operating system or a second start. */
export interface PathRequest {
  readonly path: string
  readonly isDir: boolean
  readonly readOnly?: boolean
  /** A Markdown file that does not exist yet; it is made by its first save. */
  readonly allowMissing?: boolean
}

export type OptionsByPath = Readonly<Record<string, OpenFileOptions>>

/** A window as the session planned it; what lies inside is the session's own. */
export interface PreparedWindow {
  readonly snapshot: { id: string }
}

export interface SessionHost {
  start(
    paths: readonly PathRequest[],
    createWindow: (prepared: PreparedWindow) => void,
    forceNewWindow?: boolean,
  ): Promise<void>
  /** Logs a failure and shows it in the window, or in the first one. */
  report(error: unknown, sessionWindowId?: string): void

  registerEditor(editor: EditorWindow): void
  prepareNewWindow(
    root: string | null,
    files: readonly string[],
    markdown: readonly string[],
    options?: OptionsByPath,
  ): Promise<PreparedWindow>
  bindEditor(editor: EditorWindow, prepared: PreparedWindow): Promise<void>
  isRendererInitialized(sessionWindowId: string): boolean
  rendererGone(editor: EditorWindow): void
  /** Asks the page, then the user, and destroys the window unless one of them refuses. */
  closeWindow(editor: EditorWindow): Promise<void>

  openFile(editor: EditorWindow, path: string, options: OpenFileOptions, selected: boolean): Promise<void>
  newDocument(sessionWindowId: string, title: string, markdown: string, selected: boolean): Promise<void>
  changeFolder(editor: EditorWindow, path: string, replace: boolean): Promise<void>
  removeRoot(editor: EditorWindow, rootKey: string): Promise<boolean>
  cancelPreview(sessionWindowId: string, requestId: number): void
  /** Takes what the watcher saw happen to a file of the window. */
  observeFile(sessionWindowId: string, record: FileRecord): Promise<void>

  renameDocument(sessionWindowId: string, documentId: string, destination: string): Promise<void>
  moveDocument(sessionWindowId: string, documentId: string): Promise<void>
  moveSidebarItem(sessionWindowId: string, request: SidebarMove): Promise<SidebarMoveResult>
  /** Runs `write`, which moves the file or folder, while the open documents below `source` follow it. */
  moveResource(
    sessionWindowId: string,
    source: string,
    destination: string,
    write: () => Promise<void>,
  ): Promise<void>
}

export interface SidebarMove {
  readonly rootKey: string
  readonly source: string
  readonly targetDirectory: string
}

export type SidebarMoveResult =
  | { readonly status: 'moved'; readonly destination: string }
  | { readonly status: 'canceled' }
  | { readonly status: 'failed'; readonly message: string }

/** Renaming and moving the documents of the window whose page sent a command. */
export interface ManagedFileActions {
  rename(documentId: string, path: string): Promise<void>
  move(documentId: string): Promise<void>
}

export type ManagedFileActionsOf = (sender: Page) => ManagedFileActions | null

/** Command id to accelerator, in the order of the platform's table; the empty text means no key. */
export type KeybindingMap = ReadonlyMap<string, string>

/** Which parts and modes of a window its page shows; only what has changed. */
export type ViewState = Readonly<
  Partial<Record<'showSideBar' | 'showTabBar' | 'showToc' | 'sourceCode' | 'typewriter' | 'focus', boolean>>
>

export interface AppMenu {
  has(windowId: number): boolean
  addDefaultMenu(windowId: number): void
  addEditorMenu(window: DesktopWindow, options: { readonly sourceCodeModeEnabled: boolean }): void
  addSettingMenu(window: DesktopWindow): void
  setActiveWindow(windowId: number): void
  removeWindowMenu(windowId: number): void
  updateAlwaysOnTopMenu(windowId: number, alwaysOnTop: boolean): void
  updateLineEndingMenu(windowId: number, lineEnding: 'lf' | 'crlf'): void
  /** A document that is open for reading only takes none of the commands that change it. */
  updateDocumentMode(
    windowId: number,
    mode: { readonly readOnly: boolean; readonly hasDocument: boolean },
  ): void
  viewLayoutChanged(windowId: number, changed: ViewState): void
  updateKeybindings(): void
  addRecentlyUsedDocument(path: string): void
  relocateRecentlyUsedDocuments(move: { readonly source: string; readonly destination: string }): void
}

export type WatchKind = 'file' | 'dir'

/** Watches open files and project folders; owned by the window manager. */
export interface FolderWatcher {
  watch(window: DesktopWindow, path: string, kind: WatchKind, root?: RootWatch): void
  unwatch(window: DesktopWindow, path: string, kind: WatchKind): void
  unwatchByWindowId(windowId: number): void
  /** The window has written these bytes itself. */
  ignoreOwnSave(windowId: number, path: string, rawSha256: string): void
  withIgnoredFileDeletions<Result>(
    window: DesktopWindow,
    paths: readonly string[],
    operation: () => Promise<Result>,
  ): Promise<Result>
  close(): void
}

/** How the file service moves what a page wants moved. */
export interface FileOperations {
  moveInProject(sender: Page, request: SidebarMove): Promise<SidebarMoveResult>
  move(sender: Page, source: string, destination: string, write: () => Promise<void>): Promise<void>
}
