import type { Protocol } from 'devtools-protocol'
import type { Session } from '../browser/protocol'
import type { NativeWindow, WindowState } from './nativeWindow'

/** How long a window manager may take to carry out a request, in milliseconds. */
const SETTLED = 300

/**
 * A window that is reached only through the browser: without a display, and where the window system lets nobody touch
 * another program's windows. It keeps its frame, stays visible and never stands on top of all others.
 */
export class ProtocolWindow implements NativeWindow {
  readonly #session: Session
  readonly #id: number
  /** How much taller the browser's window is than its page. */
  readonly #extraHeight: number
  #listener: (state: WindowState) => void = () => {}

  constructor(session: Session, id: number, extraHeight: number) {
    this.#session = session
    this.#id = id
    this.#extraHeight = extraHeight
  }

  change({ bounds, minimized, maximized, fullScreen }: Partial<WindowState>): void {
    if (bounds) {
      // Only a window in its normal state takes bounds.
      this.#set({ windowState: 'normal' })
      this.#set({
        left: Math.round(bounds.x),
        top: Math.round(bounds.y),
        width: Math.round(bounds.width),
        height: Math.round(bounds.height) + this.#extraHeight,
      })
    }
    const states = { maximized, minimized, fullscreen: fullScreen } as const
    for (const [windowState, wanted] of Object.entries(states)) {
      if (wanted === undefined) continue
      this.#set({ windowState: 'normal' })
      if (wanted) this.#set({ windowState: windowState as keyof typeof states })
    }
    void this.refresh()
    setTimeout(() => this.refresh(), SETTLED)
  }

  show(): void {}

  hide(): void {}

  focus(): void {
    this.#session.post('Page.bringToFront')
  }

  raise(): void {
    this.focus()
  }

  watch(listener: (state: WindowState) => void): void {
    this.#listener = listener
    void this.refresh()
  }

  async refresh(): Promise<void> {
    const reply = await this.#session
      .send('Browser.getWindowBounds', { windowId: this.#id })
      .catch(() => null)
    if (!reply) return
    const { left = 0, top = 0, width = 0, height = 0, windowState } = reply.bounds
    this.#listener({
      bounds: { x: left, y: top, width, height: height - this.#extraHeight },
      maximized: windowState === 'maximized',
      minimized: windowState === 'minimized',
      fullScreen: windowState === 'fullscreen',
      alwaysOnTop: false,
    })
  }

  #set(bounds: Protocol.Browser.Bounds): void {
    this.#session.post('Browser.setWindowBounds', { windowId: this.#id, bounds })
  }
}
