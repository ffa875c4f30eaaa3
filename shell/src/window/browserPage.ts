import { setTimeout as wait } from 'node:timers/promises'
import { errorMessage, TypedEmitter } from '@quirelle/primitives'
import type { Session } from '../browser/protocol'
import type { ColorScheme } from '../desktop'
import type { MessageValue } from '../messages'
import { notify } from '../overlay/notify'
import type { Misspelling } from '../overlay/overlay'
import type { EditCommand, Page, PageEvents, PdfOptions } from '../pages'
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
import { throwLater } from '../utils/events'
import type { DesktopWindow } from '../windows'
import { openField } from './fieldText'
import { readPaths } from './filePaths'
import type { MessageRegistry } from './messageRegistry'
import { PageInput } from './pageInput'
import { PageLink } from './pageLink'
import { PageLiveness } from './pageLiveness'
import { PageLoader } from './pageLoader'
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

/** The page of a window: its links to the main side, and what the application does with it. */
export class BrowserPage extends TypedEmitter<PageEvents> implements Page {
  readonly window: DesktopWindow
  readonly overlay = new PageOverlay()
  readonly signals = new TypedEmitter<PageSignals>(throwLater)
  readonly liveness = new PageLiveness(this)
  readonly loader: PageLoader
  /** Null until the window is there. */
  session: Session | null = null
  readonly #host: PageHost
  #target = ''
  /** The target of its developer tools, or none. One toggle waits for the other. */
  #devTools = Promise.resolve('')
  #link: PageLink | null = null
  /** What was sent to the page before there was one. */
  readonly #earlyMessages: [name: string, values: unknown[]][] = []
  #input: PageInput | null = null
  #gate: RequestGate | null = null
  #zoomFactor = 1
  #isScaled = false
  #isDestroyed = false
  #holds = 0

  constructor(window: DesktopWindow, host: PageHost) {
    super(throwLater)
    this.window = window
    this.#host = host
    this.loader = new PageLoader(this, host)
    this.signals.on('contextMenu', (place) => this.holdKeys(this.#openContextMenu(place)))
    this.signals.on('zoomGesture', (direction) => this.emit('zoomGesture', direction))
    this.signals.on('zoom', (factor) => {
      this.zoomFactor = factor
    })
  }

  get isDestroyed(): boolean {
    return this.#isDestroyed
  }

  get hasCrashed(): boolean {
    return this.liveness.hasCrashed
  }

  get target(): string {
    return this.#target
  }

  /** Takes over the page that the browser has made for the window at the first address, and lets it start. */
  attach(session: Session, target: string, address: string, backgroundColor: string | undefined): void {
    this.session = session
    this.#target = target
    this.#gate = new RequestGate(session, target, address, () => {
      // A document that asks as it begins has had no messages yet: they are for the next one.
      for (const link of [this.#link, overlay]) link?.leave()
      this.loader.reload(false)
    })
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
        release: (id, reply) => void this.#gate?.give(id, reply),
      },
      () => {
        this.ignoreInput(false)
        if (!this.loader.isStandIn) this.liveness.hasCrashed = false
      },
    )
    for (const [name, values] of this.#earlyMessages.splice(0)) this.push(name, ...values)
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
    session.post('Page.enable')
    session.post('Runtime.enable')
    session.post('Page.setLifecycleEventsEnabled', { enabled: true })
    session.post('Runtime.addBinding', { name: 'shellOverlay', executionContextName: OVERLAY_WORLD })
    session.post('Runtime.addBinding', { name: 'shellPage' })
    // In this order: the overlay receives every event first.
    addScript(session, scripts.overlay, OVERLAY_WORLD)
    addScript(session, scripts.page)
    this.loader.attach(session, backgroundColor)
    // Read while the page still sees the system's colour scheme.
    this.#readSystemColorScheme()
    if (this.#host.colorScheme) this.showColorScheme(this.#host.colorScheme)
    session.post('Runtime.runIfWaitingForDebugger')
    this.loader.started(address)
  }

  load(address: string): void {
    this.loader.load(address)
  }

  reload(): void {
    this.loader.reload()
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
    const open = async () => (await browser.send('Target.openDevTools', { targetId: this.#target })).targetId
    this.#devTools = this.#devTools
      .then((targetId) => browser.send('Target.closeTarget', { targetId }))
      .then(() => '', open)
      .catch(() => '')
  }

  push(name: string, ...values: unknown[]): void {
    if (this.#isDestroyed || this.liveness.hasCrashed) return
    if (this.#link) this.#link.channel.send(name, values)
    else this.#earlyMessages.push([name, values])
  }

  /** The settings of the shell's own script; sent again after every load. */
  use(settings: PageSettings): void {
    this.push(SETTINGS_MESSAGE, { ...settings, shortcuts: settings.shortcuts.map((keys) => ({ ...keys })) })
  }

  async caughtUp(): Promise<void> {
    await this.#link?.ask('catchUp').catch(() => {})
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
      this.liveness.isPrinting = true
      await printPage(this.#link, options.printBackground ?? false)
      return { printed: true }
    } catch (error) {
      return { printed: false, failure: errorMessage(error) }
    } finally {
      this.liveness.isPrinting = false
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

  /** Input that is ignored does not reach the browser's shortcuts either. */
  ignoreInput(ignore: boolean): void {
    this.session?.post('Input.setIgnoreInputEvents', { ignore })
  }

  /**
   * While a button is down, the browser holds the pointer, so that no window manager can take it. A feigned click at a
   * point of the window ends that.
   */
  freePointer(x: number, y: number): void {
    this.session?.post('Input.synthesizeTapGesture', { x, y, duration: 0, gestureSourceType: 'mouse' })
  }

  /** A crash takes the keyboard from the page: until a click, the browser's own shortcuts would act. */
  takeKeyboard(): void {
    this.session?.post('Page.bringToFront')
  }

  /** Runs a script as the page's own. Its document can have loaded before the link to its script knows of it. */
  run(script: string): void {
    this.session?.post('Runtime.evaluate', { expression: script })
  }

  crashed(reason: 'crashed' | 'killed' | 'outOfMemory', exitCode: number): void {
    this.liveness.hasCrashed = true
    this.#link?.close()
    this.overlay.close()
    this.emit('gone', { reason: this.liveness.isRestarting ? 'clean' : reason, exitCode })
  }

  destroy(): void {
    if (this.#isDestroyed) return
    this.#isDestroyed = true
    this.#link?.end()
    this.overlay.end()
    this.emit('destroyed')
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
}
