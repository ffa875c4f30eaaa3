import { type HeldInput, isMouse, LONGEST_HOLD } from '../transport/heldInput'

/** Only the browser can make a press that types or moves the caret, so the main side repeats what has waited. */
interface MainSide {
  /** Resolves when the page has had the input. */
  repeat(input: HeldInput): Promise<unknown>
  /** Resolves when page and main process have had each other's messages so far: these may begin further holds. */
  catchUp(): Promise<unknown>
}

/**
 * Keeps input in its order. While something that earlier input began is under way, keys, clicks and text wait here, and
 * then go one by one to whatever has the keyboard.
 */
export class HeldKeys {
  /** No input is held until it is connected. */
  #main: MainSide | null = null
  /** Nothing is replayed during a composition: that would end it. */
  composition: { follow(event: Event): void; end(): void } | null = null
  #waiting: HeldInput[] = []
  /** For each hold, how many menus and dialogs may be open before it is suspended. */
  readonly #holds = new Map<unknown, number>()
  #openFrames = 0
  #isBehind = false
  #isReleasing = false
  #repeating: HeldInput | null = null
  #askedAt = 0
  #limit: number | undefined

  connect(main: MainSide): void {
    this.#main = main
  }

  /** True while new input has to wait. If the main process hangs, it passes only when nothing is waiting before it. */
  get isHolding(): boolean {
    if (this.composition || this.#waiting.length > 0 || this.#repeating) return true
    if (this.#isReleasing) return performance.now() - this.#askedAt < LONGEST_HOLD
    return this.#main !== null && this.#countingHolds().length > 0
  }

  /** The input that the main side is replaying. */
  get repeating(): HeldInput | null {
    return this.#repeating
  }

  /** The hold is suspended while a menu or dialog is open: its work may be waiting for the user's choice. */
  begin(hold: unknown): void {
    this.#holds.set(hold, 0)
    this.#goOn()
  }

  end(hold: unknown): void {
    if (this.#holds.delete(hold)) this.#goOn()
  }

  /** For the work of the menu or dialog that has the keyboard. It is suspended while a further one is open. */
  holdInFrame(work: Promise<unknown>): void {
    this.#holds.set(work, this.#openFrames)
    const end = () => this.end(work)
    work.then(end, end)
    this.#goOn()
  }

  /** What was chosen in a menu or dialog that has closed acts before the next key. */
  framesChanged(openFrames: number): void {
    const hasOpened = openFrames > this.#openFrames
    this.#openFrames = openFrames
    // A click that was aimed at the page must not press a button that nobody has seen.
    if (hasOpened) this.#waiting = this.#waiting.filter((input) => !isMouse(input))
    if (!hasOpened || this.#waiting.length > 0) this.#goOn()
  }

  add(input: HeldInput): void {
    const last = this.#waiting.at(-1)
    // A key that is held down must not go on acting long after it was let go.
    if (input.type === 'key' && input.repeat && last?.type === 'key' && last.code === input.code) return
    if (input.type === 'mouseMoved' && last?.type === 'mouseMoved') this.#waiting.pop()
    this.#waiting.push(input)
  }

  /** Removes the waiting input and returns it for another window, without clicks: they would mean nothing there. */
  takeTyped(): HeldInput[] {
    return this.#waiting.splice(0).filter((input) => !isMouse(input))
  }

  /** Takes over what was typed in another window before this one had the focus. */
  putFirst(typed: readonly HeldInput[]): void {
    this.#waiting.unshift(...typed)
    this.#goOn()
  }

  endComposition(text: string): void {
    this.composition = null
    if (text) this.add({ type: 'text', text })
    this.#goOn()
  }

  #countingHolds(): unknown[] {
    return [...this.#holds].filter(([, frames]) => frames >= this.#openFrames).map(([hold]) => hold)
  }

  #goOn(): void {
    this.#isBehind = true
    clearTimeout(this.#limit)
    if (this.#countingHolds().length === 0) void this.#release()
    else this.#limit = window.setTimeout(() => this.#giveUp(), LONGEST_HOLD)
  }

  #giveUp(): void {
    for (const hold of this.#countingHolds()) this.end(hold)
  }

  async #release(): Promise<void> {
    const main = this.#main
    if (!main || this.#isReleasing) return
    this.#isReleasing = true
    while (this.#countingHolds().length === 0 && (this.#isBehind || this.#waiting.length > 0)) {
      if (this.composition) break
      const input = this.#isBehind ? null : (this.#waiting.shift() ?? null)
      this.#isBehind = false
      this.#repeating = input
      this.#askedAt = performance.now()
      await (input ? main.repeat(input) : main.catchUp()).catch(() => {})
    }
    this.#repeating = null
    this.#isReleasing = false
  }
}

/** The overlay's instance: it receives every event first, also those of its menus and dialogs. */
export const heldKeys = new HeldKeys()
