type Listener<Values extends readonly unknown[]> = (...values: Values) => void

interface Subscription<Values extends readonly unknown[]> {
  readonly listener: Listener<Values>
  readonly once: boolean
}

/** Named events with typed arguments. `Events` maps each name to the list of its arguments. */
export class TypedEmitter<Events extends { [Name in keyof Events]: readonly unknown[] }> {
  /** The lists are replaced, never changed, so a listener may subscribe and unsubscribe during an `emit`. */
  #subscriptions: { [Name in keyof Events]?: readonly Subscription<Events[Name]>[] } = Object.create(null)
  readonly #onError: ((error: unknown) => void) | undefined

  /** `onError` receives what listeners throw. Without it, `emit` throws the first error after the last listener. */
  constructor(onError?: (error: unknown) => void) {
    this.#onError = onError
  }

  /** Returns the function that ends exactly this subscription. */
  on<Name extends keyof Events>(event: Name, listener: Listener<Events[Name]>): () => void {
    return this.#add(event, { listener, once: false })
  }

  once<Name extends keyof Events>(event: Name, listener: Listener<Events[Name]>): () => void {
    return this.#add(event, { listener, once: true })
  }

  /** Ends the first subscription of that listener. */
  off<Name extends keyof Events>(event: Name, listener: Listener<Events[Name]>): void {
    const subscription = this.#subscriptions[event]?.find((known) => known.listener === listener)
    if (subscription) this.#remove(event, subscription)
  }

  hasListeners(event: keyof Events): boolean {
    return (this.#subscriptions[event]?.length ?? 0) > 0
  }

  /** Calls the listeners at once, in the order of subscription. One that throws does not stop the next. */
  emit<Name extends keyof Events>(event: Name, ...values: Events[Name]): void {
    const errors: unknown[] = []
    for (const subscription of this.#subscriptions[event] ?? []) {
      const { listener, once } = subscription
      if (once) this.#remove(event, subscription)
      try {
        listener(...values)
      } catch (error) {
        if (this.#onError) this.#onError(error)
        else errors.push(error)
      }
    }
    if (errors.length > 0) throw errors[0]
  }

  unsubscribeAll(): void {
    this.#subscriptions = Object.create(null)
  }

  #add<Name extends keyof Events>(event: Name, subscription: Subscription<Events[Name]>): () => void {
    this.#subscriptions[event] = [...(this.#subscriptions[event] ?? []), subscription]
    return () => this.#remove(event, subscription)
  }

  #remove<Name extends keyof Events>(event: Name, subscription: Subscription<Events[Name]>): void {
    this.#subscriptions[event] = this.#subscriptions[event]?.filter((other) => other !== subscription)
  }
}
