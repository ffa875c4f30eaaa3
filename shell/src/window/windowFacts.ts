import type { WindowState } from './nativeWindow'

/** So long a wish counts as fulfilled, in milliseconds, while the window system still tells of the time before it. */
const PATIENCE = 1000

/**
 * What is known of a window's state. What the application has asked for counts at once; what the window system then
 * reports is the truth, also when it has refused the wish.
 */
export class WindowFacts {
  #observed: WindowState
  readonly #wishes = new Map<keyof WindowState, { readonly value: unknown; readonly until: number }>()

  constructor(first: WindowState) {
    this.#observed = first
  }

  get<Name extends keyof WindowState>(name: Name): WindowState[Name] {
    const wish = this.#wishes.get(name)
    if (!wish || wish.until < performance.now()) return this.#observed[name]
    return wish.value as WindowState[Name]
  }

  /** Before the window is there, a wish simply is its state. */
  settle(change: Partial<WindowState>): void {
    this.#observed = { ...this.#observed, ...change }
  }

  wish(change: Partial<WindowState>): void {
    const until = performance.now() + PATIENCE
    for (const [name, value] of Object.entries(change)) {
      this.#wishes.set(name as keyof WindowState, { value, until })
    }
  }

  /** Takes in a report and returns what was known of the window before it. */
  observe(state: WindowState): WindowState {
    const before = this.#observed
    this.#observed = state
    for (const [name, { value }] of this.#wishes) {
      if (JSON.stringify(value) === JSON.stringify(state[name])) this.#wishes.delete(name)
    }
    return before
  }
}
