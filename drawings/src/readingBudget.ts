/** Each tag, reference, escape and word of a selector costs one step. No picture that people draw has so many of them. */
const MOST_STEPS = 3_000_000

/** Counts down while a picture is read with all drawings that are embedded in it, so that none takes as long as it likes. */
export class ReadingBudget {
  #left = MOST_STEPS

  spend(steps: number): void {
    this.#left -= steps
    if (this.#left < 0) throw new Error('The picture takes too long to read')
  }
}
