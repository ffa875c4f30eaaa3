/** Runs tasks one after another, in the order in which they came. One that fails does not stop the next. */
export class SerialQueue {
  #tail: Promise<unknown> = Promise.resolve()

  run<T>(task: () => T | Promise<T>): Promise<T> {
    const result = this.#tail.then(task)
    this.#tail = result.catch(() => {})
    return result
  }

  /** Resolves when the tasks that have come so far are over, however they end. */
  async settled(): Promise<void> {
    await this.#tail
  }
}
