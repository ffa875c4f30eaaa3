/** Ids of windows, the one that was used last at the end. */
export class WindowActivityList {
  #ids: readonly number[] = []

  getNewest(): number | null {
    return this.#ids.at(-1) ?? null
  }

  getSecondNewest(): number | null {
    return this.#ids.at(-2) ?? null
  }

  setNewest(id: number): void {
    this.delete(id)
    this.#ids = [...this.#ids, id]
  }

  delete(id: number): void {
    this.#ids = this.#ids.filter((other) => other !== id)
  }
}
