import type { WindowState } from './nativeWindow'

/** For this long, in milliseconds, a requested state wins over reports, which may date from before the request. */
const TIMEOUT = 1000

/**
 * The known state of a window. A change that the application requests counts at once; what the window system reports
 * afterwards wins, also when it refused the change.
 */
export class WindowFacts {
  #observed: WindowState
  readonly #requested = new Map<keyof WindowState, { readonly value: unknown; readonly until: number }>()

  constructor(first: WindowState) {
    this.#observed = first
  }

  get<Name extends keyof WindowState>(name: Name): WindowState[Name] {
    const requested = this.#requested.get(name)
    if (!requested || requested.until < performance.now()) return this.#observed[name]
    return requested.value as WindowState[Name]
  }

  /** Before the window exists, the requested state is its state. */
  settle(change: Partial<WindowState>): void {
    this.#observed = { ...this.#observed, ...change }
  }

  request(change: Partial<WindowState>): void {
    const until = performance.now() + TIMEOUT
    for (const [name, value] of Object.entries(change)) {
      this.#requested.set(name as keyof WindowState, { value, until })
    }
  }

  /** From now on the reports count, whatever was requested. */
  release(name: keyof WindowState): void {
    this.#requested.delete(name)
  }

  /** Takes in a report and returns what was known of the window before it. */
  observe(state: WindowState): WindowState {
    const before = this.#observed
    this.#observed = state
    for (const [name, { value }] of this.#requested) {
      if (JSON.stringify(value) === JSON.stringify(state[name])) this.#requested.delete(name)
    }
    return before
  }
}
