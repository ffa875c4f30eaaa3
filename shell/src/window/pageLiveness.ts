import { setTimeout as wait } from 'node:timers/promises'
import type { BrowserPage } from './browserPage'

/** In milliseconds. */
const RESPONSE_TIMEOUT = 3000
const LEAVING_TIMEOUT = 1000

const STOP_ATTEMPTS = 2

/** Notices that a page hangs or has crashed, and ends a hang. */
export class PageLiveness {
  hasCrashed = false
  /** The shell has ended the page's process, and the page has not loaded since. */
  isRestarting = false
  /** The print dialog blocks the page, which is no hang. */
  isPrinting = false
  readonly #page: BrowserPage
  #isBeingStopped = false

  constructor(page: BrowserPage) {
    this.#page = page
  }

  get isBeingStopped(): boolean {
    return this.#isBeingStopped
  }

  /** Raises `unresponsive` when the page hangs. */
  async check(): Promise<void> {
    const reply = this.#ping()
    if (await this.#respondsWithin(RESPONSE_TIMEOUT, reply)) return
    if (this.isPrinting || this.hasCrashed || this.#page.isDestroyed) return
    const silence = new AbortController()
    this.#page.emit('unresponsive', silence.signal)
    await reply
    if (!this.hasCrashed) silence.abort()
  }

  /** The page draws the buttons of a window without a frame. When it hangs or has crashed, they are dead. */
  clicked(isOnTitleBar: boolean): void {
    if (this.hasCrashed) this.#page.emit('unresponsive', new AbortController().signal)
    else if (isOnTitleBar) void this.check()
  }

  /**
   * A page cannot leave in the middle of a script. An attempt to close the window may wait behind that script: it is
   * refused first, or confirming the navigation would confirm the close. Returns whether there was a hang.
   */
  async endHang(): Promise<boolean> {
    if (await this.#respondsWithin(LEAVING_TIMEOUT)) return false
    const page = this.#page
    this.#isBeingStopped = true
    let responds = false
    for (let attempt = 0; attempt < STOP_ATTEMPTS && !responds; attempt++) {
      page.session?.post('Runtime.terminateExecution')
      responds = await this.#respondsWithin(LEAVING_TIMEOUT)
    }
    this.#isBeingStopped = false
    if (responds || this.hasCrashed || page.isDestroyed) return true
    // Layout and painting end only with the page's process.
    this.isRestarting = true
    page.session?.post('Page.crash')
    await new Promise((resolve) => page.once('gone', resolve))
    return true
  }

  /** The reply comes from a timer, and so after the tasks that were waiting. */
  async #ping(): Promise<void> {
    const question = { expression: 'new Promise((reply) => setTimeout(reply, 20))', awaitPromise: true }
    await this.#page.session?.send('Runtime.evaluate', question).catch(() => {})
  }

  #respondsWithin(timeout: number, reply = this.#ping()): Promise<boolean> {
    return Promise.race([reply.then(() => true), wait(timeout, false, { ref: false })])
  }
}
