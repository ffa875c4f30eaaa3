import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { errorMessage } from '@quirelle/primitives'
import type { ColorScheme, Display, Rectangle } from '../desktop'
import { withinLimit } from '../utils/withinLimit'
import { HiddenPage } from '../window/hiddenPage'
import type { WindowPlan } from '../window/nativeWindow'
import { WindowOpener } from '../window/opener'
import { type PageScripts, readPageScripts } from '../window/pageScripts'
import type { X11Display } from '../x11/display'
import { type Browser, startBrowser } from './browser'
import { blankPage, rememberColorScheme, rememberedColorScheme, spoolFolder } from './profile'
import type { Session } from './protocol'

interface RunningBrowserOptions {
  readonly application: string
  readonly resources: string
  readonly bridgeFile: string
  readonly program: string | undefined
  readonly userData: string
  readonly isHeadless: boolean
  readonly switches: readonly string[]
}

/** The screen that is assumed where the browser reports none. */
const SOME_DISPLAY: Display = {
  id: '0',
  bounds: { x: 0, y: 0, width: 1280, height: 800 },
  workArea: { x: 0, y: 0, width: 1280, height: 800 },
  scale: 1,
  primary: true,
}

/** How long a started browser may take to describe the displays, in milliseconds. */
const LIMIT = 20_000

const HEADLESS_SCREEN = '--screen-info={1920x1080}'
const HIDDEN_PLAN: WindowPlan = {
  options: {},
  frame: true,
  bounds: { x: 0, y: 0, width: 400, height: 300 },
}

/** What is created at the start and never changes. */
interface RunningBrowserParts {
  readonly browser: Browser
  /** Null without X11: then windows keep their frames and are seen as soon as they are opened. */
  readonly display: X11Display | null
  readonly isHeadless: boolean
  readonly profile: string
  readonly opener: WindowOpener
  readonly scripts: PageScripts
  /** For the windows of the shell's own, which know nothing of the application. */
  readonly ownScripts: PageScripts
  readonly blankAddress: string
  readonly spool: string
}

/** The started browser, with what all of its windows share. */
export class RunningBrowser {
  readonly parts: RunningBrowserParts
  displays: readonly Display[] = [SOME_DISPLAY]
  systemColorScheme: ColorScheme
  pointer = { x: 0, y: 0 }
  readonly #colorSchemeChanged: () => void
  #hiddenPage: Promise<HiddenPage> | null = null

  constructor(parts: RunningBrowserParts, colorSchemeChanged: () => void) {
    this.parts = parts
    this.systemColorScheme = rememberedColorScheme(parts.profile)
    this.#colorSchemeChanged = colorSchemeChanged
  }

  /** Opened on first use: it costs a process, which a start should not wait for and many sessions never need. */
  hiddenPage(): Promise<HiddenPage> {
    this.#hiddenPage ??= this.#openHiddenPage().catch((error) => {
      this.#hiddenPage = null
      throw error
    })
    return this.#hiddenPage
  }

  async refreshDisplays(): Promise<void> {
    this.displays = await readDisplays(this.parts.browser.connection.browser)
    if (this.parts.display) this.parts.display.scale = this.displays[0]?.scale ?? 1
  }

  displayNearestTo(point: { readonly x: number; readonly y: number }): Display {
    const [nearest = SOME_DISPLAY] = this.displays.toSorted(
      (a, b) => distance(a.bounds, point) - distance(b.bounds, point),
    )
    return nearest
  }

  async end(): Promise<void> {
    await this.parts.browser.end()
    this.parts.display?.close()
  }

  /** Learns where windows can go. */
  async findDisplays(): Promise<void> {
    await this.refreshDisplays()
    if (this.parts.display) this.pointer = await this.parts.display.pointer()
  }

  seeColorScheme(scheme: ColorScheme): void {
    if (scheme === this.systemColorScheme) return
    this.systemColorScheme = scheme
    rememberColorScheme(this.parts.profile, scheme)
    this.#colorSchemeChanged()
  }

  async #openHiddenPage(): Promise<HiddenPage> {
    const { opener, blankAddress, ownScripts, spool, isHeadless, display } = this.parts
    const windowless = await opener.openHidden().catch((error) => {
      const canHideWindows = isHeadless || display !== null
      if (!canHideWindows) throw error
    })
    const page = new HiddenPage(
      windowless ?? (await opener.open(blankAddress, HIDDEN_PLAN)),
      ownScripts,
      spool,
    )
    // Only a page from a file may use the clipboard.
    windowless?.session.post('Page.navigate', { url: blankAddress })
    return page
  }
}

export async function startRunningBrowser(
  options: RunningBrowserOptions,
  colorSchemeChanged: () => void,
): Promise<RunningBrowser> {
  const { application, resources, bridgeFile, isHeadless } = options
  const mark = `${application}-${randomUUID()}`
  const profile = join(options.userData, 'browser')
  const [{ browser, display }, scripts, ownScripts] = await Promise.all([
    startOnDisplay(options, profile, mark),
    readPageScripts(resources, bridgeFile),
    readPageScripts(resources, null),
  ])
  const isShared = options.switches.some((name) => name.startsWith('--remote-debugging-port'))
  const opener = new WindowOpener(browser, { display, isHeadless, application, mark, isShared })
  const blankAddress = pathToFileURL(blankPage(profile)).href
  const spool = spoolFolder(profile)
  const parts = { browser, display, isHeadless, profile, opener, scripts, ownScripts, blankAddress, spool }
  const runningBrowser = new RunningBrowser(parts, colorSchemeChanged)
  const displays = withinLimit(runningBrowser.findDisplays(), LIMIT, 'it does not respond')
  // The browser takes a moment for it, and has that while the first window is prepared.
  browser.connection.browser.post('Browser.grantPermissions', {
    permissions: ['clipboardReadWrite', 'clipboardSanitizedWrite', 'localFonts'],
  })
  try {
    await displays
    return runningBrowser
  } catch (error) {
    await runningBrowser.end()
    throw browser.unusable(errorMessage(error))
  }
}

/** The browser takes longest to start, so it does not wait for the check whether the X11 display can be reached. */
async function startOnDisplay(
  { program, isHeadless, switches }: RunningBrowserOptions,
  profile: string,
  mark: string,
): Promise<Pick<RunningBrowserParts, 'browser' | 'display'>> {
  const start = (...surroundings: string[]) =>
    startBrowser({ program, profile, switches: ['--no-startup-window', ...surroundings, ...switches] })
  if (isHeadless) return { browser: await start('--headless', HEADLESS_SCREEN), display: null }
  const { DISPLAY } = process.env
  if (!DISPLAY || process.platform !== 'linux') return { browser: await start(), display: null }

  const starting = start('--ozone-platform=x11', `--class=${mark}`).catch(async (error) => {
    if (await reaching) throw error
    return start()
  })
  // Its package is large.
  const reaching = import('../x11/display').then(({ connectToDisplay }) => connectToDisplay(DISPLAY))
  const [browser, display] = await Promise.all([starting, reaching])
  return { browser, display }
}

async function readDisplays(browser: Session): Promise<readonly Display[]> {
  const { screenInfos } = await browser.send('Emulation.getScreenInfos')
  return screenInfos.map((screen) => ({
    id: screen.id,
    bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
    workArea: {
      x: screen.availLeft,
      y: screen.availTop,
      width: screen.availWidth,
      height: screen.availHeight,
    },
    scale: screen.devicePixelRatio,
    primary: screen.isPrimary,
  }))
}

function distance(area: Rectangle, point: { readonly x: number; readonly y: number }): number {
  const outside = (value: number, start: number, length: number) =>
    Math.max(start - value, 0, value - (start + length - 1))
  return Math.hypot(outside(point.x, area.x, area.width), outside(point.y, area.y, area.height))
}
