import { TypedEmitter } from '@quirelle/primitives'

/** The messages of the main side. Some listeners load late: what comes before the first one of a name waits for it. */
export class Inbox {
  readonly #listeners = new TypedEmitter<Record<string, unknown[]>>((error) => reportError(error))
  readonly #waiting = new Map<string, unknown[][]>()
  readonly #heardNames = new Set<string>()

  on(name: string, listener: (...values: unknown[]) => void): () => void {
    const end = this.#listeners.on(name, listener)
    // Not at once: a listener may need the returned function when the first message comes.
    queueMicrotask(() => this.#deliver(name))
    return end
  }

  receive(name: string, values: unknown[]): void {
    if (this.#heardNames.has(name)) this.#listeners.emit(name, ...values)
    else this.#waiting.set(name, [...(this.#waiting.get(name) ?? []), values])
  }

  #deliver(name: string): void {
    this.#heardNames.add(name)
    const waiting = this.#waiting.get(name) ?? []
    this.#waiting.delete(name)
    for (const values of waiting) this.#listeners.emit(name, ...values)
  }
}
