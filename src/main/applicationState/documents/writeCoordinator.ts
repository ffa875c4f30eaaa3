import { SerialQueue } from '@quirelle/primitives'
import { Silence } from '../../filesystem/silence'

interface WriteState {
  readOnly: boolean
  /** Moves that are under way. */
  barriers: number
  /** Settles when those that have begun so far have ended. */
  moved: Promise<unknown>
  /** Changes with every decision about writing; a write accepted before such a decision is dropped. */
  epoch: number
  readonly queue: SerialQueue
}

/**
 * Decides whether a document may still be written. A save takes the epoch before it asks the user anything, and writes
 * only if nothing was decided since. Documents are keyed by the page that has them.
 */
export class DocumentWriteCoordinator {
  readonly #states = new Map<number, Map<string, WriteState>>()

  /** The present epoch; null when the document must not be written. */
  capture(owner: number, documentId: string): number | null {
    const state = this.#state(owner, documentId)
    return isWritable(state) ? state.epoch : null
  }

  /** Resolves when every write accepted before has ended: a document in reading mode is not written any more. */
  async setReadOnly(owner: number, documentId: string, readOnly: boolean): Promise<void> {
    const state = this.#state(owner, documentId)
    state.readOnly = readOnly
    state.epoch += 1
    await state.queue.settled()
  }

  /** Runs `operation` while none of the documents is written. */
  withBlockedWrites<T>(
    owner: number,
    documentIds: readonly string[],
    operation: () => Promise<T>,
  ): Promise<T> {
    const states = [...new Set(documentIds)].map((id) => this.#state(owner, id))
    const result = this.#runBlocked(states, operation)
    for (const state of states) state.moved = Promise.allSettled([state.moved, result])
    return result
  }

  /** Resolves when the document is not being moved: where it will be saved is known again. */
  async moved(owner: number, documentId: string): Promise<void> {
    await this.#state(owner, documentId).moved
  }

  async #runBlocked<T>(states: readonly WriteState[], operation: () => Promise<T>): Promise<T> {
    for (const state of states) {
      state.barriers += 1
      state.epoch += 1
    }
    try {
      await Promise.all(states.map((state) => state.queue.settled()))
      return await operation()
    } finally {
      for (const state of states) state.barriers -= 1
    }
  }

  /**
   * Runs `write` after the document's earlier ones; resolves to nothing when it was dropped. Nobody waits for it once its
   * disk has fallen silent.
   */
  async write<T>(
    owner: number,
    documentId: string,
    epoch: number,
    write: () => Promise<T>,
    silence = new Silence(),
  ): Promise<T | undefined> {
    const state = this.#state(owner, documentId)
    const { running } = await state.queue.run(async () => {
      if (!isWritable(state) || state.epoch !== epoch) return {}
      const running = write()
      await silence.orEndOf(running)
      return { running }
    })
    return running
  }

  /** The document is gone from its page: nothing writes it any more. */
  forget(owner: number, documentId: string): void {
    const state = this.#state(owner, documentId)
    state.readOnly = true
    state.epoch += 1
  }

  clearOwner(owner: number): void {
    this.#states.delete(owner)
  }

  #state(owner: number, documentId: string): WriteState {
    const documents = this.#states.get(owner) ?? new Map<string, WriteState>()
    this.#states.set(owner, documents)
    const state = documents.get(documentId) ?? {
      readOnly: false,
      barriers: 0,
      moved: Promise.resolve(),
      epoch: 0,
      queue: new SerialQueue(),
    }
    documents.set(documentId, state)
    return state
  }
}

function isWritable({ readOnly, barriers }: WriteState): boolean {
  return !readOnly && barriers === 0
}

export const documentWrites = new DocumentWriteCoordinator()
