/*
 * Stands in for the desktop shell, so that the main process runs without a screen. Loading a page
 * hands a connection to `runPage`, whose code then talks to the receivers that the main process
 * registered on the desktop. Requests go to a receiver at once, while replies and pushes come back
 * through `setImmediate`, in one common order and only to the load of the page they were meant
 * for. Windows and dialogs keep just enough state for closing, quitting and reminders to work, and
 * the given user answers the dialogs.
 */
import { join } from 'node:path'
import { TypedEmitter } from '@quirelle/primitives'
import type {
  Desktop,
  DesktopEvents,
  DesktopWindow,
  DialogParent,
  Dialogs,
  Menu,
  MessageBox,
  Page,
  PageEvents,
  Refusable,
  SaveBox,
  Unsubscribe,
  WindowEvents,
  WindowOptions,
} from 'shell'
import type { Messages as PageMessages, Pushes, Requests } from '#common/channels'

/** What the code of a page has of the main process. Values are copied on their way, as between processes. */
export interface PageConnection {
  readonly window: DesktopWindow
  send<Name extends keyof PageMessages>(name: Name, ...values: Parameters<PageMessages[Name]>): void
  /**
   * The promise stays pending forever when the page is reloaded or destroyed before the answer
   * arrives.
   */
  invoke<Name extends keyof Requests>(
    name: Name,
    ...values: Parameters<Requests[Name]>
  ): Promise<ReturnType<Requests[Name]>>
  on<Name extends keyof Pushes>(name: Name, listener: Pushes[Name]): void
}

/** What the user does with a dialog: the index of a button, or the path to save to. */
export interface User {
  choose(box: MessageBox): Promise<number>
  save(box: SaveBox): Promise<string | null>
}

/**
 * With `never` as its parameters, this type accepts a function of any signature, which can then be
 * called only through `Reflect.apply`.
 */
type Receiver = (...values: never[]) => unknown

class FakePage extends TypedEmitter<PageEvents> implements Page {
  isDestroyed = false
  readonly hasCrashed = false
  zoomFactor = 1
  /** Only the code that was loaded last is alive. */
  #life = 0
  #listeners = new Map<string, Receiver>()

  constructor(
    readonly window: DesktopWindow,
    private readonly desktop: FakeDesktop,
  ) {
    super()
  }

  load(): void {
    // The new life has to begin before the page's code runs, as that code may send requests right
    // away. With life 1 reloaded to 2, a reply awaited since life 1 compares 1 with 2 and is
    // dropped.
    this.#life += 1
    this.#listeners = new Map()
    const { receivers } = this.desktop
    this.desktop.runPage({
      window: this.window,
      send: (name, ...values) => {
        const receiver = receivers.get(name)
        // The receiver runs before `send` returns, with the page as its first argument. A message
        // that nobody receives is dropped, unlike a request, which fails.
        if (receiver) Reflect.apply(receiver, undefined, [this, ...structuredClone(values)])
      },
      invoke: async (name, ...values) => {
        const receiver = receivers.get(name)
        if (!receiver) throw new Error(`Nobody answers ${name}`)
        // Taken before the wait: afterwards it would belong to whatever had been loaded in the
        // meantime.
        const isAlive = this.#lifeline()
        const answer = structuredClone(
          await Reflect.apply(receiver, undefined, [this, ...structuredClone(values)]),
        )
        return new Promise((resolve) => {
          // Replies queue up with the pushes, so a push sent before the answer was ready reaches
          // the page first.
          setImmediate(() => {
            if (isAlive()) resolve(answer)
          })
        })
      },
      on: (name, listener) => this.#listeners.set(name, listener),
    })
    this.emit('loaded')
  }

  reload(): void {
    this.load()
  }

  async caughtUp(): Promise<void> {
    // Immediates run in the order in which they were queued, so this one resolves after the pushes
    // that were sent before it.
    await new Promise((resolve) => setImmediate(resolve))
  }

  /** Like a reply, it arrives in the order in which it was sent, at the page that was there then. */
  push(name: string, ...values: unknown[]): void {
    const isAlive = this.#lifeline()
    // Copied now, so that later changes to the values do not reach the page. The listener is
    // looked up on arrival instead, and may have been registered since.
    const copies = structuredClone(values)
    setImmediate(() => {
      const listener = this.#listeners.get(name)
      if (listener && isAlive()) Reflect.apply(listener, undefined, copies)
    })
  }

  #lifeline(): () => boolean {
    const life = this.#life
    return () => life === this.#life && !this.isDestroyed
  }

  toggleDevTools(): void {}
  edit(): void {}
  holdKeys(): void {}
  replaceMisspelling(): void {}

  async print(): Promise<{ printed: boolean }> {
    return { printed: false }
  }

  async printToPdf(): Promise<Uint8Array> {
    return new Uint8Array()
  }
}

class FakeWindow extends TypedEmitter<WindowEvents> implements DesktopWindow {
  readonly page: FakePage
  readonly hasFrame = false
  isDestroyed = false
  fullScreen = false
  alwaysOnTop = false
  title = ''
  menu = null
  isVisible = false
  isFocused = false
  isMinimized = false
  isMaximized = false
  bounds = { x: 0, y: 0, width: 1200, height: 800 }

  constructor(
    readonly id: number,
    readonly options: WindowOptions,
    private readonly desktop: FakeDesktop,
  ) {
    super()
    this.page = new FakePage(this, desktop)
  }

  get normalBounds() {
    return this.bounds
  }

  show(): void {
    this.isVisible = true
  }

  showBehind(): void {
    this.isVisible = true
  }

  hide(): void {
    this.isVisible = false
  }

  focus(): void {
    // Only the event is raised; `isFocused` and the desktop's `focusedWindow` stay as they are.
    if (!this.isDestroyed) this.emit('focus')
  }

  raise(): void {}
  minimize(): void {}
  restore(): void {}
  maximize(): void {}
  unmaximize(): void {}
  setShortcuts(): void {}

  close(): void {
    const request = refusable()
    // A listener has to refuse before `emit` returns, since the answer is read right after it.
    this.emit('close', request)
    if (!request.refused) this.destroy()
  }

  destroy(): void {
    // A listener may destroy the window again; the events still go out once.
    if (this.isDestroyed) return
    this.isDestroyed = true
    this.page.isDestroyed = true
    // The window is marked and off the list before anyone is told, so listeners already find it
    // gone. The page's event comes before the window's, and the desktop's comes last, if no other
    // window is left.
    this.desktop.windows = this.desktop.windows.filter((window) => window !== this)
    this.page.emit('destroyed')
    this.emit('closed')
    if (this.desktop.windows.length === 0) this.desktop.emit('allWindowsClosed')
  }
}

/** A desktop without a screen: its pages are functions, and a script answers its dialogs. */
export class FakeDesktop extends TypedEmitter<DesktopEvents> implements Desktop {
  readonly versions = { runtime: '', shell: '', engine: '' }
  readonly locale = 'en'
  language = 'en'
  /**
   * One map serves the pages of all windows; a receiver tells them apart by the page it is given.
   */
  readonly receivers = new Map<string, Receiver>()
  windows: readonly FakeWindow[] = []
  focusedWindow = null
  applicationMenu = null
  systemColorScheme = 'light' as const
  colorScheme = 'system' as const
  hasQuit = false
  /** For how many reasons later starts have to wait. */
  holds = 0
  /** How often the user was shown a dialog that was open already. */
  reminders = 0
  /**
   * Keyed by the pending answer, because one window can own several dialogs. The value is the
   * owner, or null for a dialog without one.
   */
  readonly #openDialogs = new Map<Promise<unknown>, DesktopWindow | null>()
  readonly #dialogEvents = new TypedEmitter<{ opened: [] }>()
  #nextId = 1

  readonly messages = {
    on: (name: string, listener: Receiver) => this.#receive(name, listener),
    handle: (name: string, handler: Receiver) => this.#receive(name, handler),
    handleBlocking: (name: string, handler: Receiver) => this.#receive(name, handler),
  }

  readonly dialogs: Dialogs = {
    showMessage: async (parent, box) => ({
      button: await this.#ask(parent, this.user.choose(box)),
      checked: false,
    }),
    showSave: (parent, box) => this.#ask(parent, this.user.save(box)),
    bringToFront: (window) => {
      // A missing window on either side matches everything. With one dialog owned by window 1,
      // asking for window 2 finds nothing, while asking for no window in particular finds it.
      const isOpen = [...this.#openDialogs.values()].some((owner) => !window || !owner || owner === window)
      if (isOpen) this.reminders += 1
      return isOpen
    },
    onOpened: (listener) => this.#dialogEvents.on('opened', listener),
    showOpen: async () => [],
    showError: async () => {},
  }

  readonly updates = { on: () => () => {}, check() {}, download() {}, quitAndInstall() {} }

  readonly clipboard = {
    readText: async () => '',
    writeText: async () => {},
    read: async () => [],
    write: async () => {},
    encodePng: async () => null,
    offerSelectedText: async () => {},
    isFromWordProcessor: async () => false,
    files: async () => [],
  }

  readonly fetch = async () => Response.error()

  readonly spelling = {
    enabled: false,
    language: 'en',
    setLanguage: async () => {},
    languages: async () => [],
    words: async () => [],
    addWord: async () => true,
    removeWord: async () => true,
  }

  readonly system = {
    openAddress: async () => {},
    openPath: async () => {},
    showInFolder: async () => {},
    moveToTrash: async () => {},
    addRecentDocument: () => {},
    clearRecentDocuments: () => {},
    beep: () => {},
  }

  constructor(
    private readonly home: string,
    readonly user: User,
    readonly runPage: (connection: PageConnection) => void,
  ) {
    super()
  }

  folder(name: string): string {
    return join(this.home, name)
  }

  setUserDataFolder(): void {}

  async claim(): Promise<boolean> {
    return true
  }

  holdLaunches(): Unsubscribe {
    this.holds += 1
    // Each hold is to be released once, as every call lowers the count.
    return () => {
      this.holds -= 1
    }
  }

  async start(): Promise<void> {
    this.emit('ready')
  }

  addSwitch(): void {}

  quit(): void {
    const request = refusable()
    this.emit('beforeQuit', request)
    if (request.refused) return
    // Destroying skips the `close` event, so no window can object any more. The loop walks the old
    // list, because `destroy` puts a new one in its place instead of changing it.
    for (const window of this.windows) window.destroy()
    this.hasQuit = true
  }

  exit(): void {
    this.hasQuit = true
  }

  createWindow(options: WindowOptions): FakeWindow {
    // The page has no code yet: that starts with `load`. Ids count up from 1 and are not used
    // again.
    const window = new FakeWindow(this.#nextId, options, this)
    this.#nextId += 1
    this.windows = [...this.windows, window]
    return window
  }

  createMenu(): Menu {
    return { items: [], item: () => null, popUp: async () => {}, close() {} }
  }

  displays() {
    return [this.displayNearestToPointer()]
  }

  displayNearestToPointer() {
    const bounds = { x: 0, y: 0, width: 1920, height: 1080 }
    return { id: '1', bounds, workArea: bounds, scale: 1, primary: true }
  }

  #ask<Answer>(parent: DialogParent, answer: Promise<Answer>): Promise<Answer> {
    // A parent is either a window or an object that names one in `before`. The entry is made ahead
    // of the event, so that a listener finds the dialog open.
    this.#openDialogs.set(answer, parent && 'before' in parent ? parent.before : parent)
    this.#dialogEvents.emit('opened')
    // The entry goes even when the answer fails, or the dialog would count as open forever.
    return answer.finally(() => this.#openDialogs.delete(answer))
  }

  #receive(name: string, receiver: Receiver): Unsubscribe {
    // Each name has one receiver, and a later registration takes the place of the earlier one.
    this.receivers.set(name, receiver)
    return () => this.receivers.delete(name)
  }
}

function refusable(): Refusable {
  let refused = false
  return {
    // A getter, so that whoever raised the event sees a refusal made by its listeners. Nothing
    // takes a refusal back.
    get refused() {
      return refused
    },
    refuse() {
      refused = true
    },
  }
}
