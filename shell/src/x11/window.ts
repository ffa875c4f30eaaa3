import { setTimeout as wait } from 'node:timers/promises'
import type { XEvent } from 'x11'
import type { Rectangle } from '../desktop'
import type { Edge } from '../transport/pageReports'
import { parseColor } from '../utils/colors'
import type { NativeWindow, Point, WindowPlan, WindowState } from '../window/nativeWindow'
import type { AtomName, X11Display } from './display'
import { CLICK, numbersIn } from './protocol'

const STATES = {
  maximized: ['_NET_WM_STATE_MAXIMIZED_HORZ', '_NET_WM_STATE_MAXIMIZED_VERT'],
  fullScreen: ['_NET_WM_STATE_FULLSCREEN'],
  alwaysOnTop: ['_NET_WM_STATE_ABOVE'],
} as const satisfies Record<string, readonly AtomName[]>

type ManagedState = keyof typeof STATES

const MANAGED_STATES = ['maximized', 'fullScreen', 'alwaysOnTop'] as const satisfies readonly ManagedState[]

// The flags and places of the property WM_NORMAL_HINTS.
const HAS_POSITION = 1 | 4
const HAS_MINIMUM = 16
const HAS_MAXIMUM = 32
const HAS_GRAVITY = 512
const STATIC_GRAVITY = 10

// The flags of the property _MOTIF_WM_HINTS: what the user may do with the window.
const HAS_FUNCTIONS_AND_FRAME = 1 | 2
const RESIZE_AND_MAXIMIZE = 2 | 16
const MOVE_AND_CLOSE = 4 | 32
const MINIMIZE = 8

// The first number of the property WM_STATE.
const WITHDRAWN = 0
const ICONIC = 3

/** What the message _NET_WM_MOVERESIZE calls the edges; null moves the whole window. */
const DIRECTIONS: readonly (Edge | null)[] = ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w', null]
const CANCEL = 11
/** In milliseconds. */
const RELEASE_CHECK = 50

/** How long a window manager may take to carry out a request, in milliseconds. */
const SETTLED = 250

/** One of the browser's windows on an X11 display, caught before anybody saw it. */
export class X11Window implements NativeWindow {
  readonly #display: X11Display
  readonly #id: number
  /** Properties that are set again whenever the browser overwrites them. */
  readonly #insistedOn = new Map<number, () => void>()
  /** As they are, or as they will be when the window is shown: only then does a window manager look after them. */
  readonly #states = new Set<ManagedState>()
  readonly #plan: WindowPlan
  /** Otherwise the window manager finds a place when the window is first shown. */
  #isPlaced: boolean
  #wantedBounds: Rectangle
  #listener: (state: WindowState) => void = () => {}
  #pinged: () => void = () => {}
  #clicked: ((y: number) => void) | null = null
  #isShown = false
  #wasReleased = false
  /** Until the window manager has adopted the window, its position is not reliable. */
  #isArriving = false
  #reading = false
  #changedMeanwhile = false
  #mappingCheck: NodeJS.Timeout | undefined

  /** `application` is the name under which the desktop knows the window. */
  constructor(display: X11Display, id: number, plan: WindowPlan, application: string) {
    this.#display = display
    this.#id = id
    this.#plan = plan
    display.listen(id, (event) => this.#notice(event))
    display.setProperty(id, 'WM_CLASS', 'STRING', `${application.toLowerCase()}\0${application}\0`)
    display.setProperty(id, '_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', managerHints(plan))
    const color = parseColor(plan.options.backgroundColor)
    if (color) {
      const opaque = 0xff
      display.watch(id, { backgroundPixel: (opaque * 256 + color.r) * 65536 + color.g * 256 + color.b })
    }
    this.#isPlaced = plan.options.x !== undefined
    this.#wantedBounds = plan.bounds
    this.#moveTo(plan.bounds)
    this.#checkMappingSoon()
  }

  setIcon(pixels: readonly number[]): void {
    this.#insistOn('_NET_WM_ICON', 'CARDINAL', pixels)
  }

  change({ bounds, minimized, ...managed }: Partial<WindowState>): void {
    if (bounds) {
      this.#isPlaced = true
      this.#wantedBounds = bounds
      this.#moveTo(bounds)
    }
    for (const state of MANAGED_STATES) {
      const wanted = managed[state]
      if (wanted !== undefined) this.#changeManaged(state, wanted)
    }
    if (minimized === true) this.#display.askManager(this.#id, 'WM_CHANGE_STATE', ICONIC)
    if (minimized === false && this.#isShown) this.#display.client.MapWindow(this.#id)
  }

  show(isBehind = false): void {
    if (this.#isShown) return
    this.#isShown = true
    this.#isArriving = true
    // Window managers give the focus to a new window unless nobody can have asked for it.
    if (isBehind) this.#display.setProperty(this.#id, '_NET_WM_USER_TIME', 'CARDINAL', [0])
    const names: AtomName[] = [...this.#states].flatMap((state) => STATES[state])
    // The window manager gives it the focus whenever the other window would get that.
    if (this.#plan.options.before) names.push('_NET_WM_STATE_MODAL')
    const atoms = names.map((name) => this.#display.atoms[name])
    this.#display.setProperty(this.#id, '_NET_WM_STATE', 'ATOM', atoms)
    if (this.#wasReleased) this.#display.client.MapWindow(this.#id)
    else void this.#release()
    this.#checkMappingSoon()
  }

  hide(): void {
    if (!this.#isShown) return
    this.#isShown = false
    this.#display.withdraw(this.#id)
  }

  focus(): void {
    this.#display.focusWanted = this
    const asThePerson = 2
    this.#display.askManager(this.#id, '_NET_ACTIVE_WINDOW', asThePerson, 0, 0)
  }

  raise(): void {
    this.#display.client.ConfigureWindow(this.#id, { stackMode: 0 })
  }

  stayBefore(other: NativeWindow): void {
    if (other instanceof X11Window)
      this.#display.setProperty(this.#id, 'WM_TRANSIENT_FOR', 'WINDOW', [other.#id])
  }

  withholdKeys(on: boolean): void {
    const { client } = this.#display
    if (on) client.GrabKeyboard(this.#id, 0, 0, 1, 1, () => true)
    else client.UngrabKeyboard(0)
  }

  drag(edge: Edge | null, { x, y }: Point): void {
    const { scale } = this.#display
    const place = [Math.round(x * scale), Math.round(y * scale)]
    this.#display.askManager(this.#id, '_NET_WM_MOVERESIZE', ...place, DIRECTIONS.indexOf(edge), 1, 1)
    void this.#endDragWhenReleased()
  }

  endDrag(): void {
    this.#display.askManager(this.#id, '_NET_WM_MOVERESIZE', 0, 0, CANCEL, 1, 1)
  }

  /** A manager that took the pointer only after the release waits for another one. */
  async #endDragWhenReleased(): Promise<void> {
    do await wait(RELEASE_CHECK)
    while ((await this.#display.pointer()).isPressed)
    this.endDrag()
  }

  watch(listener: (state: WindowState) => void): void {
    this.#listener = listener
    void this.#update()
  }

  onPing(listener: () => void): void {
    this.#pinged = listener
  }

  onClick(listener: (y: number) => void): void {
    this.#clicked = listener
    this.#display.watchClicks()
  }

  refresh(): void {}

  async #locateClick(): Promise<void> {
    if (!this.#clicked) return
    const [pointer, state] = await Promise.all([this.#display.pointer(), this.#read()])
    if (!state) return
    const { x, y, width, height } = state.bounds
    if (pointer.x >= x && pointer.x < x + width && pointer.y >= y && pointer.y < y + height)
      this.#clicked(pointer.y - y)
  }

  async #update(): Promise<void> {
    if (this.#isArriving) return
    if (this.#reading) {
      this.#changedMeanwhile = true
      return
    }
    this.#reading = true
    let state: WindowState | null
    do {
      // A state that changes while it is being read would be half old and half new.
      this.#changedMeanwhile = false
      state = await this.#read()
    } while (this.#changedMeanwhile)
    this.#reading = false
    if (state) this.#listener(state)
  }

  async #read(): Promise<WindowState | null> {
    const { atoms, scale } = this.#display
    const [geometry, states, managerState] = await Promise.all([
      this.#display.geometry(this.#id),
      this.#display.property(this.#id, '_NET_WM_STATE'),
      this.#display.property(this.#id, 'WM_STATE'),
    ])
    if (!geometry) return null
    const current = new Set(numbersIn(states))
    const has = (state: ManagedState) => STATES[state].every((name) => current.has(atoms[name]))
    if (this.#isShown) {
      this.#states.clear()
      for (const state of MANAGED_STATES) if (has(state)) this.#states.add(state)
    }
    return {
      bounds: {
        x: Math.round(geometry.x / scale),
        y: Math.round(geometry.y / scale),
        width: Math.round(geometry.width / scale),
        height: Math.round(geometry.height / scale),
      },
      maximized: this.#states.has('maximized'),
      fullScreen: this.#states.has('fullScreen'),
      alwaysOnTop: this.#states.has('alwaysOnTop'),
      minimized: numbersIn(managerState)[0] === ICONIC,
    }
  }

  #notice({ name, atom }: XEvent): void {
    const { WM_STATE, _NET_WM_STATE } = this.#display.atoms
    if (name === 'DestroyNotify') this.#end()
    else if (name === 'ClientMessage') this.#pinged()
    else if (name === CLICK) void this.#locateClick()
    else if (atom === undefined || atom === WM_STATE || atom === _NET_WM_STATE) {
      if (name === 'MapNotify') this.#arrive()
      if (name === 'UnmapNotify' && !this.#wasReleased) this.#checkMappingSoon()
      void this.#update()
    } else this.#insistedOn.get(atom)?.()
  }

  #end(): void {
    this.#display.ignore(this.#id)
    if (this.#display.focusWanted === this) this.#display.focusWanted = null
  }

  /**
   * Window managers put whichever window arrives last in front, and some give it the focus in any case. Both belong to the
   * one that was asked for last.
   */
  #arrive(): void {
    // Out of sight it is mapped, too, and a busy display reports that late.
    if (!this.#isArriving || !this.#wasReleased) return
    this.#isArriving = false
    this.#display.focusWanted?.focus()
  }

  #changeManaged(state: ManagedState, on: boolean): void {
    if (on) this.#states.add(state)
    else this.#states.delete(state)
    if (!this.#isShown) return
    const [first, second = 0] = STATES[state].map((name) => this.#display.atoms[name])
    this.#display.askManager(this.#id, '_NET_WM_STATE', on ? 1 : 0, first ?? 0, second, 2)
  }

  #moveTo({ x, y, width, height }: Rectangle): void {
    const { client, scale } = this.#display
    const size = {
      width: Math.max(1, Math.round(width * scale)),
      height: Math.max(1, Math.round(height * scale)),
    }
    const isSettled = this.#wasReleased && this.#plan.options.resizable !== false
    if (!isSettled) this.#insistOn('WM_NORMAL_HINTS', 'WM_SIZE_HINTS', this.#sizeHints(size))
    client.ConfigureWindow(this.#id, { x: Math.round(x * scale), y: Math.round(y * scale), ...size })
  }

  async #release(): Promise<void> {
    // The browser, or a window manager that had the window first, may have put it elsewhere.
    this.#moveTo(this.#wantedBounds)
    const place = await this.#display.geometry(this.#id)
    this.#wasReleased = true
    this.#display.client.ReparentWindow(this.#id, this.#display.root, place?.x ?? 0, place?.y ?? 0)
    if (this.#isShown) this.#display.client.MapWindow(this.#id)
  }

  #checkMappingSoon(): void {
    clearTimeout(this.#mappingCheck)
    this.#mappingCheck = setTimeout(() => this.#keepMapped(), SETTLED).unref()
  }

  /**
   * A window that was caught late has been taken from the window manager, which then unmaps it, at a time of its own. The
   * browser never maps it again: its page would not paint, and nobody would ever see it.
   */
  async #keepMapped(): Promise<void> {
    const [isUnmapped, managerState] = await Promise.all([
      this.#display.isUnmapped(this.#id),
      this.#display.property(this.#id, 'WM_STATE'),
    ])
    if (!isUnmapped) return
    // A window that the manager has is unmapped while it is minimised or on another desktop.
    const isManaged = (numbersIn(managerState)[0] ?? WITHDRAWN) !== WITHDRAWN
    if (!this.#wasReleased) this.#display.conceal(this.#id)
    else if (!this.#isShown || isManaged) return
    this.#display.client.MapWindow(this.#id)
    this.#checkMappingSoon()
  }

  #sizeHints(size: { readonly width: number; readonly height: number }): readonly number[] {
    const { resizable, minimumWidth = 1, minimumHeight = 1 } = this.#plan.options
    const { scale } = this.#display
    const isFixed = resizable === false
    const width = isFixed ? size.width : Math.round(minimumWidth * scale)
    const height = isFixed ? size.height : Math.round(minimumHeight * scale)
    const position = this.#isPlaced ? HAS_POSITION : 0
    const flags = HAS_GRAVITY | HAS_MINIMUM | position | (isFixed ? HAS_MAXIMUM : 0)
    return [flags, 0, 0, 0, 0, width, height, width, height, 0, 0, 0, 0, 0, 0, 0, 0, STATIC_GRAVITY]
  }

  #insistOn(name: AtomName, type: AtomName, data: readonly number[]): void {
    const write = () => this.#display.setProperty(this.#id, name, type, data)
    this.#insistedOn.set(this.#display.atoms[name], async () => {
      const current = numbersIn(await this.#display.property(this.#id, name))
      if (current.length === 0 || current.some((value, index) => data[index] !== value)) write()
    })
    write()
  }
}

function managerHints({ frame, options }: WindowPlan): readonly number[] {
  const functions =
    MOVE_AND_CLOSE |
    (options.resizable === false ? 0 : RESIZE_AND_MAXIMIZE) |
    (options.minimizable === false ? 0 : MINIMIZE)
  return [HAS_FUNCTIONS_AND_FRAME, functions, frame ? 1 : 0, 0, 0]
}
