/// <reference path="./x11.d.ts" />
import x11, { type XAttributes, type XClient, type XDisplay, type XEvent } from 'x11'
import { withinLimit } from '../utils/withinLimit'
import { CLICK, numbersIn } from './protocol'
import { SelectedText } from './selectedText'

const ATOMS = [
  'ATOM',
  'CARDINAL',
  'CLIPBOARD',
  'INCR',
  'PRIMARY',
  'STRING',
  'TARGETS',
  'TEXT',
  'UTF8_STRING',
  'WINDOW',
  'WM_CHANGE_STATE',
  'WM_CLASS',
  'WM_NORMAL_HINTS',
  'WM_SIZE_HINTS',
  'WM_STATE',
  'WM_TRANSIENT_FOR',
  '_MOTIF_WM_HINTS',
  '_NET_ACTIVE_WINDOW',
  '_NET_SUPPORTING_WM_CHECK',
  '_NET_WM_ICON',
  '_NET_WM_MOVERESIZE',
  '_NET_WM_NAME',
  '_NET_WM_PING',
  '_NET_WM_STATE',
  '_NET_WM_STATE_ABOVE',
  '_NET_WM_STATE_FULLSCREEN',
  '_NET_WM_STATE_MAXIMIZED_HORZ',
  '_NET_WM_STATE_MAXIMIZED_VERT',
  '_NET_WM_STATE_MODAL',
  '_NET_WM_USER_TIME',
  'text/plain;charset=utf-8',
  'application/x-openoffice-embed-source-xml;windows_formatname="Star Embed Source (XML)"',
] as const

/**
 * These keep a window that its own program moves within the screen. One that they drag themselves can leave it, or is
 * tiled at its edges. Others gain nothing, and some miss the end of a drag that was handed over to them.
 */
const CONFINING_MANAGERS = /kwin|mutter|gnome shell/i

const PRIMARY_BUTTON = 1
const PRIMARY_BUTTON_DOWN = 256
const UNMAPPED = 0
/** In milliseconds. */
const ANSWER_LIMIT = 1000

export type AtomName = (typeof ATOMS)[number]

/** A connection to a display with another client's windows. A request about a window that has gone gets no reply. */
export class X11Display {
  readonly client: XClient
  readonly root: number
  readonly atoms: Readonly<Record<AtomName, number>>
  /** Display pixels per pixel of the application. */
  scale = 1
  /** Whether a drag is better left to the window manager. */
  managerDragsWindows = false
  /** The window that was asked to take the focus last. */
  focusWanted: { focus(): void } | null = null
  readonly selectedText: SelectedText
  /** A window that is never on the screen, which hides the windows put into it. */
  readonly #hiddenParent: number
  readonly #listeners = new Map<number, (event: XEvent) => void>()

  constructor(display: XDisplay, root: number, atoms: Record<AtomName, number>) {
    this.client = display.client
    this.root = root
    this.atoms = atoms
    this.#hiddenParent = this.createUnseenWindow()
    this.client.on('event', (event) => {
      if (event.name === CLICK) void this.#passClick(event)
      else this.#listeners.get(this.#subjectOf(event))?.(event)
    })
    this.watch(root, { eventMask: x11.eventMask.SubstructureNotify })
    // Another client's window can vanish at any time, and so can the display when the session ends.
    this.client.on('error', () => {})
    this.selectedText = new SelectedText(this)
  }

  createUnseenWindow(): number {
    const window = this.client.AllocID()
    this.client.CreateWindow(window, this.root, 0, 0, 1, 1, 0, 0, 0, 0, { overrideRedirect: 1 })
    return window
  }

  listen(window: number, listener: (event: XEvent) => void): void {
    this.#listeners.set(window, listener)
    this.watch(window, { eventMask: x11.eventMask.StructureNotify | x11.eventMask.PropertyChange })
  }

  watch(window: number, attributes: XAttributes): void {
    this.client.ChangeWindowAttributes(window, attributes)
  }

  /** From now on the listener of the active window receives clicks. Those in a window go to its owner alone. */
  watchClicks(): void {
    this.client.require('xinput', (error, input) => {
      if (error || !input.xi2) return
      input.XISelectEvents(this.root, { deviceId: input.AllMasterDevices, mask: ['RawButtonRelease'] })
    })
  }

  ignore(window: number): void {
    this.#listeners.delete(window)
    this.watch(window, { eventMask: 0 })
  }

  /**
   * Catches the next window whose class has `mark` in it and conceals it: before it is mapped, unless the machine is
   * busy.
   */
  catchWindow(mark: string): Promise<number> {
    const candidates = new Set<number>()
    return new Promise((resolve) => {
      const look = async (window: number) => {
        if (!(await this.property(window, 'WM_CLASS')).includes(mark) || !candidates.delete(window)) return
        this.conceal(window)
        this.#listeners.delete(this.root)
        for (const other of candidates) this.ignore(other)
        candidates.clear()
        resolve(window)
      }
      this.#listeners.set(this.root, ({ name, wid, parent, overrideRedirect }) => {
        if (name !== 'CreateNotify' || parent !== this.root || overrideRedirect) return
        candidates.add(wid)
        // It gets its class a moment after it is made, which can be before or after we listen.
        this.listen(wid, ({ atom }) => atom === this.atoms.WM_CLASS && look(wid))
        void look(wid)
      })
    })
  }

  /** Out of sight, a mapped window's page runs and paints as if it were shown. It is seen when it is back on the root. */
  conceal(window: number): void {
    this.client.ReparentWindow(window, this.#hiddenParent, 0, 0)
  }

  /** False for a window that has gone. */
  async isUnmapped(window: number): Promise<boolean> {
    const attributes = await this.#ask<{ mapState: number } | null>(null, (reply) =>
      this.client.GetWindowAttributes(window, reply),
    )
    return attributes?.mapState === UNMAPPED
  }

  async property(window: number, name: AtomName): Promise<Buffer> {
    const { data } = await this.#ask<{ data: Buffer }>({ data: Buffer.alloc(0) }, (reply) =>
      this.client.GetProperty(0, window, this.atoms[name], 0, 0, 1024, reply),
    )
    return data
  }

  /** Whether the program that has filled the clipboard offers what is on it in a format; false when it does not answer. */
  async clipboardOffers(format: AtomName): Promise<boolean> {
    const { client, atoms } = this
    const window = this.createUnseenWindow()
    try {
      const answer = new Promise<void>((resolve) => {
        this.#listeners.set(window, ({ name }) => name === 'SelectionNotify' && resolve())
      })
      client.ConvertSelection(window, atoms.CLIPBOARD, atoms.TARGETS, atoms.TARGETS, 0)
      await withinLimit(answer, ANSWER_LIMIT, 'The owner of the clipboard does not answer')
      return numbersIn(await this.property(window, 'TARGETS')).includes(atoms[format])
    } catch {
      return false
    } finally {
      this.#listeners.delete(window)
      client.DestroyWindow(window)
    }
  }

  setProperty(window: number, name: AtomName, type: AtomName, data: string | readonly number[]): void {
    const bits = typeof data === 'string' ? 8 : 32
    this.client.ChangeProperty(0, window, this.atoms[name], this.atoms[type], bits, data)
  }

  /** Asks the window manager to do something with a window. */
  askManager(window: number, request: AtomName, ...data: readonly number[]): void {
    this.client.SendClientMessage(this.root, window, this.atoms[request], 32, data)
  }

  /** Takes a window from the screen as if its owner had done so. */
  withdraw(window: number): void {
    this.client.UnmapWindow(window)
    const mask = x11.eventMask.SubstructureNotify | x11.eventMask.SubstructureRedirect
    const event = { name: 'UnmapNotify', event: this.root, wid: window, fromConfigure: 0 }
    this.client.SendEvent(this.root, 0, mask, event)
  }

  async geometry(window: number): Promise<{ x: number; y: number; width: number; height: number } | null> {
    const size = await this.#ask<{ width: number; height: number } | null>(null, (reply) =>
      this.client.GetGeometry(window, reply),
    )
    const corner = await this.#ask<{ destX: number; destY: number } | null>(null, (reply) =>
      this.client.TranslateCoordinates(window, this.root, 0, 0, reply),
    )
    return size && corner && { x: corner.destX, y: corner.destY, width: size.width, height: size.height }
  }

  async pointer(): Promise<{ x: number; y: number; isPressed: boolean }> {
    const { rootX, rootY, keyMask } = await this.#ask({ rootX: 0, rootY: 0, keyMask: 0 }, (reply) =>
      this.client.QueryPointer(this.root, reply),
    )
    return { x: rootX / this.scale, y: rootY / this.scale, isPressed: (keyMask & PRIMARY_BUTTON_DOWN) !== 0 }
  }

  close(): void {
    this.client.terminate()
  }

  /**
   * The window that an event is about. A window manager's request to close goes to the browser alone, but the ping that
   * comes with it is returned over the root window, where every client receives it. No other message is of interest.
   */
  #subjectOf({ name, wid, owner, requestor = 0, data }: XEvent): number {
    if (name === 'CreateNotify') return this.root
    if (name === 'SelectionNotify') return requestor
    if (owner !== undefined) return owner
    if (name !== 'ClientMessage') return wid
    const [protocol, , window] = data ?? []
    return (protocol === this.atoms._NET_WM_PING && window) || 0
  }

  async #passClick(event: XEvent): Promise<void> {
    if (event.detail !== PRIMARY_BUTTON) return
    const active = await this.property(this.root, '_NET_ACTIVE_WINDOW')
    if (active.length >= 4) this.#listeners.get(active.readUInt32LE())?.(event)
  }

  #ask<Value>(
    none: Value,
    request: (reply: (error: Error | null, value: Value) => boolean) => void,
  ): Promise<Value> {
    return new Promise((resolve) => {
      request((error, value) => {
        resolve(error ? none : value)
        return true
      })
    })
  }
}

/** Null where there is no such display, or none that lets us in. */
export async function connectToDisplay(name: string): Promise<X11Display | null> {
  const display = await new Promise<XDisplay>((resolve, reject) => {
    const client = x11.createClient({ display: name }, (error, connected) => {
      if (error) reject(error)
      else resolve(connected)
      return true
    })
    client.on('error', reject)
  }).catch(() => null)
  const root = display?.screen[0]?.root
  if (!display || root === undefined) return null
  const atoms = await Promise.all(ATOMS.map((atom) => internAtom(display.client, atom)))
  const connected = new X11Display(display, root, Object.fromEntries(atoms) as Record<AtomName, number>)
  const [manager = 0] = numbersIn(await connected.property(root, '_NET_SUPPORTING_WM_CHECK'))
  const managerName = await connected.property(manager, '_NET_WM_NAME')
  connected.managerDragsWindows = CONFINING_MANAGERS.test(managerName.toString())
  return connected
}

function internAtom(client: XClient, name: AtomName): Promise<[AtomName, number]> {
  return new Promise((resolve) => {
    client.InternAtom(false, name, (_error, atom) => {
      resolve([name, atom])
      return true
    })
  })
}
