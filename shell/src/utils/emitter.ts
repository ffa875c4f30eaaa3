import type { Refusable, Unsubscribe } from '../desktop'

type Listener<Values extends readonly unknown[]> = (...values: Values) => void

/** Holds the listeners of events. `Events` maps each event's name to what its listeners receive. */
export class Emitter<Events extends { [Name in keyof Events]: readonly unknown[] }> {
  readonly #listeners: { [Name in keyof Events]?: Set<Listener<Events[Name]>> } = {}

  on<Name extends keyof Events>(event: Name, listener: Listener<Events[Name]>): Unsubscribe {
    // Each subscription counts by itself, also when the same function is given twice.
    const own: Listener<Events[Name]> = (...values) => listener(...values)
    const listeners = this.#listeners[event] ?? new Set()
    this.#listeners[event] = listeners.add(own)
    return () => listeners.delete(own)
  }

  once<Name extends keyof Events>(event: Name, listener: Listener<Events[Name]>): Unsubscribe {
    const unsubscribe = this.on(event, (...values) => {
      unsubscribe()
      listener(...values)
    })
    return unsubscribe
  }

  hears(event: keyof Events): boolean {
    return (this.#listeners[event]?.size ?? 0) > 0
  }

  emit<Name extends keyof Events>(event: Name, ...values: Events[Name]): void {
    for (const listener of [...(this.#listeners[event] ?? [])]) runListener(() => listener(...values))
  }
}

/**
 * Runs a listener of the application. What it throws is an unexpected error of the application, and must not stop the
 * listeners after it or the shell's own work.
 */
export function runListener(listener: () => void): void {
  try {
    listener()
  } catch (error) {
    process.nextTick(() => {
      throw error
    })
  }
}

export class RefusableRequest implements Refusable {
  #refused = false

  get refused(): boolean {
    return this.#refused
  }

  refuse(): void {
    this.#refused = true
  }
}
