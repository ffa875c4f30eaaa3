import type { Rectangle } from '../desktop'
import type { Edge } from '../transport/pageReports'
import type { WindowOptions } from '../windows'

export interface Point {
  readonly x: number
  readonly y: number
}

/** Where a window stands on the screen. */
export interface WindowState {
  readonly bounds: Rectangle
  readonly maximized: boolean
  readonly minimized: boolean
  readonly fullScreen: boolean
  readonly alwaysOnTop: boolean
}

/** How a window is to be made. */
export interface WindowPlan {
  readonly options: WindowOptions
  readonly frame: boolean
  readonly bounds: Rectangle
}

/** The browser's window, reached over the window system or over the browser itself. */
export interface NativeWindow {
  change(change: Partial<WindowState>): void
  /** `isBehind` leaves the focus where it is. */
  show(isBehind?: boolean): void
  hide(): void
  focus(): void
  raise(): void
  /** Keeps the window in front of another one. */
  stayBefore?(other: NativeWindow): void
  /** Keeps all keys from the window, while it has no page to withhold them from the browser. */
  withholdKeys?(on: boolean): void
  /** Has the window manager carry on a drag of the window or one of its edges; the pointer is at a point of the screen. */
  drag?(edge: Edge | null, pointer: Point): void
  endDrag?(): void
  /** Width and height, then one number for each pixel. */
  setIcon?(pixels: readonly number[]): void
  /** Called with the window's placement whenever it may have changed. */
  watch(listener: (state: WindowState) => void): void
  /** Called when the window system checks that the window is alive, as it does when somebody closes it. */
  onPing?(listener: () => void): void
  /** Called for a click without the page's help, with its distance from the window's top. */
  onClick?(listener: (y: number) => void): void
  /** The page noticed a possible change of the window. Not every window system reports changes by itself. */
  refresh(): void
}
