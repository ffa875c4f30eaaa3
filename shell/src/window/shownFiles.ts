import { setTimeout as wait } from 'node:timers/promises'
import { SerialQueue } from '@quirelle/primitives'
import type { Session } from '../browser/protocol'
import { onDisk } from '../diskTasks'

/** So many bytes may be on their way to a page before it is asked whether it still answers. */
const BYTES_AT_ONCE = 1_000_000
/** In milliseconds. */
const LONGEST_WAIT = 3000

/**
 * Lets a page have the pictures and other files that its document names. The browser reads files one after another: at a
 * pipe it would wait for good, and everything that the page itself still has to load would wait behind many large ones.
 */
export class ShownFiles {
  readonly #session: Session
  readonly #turns = new SerialQueue()
  #bytes = 0

  constructor(session: Session) {
    this.#session = session
  }

  async request(requestId: string, address: string): Promise<void> {
    await this.#turns.run(async () => {
      const size = await onDisk()
        .shownSize(address)
        .catch(() => 0)
      if (size === 0) {
        this.#session.post('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
        return
      }
      this.#session.post('Fetch.continueRequest', { requestId })
      this.#bytes += size
      if (this.#bytes < BYTES_AT_ONCE) return
      this.#bytes = 0
      const answer = this.#session.send('Runtime.evaluate', { expression: '0' }).catch(() => {})
      await Promise.race([answer, wait(LONGEST_WAIT, undefined, { ref: false })])
    })
  }
}
