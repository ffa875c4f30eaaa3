/*
 * Runs the desktop that an application talks to: a browser, the windows in it, and what they
 * share, such as focus, menu and colour scheme. claim() settles the user-data folder and start()
 * launches the browser; creating windows and asking for displays go through #running(), which
 * throws until then. Windows report back through the callbacks of #hostOf, which keep the sets of
 * windows and the focus up to date, while #watch listens for pages that crash or disappear. Once
 * exit() has begun, #isEnding silences late reports.
 */
import { resolve } from 'node:path'
import { errorMessage, TypedEmitter } from '@quirelle/primitives'
import manifest from '../package.json'
import { installedRelease } from './browser/installedRelease'
import { type RunningBrowser, startRunningBrowser } from './browser/runningBrowser'
import type {
  ColorScheme,
  Desktop,
  DesktopEvents,
  DesktopOptions,
  Display,
  Folder,
  LaunchRequest,
  Unsubscribe,
} from './desktop'
import { createDialogs } from './dialogs/dialogs'
import { findBrowser } from './findBrowser.js'
import { createMenus, type Menu, type MenuItem } from './menus/menus'
import type { Fetch } from './network'
import type { Menus, Overlay, OverlayHost, PageSpelling } from './overlay/overlay'
import { createSpelling } from './spelling/spelling'
import { findFolder } from './system/folders'
import { claimInstance, type Instance } from './system/instance'
import { PageClipboard } from './system/pageClipboard'
import { untilAborted } from './system/pageNetwork'
import { SystemActions } from './system/systemActions'
import { UnavailableUpdates } from './updates'
import { RefusableRequest, throwLater } from './utils/events'
import { BrowserWindow, type WindowHost } from './window/browserWindow'
import { handKeysOver } from './window/keyHandover'
import { MessageRegistry } from './window/messageRegistry'
import type { DesktopWindow, WindowOptions } from './windows'

/** Where the keyboard opens the menu of a window without a menu bar: at the button for it in the page's title bar. */
const MENU_PLACE = { x: 23, y: 20 }
const HEADLESS = '--headless'
const OWN_PORT = '--remote-debugging-port='

export class ShellDesktop implements Desktop, OverlayHost {
  readonly updates = new UnavailableUpdates()
  readonly messages = new MessageRegistry()
  /**
   * Functions rather than values: no browser runs when this field is set, and #running() would
   * throw here.
   */
  readonly clipboard = new PageClipboard(
    () => this.#running().hiddenPage(),
    () => this.#running().parts.display,
  )
  readonly system = new SystemActions()
  /**
   * Gets a desktop that is still incomplete: the fields below and those set in the constructor do
   * not exist yet. Menus and spelling are made in the constructor body, when the options can be
   * read.
   */
  readonly dialogs = createDialogs(this)
  readonly spelling: PageSpelling
  readonly resources: string
  readonly isHeadless: boolean
  readonly #options: DesktopOptions
  readonly #events = new TypedEmitter<DesktopEvents>(throwLater)
  readonly #overlays = new TypedEmitter<{ started: [window: DesktopWindow, overlay: Overlay] }>(throwLater)
  readonly #menus: Menus
  readonly #switches: string[]
  readonly #windows = new Set<BrowserWindow>()
  /**
   * Windows of the shell itself, kept apart from those of the application. They are missing from
   * `windows` and `focusedWindow`, get no menu bar, and do not delay `allWindowsClosed`.
   */
  readonly #ownWindows = new Set<BrowserWindow>()
  #userDataFolder: string
  #language: string | null = null
  #instance: Instance | null = null
  #runningBrowser: RunningBrowser | null = null
  #starting: Promise<RunningBrowser> | null = null
  #focused: BrowserWindow | null = null
  #applicationMenu: Menu | null = null
  #colorScheme: 'system' | ColorScheme = 'system'
  #lastId = 0
  #isEnding = false

  constructor(options: DesktopOptions) {
    this.#options = options
    this.resources = options.resources
    this.isHeadless = options.argv.includes(HEADLESS)
    // Of the application's own arguments, the browser gets this one alone; the rest stay in argv
    // for launch requests.
    this.#switches = options.argv.filter((argument) => argument.startsWith(OWN_PORT))
    this.#userDataFolder = findFolder('userData', options.name)
    this.#menus = createMenus(this)
    this.spelling = createSpelling(this)
  }

  readonly fetch: Fetch = async (address, options) => {
    // Needs no browser, so it works before the start as well. The bare name is the global
    // function, not this field.
    if (/^data:/i.test(address)) return fetch(address, options)
    const { network } = await untilAborted(this.#running().hiddenPage(), options.signal)
    return network.fetch(address, options)
  }

  get desktop(): Desktop {
    return this
  }

  get versions(): Desktop['versions'] {
    // Read once per call: an object fetched before the start goes on asking the installed program,
    // even when the browser runs later.
    const running = this.#runningBrowser?.parts.browser.release
    const { browser } = this.#options
    return {
      runtime: process.versions.node,
      shell: manifest.version,
      // Asking the program takes a moment, so it is done on demand.
      get engine() {
        return running ?? installedRelease(browser ?? findBrowser())
      },
    }
  }

  get language(): string {
    return this.#language ?? this.locale
  }
  set language(language: string) {
    this.#language = language
  }

  get locale(): string {
    return Intl.DateTimeFormat().resolvedOptions().locale
  }

  on<Name extends keyof DesktopEvents>(
    event: Name,
    listener: (...values: DesktopEvents[Name]) => void,
  ): Unsubscribe {
    return this.#events.on(event, listener)
  }

  folder(name: Folder): string {
    return name === 'userData' ? this.#userDataFolder : findFolder(name, this.#options.name)
  }

  setUserDataFolder(path: string): void {
    // After a successful claim, the instance belongs to the old folder, and moving would separate
    // the two. A claim that failed leaves the folder open to change.
    if (this.#instance) throw new Error('The user-data folder is settled already')
    this.#userDataFolder = resolve(path)
  }

  async claim(): Promise<boolean> {
    const request: LaunchRequest = { arguments: this.#options.argv, workingFolder: process.cwd() }
    const again = (launch: LaunchRequest) => this.#events.emit('launchedAgain', launch)
    // Null when the folder could not be claimed. Until a claim succeeds, holdLaunches() has
    // nothing to hold and returns a function that does nothing.
    this.#instance = await claimInstance(this.#userDataFolder, request, again)
    return this.#instance !== null
  }

  holdLaunches(): Unsubscribe {
    return this.#instance?.hold() ?? (() => {})
  }

  addSwitch(name: string, value?: string): void {
    // Call it before start(), which hands the list over. An empty value is still a value: ('lang',
    // 'de') gives `--lang=de`, ('lang', '') gives `--lang=`, and ('lang') gives `--lang`.
    this.#switches.push(value === undefined ? `--${name}` : `--${name}=${value}`)
  }

  async start(): Promise<void> {
    const { name: application, resources, bridgeFile, browser: program } = this.#options
    const { isHeadless } = this
    const options = { application, resources, bridgeFile, program, isHeadless }
    // Kept before it is awaited, so that an exit() during the start can wait for the browser and
    // end it.
    this.#starting = startRunningBrowser(
      { ...options, userData: this.#userDataFolder, switches: this.#switches },
      () => {
        // A scheme that becomes known during the start is not announced, as the desktop does not
        // count as running yet.
        if (this.#runningBrowser) this.#events.emit('colorSchemeChanged')
      },
    )
    const runningBrowser = await this.#starting
    // Has to precede `ready`: its listeners may create windows, and those need #running().
    this.#runningBrowser = runningBrowser
    this.#watch(runningBrowser)
    this.#events.emit('ready')
  }

  quit(): void {
    const request = new RefusableRequest()
    this.#events.emit('beforeQuit', request)
    if (request.refused) return
    // The getter returns a copy, so windows can leave the set during the loop. Those that close
    // later are not waited for here; the last of them leads to `allWindowsClosed`.
    for (const window of this.windows) window.close()
    if (this.#windows.size === 0) this.exit(0)
  }

  exit(code: number): void {
    // The first call decides the exit code; later ones are ignored.
    if (this.#isEnding) return
    this.#isEnding = true
    // A new start must not hand its arguments to a process that is exiting.
    this.#instance?.release()
    if (!this.#starting) process.exit(code)
    // If the start is still under way, this waits for it first, so that no browser is left behind.
    // A failed start or a failed end is swallowed below, and the process exits all the same.
    const ended = this.#starting.then((runningBrowser) => runningBrowser.end())
    ended.catch(() => {}).then(() => process.exit(code))
  }

  createWindow(options: WindowOptions): DesktopWindow {
    const window = this.#makeWindow(options, this.#windows)
    // #focused is still the earlier window here, which the handover needs as its source.
    this.#expectFocus(window)
    this.#events.emit('windowCreated', window)
    return window
  }

  openOwnWindow(options: WindowOptions): DesktopWindow {
    const { icon } = this.windows[0]?.options ?? {}
    // The icon of the first application window is a default that the options can override. An
    // empty title counts as none and gives way to the application's name.
    const ownOptions = { icon, ...options, title: options.title || this.#options.name }
    const window = this.#makeWindow(ownOptions, this.#ownWindows)
    window.page.load(this.#running().parts.blankAddress)
    return window
  }

  get windows(): readonly DesktopWindow[] {
    return [...this.#windows]
  }

  get focusedWindow(): DesktopWindow | null {
    // An own window can have the focus too; for the application, that is the same as none.
    return this.#focused && this.#windows.has(this.#focused) ? this.#focused : null
  }

  createMenu(items: readonly MenuItem[]): Menu {
    return this.#menus.create(items)
  }

  get applicationMenu(): Menu | null {
    return this.#applicationMenu
  }
  set applicationMenu(menu: Menu | null) {
    this.#applicationMenu = menu
    // Windows with a menu of their own do not show this one, so their bars stay as they are.
    for (const window of this.#windows) if (!window.menu) this.#showMenu(window)
  }

  overlayOf(window: DesktopWindow): Overlay {
    if (!(window instanceof BrowserWindow)) throw new TypeError('This window is not of this desktop')
    return window.page.overlay
  }

  onOverlayStarted(listener: (window: DesktopWindow, overlay: Overlay) => void): Unsubscribe {
    return this.#overlays.on('started', listener)
  }

  get systemColorScheme(): ColorScheme {
    return this.#runningBrowser?.systemColorScheme ?? 'light'
  }

  get colorScheme(): 'system' | ColorScheme {
    return this.#colorScheme
  }
  set colorScheme(scheme: 'system' | ColorScheme) {
    if (scheme === this.#colorScheme) return
    this.#colorScheme = scheme
    // Both sets, since own windows follow the scheme as well. Null tells a page to go by the
    // system again.
    for (const { page } of [...this.#windows, ...this.#ownWindows]) page.showColorScheme(this.#shownScheme)
    this.#events.emit('colorSchemeChanged')
  }

  displays(): readonly Display[] {
    const runningBrowser = this.#running()
    // Not awaited: the caller gets the displays known now, and a change found by the refresh can
    // show in a later call. If it fails, the known ones stay in use.
    runningBrowser.refreshDisplays().catch(() => {})
    return runningBrowser.displays
  }

  displayNearestToPointer(): Display {
    const runningBrowser = this.#running()
    // The pointer is where a page last reported it, through `pointerSeen` in #hostOf.
    return runningBrowser.displayNearestTo(runningBrowser.pointer)
  }

  get #shownScheme(): ColorScheme | null {
    return this.#colorScheme === 'system' ? null : this.#colorScheme
  }

  #running(): RunningBrowser {
    if (!this.#runningBrowser) throw new Error('The desktop has not started')
    return this.#runningBrowser
  }

  #makeWindow(options: WindowOptions, group: Set<BrowserWindow>): BrowserWindow {
    // Both groups share the counter, so no two windows of this desktop have the same id. Before
    // the start, #hostOf throws and no window is made.
    const window = new BrowserWindow(this.#hostOf(group), ++this.#lastId, options)
    group.add(window)
    window.page.signals.on('systemColorScheme', (scheme) => this.#running().seeColorScheme(scheme))
    // What a page shows speaks for the system only while no scheme is imposed. With `dark` chosen
    // here, the page's dark would otherwise pass for the system's.
    window.page.signals.on('colorScheme', (scheme) => {
      if (this.#colorScheme === 'system') this.#running().seeColorScheme(scheme)
    })
    window.page.signals.on('overlayStarted', () => {
      // Listeners of onOverlayStarted learn of the overlay before the menu bar is shown.
      this.#overlays.emit('started', window, window.page.overlay)
      this.#showMenu(window)
    })
    // The menu is looked up at the moment of the request, so one set later counts too. Without
    // any, nothing opens.
    window.page.overlay.handle('openMenu', () => this.#menuOf(window)?.popUp(window, MENU_PLACE))
    return window
  }

  #hostOf(group: Set<BrowserWindow>): WindowHost {
    const runningBrowser = this.#running()
    const { browser, display, opener, spool, blankAddress, scripts, ownScripts } = runningBrowser.parts
    // In the getter below, `this` is the returned host, so this function carries the desktop
    // along. The getter also keeps the answer current when the scheme changes.
    const shownScheme = () => this.#shownScheme
    return {
      browser: browser.connection.browser,
      isHeadless: this.isHeadless,
      messages: this.messages,
      spool,
      blankAddress,
      scripts: group === this.#ownWindows ? ownScripts : scripts,
      canRemoveFrame: this.isHeadless || display !== null,
      managerDragsWindows: display?.managerDragsWindows ?? false,
      get colorScheme() {
        return shownScheme()
      },
      openWindow: (address, plan) => opener.open(address, plan),
      // A failed lookup counts as no misspelling, so that the caller does not have to handle an
      // error.
      misspellingAt: (window, x, y) => this.spelling.wordAt(window, x, y).catch(() => null),
      replaceMisspelling: (window, replacement) => this.spelling.replace(window, replacement),
      focusChanged: (window, isFocused) => this.#focusChanged(window, isFocused),
      focusWanted: (window) => this.#expectFocus(window),
      isFocused: (window) => this.#focused === window,
      menuChanged: (window) => this.#showMenu(window),
      pointerSeen: (x, y) => {
        runningBrowser.pointer = { x, y }
      },
      closed: (window) => this.#closed(window),
      failed: (window, error) => this.#failed(window, errorMessage(error)),
    }
  }

  #showMenu(window: BrowserWindow): void {
    // Without a frame there is no bar to show; such a window has `openMenu` instead. The second
    // check leaves out own windows and those that have closed.
    if (!window.hasFrame || !this.#windows.has(window)) return
    this.#menus.showBar(window, this.#menuOf(window))
  }

  #menuOf(window: BrowserWindow): Menu | null {
    return window.menu ?? this.#applicationMenu
  }

  #expectFocus(window: BrowserWindow): void {
    if (this.#focused && this.#focused !== window) void handKeysOver(this.#focused, window)
  }

  /**
   * Takes reports in any order. If A has the focus and B reports gaining it, B takes over, and A's
   * late loss is ignored because A is no longer #focused. If A's loss comes first, another
   * application window that claims the focus takes its place, or none.
   */
  #focusChanged(window: BrowserWindow, isFocused: boolean): void {
    // While the windows go one by one, the focus wanders through those that are left.
    if (this.#isEnding || isFocused === (this.#focused === window)) return
    // Before it was caught, its page can have had the focus for a moment, and a busy one says so late.
    if (isFocused && window.isBehind && this.#focused) return
    const before = this.#focused
    // Pages report one by one. What a busy one says late must not hide that another has had the focus since.
    this.#focused = isFocused ? window : ([...this.#windows].find(({ hasFocus }) => hasFocus) ?? null)
    // #focused has changed already, so a listener that asks `isFocused` gets the new answer. The
    // loser hears of it before the winner.
    before?.focusChanged(false)
    this.#focused?.focusChanged(true)
  }

  #closed(window: BrowserWindow): void {
    if (this.#focused === window) this.#focused = null
    // `delete` is false for an own window, so closing one never counts as closing the last. Of two
    // application windows, the first leaves a size of 1 and the second makes this true.
    const wasLast = this.#windows.delete(window) && this.#windows.size === 0
    this.#ownWindows.delete(window)
    // After the listeners of the window itself.
    if (wasLast) queueMicrotask(() => this.#windows.size === 0 && this.#events.emit('allWindowsClosed'))
  }

  /** A window could not be opened, or has lost its browser. Without a first one, the application cannot start. */
  #failed(window: BrowserWindow, reason: string): void {
    // One failure can be reported by several routes, so a window that is already gone is left
    // alone.
    if (this.#isEnding || window.isDestroyed) return
    const { browser, opener } = this.#running().parts
    if (!opener.hasOpened) this.#events.emit('startFailed', browser.unusable(reason))
    // A listener may have ended the application.
    if (!this.#isEnding) window.vanish()
  }

  /** Watches for changes to pages that the shell did not cause. */
  #watch({ parts: { browser } }: RunningBrowser): void {
    const session = browser.connection.browser
    // The windows whose page has this target, or all of them without one. The list is new, so
    // windows can vanish while it is walked. When the desktop is ending, it is empty: pages that
    // disappear then are expected.
    const affected = (target?: string) => {
      if (this.#isEnding) return []
      const windows = [...this.#ownWindows, ...this.#windows]
      return windows.filter(({ page }) => target === undefined || page.target === target)
    }
    session.on('Target.targetCrashed', ({ targetId, status, errorCode }) => {
      for (const { page } of affected(targetId)) {
        page.crashed(reasonOf(status), errorCode)
        void page.loader.standIn()
      }
    })
    session.on('Target.targetDestroyed', ({ targetId }) => {
      for (const window of affected(targetId)) window.vanish()
    })
    void browser.ended.then(() => {
      // With the browser gone, no window can go on. If none had ever opened, this is also how the
      // application learns that the start failed.
      for (const window of affected()) this.#failed(window, 'it has ended')
    })
    // Events about targets are sent only after this request, so the listeners above are in place
    // first.
    session.post('Target.setDiscoverTargets', { discover: true })
  }
}

/**
 * Any status other than `killed` and `oom` counts as a crash. A clean end never comes from here.
 */
function reasonOf(status: string): 'crashed' | 'killed' | 'outOfMemory' {
  if (status === 'killed') return 'killed'
  return status === 'oom' ? 'outOfMemory' : 'crashed'
}
