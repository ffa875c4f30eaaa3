/** Tags, references, words of selectors, escapes: no picture that people draw has so many of them together. */
const MOST_STEPS = 3_000_000

/** Counts down while a picture is read, with all drawings that stand in it. Whoever made it decides nothing about the time. */
export class ReadingBudget {
  #left = MOST_STEPS

  spend(steps: number): void {
    this.#left -= steps
    if (this.#left < 0) throw new Error('The picture takes too long to read')
  }
}
