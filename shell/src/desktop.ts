import type { Clipboard } from './clipboard'
import type { Dialogs } from './dialogs/dialogs'
import type { DiskTasks } from './diskTasks'
import type { Menu, MenuItem } from './menus/menus'
import type { Messages } from './messages'
import type { Fetch } from './network'
import type { Spelling } from './spelling/spelling'
import type { Updates } from './updates'
import type { DesktopWindow, WindowOptions } from './windows'

/** Ends a subscription. Calling it again does nothing. */
export type Unsubscribe = () => void

/** An event that its listeners can refuse. */
export interface Refusable {
  readonly refused: boolean
  refuse(): void
}

export interface DesktopOptions {
  readonly name: string
  /** The folder that holds what the shell's build made for its pages. */
  readonly resources: string
  /** Runs in every page before the page's own code; see `ShellConnection` for what it receives. */
  readonly bridgeFile: string
  /** The process's whole argument vector. `--headless` and `--remote-debugging-port=N` are the shell's own. */
  readonly argv: readonly string[]
  /** The browser's program; without it an installed one is searched for. */
  readonly browser?: string
  /** Carries out what dialogs and pages do with the user's disks, which may never respond. */
  readonly diskTasks?: DiskTasks
}

export interface LaunchRequest {
  readonly arguments: readonly string[]
  readonly workingFolder: string
}

export interface DesktopEvents {
  /** The first window can be opened. */
  ready: []
  /** The first window could not be opened. Nothing is left to do but `exit`. */
  startFailed: [error: DesktopError]
  windowCreated: [window: DesktopWindow]
  allWindowsClosed: []
  /** A second start with the same user-data folder handed over its arguments and ended. */
  launchedAgain: [request: LaunchRequest]
  /** The system asks to open a file; also raised for requests that came before `ready`. */
  openFile: [path: string]
  activate: []
  /** Raised at every attempt to quit, any number of times; refusing keeps everything running. */
  beforeQuit: [request: Refusable]
  /** The system's light or dark mode changed, or the one set for pages. */
  colorSchemeChanged: []
}

export type Folder = 'userData' | 'documents' | 'pictures' | 'downloads' | 'home' | 'temporary'
export type ColorScheme = 'light' | 'dark'

export interface Rectangle {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

export interface Display {
  readonly id: string
  readonly bounds: Rectangle
  /** The bounds without task bar and dock. */
  readonly workArea: Rectangle
  readonly scale: number
  readonly primary: boolean
}

/** The desktop as the application sees it. There is one per process, made before anything else is asked of it. */
export interface Desktop {
  readonly versions: { readonly runtime: string; readonly shell: string; readonly engine: string }
  /** The system's locale. */
  readonly locale: string
  /** The language of the shell's own words, in dialogs and menus; at first that of `locale`. */
  language: string
  on<Name extends keyof DesktopEvents>(
    event: Name,
    listener: (...values: DesktopEvents[Name]) => void,
  ): Unsubscribe

  folder(name: Folder): string
  /** Settles where the user's data lives. Only before `claim`. */
  setUserDataFolder(path: string): void
  /**
   * Makes this process the one instance of its user-data folder. Where another one is running, that one receives this
   * process's arguments and the result is false; nothing else has started by then. Rejects with a `DesktopError` when
   * that one does not respond.
   */
  claim(): Promise<boolean>
  /**
   * Makes later starts wait until the returned function is called: nothing should be handed to a process that may be
   * about to exit. If it exits, one of them takes its place.
   */
  holdLaunches(): Unsubscribe
  /** Starts the browser; `ready` follows. Rejects with a `DesktopError`. */
  start(): Promise<void>
  /** A switch for the browser. Only before `start`. */
  addSwitch(name: string, value?: string): void
  /** Asks the listeners of `beforeQuit`, then closes every window, then ends the process with code 0. */
  quit(): void
  /** Ends the process without asking. No browser process is left behind. */
  exit(code: number): void

  createWindow(options: WindowOptions): DesktopWindow
  readonly windows: readonly DesktopWindow[]
  readonly focusedWindow: DesktopWindow | null

  createMenu(items: readonly MenuItem[]): Menu
  /** The menu of windows that have none of their own. */
  applicationMenu: Menu | null

  readonly messages: Messages
  readonly dialogs: Dialogs
  readonly clipboard: Clipboard
  readonly fetch: Fetch
  readonly spelling: Spelling
  readonly system: System
  readonly updates: Updates

  /**
   * The system's own mode, as it was last seen: whenever a window opens, and all along while pages follow the system.
   * Before the first window it is that of the last run; `colorSchemeChanged` follows when it turns out to be another.
   */
  readonly systemColorScheme: ColorScheme
  /**
   * What pages see as the preferred mode. Menus and dialogs are drawn in it, unless their page declares its own with
   * `data-color-scheme` on its root element.
   */
  colorScheme: 'system' | ColorScheme
  displays(): readonly Display[]
  displayNearestToPointer(): Display
}

/** What leaves the application. Every argument reaches the system as it is, never through a command line. */
export interface System {
  /** Hands a web address to the system's browser. */
  openAddress(address: string): Promise<void>
  /** Opens a file or folder with its default application. */
  openPath(path: string): Promise<void>
  showInFolder(path: string): Promise<void>
  moveToTrash(path: string): Promise<void>
  /** Recent documents of the dock or task bar, where the platform has them. */
  addRecentDocument(path: string): void
  clearRecentDocuments(): void
  beep(): void
}

/** What keeps the application from starting, in one line for the person at the terminal. */
export class DesktopError extends Error {}
