/*
 * Starts the browser and keeps what the windows share: the displays, the system's colour scheme,
 * the pointer and one hidden page. The start first settles the surroundings, headless, X11 or
 * neither, because the browser's switches and the window opener depend on them. Windows open
 * through the opener, while the hidden page reports displays and colours and decodes icons. Where
 * windows can hide, that page opens before the start returns; otherwise the first window sets it
 * off.
 */
import { randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { type Browser, startBrowser } from './browser/browser'
import { blankPage, spoolFolder } from './browser/profile'
import { messageOf } from './channel'
import { BrowserError, type ColorScheme, type Display, type Rectangle } from './desktop'
import { HiddenPage } from './window/hiddenPage'
import type { NativeWindow, WindowPlan } from './window/nativeWindow'
import { type OpenedWindow, WindowOpener } from './window/opener'
import { type PageScripts, readPageScripts } from './window/pageScripts'
import type { X11Display } from './x11/display'
import { X11Window } from './x11/window'

export interface BackstageOptions {
  readonly application: string
  readonly resources: string
  readonly bridgeFile: string
  readonly program: string | undefined
  readonly userData: string
  readonly isHeadless: boolean
  readonly switches: readonly string[]
}

/** Assumed until the first page has told the real ones. */
const SOME_DISPLAY: Display = {
  id: '0',
  bounds: { x: 0, y: 0, width: 1280, height: 800 },
  workArea: { x: 0, y: 0, width: 1280, height: 800 },
  scale: 1,
  primary: true,
}

const HEADLESS_SCREEN = '--screen-info={1920x1080}'
const HIDDEN_PLAN: WindowPlan = {
  options: {},
  frame: true,
  bounds: { x: 0, y: 0, width: 400, height: 300 },
}

/** What the start has made, and what stays as it is. */
export interface BackstageParts {
  readonly browser: Browser
  /** Null without X11: then windows keep their frames and are seen as soon as they are opened. */
  readonly display: X11Display | null
  readonly isHeadless: boolean
  readonly opener: WindowOpener
  readonly scripts: PageScripts
  /** For the windows of the shell's own, which know nothing of the application. */
  readonly ownScripts: PageScripts
  readonly blankAddress: string
  readonly spool: string
}

/** What stands behind the windows once the browser runs. */
export class Backstage {
  readonly parts: BackstageParts
  displays: readonly Display[] = [SOME_DISPLAY]
  systemColorScheme: ColorScheme = 'light'
  pointer = { x: 0, y: 0 }
  readonly #colorSchemeChanged: () => void
  /**
   * Holds the promise, not the page, so callers that arrive while the page is still opening share
   * it instead of opening another.
   */
  #hiddenPage: Promise<HiddenPage> | null = null

  constructor(parts: BackstageParts, colorSchemeChanged: () => void) {
    this.parts = parts
    this.#colorSchemeChanged = colorSchemeChanged
  }

  /** Whether a window can be there without being seen. */
  get canHide(): boolean {
    return this.parts.isHeadless || this.parts.display !== null
  }

  async openWindow(address: string, plan: WindowPlan): Promise<OpenedWindow> {
    const opened = await this.parts.opener.open(address, plan)
    // Where windows can hide, the start has looked around already; elsewhere the first window
    // triggers it. A failure must not fail the window that has just opened.
    if (!this.#hiddenPage) this.lookAround().catch(() => {})
    const { icon } = plan.options
    // The caller gets its window without waiting for the icon, and an unreadable file costs the
    // icon, not the window.
    if (icon) void opened.native.then((window) => this.#setIcon(window, icon)).catch(() => {})
    return opened
  }

  hiddenPage(): Promise<HiddenPage> {
    this.#hiddenPage ??= this.#openHiddenPage()
    return this.#hiddenPage
  }

  async refreshDisplays(): Promise<void> {
    this.displays = await (await this.hiddenPage()).displays()
    if (this.parts.display) this.parts.display.scale = this.displays[0]?.scale ?? 1
  }

  displayNearestTo(point: { readonly x: number; readonly y: number }): Display {
    // toSorted leaves the stored list in its order, and being stable it lets the earlier display
    // win a tie. The default serves an empty list.
    const [nearest = SOME_DISPLAY] = this.displays.toSorted(
      (a, b) => distance(a.bounds, point) - distance(b.bounds, point),
    )
    return nearest
  }

  async end(): Promise<void> {
    await this.parts.browser.end()
    this.parts.display?.close()
  }

  /** Learns of the displays and the system's colours. Until then they are guessed. */
  async lookAround(): Promise<void> {
    const page = await this.hiddenPage()
    // Subscribed before the wait, so that a scheme reported while the page gets ready is not
    // missed.
    page.onColorScheme((scheme) => this.seeColorScheme(scheme))
    await Promise.all([page.ready, this.refreshDisplays()])
    if (this.parts.display) this.pointer = await this.parts.display.pointer()
  }

  seeColorScheme(scheme: ColorScheme): void {
    // Repeated reports stop here: with the initial 'light', a first report of 'light' does not run
    // the callback.
    if (scheme === this.systemColorScheme) return
    this.systemColorScheme = scheme
    this.#colorSchemeChanged()
  }

  async #openHiddenPage(): Promise<HiddenPage> {
    const { opener, blankAddress, ownScripts, spool } = this.parts
    const opened = this.canHide ? opener.open(blankAddress, HIDDEN_PLAN) : opener.openHidden(blankAddress)
    const { session, target } = await opened
    const page = new HiddenPage(session, target, ownScripts, spool)
    // Without a window it had begun before the shell's script could be in it.
    if (!this.canHide) session.tell('Page.reload')
    return page
  }

  async #setIcon(window: NativeWindow, file: string): Promise<void> {
    if (!(window instanceof X11Window)) return
    const image = await readFile(file)
    window.setIcon(await (await this.hiddenPage()).ask('decodeIcon', image))
  }
}

export async function startBackstage(
  options: BackstageOptions,
  colorSchemeChanged: () => void,
): Promise<Backstage> {
  const { application, resources, bridgeFile, program, isHeadless } = options
  // The random part keeps two runs of one application apart. On X11 the browser takes this text as
  // its window class and the opener gets the same, so both must come from here.
  const mark = `${application}-${randomUUID()}`
  const profile = join(options.userData, 'browser')
  // Has to precede the browser's start, whose switches depend on whether a display was reached.
  const display = isHeadless ? null : await reachDisplay()
  const onDisplay = display ? ['--ozone-platform=x11', `--class=${mark}`] : []
  const surroundings = isHeadless ? ['--headless', HEADLESS_SCREEN] : onDisplay
  const switches = ['--no-startup-window', ...surroundings, ...options.switches]
  const [browser, scripts, ownScripts] = await Promise.all([
    startBrowser({ program, profile, switches }),
    readPageScripts(resources, bridgeFile),
    readPageScripts(resources, null),
  ])
  const isShared = options.switches.some((name) => name.startsWith('--remote-debugging-port'))
  const opener = new WindowOpener(browser, { display, isHeadless, application, mark, isShared })
  const blankAddress = pathToFileURL(blankPage(profile)).href
  const spool = spoolFolder(profile)
  const parts = { browser, display, isHeadless, opener, scripts, ownScripts, blankAddress, spool }
  const backstage = new Backstage(parts, colorSchemeChanged)
  // No origin is named, so the grant covers pages of every origin. It goes out before the hidden
  // page is opened.
  browser.connection.browser.tell('Browser.grantPermissions', {
    permissions: ['clipboardReadWrite', 'clipboardSanitizedWrite', 'localFonts'],
  })
  try {
    if (backstage.canHide) await backstage.lookAround()
    return backstage
  } catch (error) {
    // The caller gets no backstage to end after a failure, so the browser and the X11 connection
    // must be ended here.
    await backstage.end()
    throw new BrowserError(`The browser could not be used: ${messageOf(error)}.`)
  }
}

/** Null where there is no X11, whose package is large. */
async function reachDisplay(): Promise<X11Display | null> {
  const { DISPLAY } = process.env
  if (!DISPLAY || process.platform !== 'linux') return null
  const { connectToDisplay } = await import('./x11/display')
  return connectToDisplay(DISPLAY)
}

/**
 * Straight-line distance from a point to an area, 0 inside it. The last pixel inside is start +
 * length - 1: for 1280 by 800 at the origin, the point 1282, 803 lies 3 beyond 1279 and 4 beyond
 * 799, which gives 5.
 */
function distance(area: Rectangle, point: { readonly x: number; readonly y: number }): number {
  const outside = (value: number, start: number, length: number) =>
    Math.max(start - value, 0, value - (start + length - 1))
  return Math.hypot(outside(point.x, area.x, area.width), outside(point.y, area.y, area.height))
}
