/*
 * Ties a native window to the page inside it and keeps the two in step. The constructor creates
 * the page and listens to it; the page's first load opens the native window, and changes made
 * before then are kept as facts and applied afterwards. From then on #change sends requests out,
 * and #observe takes in what the native window reports and emits events for the differences.
 * Signals from the page drive focus, shortcuts and drags, and #sendSettings tells the page which
 * of these to handle. Destruction is final, so steps that resume after a wait check for it first.
 */
import { readFile } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { TypedEmitter } from '@quirelle/primitives'
import { closeTarget } from '../browser/closeTarget'
import type { Rectangle, Unsubscribe } from '../desktop'
import type { Menu } from '../menus/menus'
import type { DragPhase, Edge, PageSettings } from '../transport/pageReports'
import { RefusableRequest, throwLater } from '../utils/events'
import type { DesktopWindow, KeyPress, Shortcut, WindowEvents, WindowOptions } from '../windows'
import { BrowserPage, type PageHost } from './browserPage'
import { draggedBounds } from './dragging'
import type { NativeWindow, Point, WindowPlan, WindowState } from './nativeWindow'
import type { OpenedWindow } from './opener'
import { WindowFacts } from './windowFacts'

/** What a window needs of the desktop. */
export interface WindowHost extends PageHost {
  readonly canRemoveFrame: boolean
  readonly managerDragsWindows: boolean
  openWindow(address: string, plan: WindowPlan): Promise<OpenedWindow>
  focusChanged(window: BrowserWindow, isFocused: boolean): void
  focusWanted(window: BrowserWindow): void
  isFocused(window: BrowserWindow): boolean
  menuChanged(window: BrowserWindow): void
  pointerSeen(x: number, y: number): void
  closed(window: BrowserWindow): void
  /** The window did not open. */
  failed(window: BrowserWindow, error: Error): void
}

/** A drag by the user: where the window was, and where on it the pointer took hold. */
interface Dragged {
  /**
   * Replaced in mid-drag when a maximized window takes its normal size again, so that later moves
   * are measured from the smaller one.
   */
  from: Rectangle
  /** How far along its width. */
  readonly grip: number
  /** Where on the screen the pointer was then, and where it is. */
  readonly start: Point
  pointer: Point
}

const DEFAULT_SIZE = { width: 800, height: 600 }
/**
 * The limit for dragging an edge when the options name no minimum.
 */
const SMALLEST = { width: 100, height: 60 }
/** The height of the title bar that a page draws, in pixels. */
const TITLE_BAR = 36

/** A slow page does not keep its window away for longer than this, in milliseconds. */
const READY_TIMEOUT = 2000
/**
 * The pause between two checks of a page whose window is still hidden, in milliseconds.
 */
const HIDDEN_TIMEOUT = 8000
/**
 * How long no new size may arrive before resizeEnd is emitted, in milliseconds.
 */
const RESIZE_END = 100
/** For longer than this, a crash takes the keyboard from nobody, in milliseconds. */
const CRASH_TIMEOUT = 5000

export class BrowserWindow implements DesktopWindow {
  readonly id: number
  readonly options: WindowOptions
  readonly hasFrame: boolean
  readonly page: BrowserPage
  readonly #host: WindowHost
  readonly #events = new TypedEmitter<WindowEvents>(throwLater)
  readonly #facts: WindowFacts
  #native: NativeWindow | null = null
  #isDestroyed = false
  /**
   * What has been asked for, not what is on the screen: it can be true before the native window
   * exists.
   */
  #isVisible: boolean
  #isBehind = false
  /** As its page reports it. Only a window that is shown counts as focused. */
  #hasFocus = false
  #title: string
  #menu: Menu | null = null
  /**
   * The size to return to. Reports change it only while the window is neither maximized, minimized
   * nor full screen.
   */
  #normalBounds: Rectangle
  #shortcuts: readonly Shortcut[] = []
  /**
   * Raised with each new list of shortcuts, so that a report about an earlier list can be told
   * apart.
   */
  #revision = 0
  /**
   * Kept while the window manager has the drag, because takeBack goes on from the same start.
   */
  #dragged: Dragged | null = null
  #resizeEnd: NodeJS.Timeout | undefined

  constructor(host: WindowHost, id: number, options: WindowOptions) {
    const { x = 0, y = 0, width = DEFAULT_SIZE.width, height = DEFAULT_SIZE.height } = options
    this.#host = host
    this.id = id
    this.options = options
    // Without a host that can remove frames this is true even for frame: false, and the page is
    // then told neither to move nor to resize the window.
    this.hasFrame = options.frame !== false || !host.canRemoveFrame
    this.#title = options.title ?? ''
    this.#normalBounds = { x, y, width, height }
    this.#facts = new WindowFacts({
      bounds: this.#normalBounds,
      maximized: false,
      minimized: false,
      fullScreen: options.fullScreen ?? false,
      alwaysOnTop: false,
    })
    this.#isVisible = options.show !== false
    this.page = new BrowserPage(this, host)
    this.#listen()
  }

  /** As the page itself has said. */
  get hasFocus(): boolean {
    return this.isVisible && this.#hasFocus && !this.#host.isHeadless
  }

  /** Whether it was shown behind the window in use, and not asked for since. */
  get isBehind(): boolean {
    return this.#isBehind
  }

  get isDestroyed(): boolean {
    return this.#isDestroyed
  }

  on<Name extends keyof WindowEvents>(
    event: Name,
    listener: (...values: WindowEvents[Name]) => void,
  ): Unsubscribe {
    const unsubscribe = this.#events.on(event, listener)
    // The page reports keys only while somebody listens, so a new listener has to reach it through
    // fresh settings.
    if (event === 'keyPress') this.#sendSettings()
    return unsubscribe
  }

  show(): void {
    // A window that already counts as visible is not focused again; focus does that.
    if (this.#isVisible) return
    this.#appear(false)
    this.#native?.focus()
  }

  showBehind(): void {
    if (!this.#isVisible) this.#appear(true)
  }

  /**
   * The host hears of the lost focus at once. #hasFocus stays as the page last reported it, so
   * #appear can announce the focus again without a new report.
   */
  hide(): void {
    this.#isVisible = false
    this.#native?.hide()
    this.#host.focusChanged(this, false)
  }

  focus(): void {
    this.#isBehind = false
    this.#host.focusWanted(this)
    this.#native?.focus()
    // A crashed page needs this extra step, as focusing the native window alone is not relied on
    // to give it the keyboard.
    if (this.page.liveness.hasCrashed) this.page.takeKeyboard()
    if (this.#host.isHeadless) this.#host.focusChanged(this, true)
  }

  raise(): void {
    this.#native?.raise()
  }

  minimize(): void {
    if (this.options.minimizable !== false) this.#change({ minimized: true })
  }

  restore(): void {
    this.#change({ minimized: false })
  }

  maximize(): void {
    this.#change({ maximized: true })
  }

  unmaximize(): void {
    this.#change({ maximized: false })
  }

  get fullScreen(): boolean {
    return this.#facts.get('fullScreen')
  }
  set fullScreen(fullScreen: boolean) {
    if (this.options.fullScreenable !== false) this.#change({ fullScreen })
  }

  get alwaysOnTop(): boolean {
    return this.#facts.get('alwaysOnTop')
  }
  set alwaysOnTop(alwaysOnTop: boolean) {
    this.#change({ alwaysOnTop })
  }

  get title(): string {
    return this.#title
  }
  set title(title: string) {
    // Stored as well as sent, because a page that loads later without a title of its own is given
    // this one. JSON.stringify turns quotes and backslashes into a valid script string.
    this.#title = title
    this.page.run(`document.title = ${JSON.stringify(title)}`)
  }

  get bounds(): Rectangle {
    return this.#facts.get('bounds')
  }
  set bounds(bounds: Rectangle) {
    // Set even while the window is maximized, so a drag that restores it uses the size asked for
    // last.
    this.#normalBounds = bounds
    this.#change({ bounds })
  }

  get normalBounds(): Rectangle {
    return this.#normalBounds
  }

  get isVisible(): boolean {
    return !this.#isDestroyed && this.#isVisible
  }

  get isFocused(): boolean {
    return this.#host.isFocused(this)
  }

  get isMinimized(): boolean {
    return this.#facts.get('minimized')
  }

  get isMaximized(): boolean {
    return this.#facts.get('maximized')
  }

  get menu(): Menu | null {
    return this.#menu
  }
  set menu(menu: Menu | null) {
    this.#menu = menu
    this.#host.menuChanged(this)
  }

  setShortcuts(shortcuts: readonly Shortcut[]): void {
    this.#shortcuts = shortcuts
    // Has to rise before the settings go out, since they carry the list and its revision together.
    this.#revision++
    this.#sendSettings()
  }

  close(): void {
    // What was clicked or pressed while the page hung comes only now, and the user has decided otherwise since.
    if (this.#isDestroyed || this.page.liveness.isBeingStopped) return
    // A listener has to refuse before emit returns, because the answer is read right after it. A
    // later refusal changes nothing.
    const request = new RefusableRequest()
    this.#events.emit('close', request)
    if (!request.refused) this.destroy()
  }

  destroy(): void {
    if (this.#isDestroyed) return
    // Set before anything is told, so a listener that calls close or destroy again returns at
    // once.
    this.#isDestroyed = true
    clearTimeout(this.#resizeEnd)
    void closeTarget(this.#host.browser, this.page.target)
    this.#host.closed(this)
    this.#events.emit('closed')
    this.page.destroy()
  }

  /** The window closed without the shell: its browser has ended, or another program destroyed it. */
  vanish(): void {
    if (this.#isDestroyed) return
    // Cleared first, so that changes from here on are kept as facts, as they are before opening.
    // The window lives on only if the loader can reopen the page.
    this.#native = null
    this.page.crashed('killed', 0)
    if (!this.page.loader.reopen()) this.destroy()
  }

  focusChanged(isFocused: boolean): void {
    this.#events.emit(isFocused ? 'focus' : 'blur')
  }

  #listen(): void {
    const { signals } = this.page
    signals.on('firstLoad', (address) => this.#open(address))
    signals.on('painted', () => this.#events.emit('readyToShow'))
    signals.on('closeRequested', () => this.close())
    signals.on('overlayStarted', () => this.#sendSettings())
    // A page that sets its own title keeps it.
    this.page.on('loaded', () => this.page.run(`document.title ||= ${JSON.stringify(this.#title)}`))
    signals.on('focus', () => this.#pageFocused(true))
    signals.on('blur', () => this.#pageFocused(false))
    // Only the window in use withholds keys; a page that goes in another window leaves the
    // keyboard alone.
    this.page.on('gone', () => this.isFocused && this.#withholdKeys())
    signals.on('resize', () => this.#native?.refresh())
    signals.on('pointer', (x, y) => {
      this.#host.pointerSeen(x, y)
      this.#native?.refresh()
    })
    signals.on('keyPress', (press) => this.#events.emit('keyPress', press))
    signals.on('shortcut', (revision, index, press) => this.#runShortcut(revision, index, press))
    signals.on('toggleMaximized', () => this.#toggleMaximized())
    signals.on('dragWindow', (edge, phase, x, y) => this.#drag(edge, phase, x, y))
  }

  #appear(isBehind: boolean): void {
    this.#isVisible = true
    this.#isBehind = isBehind
    this.#native?.show(isBehind)
    // The page may have reported its focus while the window was hidden, when #pageFocused told the
    // host nothing.
    if (this.#hasFocus) this.#host.focusChanged(this, true)
  }

  #pageFocused(hasFocus: boolean): void {
    this.#hasFocus = hasFocus
    if (this.#isVisible) this.#host.focusChanged(this, hasFocus)
  }

  async #open(address: string): Promise<void> {
    // These bounds are later compared by identity, not by their numbers, to see whether others
    // were set during the opening.
    const plan = { options: this.options, frame: this.hasFrame, bounds: this.bounds }
    const opened = await this.#host.openWindow(address, plan).catch((error) => this.#host.failed(this, error))
    if (!opened) return
    // destroy ran before the page was attached to this target, so the target has to be closed
    // here. After the second wait that is not needed, because destroy then knew it.
    if (this.#isDestroyed) {
      void closeTarget(this.#host.browser, opened.target)
      return
    }
    this.page.attach(opened.session, opened.target, address, this.options.backgroundColor)
    this.#sendSettings()
    const native = await opened.native.catch((error) => this.#host.failed(this, error))
    if (!native || this.#isDestroyed) return
    // From here #change reaches the native window. What was settled earlier has not, which is why
    // the lines below send it.
    this.#native = native
    const { before } = this.options
    if (before instanceof BrowserWindow && before.#native) native.stayBefore?.(before.#native)
    // Applies what was requested while the window was opening.
    if (this.bounds !== plan.bounds) native.change({ bounds: this.bounds })
    for (const state of ['maximized', 'fullScreen', 'alwaysOnTop'] as const) {
      if (this.#facts.get(state)) native.change({ [state]: true })
    }
    native.watch((state) => this.#observe(state))
    native.onPing?.(() => void this.page.liveness.check())
    // The title bar's height is in page pixels while y is not: at a zoom factor of 1.5 the limit
    // is 36 * 1.5 = 54. With a native frame no click counts as one on the page's title bar.
    native.onClick?.((y) =>
      this.page.liveness.clicked(!this.hasFrame && y < TITLE_BAR * this.page.zoomFactor),
    )
    if (this.#isVisible) void this.#showWhenReady(native)
    // An icon that cannot be read or decoded is ignored, and the window opens without it.
    this.#showIcon(native).catch(() => {})
    void this.#checkWhileHidden()
  }

  /** A page can hang before its window is shown, and nobody can try to close that. */
  async #checkWhileHidden(): Promise<void> {
    // With ref: false the wait does not keep the process alive. The next round starts only after
    // the check has finished, so checks never overlap.
    await wait(HIDDEN_TIMEOUT, undefined, { ref: false })
    if (this.#isVisible || this.#isDestroyed) return
    await this.page.liveness.check()
    await this.#checkWhileHidden()
  }

  /** Until an empty page has the keyboard, the browser's shortcuts would act. Meanwhile nobody gets the keys. */
  #withholdKeys(): void {
    const { page } = this
    // Held in a constant, so the keys are released on the window that withheld them even if vanish
    // clears the field meanwhile.
    const native = this.#native
    if (!native?.withholdKeys) return
    const end = () => {
      clearTimeout(timeout)
      for (const stop of stops) stop()
      native.withholdKeys?.(false)
    }
    // A page is given the keyboard when it has loaded, and does not always report the focus then.
    const loaded = () => void page.caughtUp().then(end)
    const stops = [page.signals.on('focus', end), page.once('emptied', loaded), page.once('loaded', loaded)]
    const timeout = setTimeout(end, CRASH_TIMEOUT)
    native.withholdKeys(true)
  }

  async #showIcon(native: NativeWindow): Promise<void> {
    const { icon } = this.options
    if (icon && native.setIcon) native.setIcon(await this.page.decodeIcon(await readFile(icon)))
  }

  async #showWhenReady(native: NativeWindow): Promise<void> {
    const { loader, signals } = this.page
    const painted = loader.hasPainted || new Promise<void>((resolve) => signals.once('painted', resolve))
    const tooLate = wait(READY_TIMEOUT, undefined, { ref: false })
    // Before the page has its settings, the first press on the title bar would be lost.
    await Promise.race([Promise.all([painted, this.page.caughtUp()]), tooLate])
    // hide or destroy may have been called during the wait.
    if (!this.isVisible) return
    native.show(this.#isBehind)
    if (!this.#isBehind) this.focus()
  }

  #change(change: Partial<WindowState>): void {
    if (!this.#native) {
      this.#facts.settle(change)
      return
    }
    // Recorded before it is sent, so the facts know of the request when the native window reports
    // back.
    this.#facts.request(change)
    this.#native.change(change)
  }

  #observe(state: WindowState): void {
    if (this.#isDestroyed) return
    // Events come from comparing two reports. Going from 800 by 600 at 0, 0 to maximized at 1920
    // by 1080 emits resize and maximize but no move, and the normal bounds stay 800 by 600.
    const before = this.#facts.observe(state)
    const isNormal = !state.maximized && !state.minimized && !state.fullScreen
    if (isNormal) this.#normalBounds = state.bounds
    const { bounds } = state
    if (bounds.x !== before.bounds.x || bounds.y !== before.bounds.y) this.#events.emit('move')
    if (bounds.width !== before.bounds.width || bounds.height !== before.bounds.height) this.#resized()
    if (state.maximized !== before.maximized) this.#events.emit(state.maximized ? 'maximize' : 'unmaximize')
    if (state.fullScreen !== before.fullScreen) {
      this.#events.emit(state.fullScreen ? 'enterFullScreen' : 'leaveFullScreen')
    }
    // Whether the page may resize the window depends on both states, so it needs new settings.
    if (state.maximized !== before.maximized || state.fullScreen !== before.fullScreen) this.#sendSettings()
  }

  #resized(): void {
    this.page.fit()
    this.#events.emit('resize')
    // Each new size restarts the timer: sizes at 0, 60 and 120 ms give one resizeEnd, at about 220
    // ms.
    clearTimeout(this.#resizeEnd)
    this.#resizeEnd = setTimeout(() => this.#events.emit('resizeEnd'), RESIZE_END)
  }

  #sendSettings(): void {
    // The settings are rebuilt whole on each call. The run functions stay on this side, and the
    // page names a shortcut by its index.
    const isFixed = this.isMaximized || this.fullScreen
    const settings: PageSettings = {
      shortcuts: this.#shortcuts.map(({ run, ...keys }) => keys),
      revision: this.#revision,
      reportsKeys: this.#events.hasListeners('keyPress'),
      movesWindow: !this.hasFrame,
      resizesWindow: !this.hasFrame && !isFixed && this.options.resizable !== false,
      handsDragsOver: this.#host.managerDragsWindows,
    }
    this.page.use(settings)
  }

  #runShortcut(revision: number, index: number, press: KeyPress): void {
    // An index means something only in the list it came from. After a new list, index 0 of the old
    // one could run a different shortcut.
    if (revision === this.#revision) this.#shortcuts[index]?.run(press)
  }

  #toggleMaximized(): void {
    // A window that cannot be resized may still leave the maximized state, but not enter it this
    // way.
    if (this.isMaximized) this.unmaximize()
    else if (this.options.resizable !== false) this.maximize()
  }

  #drag(edge: Edge | null, phase: DragPhase, x: number, y: number): void {
    if (phase === 'start') {
      const { bounds, page } = this
      // At the start x and y are a place in the page, in page pixels; in later moves they are the
      // distance from it. With the window at 100, x at 200 and a zoom factor of 1.5, the pointer
      // starts at 100 + 300 = 400.
      const start = { x: bounds.x + x * page.zoomFactor, y: bounds.y + y * page.zoomFactor }
      this.#dragged = { from: bounds, grip: x / bounds.width, start, pointer: start }
      return
    }
    const dragged = this.#dragged
    if (!dragged || this.fullScreen) return
    if (phase === 'letGo') {
      // The pointer is kept in screen coordinates, so the window's own position is taken off.
      const { bounds } = this
      this.page.freePointer(dragged.pointer.x - bounds.x, dragged.pointer.y - bounds.y)
    } else if (phase === 'handOver') {
      // The native drag moves the window without #change, so the bounds are released before it
      // begins.
      this.#facts.release('bounds')
      this.#native?.drag?.(edge, dragged.pointer)
    } else {
      if (phase === 'takeBack') this.#native?.endDrag?.()
      this.#follow(dragged, edge, x, y)
    }
  }

  #follow(dragged: Dragged, edge: Edge | null, x: number, y: number): void {
    // Comes before the bounds are worked out, because it replaces the rectangle they start from.
    if (this.isMaximized) this.#restoreForDrag(dragged)
    const { minimumWidth = SMALLEST.width, minimumHeight = SMALLEST.height } = this.options
    const minimum = { width: minimumWidth, height: minimumHeight }
    dragged.pointer = { x: dragged.start.x + x, y: dragged.start.y + y }
    // Measured from the start of the drag and not from the last move, so errors do not add up.
    // Dragging the right edge of an 800 wide window by -750 would leave 50, and the default
    // minimum makes it 100.
    this.#change({ bounds: draggedBounds(dragged.from, edge, x, y, minimum) })
  }

  /** A maximised window takes its normal size again, with the pointer on the same part of its title bar. */
  #restoreForDrag(dragged: Dragged): void {
    const { width, height } = this.#normalBounds
    // With a maximized width of 1920 at 0, a normal width of 800 and a grip of 0.25, x is 0.25 *
    // 1120 = 280. The pointer at 480 is then 200 into the window, again a quarter.
    const x = dragged.from.x + dragged.grip * (dragged.from.width - width)
    dragged.from = { x: Math.round(x), y: dragged.from.y, width, height }
    this.unmaximize()
  }
}
