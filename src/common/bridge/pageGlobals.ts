import type { BlockingRequests, Messages, Pushes, Requests } from '../channels'
import type { SearchRequest } from '../filesystem/search'
import type { Catalogue } from '../i18n'
import type { PlatformPath } from '../platformPath'
import type { BootInfo } from './bootInfo'

/**
 * The global constants of every page, in the order in which it gets them: its only way to the main process. What returns
 * a promise asks the main process; the promise rejects with the message of what failed there.
 */
export interface PageGlobals {
  readonly desktopBridge: DesktopBridge
  readonly process: PageProcess
  /** The folder search program; empty when it is not known. */
  readonly rgPath: string
  readonly fileUtils: FileUtils
  readonly path: PlatformPath
  readonly commandExists: { exists(command: string): Promise<boolean> }
  readonly i18nUtils: { loadTranslations(language: string): Promise<Catalogue | null> }
  readonly ripgrep: FolderSearch
  readonly uploader: { uploadImage(request: UploadRequest): Promise<string> }
  readonly fonts: { list(): Promise<string[]> }
  readonly diagram: {
    fetchPlantuml(server: string, encoded: string, format: 'svg' | 'png'): Promise<FetchResult>
  }
}

type Unsubscribe = () => void

export interface DesktopBridge {
  readonly messages: PageMessages
  readonly shell: {
    /** True when the system took the address. */
    openExternal(url: string): Promise<boolean>
    showItemInFolder(fullPath: string): void
    /** The empty text, or why it failed. */
    openPath(fullPath: string): Promise<string>
  }
  readonly clipboard: PageClipboard
  /** The page behind a link, for its title; empty when it cannot be had. */
  fetchLinkHtml(url: string): Promise<string>
  readonly pageZoom: {
    setZoomFactor(factor: number): void
    setZoomLevel(level: number): void
  }
  /**
   * Keys and clicks wait until `work` has ended, and then act in their order. The desktop's own menus and dialogs get
   * the keys meanwhile; a dialog of the page does not, so `work` must never wait for one.
   */
  holdKeys(work: Promise<unknown>): void
  /** The path of a `File` that came from a drop or a file chooser. */
  readonly fileDrop: { getPathForFile(file: object): string }
  readonly process: Omit<BootInfo, 'paths' | 'isUpdatable' | 'MARKDOWN_INCLUSIONS'> & {
    readonly resourcesPath: string | undefined
    readonly cwd: string | undefined
  }
  readonly paths: BootInfo['paths']
  readonly isUpdatable: boolean
  readonly windowControl: WindowControl
  readonly dialog: { showSave(request: SaveRequest): Promise<string | null> }
}

/** Every other message, by its name. A listener's first argument is a placeholder for the event. */
export interface PageMessages {
  send<Name extends keyof Messages>(name: Name, ...values: Parameters<Messages[Name]>): void
  /** Blocks the page until the reply. */
  sendSync<Name extends keyof BlockingRequests>(
    name: Name,
    ...values: Parameters<BlockingRequests[Name]>
  ): ReturnType<BlockingRequests[Name]>
  invoke<Name extends keyof Requests>(
    name: Name,
    ...values: Parameters<Requests[Name]>
  ): Promise<ReturnType<Requests[Name]>>
  on<Name extends keyof Pushes>(name: Name, listener: PushListener<Name>): Unsubscribe
  once<Name extends keyof Pushes>(name: Name, listener: PushListener<Name>): Unsubscribe
  removeAllListeners(name: keyof Pushes): void
}

export type PushListener<Name extends keyof Pushes> = (
  event: unknown,
  ...values: Parameters<Pushes[Name]>
) => void

export interface PageClipboard {
  writeText(text: string): Promise<boolean>
  readText(): Promise<string>
  /** The paths of files that the page has got by a paste, in their order; empty for a picture that is in no file. */
  pathsOfPasted(files: readonly object[]): Promise<readonly string[]>
  /** The paths of the files on the clipboard. It takes a moment when nothing has asked for the clipboard before. */
  guessFilePaths(): Promise<readonly string[]>
  writeImage(png: Uint8Array, options?: ImageCopyOptions): Promise<boolean>
  beginImageCopy(marker?: string, src?: string): Promise<number | null>
  /** Whether the last image that a window copied had this marker and source. */
  isCopiedImage(marker: string, src: string): Promise<boolean>
  cancelImageCopy(ticket: number): Promise<void>
  readImageSource(src: string): Promise<FetchResult>
  /** A picture of copied text that a word processor has put into a file, as a data address; empty for any other file. */
  readPastedPicture(src: string): Promise<string>
}

export interface ImageCopyOptions {
  readonly ticket?: number
  readonly text?: string
  readonly html?: string
}

export type FetchResult =
  | { readonly ok: true; readonly mime: string; readonly data: Uint8Array }
  | { readonly ok: false; readonly error: string }

/** Acts on the page's own window. */
export interface WindowControl {
  minimize(): void
  maximize(): void
  unmaximize(): void
  toggleMaximize(): void
  close(): void
  setFullScreen(flag: boolean): void
  toggleFullScreen(): void
  isMaximized(): Promise<boolean>
  isFullScreen(): Promise<boolean>
  /** The chosen item comes back as the push "lv::menu::click", the end of the menu as "lv::menu::closed". */
  popupMenu(template: readonly PopupMenuItem[], position?: Point): void
  popupApplicationMenu(position?: Point): void
}

export interface Point {
  readonly x: number
  readonly y: number
}

export interface PopupMenuItem {
  readonly id?: string
  readonly label?: string
  readonly type?: 'normal' | 'separator' | 'submenu' | 'checkbox' | 'radio'
  /** Shown beside the label only. */
  readonly accelerator?: string
  readonly enabled?: boolean
  readonly checked?: boolean
  readonly submenu?: readonly PopupMenuItem[]
}

export interface SaveRequest {
  readonly title?: string
  readonly defaultPath?: string
  readonly filters?: readonly { readonly name: string; readonly extensions: readonly string[] }[]
}

export interface PageProcess extends Omit<DesktopBridge['process'], 'cwd'> {
  cwd(): string | undefined
  /** Runs `task` after the current piece of code, before timers and events. */
  nextTick<Values extends unknown[]>(task: (...values: Values) => void, ...values: Values): void
}

export interface FileUtils {
  isFile(path: string): Promise<boolean>
  isDirectory(path: string): Promise<boolean>
  pathExists(path: string): Promise<boolean>
  isExecutable(path: string): Promise<boolean>
  isImageFile(path: string): Promise<boolean>
  stat(path: string): Promise<FileStatus>
  readFile(path: string): Promise<Uint8Array>
  readFile(path: string, encoding: string): Promise<string>
  readdir(path: string): Promise<string[]>
  writeFile(path: string, data: string | Uint8Array): Promise<void>
  /** Creates missing folders. */
  outputFile(path: string, data: string | Uint8Array): Promise<void>
  copy(source: string, destination: string): Promise<void>
  move(source: string, destination: string): Promise<void>
  /** Copies a file, or puts one there. Resolves to its path; the name is made of the content. */
  copyWithContentHash(source: string | NamedBytes, outputFolder: string): Promise<string>
  ensureDir(path: string): Promise<void>
  emptyDir(path: string): Promise<void>
  unlink(path: string): Promise<void>
  isChildOfDirectory(folder: string, path: string): boolean
  hasMarkdownExtension(name: string): boolean
  /** Asks the main process only where two paths differ in nothing but capitals. */
  isSamePathSync(pathA: string, pathB: string, isNormalized?: boolean): boolean
  readonly MARKDOWN_INCLUSIONS: readonly string[]
}

/** A file that has no path. */
export interface NamedBytes {
  readonly data: Uint8Array
  readonly name: string
}

export interface FileStatus {
  readonly size: number
  readonly birthtimeMs: number
  readonly mtimeMs: number
  readonly ctimeMs: number
  readonly isFile: boolean
  readonly isDirectory: boolean
  readonly isSymbolicLink: boolean
}

/** A search runs under the id that its request carries, and so do its results. */
export interface FolderSearch {
  start(request: SearchRequest): Promise<true>
  cancel(searchId: string): void
  onMatch(handler: Pushes['lv::rg::match']): Unsubscribe
  onProgress(handler: Pushes['lv::rg::progress']): Unsubscribe
  onDone(handler: Pushes['lv::rg::done']): Unsubscribe
  onError(handler: Pushes['lv::rg::error']): Unsubscribe
  onCancelled(handler: Pushes['lv::rg::cancelled']): Unsubscribe
}

export interface UploadRequest {
  /** The document's own path; empty for an unsaved one. */
  readonly pathname: string
  /** A path, or what the page got without one. */
  readonly image: string | NamedBytes
  readonly isPath: boolean
}
