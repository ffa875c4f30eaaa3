import type { Protocol } from 'devtools-protocol'
import type { Session } from '../browser/protocol'
import {
  type HeldInput,
  type HeldKey,
  type HeldMouse,
  REPEATED_KEY_LOCATION,
  REPEATED_MOUSE_TWIST,
} from '../transport/heldInput'

const BUTTONS = ['left', 'middle', 'right', 'back', 'forward'] as const

/** Input that the main side makes in a page. It arrives in the order in which it was made. */
export class PageInput {
  readonly #session: Session
  #lastCommand = ''
  #last: Promise<unknown> = Promise.resolve()

  constructor(session: Session) {
    this.#session = session
  }

  /** Resolves when the page has had all input so far. */
  get delivered(): Promise<unknown> {
    return this.#last
  }

  /** Runs an editing command of the browser, through a key event without a key. */
  edit(command: string): void {
    this.#lastCommand = command
    this.#dispatch({ type: 'rawKeyDown', commands: [command] })
  }

  /** Replays input that the page had held back; resolves when the page has had it. */
  async repeat(held: HeldInput, zoomFactor: number): Promise<void> {
    if (held.type === 'key') this.#press(held)
    else if (held.type === 'lastEditCommand') this.edit(this.#lastCommand)
    else if (held.type === 'text') this.#follow(this.#session.send('Input.insertText', { text: held.text }))
    else this.#point({ ...held, x: held.x * zoomFactor, y: held.y * zoomFactor })
    await this.#last
  }

  #press(held: HeldKey): void {
    const text = textOf(held)
    const press = {
      key: held.key,
      code: held.code,
      windowsVirtualKeyCode: held.keyCode,
      // Windows reports AltGr as Ctrl with Alt, with which the browser would type nothing.
      modifiers: modifiersOf(held.altGraph ? { ...held, altKey: false, ctrlKey: false } : held),
      location: REPEATED_KEY_LOCATION,
    }
    this.#dispatch({ ...press, type: text ? 'keyDown' : 'rawKeyDown', text, autoRepeat: held.repeat })
    this.#dispatch({ ...press, type: 'keyUp' })
  }

  #point(held: HeldMouse): void {
    const { type, x, y, buttons, clickCount } = held
    const step = {
      type,
      x,
      y,
      buttons,
      clickCount,
      button: BUTTONS[held.button],
      modifiers: modifiersOf(held),
    }
    this.#follow(this.#session.send('Input.dispatchMouseEvent', { ...step, twist: REPEATED_MOUSE_TWIST }))
  }

  #dispatch(event: Protocol.Input.DispatchKeyEventRequest): void {
    this.#follow(this.#session.send('Input.dispatchKeyEvent', event))
  }

  #follow(sent: Promise<unknown>): void {
    this.#last = sent.catch(() => {})
  }
}

function textOf({ key, ctrlKey, altKey, metaKey, altGraph }: HeldKey): string {
  // On macOS, Option types characters.
  if (!altGraph && (ctrlKey || metaKey || (altKey && process.platform !== 'darwin'))) return ''
  if (key === 'Enter') return '\r'
  return [...key].length === 1 ? key : ''
}

const modifiersOf = ({ altKey, ctrlKey, metaKey, shiftKey }: HeldKey | HeldMouse): number =>
  (altKey ? 1 : 0) + (ctrlKey ? 2 : 0) + (metaKey ? 4 : 0) + (shiftKey ? 8 : 0)
