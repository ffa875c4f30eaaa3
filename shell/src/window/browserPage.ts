import { setTimeout as wait } from 'node:timers/promises'
import type { Session } from '../browser/protocol'
import { messageOf } from '../channel'
import { type Color, parseColor } from '../colors'
import type { ColorScheme } from '../desktop'
import { Emitter } from '../emitter'
import type { MessageValue } from '../messages'
import type { Misspelling } from '../overlay'
import {
  type ContextMenuPlace,
  FIELD_REQUEST,
  OWN,
  PATHS_REQUEST,
  type PageReports,
  type PageSettings,
  SETTINGS_MESSAGE,
} from '../pageReports'
import type { EditCommand, Page, PageEvents, PdfOptions } from '../pages'
import type { DesktopWindow } from '../windows'
import { openField } from './fieldText'
import { readPaths } from './filePaths'
import type { MessageRegistry } from './messageRegistry'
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
const SPELLING_PATIENCE = 500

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
export interface PageSignals extends PageReports {
  /** The first load: only now is there an address for which a window can be opened. */
  firstLoad: [address: string]
  painted: []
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
    const { scripts, spool } = this.#host
    this.#link = new PageLink(
      session,
      { binding: 'shellPage', world: null, frame: target, spool },
      {
        hear: (name, values) => this.#hear(name, values),
        answer: (name, values, blocks) =>
          name === PATHS_REQUEST
            ? readPaths(session, this.#link, Number(values[0]))
            : this.#host.messages.answer(this, name, values, blocks),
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
    this.showColorScheme(this.#host.colorScheme)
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

  push(name: string, ...values: MessageValue[]): void {
    if (!this.#isDestroyed && !this.#hasCrashed) this.#link?.channel.send(name, values)
  }

  /** What the shell's own script has to know; to be told again after every load. */
  use(settings: PageSettings): void {
    this.push(SETTINGS_MESSAGE, { ...settings, shortcuts: settings.shortcuts.map((keys) => ({ ...keys })) })
  }

  edit(command: EditCommand): void {
    this.session?.tell('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [EDIT_COMMANDS[command]] })
  }

  replaceMisspelling(replacement: string): void {
    this.#host.replaceMisspelling(this.window, replacement)
  }

  async print(options: { printBackground?: boolean } = {}): Promise<{ printed: boolean; failure?: string }> {
    if (this.#host.isHeadless) return { printed: false, failure: 'There is no display for the print dialog' }
    try {
      if (!this.#link) throw new Error('The page has gone')
      await printPage(this.#link, options.printBackground ?? false)
      return { printed: true }
    } catch (error) {
      return { printed: false, failure: messageOf(error) }
    }
  }

  async printToPdf(options: PdfOptions = {}): Promise<Uint8Array> {
    if (!this.session) throw new Error('The page has gone')
    return printPageToPdf(this.session, options)
  }

  showColorScheme(scheme: ColorScheme | null): void {
    const features = [{ name: 'prefers-color-scheme', value: scheme ?? '' }]
    this.session?.tell('Emulation.setEmulatedMedia', { features })
  }

  /** Runs a script as the page's own. */
  run(script: string): void {
    this.#link?.evaluate(script).catch(() => {})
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
      if (type === 'beforeunload' && !accept) this.signals.emit('closeRequested')
    })
    session.on('Page.lifecycleEvent', ({ name, frameId }) => {
      if (name !== 'firstPaint' || frameId !== this.#target) return
      this.#hasPainted = true
      this.signals.emit('painted')
    })
    session.on('Page.loadEventFired', () => {
      this.#paintBackground(false)
      if (!this.#hasFailed) this.emit('loaded')
      this.#hasFailed = false
    })
  }

  #fail(error: string): void {
    this.#hasFailed = true
    const text = error || 'ERR_FAILED'
    this.emit('loadFailed', { code: ERROR_CODES[text] ?? UNKNOWN_ERROR, text, address: this.#address ?? '' })
  }

  async #goTo(url: string): Promise<void> {
    if (!this.session || this.#isDestroyed) return
    this.#hasCrashed = false
    this.#paintBackground(true)
    this.#journeys++
    // The answer comes when the page has left, or another journey has taken the place of this one.
    await this.session.send('Page.navigate', { url }).catch(() => {})
    this.#journeys--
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
