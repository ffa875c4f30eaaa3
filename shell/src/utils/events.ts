import type { Refusable } from '../desktop'

/**
 * The error handler of the shell's emitters. What a listener throws is an unexpected error of the application, and must
 * not stop the shell's own work.
 */
export function throwLater(error: unknown): void {
  process.nextTick(() => {
    throw error
  })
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
