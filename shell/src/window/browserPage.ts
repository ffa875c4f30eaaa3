import { setTimeout as wait } from 'node:timers/promises'
import type { Session } from '../browser/protocol'
import type { ColorScheme } from '../desktop'
import type { MessageValue } from '../messages'
import type { Misspelling } from '../overlay/overlay'
import type { EditCommand, Page, PageEvents, PdfOptions } from '../pages'
import { messageOf } from '../transport/channel'
import {
  type ContextMenuPlace,
  FIELD_REQUEST,
  type HeldKey,
  KEY_REQUEST,
  OWN,
  PATHS_REQUEST,
  type PageReports,
  type PageSettings,
  SETTINGS_MESSAGE,
} from '../transport/pageReports'
import { type Color, parseColor } from '../utils/colors'
import { Emitter } from '../utils/emitter'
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
const SPELLING_PATIENCE = 3500
const RESPONSE_PATIENCE = 3000
const LEAVING_PATIENCE = 1000

/** What all pages need of the desktop. */
export interface PageHost {
  readonly browser: Session
  readonly isHeadless: boolean
  readonly messages: MessageRegistry
  /** The folder for long messages. */
  readonly spool: string
  readonly scripts: PageScripts
  /** What pages are told to see; null shows them the system's own. */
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

export class BrowserPage extends Emitter<PageEvents> implements Page {
  readonly window: DesktopWindow
  readonly overlay = new PageOverlay()
  readonly signals = new Emitter<PageSignals>()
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
  #hasPainted = false
  /** How many times the shell itself is just bringing the page somewhere: then the page is not asked. */
  #journeys = 0
  #hasFailed = false
  #isPrinting = false
  #isBeingStopped = false
  #isLoading = false
  #keysHeld: Promise<unknown> = Promise.resolve()

  constructor(window: DesktopWindow, host: PageHost) {
    super()
    this.window = window
    this.#host = host
    this.signals.on('loadFailed', (error) => this.#fail(error))
    this.signals.on('contextMenu', (place) => this.#openContextMenu(place))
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
        hear: (name, values) => this.#hear(name, values),
        answer: (name, values, blocks) => {
          if (name === PATHS_REQUEST) return readPaths(session, this.#link, Number(values[0]))
          if (name === KEY_REQUEST)
            return this.#keysHeld.then(() => this.#input?.press(values[0] as HeldKey | null))
          return this.#host.messages.answer(this, name, values, blocks)
        },
        release: (id, answer) => this.#gate?.give(id, answer),
      },
      () => {
        this.#hasCrashed = false
      },
    )
    const overlay = new PageLink(
      session,
      { binding: 'shellOverlay', world: OVERLAY_WORLD, frame: target, spool },
      {
        hear: (name, values) => this.overlay.hear(name, values),
        answer: (name, values) => this.overlay.answer(name, values),
      },
      () => this.signals.emit('overlayStarted'),
    )
    this.overlay.attach(overlay)
    this.overlay.handle(FIELD_REQUEST, () => openField(session, overlay))
    this.#listen(session)
    session.tell('Page.enable')
    session.tell('Runtime.enable')
    session.tell('Page.setLifecycleEventsEnabled', { enabled: true })
    session.tell('Runtime.addBinding', { name: 'shellOverlay', executionContextName: OVERLAY_WORLD })
    session.tell('Runtime.addBinding', { name: 'shellPage' })
    // In this order: the overlay hears every event first.
    addScript(session, scripts.overlay, OVERLAY_WORLD)
    addScript(session, scripts.page)
    this.#backgroundColor = parseColor(backgroundColor)
    this.#paintBackground(true)
    // While the page still sees it.
    this.#readSystemColorScheme()
    if (this.#host.colorScheme) this.showColorScheme(this.#host.colorScheme)
    session.tell('Runtime.runIfWaitingForDebugger')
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
      if (this.#isScaled) this.session?.tell('Emulation.clearDeviceMetricsOverride')
      this.#isScaled = false
      return
    }
    this.#isScaled = true
    const { width, height } = this.window.bounds
    this.session?.tell('Emulation.setDeviceMetricsOverride', {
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
        if (open) browser.tell('Target.closeTarget', { targetId: open })
        else browser.tell('Target.openDevTools', { targetId })
      })
      .catch(() => {})
  }

  push(name: string, ...values: unknown[]): void {
    if (!this.#isDestroyed && !this.#hasCrashed) this.#link?.channel.send(name, values)
  }

  /** What the shell's own script has to know; to be told again after every load. */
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
    this.session?.tell('Emulation.setEmulatedMedia', { features })
    // The page notices no change when the system's colours are those that it was told to see.
    if (scheme === null) this.#readSystemColorScheme()
  }

  /** See `PageServices`. */
  async decodeIcon(image: Uint8Array): Promise<readonly number[]> {
    if (!this.#link) throw new Error('The page has gone')
    return this.#link.ask('decodeIcon', image)
  }

  /** Input overtakes messages, so the keys also wait until the page has had what `work` led to. */
  holdKeys(work: Promise<unknown>): void {
    this.#keysHeld = Promise.allSettled([this.#keysHeld, work])
      .then(() => wait(0))
      .then(() => this.#answersWithin(RESPONSE_PATIENCE))
  }

  /** Runs a script as the page's own. */
  run(script: string): void {
    this.#link?.evaluate(script).catch(() => {})
  }

  /** Raises `unresponsive` when the page hangs. Behind the print dialog it stands still for a good reason. */
  async checkResponse(): Promise<void> {
    if (await this.#answersWithin(RESPONSE_PATIENCE)) return
    if (!this.#isPrinting && !this.#hasCrashed && !this.#isDestroyed) this.emit('unresponsive')
  }

  crashed(reason: 'crashed' | 'killed' | 'outOfMemory', exitCode: number): void {
    this.#hasCrashed = true
    this.#closeLinks()
    this.emit('gone', { reason, exitCode })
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
      const accept = type === 'beforeunload' && this.#journeys > 0
      session.tell('Page.handleJavaScriptDialog', { accept })
      if (type === 'beforeunload' && !accept && !this.#isBeingStopped) this.signals.emit('closeRequested')
    })
    session.on('Page.lifecycleEvent', ({ name, frameId }) => {
      if (name !== 'firstPaint' || frameId !== this.#target) return
      this.#hasPainted = true
      this.signals.emit('painted')
    })
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id === this.#target) this.#isLoading = true
    })
    // Between two documents nobody withholds a key from the browser, and some of its own stop the loading.
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === this.#target && this.#isLoading && this.#journeys === 0) this.reload()
    })
    session.on('Page.loadEventFired', () => {
      this.#isLoading = false
      this.#paintBackground(false)
      if (!this.#hasFailed) this.emit('loaded')
      this.#hasFailed = false
    })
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
    this.#paintBackground(true)
    this.#journeys++
    // The answer comes when the page has left, or another journey has taken the place of this one.
    await this.session.send('Page.navigate', { url }).catch(() => {})
    this.#journeys--
  }

  /**
   * A page cannot leave in the middle of a script. An attempt to close the window may wait behind that script: it is
   * refused first, or the journey's "yes" would be taken for its answer.
   */
  async #stopHangingScript(): Promise<void> {
    if (await this.#answersWithin(LEAVING_PATIENCE)) return
    this.#isBeingStopped = true
    do this.session?.tell('Runtime.terminateExecution')
    while (!(await this.#answersWithin(LEAVING_PATIENCE)) && !this.#hasCrashed && !this.#isDestroyed)
    this.#isBeingStopped = false
  }

  /** The answer comes from a timer, and so after the tasks that were waiting. */
  #answersWithin(patience: number): Promise<boolean> {
    const question = { expression: 'new Promise((answer) => setTimeout(answer, 20))', awaitPromise: true }
    const answer = this.session?.send('Runtime.evaluate', question).catch(() => {})
    return Promise.race([Promise.resolve(answer).then(() => true), wait(patience, false, { ref: false })])
  }

  /** The window's colour stands in for the page's while that loads. Later it would fill every printed sheet. */
  #paintBackground(on: boolean): void {
    const color = on && this.#backgroundColor ? { ...this.#backgroundColor, a: 1 } : undefined
    this.session?.tell('Emulation.setDefaultBackgroundColorOverride', { color })
  }

  #hear(name: string, values: MessageValue[]): void {
    if (name.startsWith(OWN)) {
      this.signals.emit(name.slice(OWN.length) as keyof PageReports, ...(values as never))
    } else this.#host.messages.hear(this, name, values)
  }

  async #openContextMenu(place: ContextMenuPlace): Promise<void> {
    const misspelling = place.isEditable ? await this.#misspellingAt(place) : null
    this.emit('contextMenu', {
      ...place,
      misspelledWord: misspelling?.word ?? '',
      suggestions: misspelling?.suggestions ?? [],
    })
  }

  /** The menu does not wait for a spelling that has trouble. */
  #misspellingAt({ x, y }: ContextMenuPlace): Promise<Misspelling | null> {
    const tooLate = wait(SPELLING_PATIENCE, null, { ref: false })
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
