/** Begins when a disk has not responded for some seconds. Whoever can goes on without it. */
export class Silence {
  #hasBegun = false
  #begin: () => void = () => {}
  readonly begun = new Promise<void>((resolve) => {
    this.#begin = resolve
  })

  get hasBegun(): boolean {
    return this.#hasBegun
  }

  readonly begin = (): void => {
    this.#hasBegun = true
    this.#begin()
  }

  /** Settles with the work, or as soon as the silence begins. */
  async orEndOf(work: Promise<unknown>): Promise<void> {
    await Promise.race([
      this.begun,
      work.then(
        () => {},
        () => {},
      ),
    ])
  }
}
