import { requests } from '../../diskProgram/requests'
import { type WatchEvent, watchRequests } from '../../diskProgram/watches'

/** Stands in for `DiskProcess` where a test has to reach into what that one does. */
export class DiskProcess {
  readonly started = Promise.resolve()
  readonly hasEnded = false
  readonly #handlers: Readonly<Record<string, unknown>>

  constructor(_: readonly string[], listener?: { onEvent(watch: number, event: WatchEvent): void }) {
    this.#handlers = {
      ...requests,
      ...watchRequests((watch, event) => listener?.onEvent(watch, event)),
    }
  }

  async call(name: string, values: readonly unknown[]): Promise<unknown> {
    return Reflect.apply(this.#handlers[name] as () => unknown, undefined, values)
  }

  isTaken(): boolean {
    return false
  }

  kill(): void {}
}
