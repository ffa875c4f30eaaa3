import { SerialQueue } from '@quirelle/primitives'
import type { Protocol } from 'devtools-protocol'
import type { Browser } from '../browser/browser'
import { closeTarget } from '../browser/closeTarget'
import type { Session } from '../browser/protocol'
import { withinLimit } from '../utils/withinLimit'
import type { X11Display } from '../x11/display'
import { X11Window } from '../x11/window'
import type { NativeWindow, WindowPlan } from './nativeWindow'
import { ProtocolWindow } from './protocolWindow'

export interface OpenedPage {
  readonly session: Session
  readonly target: string
}

/** A window whose page has begun to load. */
export interface OpenedWindow extends OpenedPage {
  readonly native: Promise<NativeWindow>
}

interface WindowSystem {
  /** Null without a display, and where the shell cannot reach into it. */
  readonly display: X11Display | null
  readonly isHeadless: boolean
  readonly application: string
  /** Part of the class name of every window that this browser makes. */
  readonly mark: string
  /** Somebody else drives the browser too, and may open pages of their own. */
  readonly isShared: boolean
}

type Attached = Protocol.Target.AttachedToTargetEvent

/** In milliseconds. A window that has not appeared by then has failed to open. */
const LIMIT = 20_000

/**
 * Opens the browser's windows, one after another: the browser does not report which of its windows on the display
 * belongs to which page.
 */
export class WindowOpener {
  /** Whether there has ever been a window. */
  hasOpened = false
  readonly #browser: Browser
  readonly #system: WindowSystem
  readonly #queue = new SerialQueue()
  #expect: ((page: Attached) => void) | null = null

  constructor(browser: Browser, system: WindowSystem) {
    this.#browser = browser
    this.#system = system
    const { browser: session } = browser.connection
    session.on('Target.attachedToTarget', (page) => this.#onAttached(page))
    session.post('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    })
  }

  open(address: string, plan: WindowPlan): Promise<OpenedWindow> {
    const opened = this.#queue.run(() => this.#open(address, plan))
    // The next one also waits until the system's window of this one is known.
    const known = this.#queue.run(async () => {
      await (await opened).native
      this.hasOpened = true
    })
    known.catch(() => {})
    return opened
  }

  /** Opens an empty page without a window. The browser does so only while it has a window. */
  openHidden(): Promise<OpenedPage> {
    const { browser } = this.#browser.connection
    return this.#queue.run(async () => {
      const { targetId } = await browser.send('Target.createTarget', { url: 'about:blank', hidden: true })
      const attached = this.#nextPage()
      browser.post('Target.attachToTarget', { targetId, flatten: true })
      return attached
    })
  }

  async #open(address: string, plan: WindowPlan): Promise<OpenedWindow> {
    const { display, isHeadless, application, mark } = this.#system
    const caught = display && inTime(display.catchWindow(mark))
    // Without a page nobody will ask for it.
    caught?.catch(() => {})
    const attached = this.#nextPage()
    const requested = isHeadless ? this.#openUnseen(address, plan) : this.#browser.openWindow(address)
    // The page waits until it is let go, and need not wait for the browser's answer.
    const { session, target } = await Promise.race([attached, requested.then(() => attached)])
    const native = caught
      ? caught.then((window) => new X11Window(display, window, plan, application))
      : inTime(this.#reachByProtocol(session, plan))
    return { session, target, native }
  }

  async #nextPage(): Promise<OpenedPage> {
    const { sessionId, targetInfo } = await inTime(
      new Promise<Attached>((resolve) => {
        this.#expect = resolve
      }),
    )
    return { session: this.#browser.connection.session(sessionId), target: targetInfo.targetId }
  }

  async #openUnseen(url: string, { bounds }: WindowPlan): Promise<void> {
    const { browser } = this.#browser.connection
    const { x: left, y: top, width, height } = bounds
    await browser.send('Target.createTarget', { url, newWindow: true, left, top, width, height })
  }

  async #reachByProtocol(session: Session, plan: WindowPlan): Promise<NativeWindow> {
    const { x: left, y: top, width, height } = plan.bounds
    const { windowId } = await session.send('Browser.getWindowForTarget')
    await session.send('Browser.setContentsSize', { windowId, width, height })
    if (plan.options.x !== undefined) {
      session.post('Browser.setWindowBounds', { windowId, bounds: { left, top } })
    }
    const { bounds } = await session.send('Browser.getWindowBounds', { windowId })
    return new ProtocolWindow(session, windowId, (bounds.height ?? height) - height)
  }

  #onAttached(page: Attached): void {
    const { sessionId, targetInfo } = page
    const session = this.#browser.connection.session(sessionId)
    const isOpenedByPage = targetInfo.openerId !== undefined || targetInfo.openerFrameId !== undefined
    if (this.#expect && !isOpenedByPage) {
      this.#expect(page)
      this.#expect = null
    } else if (isOpenedByPage || !(this.#system.isShared || targetInfo.url.startsWith('devtools:'))) {
      void closeTarget(this.#browser.connection.browser, targetInfo.targetId)
    } else {
      session.post('Runtime.runIfWaitingForDebugger')
    }
  }
}

function inTime<Value>(coming: Promise<Value>): Promise<Value> {
  return withinLimit(coming, LIMIT, `it opened no window within ${LIMIT / 1000} seconds`)
}
