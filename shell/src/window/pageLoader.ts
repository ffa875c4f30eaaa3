import type { Session } from '../browser/protocol'
import { type Color, parseColor } from '../utils/colors'
import type { BrowserPage, PageHost } from './browserPage'

/** The browser names its errors; these are the numbers it has for those that loading a file can meet. */
const ERROR_CODES: Readonly<Record<string, number>> = {
  ERR_ABORTED: -3,
  ERR_FILE_NOT_FOUND: -6,
  ERR_ACCESS_DENIED: -10,
  ERR_INVALID_URL: -300,
}
const UNKNOWN_ERROR = -2

/** A document with scripts that is this far ahead of the shell loads again. */
const HAS_LOADED_FOR_GOOD = `document.readyState === 'complete' && location.protocol !== 'about:' && !document.scripts.length`

/** Which document a page holds: loads it, follows its loading, and replaces it after a hang or a crash. */
export class PageLoader {
  readonly #page: BrowserPage
  readonly #host: PageHost
  #address: string | null = null
  #backgroundColor: Color | null = null
  /** The number of navigations that the shell itself has under way; the page is not asked to confirm those. */
  #navigations = 0
  #isLoading = false
  #hasEverLoaded = false
  #hasPainted = false
  #hasFailed = false
  #isStandIn = false
  /** The next document has to take the keyboard back. */
  #needsKeyboard = false
  #lastTitle = ''

  constructor(page: BrowserPage, host: PageHost) {
    this.#page = page
    this.#host = host
    page.signals.on('loadFailed', (error) => this.#fail(error))
  }

  get hasPainted(): boolean {
    return this.#hasPainted
  }

  /** An empty page has taken the place of the one that crashed. */
  get isStandIn(): boolean {
    return this.#isStandIn
  }

  /** Before the page starts. */
  attach(session: Session, backgroundColor: string | undefined): void {
    this.#listen(session)
    this.#backgroundColor = parseColor(backgroundColor)
    this.#paintBackground(true)
  }

  /** The page has started at `address`. Another one may have been asked for while its window opened. */
  started(address: string): void {
    if (this.#address && this.#address !== address) void this.#goTo(this.#address)
    else void this.#noticeMissedLoad()
  }

  load(address: string): void {
    const isFirst = this.#address === null
    this.#address = address
    if (isFirst) this.#page.signals.emit('firstLoad', address)
    else void this.#goTo(address)
  }

  /** A document that has not begun yet cannot hang, however busy the machine is. */
  reload(hasBegun = true): void {
    if (this.#address === null) return
    // With its fragment, the address would only lead to another place in the same document.
    const address = this.#address.replace(/#.*/, '')
    void (hasBegun ? this.#goTo(address) : this.#navigate(address))
  }

  /**
   * An attempt to close the window that waited for a hanging page succeeds when its process is ended. Returns whether that
   * is why the window is gone, and then has another one opened.
   */
  reopen(): boolean {
    const { liveness, signals } = this.#page
    if (!liveness.isRestarting || this.#address === null) return false
    liveness.isRestarting = false
    liveness.hasCrashed = false
    this.#hasPainted = false
    this.#isLoading = true
    signals.emit('firstLoad', this.#address)
    return true
  }

  /** Without a page in it, the browser closes a window unasked. */
  async standIn(): Promise<void> {
    const { target: targetId, liveness } = this.#page
    const info = await this.#host.browser.send('Target.getTargetInfo', { targetId }).catch(() => null)
    if (!info || !liveness.hasCrashed || this.#isStandIn) return
    this.#lastTitle = info.targetInfo.title
    this.#needsKeyboard = this.#page.window.isFocused
    await this.#navigate(this.#host.blankAddress)
  }

  #listen(session: Session): void {
    const page = this.#page
    const { signals } = page
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      const accept = type === 'beforeunload' && this.#navigations > 0
      session.post('Page.handleJavaScriptDialog', { accept })
      if (type === 'beforeunload' && !accept) signals.emit('closeRequested')
    })
    session.on('Page.lifecycleEvent', ({ name, frameId }) => {
      if (name !== 'firstPaint' || frameId !== page.target) return
      this.#hasPainted = true
      signals.emit('painted')
    })
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== page.target) return
      this.#isStandIn = frame.url === this.#host.blankAddress && frame.url !== this.#address
      this.#isLoading = !this.#isStandIn
    })
    // Between two documents no script withholds keys from the browser, and some of its shortcuts stop the loading.
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === page.target && this.#isLoading && this.#navigations === 0) this.reload()
    })
    session.on('Page.loadEventFired', () => this.#loaded())
  }

  /** On a busy machine a page can have loaded before anybody listens. */
  async #noticeMissedLoad(): Promise<void> {
    const question = { expression: HAS_LOADED_FOR_GOOD }
    const reply = await this.#page.session?.send('Runtime.evaluate', question).catch(() => null)
    if (reply?.result.value && !this.#hasEverLoaded) this.#loaded()
  }

  #loaded(): void {
    const page = this.#page
    if (this.#needsKeyboard) page.takeKeyboard()
    this.#needsKeyboard = false
    if (this.#isStandIn) {
      page.run(`document.title = ${JSON.stringify(this.#lastTitle)}`)
      page.emit('emptied')
      return
    }
    this.#hasEverLoaded = true
    this.#isLoading = false
    page.liveness.isRestarting = false
    this.#paintBackground(false)
    if (!this.#hasFailed) page.emit('loaded')
    this.#hasFailed = false
  }

  #fail(error: string): void {
    this.#hasFailed = true
    const text = error || 'ERR_FAILED'
    const code = ERROR_CODES[text] ?? UNKNOWN_ERROR
    this.#page.emit('loadFailed', { code, text, address: this.#address ?? '' })
  }

  async #goTo(url: string): Promise<void> {
    const { session, isDestroyed, liveness } = this.#page
    if (!session || isDestroyed) return
    // The question about a page that hangs has taken the keyboard from it, as a crash does, and as another document may.
    const wasDead = liveness.hasCrashed || (await liveness.endHang())
    this.#needsKeyboard ||= wasDead || this.#page.window.isFocused
    liveness.hasCrashed = false
    await this.#navigate(url)
  }

  async #navigate(url: string): Promise<void> {
    this.#paintBackground(true)
    this.#navigations++
    // Until the next document's script withholds keys from the browser.
    this.#page.ignoreInput(true)
    // The reply comes when the page has left, or another navigation has replaced this one.
    const reply = await this.#page.session?.send('Page.navigate', { url }).catch(() => null)
    // Another place in the same document has no script of its own.
    if (!reply?.loaderId) this.#page.ignoreInput(false)
    this.#navigations--
  }

  /** The window's colour stands in for the page's while that loads. Later it would fill every printed sheet. */
  #paintBackground(on: boolean): void {
    const color = on && this.#backgroundColor ? { ...this.#backgroundColor, a: 1 } : undefined
    this.#page.session?.post('Emulation.setDefaultBackgroundColorOverride', { color })
  }
}
