import type { XEvent } from 'x11'
import type { AtomName, X11Display } from './display'

/** What other programs can ask for: the list of these names, and the text in several encodings, the best first. */
const FORMS = [
  'TARGETS',
  'UTF8_STRING',
  'text/plain;charset=utf-8',
  'TEXT',
  'STRING',
] as const satisfies AtomName[]

/** In bytes. A longer text does not fit into one request, and goes piece by piece. */
const PIECE = 128 * 1024
const PROPERTY_DELETED = 1

/**
 * What other programs paste by middle click. The browser offers them what its page has selected, until the application
 * offers a text in place of that.
 */
export class SelectedText {
  readonly #display: X11Display
  readonly #window: number
  #text = ''

  constructor(display: X11Display) {
    this.#display = display
    this.#window = display.createUnseenWindow()
    display.listen(this.#window, (event) => {
      if (event.name === 'SelectionRequest') this.#answer(event)
      // Something else has been selected since.
      if (event.name === 'SelectionClear') this.#text = ''
    })
  }

  /** The browser offers nothing that a command has selected, so another program's text may be offered until now. */
  offer(text: string): void {
    const { client, atoms } = this.#display
    this.#text = text
    client.SetSelectionOwner(this.#window, atoms.PRIMARY, 0)
  }

  #answer({ requestor = 0, selection = 0, target = 0, property = 0, time = 0 }: XEvent): void {
    const { client, atoms } = this.#display
    // Old programs name no property.
    const place = property || target
    const form = FORMS.find((name) => atoms[name] === target)
    if (form === 'TARGETS') {
      const targets = FORMS.map((name) => atoms[name])
      client.ChangeProperty(0, requestor, place, atoms.ATOM, 32, targets)
    } else if (form === 'STRING') {
      this.#write(requestor, place, target, toLatin(this.#text))
    } else if (form) {
      const type = form === 'TEXT' ? atoms.UTF8_STRING : target
      this.#write(requestor, place, type, Buffer.from(this.#text))
    }
    const reply = { name: 'SelectionNotify', time, requestor, selection, target, property: form ? place : 0 }
    client.SendEvent(requestor, 0, 0, reply)
  }

  #write(window: number, property: number, type: number, data: Buffer): void {
    const { client, atoms } = this.#display
    if (data.length <= PIECE) {
      client.ChangeProperty(0, window, property, type, 8, data)
      return
    }
    let start = 0
    // The other program deletes each piece once it has read it. An empty one is the end.
    this.#display.listen(window, ({ name, atom, state }) => {
      if (name === 'DestroyNotify') this.#display.ignore(window)
      if (name !== 'PropertyNotify' || atom !== property || state !== PROPERTY_DELETED) return
      const piece = data.subarray(start, start + PIECE)
      start += PIECE
      client.ChangeProperty(0, window, property, type, 8, piece)
      if (piece.length === 0) this.#display.ignore(window)
    })
    client.ChangeProperty(0, window, property, atoms.INCR, 32, [data.length])
  }
}

const toLatin = (text: string): Buffer => Buffer.from(text.replace(/[^\0-\xff]/gu, '?'), 'latin1')
