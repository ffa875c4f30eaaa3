type Listener<Values extends unknown[]> = (...values: Values) => void

/** Named events with typed arguments. `Events` maps each name to the list of its arguments. */
export class TypedEmitter<Events extends { [Name in keyof Events]: unknown[] }> {
  #listeners: { [Name in keyof Events]?: readonly Listener<Events[Name]>[] } = {}

  /** Returns the function that ends exactly this subscription. */
  on<Name extends keyof Events>(event: Name, listener: Listener<Events[Name]>): () => void {
    const subscribed: Listener<Events[Name]> = (...values) => listener(...values)
    this.#listeners[event] = [...(this.#listeners[event] ?? []), subscribed]
    return () => {
      this.#listeners[event] = this.#listeners[event]?.filter((other) => other !== subscribed)
    }
  }

  /** Calls every listener in the order of subscription, at once. The first error is thrown after the last one. */
  emit<Name extends keyof Events>(event: Name, ...values: Events[Name]): void {
    const errors: unknown[] = []
    for (const listener of this.#listeners[event] ?? []) {
      try {
        listener(...values)
      } catch (error) {
        errors.push(error)
      }
    }
    if (errors.length > 0) throw errors[0]
  }

  removeAllListeners(): void {
    this.#listeners = {}
  }
}
