/*
 * Gives tests a container that runs over a desktop without windows on a screen.
 * `createFakeAccessor` joins a `FakeDesktop`, a temporary user-data folder and a `FakeSession` to
 * a real `Accessor`. Application code registers its message handlers on the fake desktop, a test
 * plays the page by calling `receive`, and what the application sends back can be read from the
 * `pushed` list of the window's page. The fakes implement only part of the real types, which is
 * why they are cast where those are expected.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { TypedEmitter } from '@quirelle/primitives'
import type {
  Desktop,
  DesktopEvents,
  DesktopWindow,
  Menu,
  MenuItem,
  MessageValue,
  Page,
  PageEvents,
  UpdateEvents,
  WindowEvents,
  WindowOptions,
} from 'shell'
import { createDesktop } from 'shell'
import { AppPaths } from '../../utils/environment'
import { Accessor } from '../accessor'
import { FakeSession } from './fakeSession'

/**
 * Loose on purpose: one map holds the handlers of messages whose values differ in type.
 */
type Handler = (sender: Page, ...values: unknown[]) => unknown

/** Builds menus, for which it needs no browser. */
const unstarted = createDesktop({ name: 'Quirelle', resources: '', bridgeFile: '', argv: [] })

/** A page that only records the messages it gets. */
class FakePage extends TypedEmitter<PageEvents> {
  readonly pushed: MessageValue[][] = []
  readonly addresses: string[] = []
  zoomFactor = 1

  constructor(readonly window: DesktopWindow) {
    super()
  }

  holdKeys(): void {}

  push(...message: MessageValue[]): void {
    // Stored as the list of its arguments, so the name of the message is at index 0 and its values
    // follow.
    this.pushed.push(message)
  }

  load(address: string): void {
    this.addresses.push(address)
  }
}

export class FakeWindow extends TypedEmitter<WindowEvents> {
  /**
   * The page only stores the reference, so it may be made while the window is still being
   * constructed.
   */
  readonly page = new FakePage(this as unknown as DesktopWindow)
  isDestroyed = false
  isVisible: boolean
  isMinimized = false
  alwaysOnTop = false
  hasFrame = false
  menu: Menu | null = null
  /** How often the window came to the front. */
  raised = 0

  constructor(
    readonly id: number,
    readonly options: WindowOptions,
  ) {
    super()
    // Only an explicit `false` hides the window; a missing `show` leaves it visible.
    this.isVisible = options.show !== false
  }

  show(): void {
    this.isVisible = true
  }

  focus(): void {
    this.emit('focus')
  }

  raise(): void {
    this.raised += 1
  }

  destroy(): void {
    // Set before the event, so that listeners to `closed` already find the window destroyed.
    this.isDestroyed = true
    this.emit('closed')
  }
}

/** A desktop without a screen, with as much as the application uses. */
export class FakeDesktop extends TypedEmitter<DesktopEvents> {
  readonly windows: FakeWindow[] = []
  readonly locale = 'en'
  readonly systemColorScheme = 'light'
  readonly colorScheme = 'light'
  readonly spelling = { enabled: false }
  readonly system = { addRecentDocument() {}, clearRecentDocuments() {} }
  readonly updates = Object.assign(new TypedEmitter<UpdateEvents>(), {
    check() {},
    download() {},
    quitAndInstall() {},
  })
  /**
   * Shared by `on` and `handle`, with one handler to a name: registering a name again replaces the
   * earlier handler.
   */
  readonly #handlers = new Map<string, Handler>()
  hasQuit = false

  readonly messages = {
    on: (name: string, handler: Handler) => {
      this.#handlers.set(name, handler)
      return () => this.#handlers.delete(name)
    },
    handle: (name: string, handler: Handler) => this.#handlers.set(name, handler),
  }

  /** A message from the page of `window`. */
  receive(window: FakeWindow, name: string, ...values: unknown[]): unknown {
    // Returns what the handler returns, so a test can await the promise of an asynchronous one. A
    // name without a handler gives `undefined`.
    return this.#handlers.get(name)?.(window.page as unknown as Page, ...values)
  }

  createMenu(items: readonly MenuItem[]): Menu {
    return unstarted.createMenu(items)
  }

  createWindow(options: WindowOptions): FakeWindow {
    // Ids start at 1. They stay distinct because destroyed windows remain in the list.
    const window = new FakeWindow(this.windows.length + 1, options)
    this.windows.push(window)
    return window
  }

  displays() {
    const area = { x: 0, y: 0, width: 1000, height: 701 }
    return [{ id: 'only', bounds: area, workArea: area, scale: 1, primary: true }]
  }

  displayNearestToPointer() {
    return this.displays()[0]
  }

  addSwitch(): void {}
  setUserDataFolder(): void {}

  quit(): void {
    this.hasQuit = true
  }
}

/** The container over such a desktop, with a user-data folder of its own. */
export function createFakeAccessor(): {
  desktop: FakeDesktop
  accessor: Accessor
  session: FakeSession
  userDataPath: string
} {
  const desktop = new FakeDesktop()
  // A new folder for each call. It is not removed here; the caller gets its path and can do so.
  const userDataPath = mkdtempSync(join(tmpdir(), 'quirelle-app-'))
  const paths = new AppPaths(desktop as unknown as Desktop, userDataPath)
  const env = { paths, debug: false, disableSpellcheck: false }
  const accessor = new Accessor(desktop as unknown as Desktop, env)
  const session = new FakeSession()
  // The fake session is put on the accessor itself and not on a copy, so code that holds the
  // accessor meets the fake too.
  return { desktop, accessor: Object.assign(accessor, { sessionHost: session }), session, userDataPath }
}
