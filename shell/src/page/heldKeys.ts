import { type HeldKey, REPEATED_KEY_LOCATION } from '../transport/pageReports'

const MODIFIERS = /^(Shift|Control|Alt|AltGraph|Meta|CapsLock|NumLock|Dead)$/

/**
 * Keeps key presses in their order. While something that an earlier key began is under way, later ones wait here. Only the
 * browser can make a press that types and moves the caret, so the main side presses them again, one by one.
 */
export class HeldKeys {
  readonly #press: (key: HeldKey | null) => Promise<unknown>
  readonly #waiting: HeldKey[] = []
  #holds = 0
  #isReleasing = false

  /** `press` resolves when the page has had the key, and all input that the main side sent before it. */
  constructor(press: (key: HeldKey | null) => Promise<unknown>) {
    this.#press = press
  }

  holdUntil(work: Promise<unknown>): void {
    this.#holds++
    const end = (): void => {
      this.#holds--
      void this.#release()
    }
    work.then(end, end)
  }

  /** True when the key has to wait. */
  take(event: KeyboardEvent): boolean {
    const { key, code, keyCode, ctrlKey, altKey, shiftKey, metaKey, repeat, location } = event
    if (this.#holds === 0 && !this.#isReleasing) return false
    if (!event.isTrusted || MODIFIERS.test(key) || location === REPEATED_KEY_LOCATION) return false
    event.preventDefault()
    event.stopImmediatePropagation()
    // A key that is held down must not go on acting long after it was let go.
    if (repeat && this.#waiting.at(-1)?.code === code) return true
    const altGraph = event.getModifierState('AltGraph')
    this.#waiting.push({ key, code, keyCode, ctrlKey, altKey, shiftKey, metaKey, repeat, altGraph })
    return true
  }

  async #release(): Promise<void> {
    if (this.#isReleasing || this.#holds > 0) return
    this.#isReleasing = true
    try {
      // The last turn, without a key, waits for a paste or a cut that is still on its way.
      for (let isLast = false; this.#holds === 0 && (!isLast || this.#waiting.length > 0); ) {
        const key = this.#waiting.shift() ?? null
        isLast = key === null
        await this.#press(key)
      }
    } finally {
      this.#isReleasing = false
    }
  }
}
