import type { Protocol } from 'devtools-protocol'
import type { Session } from '../browser/protocol'
import { type HeldKey, REPEATED_KEY_LOCATION } from '../transport/pageReports'

/** Key presses that the main side makes in a page. They arrive in the order in which they were made. */
export class PageInput {
  readonly #session: Session
  #last: Promise<unknown> = Promise.resolve()

  constructor(session: Session) {
    this.#session = session
  }

  /** Runs an editing command of the browser, by a press of no key at all. */
  edit(command: string): void {
    this.#dispatch({ type: 'rawKeyDown', commands: [command] })
  }

  /** Presses a key that the page had held back, if any; resolves when the page has had all input so far. */
  async press(held: HeldKey | null): Promise<void> {
    if (held) {
      const text = textOf(held)
      const press = {
        key: held.key,
        code: held.code,
        windowsVirtualKeyCode: held.keyCode,
        modifiers: modifiersOf(held),
        location: REPEATED_KEY_LOCATION,
      }
      this.#dispatch({ ...press, type: text ? 'keyDown' : 'rawKeyDown', text, autoRepeat: held.repeat })
      this.#dispatch({ ...press, type: 'keyUp' })
    }
    await this.#last
  }

  #dispatch(event: Protocol.Input.DispatchKeyEventRequest): void {
    this.#last = this.#session.send('Input.dispatchKeyEvent', event).catch(() => {})
  }
}

function textOf({ key, ctrlKey, altKey, metaKey, altGraph }: HeldKey): string {
  // On macOS, Option types characters.
  if (!altGraph && (ctrlKey || metaKey || (altKey && process.platform !== 'darwin'))) return ''
  if (key === 'Enter') return '\r'
  return [...key].length === 1 ? key : ''
}

/** Windows reports AltGr as Ctrl with Alt, with which the browser would type nothing. */
const modifiersOf = ({ altKey, ctrlKey, metaKey, shiftKey, altGraph }: HeldKey): number =>
  (altGraph ? 0 : (altKey ? 1 : 0) + (ctrlKey ? 2 : 0)) + (metaKey ? 4 : 0) + (shiftKey ? 8 : 0)
