import { setTimeout as wait } from 'node:timers/promises'
import { TypedEmitter } from 'primitives'
import type { Session } from '../browser/protocol'
import type { ColorScheme } from '../desktop'
import type { MessageValue } from '../messages'
import { notify } from '../overlay/notify'
import type { Misspelling } from '../overlay/overlay'
import type { EditCommand, Page, PageEvents, PdfOptions } from '../pages'
import { messageOf } from '../transport/channel'
import type { HeldInput } from '../transport/heldInput'
import {
  type ContextMenuPlace,
  FIELD_REQUEST,
  OWN,
  PATHS_REQUEST,
  type PageReports,
  type PageSettings,
  SETTINGS_MESSAGE,
} from '../transport/pageReports'
import { type Color, parseColor } from '../utils/colors'
import { throwLater } from '../utils/events'
import type { DesktopWindow } from '../windows'
import { openField } from './fieldText'
import { readPaths } from './filePaths'
import type { MessageRegistry } from './messageRegistry'
import { PageInput } from './pageInput'
import { PageLink } from './pageLink'
import { PageOverlay } from './pageOverlay'
import { addScript, OVERLAY_WORLD, type PageScripts } from './pageScripts'
import { printPage, printPageToPdf } from './printing'
import { RequestGate } from './requestGate'

const EDIT_COMMANDS: Readonly<Record<EditCommand, string>> = {
  undo: 'undo',
  redo: 'redo',
  cut: 'cut',
  copy: 'copy',
  paste: 'paste',
  pasteAsPlainText: 'pasteAndMatchStyle',
  delete: 'delete',
  selectAll: 'selectAll',
}

/** In milliseconds. */
const SPELLING_TIMEOUT = 3500
const RESPONSE_TIMEOUT = 3000
const LEAVING_TIMEOUT = 1000

const STOP_ATTEMPTS = 2

/** What all pages need of the desktop. */
export interface PageHost {
  readonly browser: Session
  readonly isHeadless: boolean
  readonly messages: MessageRegistry
  /** The folder for long messages. */
  readonly spool: string
  readonly blankAddress: string
  readonly scripts: PageScripts
  /** The colour scheme set for pages; null follows the system. */
  readonly colorScheme: ColorScheme | null
  misspellingAt(window: DesktopWindow, x: number, y: number): Promise<Misspelling | null>
  replaceMisspelling(window: DesktopWindow, replacement: string): void
}

/** What the window of a page has to know of it. */
interface PageSignals extends PageReports {
  /** The first load: only now is there an address for which a window can be opened. */
  firstLoad: [address: string]
  painted: []
  systemColorScheme: [scheme: ColorScheme]
  overlayStarted: []
  /** Somebody pressed the button that closes the window, or the keys that stand for it. */
  closeRequested: []
}

export class BrowserPage extends TypedEmitter<PageEvents> implements Page {
  readonly window: DesktopWindow
  readonly overlay = new PageOverlay()
  readonly signals = new TypedEmitter<PageSignals>(throwLater)
  /** Null until the window is there. */
  session: Session | null = null
  readonly #host: PageHost
  #target = ''
  #backgroundColor: Color | null = null
  #link: PageLink | null = null
  #input: PageInput | null = null
  #gate: RequestGate | null = null
  #address: string | null = null
  #zoomFactor = 1
  #isScaled = false
  #isDestroyed = false
  #hasCrashed = false
  /** An empty page has taken the place of the one that crashed. */
  #isStandIn = false
  #lastTitle = ''
  #hasPainted = false
  /** The number of navigations that the shell itself has under way; the page is not asked to confirm those. */
  #navigations = 0
  #hasFailed = false
  #isPrinting = false
  #isBeingStopped = false
  /** The shell has ended the page's process, and the page has not loaded since. */
  #isRestarting = false
  #isLoading = false
  #holds = 0

  constructor(window: DesktopWindow, host: PageHost) {
    super(throwLater)
    this.window = window
    this.#host = host
    this.signals.on('loadFailed', (error) => this.#fail(error))
    this.signals.on('contextMenu', (place) => this.holdKeys(this.#openContextMenu(place)))
    this.signals.on('zoomGesture', (direction) => this.emit('zoomGesture', direction))
    this.signals.on('zoom', (factor) => {
      this.zoomFactor = factor
    })
  }

  get isDestroyed(): boolean {
    return this.#isDestroyed
  }

  get hasPainted(): boolean {
    return this.#hasPainted
  }

  get target(): string {
    return this.#target
  }

  /** Takes over the page that the browser has made for the window at the first address, and lets it start. */
  attach(session: Session, target: string, address: string, backgroundColor: string | undefined): void {
    this.session = session
    this.#target = target
    this.#gate = new RequestGate(session, target)
    this.#input = new PageInput(session)
    const { scripts, spool } = this.#host
    this.#link = new PageLink(
      session,
      { binding: 'shellPage', world: null, frame: target, spool },
      {
        onMessage: (name, values) => this.#onMessage(name, values),
        onRequest: (name, values, blocks) => {
          if (name === PATHS_REQUEST) return readPaths(session, this.#link, Number(values[0]))
          return this.#host.messages.onRequest(this, name, values, blocks)
        },
        release: (id, reply) => this.#gate?.give(id, reply),
      },
      () => {
        if (!this.#isStandIn) this.#hasCrashed = false
      },
    )
    const overlay = new PageLink(
      session,
      { binding: 'shellOverlay', world: OVERLAY_WORLD, frame: target, spool },
      {
        onMessage: (name, values) => this.overlay.onMessage(name, values),
        onRequest: (name, values) => this.overlay.onRequest(name, values),
      },
      () => this.signals.emit('overlayStarted'),
    )
    this.overlay.attach(overlay)
    this.overlay.handle(FIELD_REQUEST, () => openField(session, overlay))
    this.overlay.handle('repeatInput', (input: HeldInput) => this.#input?.repeat(input, this.#zoomFactor))
    this.overlay.handle('catchUp', () => this.#catchUp())
    this.#listen(session)
    session.post('Page.enable')
    session.post('Runtime.enable')
    session.post('Page.setLifecycleEventsEnabled', { enabled: true })
    session.post('Runtime.addBinding', { name: 'shellOverlay', executionContextName: OVERLAY_WORLD })
    session.post('Runtime.addBinding', { name: 'shellPage' })
    // In this order: the overlay receives every event first.
    addScript(session, scripts.overlay, OVERLAY_WORLD)
    addScript(session, scripts.page)
    this.#backgroundColor = parseColor(backgroundColor)
    this.#paintBackground(true)
    // Read while the page still sees the system's colour scheme.
    this.#readSystemColorScheme()
    if (this.#host.colorScheme) this.showColorScheme(this.#host.colorScheme)
    session.post('Runtime.runIfWaitingForDebugger')
    if (this.#address && this.#address !== address) void this.#goTo(this.#address)
  }

  load(address: string): void {
    const isFirst = this.#address === null
    this.#address = address
    if (isFirst) this.signals.emit('firstLoad', address)
    else void this.#goTo(address)
  }

  reload(): void {
    // With its fragment, the address would only lead to another place in the same document.
    if (this.#address !== null) void this.#goTo(this.#address.replace(/#.*/, ''))
  }

  get zoomFactor(): number {
    return this.#zoomFactor
  }
  set zoomFactor(factor: number) {
    if (!(factor > 0)) return
    this.#zoomFactor = factor
    this.fit()
  }

  /**
   * Lays the page out anew after its window has another size. Only a zoomed page needs that: it is laid out for a
   * smaller or larger window and then scaled to the real one.
   */
  fit(): void {
    const factor = this.#zoomFactor
    if (factor === 1) {
      if (this.#isScaled) this.session?.post('Emulation.clearDeviceMetricsOverride')
      this.#isScaled = false
      return
    }
    this.#isScaled = true
    const { width, height } = this.window.bounds
    this.session?.post('Emulation.setDeviceMetricsOverride', {
      width: Math.round(width / factor),
      height: Math.round(height / factor),
      scale: factor,
      deviceScaleFactor: 0,
      mobile: false,
      dontSetVisibleSize: true,
    })
  }

  toggleDevTools(): void {
    const { browser } = this.#host
    const targetId = this.#target
    browser
      .send('Target.getDevToolsTarget', { targetId })
      .then(({ targetId: open }) => {
        if (open) browser.post('Target.closeTarget', { targetId: open })
        else browser.post('Target.openDevTools', { targetId })
      })
      .catch(() => {})
  }

  push(name: string, ...values: unknown[]): void {
    if (!this.#isDestroyed && !this.#hasCrashed) this.#link?.channel.send(name, values)
  }

  /** The settings of the shell's own script; sent again after every load. */
  use(settings: PageSettings): void {
    this.push(SETTINGS_MESSAGE, { ...settings, shortcuts: settings.shortcuts.map((keys) => ({ ...keys })) })
  }

  edit(command: EditCommand): void {
    this.#input?.edit(EDIT_COMMANDS[command])
  }

  replaceMisspelling(replacement: string): void {
    this.#host.replaceMisspelling(this.window, replacement)
  }

  async print(options: { printBackground?: boolean } = {}): Promise<{ printed: boolean; failure?: string }> {
    if (this.#host.isHeadless) return { printed: false, failure: 'There is no display for the print dialog' }
    try {
      if (!this.#link) throw new Error('The page has gone')
      this.#isPrinting = true
      await printPage(this.#link, options.printBackground ?? false)
      return { printed: true }
    } catch (error) {
      return { printed: false, failure: messageOf(error) }
    } finally {
      this.#isPrinting = false
    }
  }

  async printToPdf(options: PdfOptions = {}): Promise<Uint8Array> {
    if (!this.session) throw new Error('The page has gone')
    return printPageToPdf(this.session, options)
  }

  showColorScheme(scheme: ColorScheme | null): void {
    const features = [{ name: 'prefers-color-scheme', value: scheme ?? '' }]
    this.session?.post('Emulation.setEmulatedMedia', { features })
    // The page notices no change when the system's colour scheme equals the one that was set for it.
    if (scheme === null) this.#readSystemColorScheme()
  }

  /** See `PageServices`. */
  async decodeIcon(image: Uint8Array): Promise<readonly number[]> {
    if (!this.#link) throw new Error('The page has gone')
    return this.#link.ask('decodeIcon', image)
  }

  holdKeys(work: Promise<unknown>): void {
    const hold = ++this.#holds
    const end = () => notify(this.overlay, 'endHold', hold)
    notify(this.overlay, 'beginHold', hold)
    work.then(end, end)
  }

  /** Runs a script as the page's own. */
  run(script: string): void {
    this.#link?.evaluate(script).catch(() => {})
  }

  /** Raises `unresponsive` when the page hangs. A page that is blocked by the print dialog does not count. */
  async checkResponse(): Promise<void> {
    const reply = this.#ping()
    if (await this.#respondsWithin(RESPONSE_TIMEOUT, reply)) return
    if (this.#isPrinting || this.#hasCrashed || this.#isDestroyed) return
    const silence = new AbortController()
    this.emit('unresponsive', silence.signal)
    await reply
    if (!this.#hasCrashed) silence.abort()
  }

  /** The page draws the buttons of a window without a frame. When it hangs or has crashed, they are dead. */
  clicked(isOnTitleBar: boolean): void {
    if (this.#hasCrashed) this.emit('unresponsive', new AbortController().signal)
    else if (isOnTitleBar) void this.checkResponse()
  }

  crashed(reason: 'crashed' | 'killed' | 'outOfMemory', exitCode: number): void {
    this.#hasCrashed = true
    this.#closeLinks()
    this.emit('gone', { reason: this.#isRestarting ? 'clean' : reason, exitCode })
  }

  /**
   * An attempt to close the window that waited for a hanging page succeeds when its process is ended. Returns whether that
   * is why the window is gone, and then has another one opened.
   */
  reopen(): boolean {
    if (!this.#isRestarting || this.#address === null) return false
    this.#isRestarting = false
    this.#hasCrashed = false
    this.#hasPainted = false
    this.#isLoading = true
    this.signals.emit('firstLoad', this.#address)
    return true
  }

  /** Without a page in it, the browser closes a window unasked. */
  async standIn(): Promise<void> {
    const info = await this.#host.browser
      .send('Target.getTargetInfo', { targetId: this.#target })
      .catch(() => null)
    if (!info || !this.#hasCrashed || this.#isStandIn) return
    this.#lastTitle = info.targetInfo.title
    await this.#navigate(this.#host.blankAddress)
  }

  destroy(): void {
    if (this.#isDestroyed) return
    this.#isDestroyed = true
    this.#link?.close()
    this.overlay.end()
    this.emit('destroyed')
  }

  #listen(session: Session): void {
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      const accept = type === 'beforeunload' && this.#navigations > 0
      session.post('Page.handleJavaScriptDialog', { accept })
      if (type === 'beforeunload' && !accept && !this.#isBeingStopped) this.signals.emit('closeRequested')
    })
    session.on('Page.lifecycleEvent', ({ name, frameId }) => {
      if (name !== 'firstPaint' || frameId !== this.#target) return
      this.#hasPainted = true
      this.signals.emit('painted')
    })
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== this.#target) return
      this.#isStandIn = frame.url === this.#host.blankAddress && frame.url !== this.#address
      this.#isLoading = !this.#isStandIn
    })
    // Between two documents no script withholds keys from the browser, and some of its shortcuts stop the loading.
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === this.#target && this.#isLoading && this.#navigations === 0) this.reload()
    })
    session.on('Page.loadEventFired', () => {
      if (this.#isStandIn) return this.run(`document.title = ${JSON.stringify(this.#lastTitle)}`)
      this.#isLoading = false
      this.#isRestarting = false
      this.#paintBackground(false)
      if (!this.#hasFailed) this.emit('loaded')
      this.#hasFailed = false
    })
  }

  /** Input overtakes messages, so held keys wait until the page has had both. */
  async #catchUp(): Promise<void> {
    // After the first reply we have had the page's messages; after the second, it has had those that they led to.
    await this.#link?.ask('catchUp')
    await this.#link?.ask('catchUp')
    await this.#input?.delivered
  }

  #readSystemColorScheme(): void {
    this.session
      ?.send('Runtime.evaluate', { expression: `matchMedia('(prefers-color-scheme: dark)').matches` })
      .then(({ result }) => this.signals.emit('systemColorScheme', result.value ? 'dark' : 'light'))
      .catch(() => {})
  }

  #fail(error: string): void {
    this.#hasFailed = true
    const text = error || 'ERR_FAILED'
    this.emit('loadFailed', { code: ERROR_CODES[text] ?? UNKNOWN_ERROR, text, address: this.#address ?? '' })
  }

  async #goTo(url: string): Promise<void> {
    if (!this.session || this.#isDestroyed) return
    if (!this.#hasCrashed) await this.#stopHangingScript()
    this.#hasCrashed = false
    await this.#navigate(url)
  }

  async #navigate(url: string): Promise<void> {
    this.#paintBackground(true)
    this.#navigations++
    // The reply comes when the page has left, or another navigation has replaced this one.
    await this.session?.send('Page.navigate', { url }).catch(() => {})
    this.#navigations--
  }

  /**
   * A page cannot leave in the middle of a script. An attempt to close the window may wait behind that script: it is
   * refused first, or confirming the navigation would confirm the close.
   */
  async #stopHangingScript(): Promise<void> {
    if (await this.#respondsWithin(LEAVING_TIMEOUT)) return
    this.#isBeingStopped = true
    let responds = false
    for (let attempt = 0; attempt < STOP_ATTEMPTS && !responds; attempt++) {
      this.session?.post('Runtime.terminateExecution')
      responds = await this.#respondsWithin(LEAVING_TIMEOUT)
    }
    this.#isBeingStopped = false
    if (responds || this.#hasCrashed || this.#isDestroyed) return
    // Layout and painting end only with the page's process.
    this.#isRestarting = true
    this.session?.post('Page.crash')
    await new Promise((resolve) => this.once('gone', resolve))
  }

  /** The reply comes from a timer, and so after the tasks that were waiting. */
  async #ping(): Promise<void> {
    const question = { expression: 'new Promise((reply) => setTimeout(reply, 20))', awaitPromise: true }
    await this.session?.send('Runtime.evaluate', question).catch(() => {})
  }

  #respondsWithin(timeout: number, reply = this.#ping()): Promise<boolean> {
    return Promise.race([reply.then(() => true), wait(timeout, false, { ref: false })])
  }

  /** The window's colour stands in for the page's while that loads. Later it would fill every printed sheet. */
  #paintBackground(on: boolean): void {
    const color = on && this.#backgroundColor ? { ...this.#backgroundColor, a: 1 } : undefined
    this.session?.post('Emulation.setDefaultBackgroundColorOverride', { color })
  }

  #onMessage(name: string, values: MessageValue[]): void {
    if (name.startsWith(OWN)) {
      this.signals.emit(name.slice(OWN.length) as keyof PageReports, ...(values as never))
    } else this.#host.messages.onMessage(this, name, values)
  }

  async #openContextMenu(place: ContextMenuPlace): Promise<void> {
    const misspelling = place.isEditable ? await this.#misspellingAt(place) : null
    this.emit('contextMenu', {
      ...place,
      misspelledWord: misspelling?.word ?? '',
      suggestions: misspelling?.suggestions ?? [],
    })
  }

  /** The menu opens even when the spell checker fails. */
  #misspellingAt({ x, y }: ContextMenuPlace): Promise<Misspelling | null> {
    const tooLate = wait(SPELLING_TIMEOUT, null, { ref: false })
    return Promise.race([this.#host.misspellingAt(this.window, x, y), tooLate])
  }

  #closeLinks(): void {
    this.#link?.close()
    this.overlay.close()
  }
}

/** The browser names its errors; these are the numbers it has for those that loading a file can meet. */
const ERROR_CODES: Readonly<Record<string, number>> = {
  ERR_ABORTED: -3,
  ERR_FILE_NOT_FOUND: -6,
  ERR_ACCESS_DENIED: -10,
  ERR_INVALID_URL: -300,
}
const UNKNOWN_ERROR = -2
