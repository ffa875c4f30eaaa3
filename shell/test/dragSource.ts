import type { XEvent } from 'x11'
import { connectToDisplay, type X11Display } from '../src/x11/display'

const VERSION = 5
/** Milliseconds for which a busy browser may keep its answer. */
const PATIENCE = 60_000
const ATOMS = [
  'XdndSelection',
  'XdndEnter',
  'XdndPosition',
  'XdndStatus',
  'XdndDrop',
  'XdndActionCopy',
] as const

/**
 * Another program from which something is dragged. What the browser can simulate leaves out how it deals with a real drag:
 * which element gets the drop, and what it does with one that no page has taken.
 */
export class DragSource {
  readonly #display: X11Display
  readonly #atoms: ReadonlyMap<string, number>
  readonly #window: number
  #data: ReadonlyMap<number, string> = new Map()
  #answered = (_isAccepted: boolean) => {}

  private constructor(display: X11Display, atoms: ReadonlyMap<string, number>) {
    this.#display = display
    this.#atoms = atoms
    this.#window = display.createUnseenWindow()
    display.client.on('event', (event) => {
      if (event.name === 'SelectionRequest') this.#give(event)
      if (event.name === 'ClientMessage' && event.message_type === atoms.get('XdndStatus'))
        this.#answered(((event.data?.[1] ?? 0) & 1) === 1)
    })
  }

  static async open(displayName: string): Promise<DragSource> {
    const display = await connectToDisplay(displayName)
    if (!display) throw new Error('There is no display')
    const atoms = ATOMS.map(async (name) => [name, await atomOf(display, name)] as const)
    return new DragSource(display, new Map(await Promise.all(atoms)))
  }

  /** Begins to drag `data`, by type, over a window. */
  async enter(window: number, data: Readonly<Record<string, string>>): Promise<void> {
    const { client } = this.#display
    const forms = Object.entries(data).map(
      async ([type, text]) => [await atomOf(this.#display, type), text] as const,
    )
    this.#data = new Map(await Promise.all(forms))
    client.SetSelectionOwner(this.#window, this.#atom('XdndSelection'), 0)
    const [first = 0, second = 0, third = 0] = this.#data.keys()
    this.#tell(window, 'XdndEnter', VERSION << 24, first, second, third)
  }

  /** Moves to a place on the screen. Returns whether the window would take the drop there. */
  async move(window: number, x: number, y: number): Promise<boolean> {
    const answer = new Promise<boolean>((resolve, reject) => {
      this.#answered = resolve
      setTimeout(() => reject(new Error(`Window ${window} does not answer at ${x}, ${y}`)), PATIENCE)
    })
    const tell = () => this.#tell(window, 'XdndPosition', 0, (x << 16) | y, 0, this.#atom('XdndActionCopy'))
    tell()
    // A busy browser may answer to a later move only.
    const again = setInterval(tell, 1000)
    return answer.finally(() => clearInterval(again))
  }

  drop(window: number): void {
    this.#tell(window, 'XdndDrop', 0, 0)
  }

  close(): void {
    this.#display.close()
  }

  #atom(name: (typeof ATOMS)[number]): number {
    return this.#atoms.get(name) ?? 0
  }

  #tell(window: number, message: (typeof ATOMS)[number], ...data: readonly number[]): void {
    const event = { name: 'ClientMessage', format: 32, wid: window, message_type: this.#atom(message) }
    this.#display.client.SendEvent(window, 0, 0, { ...event, data: [this.#window, ...data] })
  }

  #give({ requestor = 0, selection = 0, target = 0, property = 0, time = 0 }: XEvent): void {
    const { client } = this.#display
    const text = this.#data.get(target)
    if (text !== undefined) client.ChangeProperty(0, requestor, property, target, 8, text)
    const reply = { name: 'SelectionNotify', time, requestor, selection, target }
    client.SendEvent(requestor, 0, 0, { ...reply, property: text === undefined ? 0 : property })
  }
}

function atomOf({ client }: X11Display, name: string): Promise<number> {
  return new Promise((resolve) => {
    client.InternAtom(false, name, (_error, atom) => {
      resolve(atom)
      return true
    })
  })
}
