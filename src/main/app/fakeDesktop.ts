/*
 * Stands in for the shell's desktop, windows and pages in plain memory, so that application code
 * can run without a screen. Code under test creates windows and registers message handlers on the
 * desktop; `receive` then plays the page's part by calling the handler. What the application did
 * is read back from fields such as `pushed`, `raised` and `hasQuit`. `createFakeAccessor` puts a
 * real container on top, with its session host replaced by a fake.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type {
  Desktop,
  DesktopEvents,
  DesktopWindow,
  MessageValue,
  Page,
  PageEvents,
  WindowEvents,
  WindowOptions,
} from 'shell'
import { TypedEmitter } from '../utils/emitter'
import { AppPaths } from '../utils/environment'
import { Accessor } from './accessor'
import { FakeSession } from './fakeSession'

type Handler = (sender: Page, ...values: unknown[]) => unknown

/** A page that only remembers what it is told. */
export class FakePage extends TypedEmitter<PageEvents> {
  readonly pushed: MessageValue[][] = []
  readonly addresses: string[] = []
  /**
   * The same function as `on`, so a listener added here is treated exactly like one added there.
   */
  readonly once = this.on
  zoomFactor = 1

  constructor(readonly window: DesktopWindow) {
    super()
  }

  push(...message: MessageValue[]): void {
    this.pushed.push(message)
  }

  load(address: string): void {
    this.addresses.push(address)
  }
}

export class FakeWindow extends TypedEmitter<WindowEvents> {
  /**
   * Built before the constructor body sets `isVisible`; that works because the page merely keeps
   * the reference.
   */
  readonly page = new FakePage(this as unknown as DesktopWindow)
  isDestroyed = false
  isVisible: boolean
  isMinimized = false
  alwaysOnTop = false
  hasFrame = false
  /** How often the window came to the front. */
  raised = 0

  constructor(
    readonly id: number,
    readonly options: WindowOptions,
  ) {
    super()
    // A window counts as visible unless `show` is explicitly false; leaving the option out means
    // visible.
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
    // Set before the event goes out, so that listeners to `closed` already see a destroyed window.
    this.isDestroyed = true
    this.emit('closed')
  }
}

/** A desktop without a screen, for what the application makes of it. */
export class FakeDesktop extends TypedEmitter<DesktopEvents> {
  readonly windows: FakeWindow[] = []
  readonly locale = 'en'
  readonly systemColorScheme = 'light'
  readonly colorScheme = 'light'
  readonly spelling = { enabled: false }
  readonly #handlers = new Map<string, Handler>()
  hasQuit = false

  /**
   * Both ways of registering share one map: a second handler for the same name replaces the first.
   */
  readonly messages = {
    on: (name: string, handler: Handler) => this.#handlers.set(name, handler),
    handle: (name: string, handler: Handler) => this.#handlers.set(name, handler),
  }

  /** A message from the page of `window`. */
  receive(window: FakeWindow, name: string, ...values: unknown[]): unknown {
    // Returns what the handler returns, so a test can await an asynchronous one. Without a handler
    // the result is undefined.
    return this.#handlers.get(name)?.(window.page as unknown as Page, ...values)
  }

  createWindow(options: WindowOptions): FakeWindow {
    // Ids start at 1. Destroyed windows stay in the list, so their ids are not given out again.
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
export function createFakeAccessor(): { desktop: FakeDesktop; accessor: Accessor; userDataPath: string } {
  const desktop = new FakeDesktop()
  const userDataPath = mkdtempSync(join(tmpdir(), 'quirelle-app-'))
  const paths = new AppPaths(desktop as unknown as Desktop, userDataPath)
  const env = { paths, debug: false, verbose: false, safeMode: false, disableSpellcheck: false }
  const accessor = new Accessor(desktop as unknown as Desktop, env)
  // `Object.assign` changes the accessor in place, so this is the same object with another
  // `sessionHost`.
  return { desktop, accessor: Object.assign(accessor, { sessionHost: new FakeSession() }), userDataPath }
}
