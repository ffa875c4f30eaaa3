import { PATIENCE_MS, SilentDiskError } from '../../filesystem'
import type { CommitStores } from '../checkpoints/stateCommits'

const LONGEST_PATIENCE_MS = 60_000

/**
 * Lets the session go on in memory while the disk of its stores does not respond. What takes too long counts as failed, and
 * until it has ended, whatever is asked next fails at once. It may still take effect: then the next write comes after it.
 */
export class PatientStores implements CommitStores {
  #isSilent = false
  #patience = PATIENCE_MS

  constructor(
    private readonly stores: CommitStores,
    private readonly onReturn: () => void,
  ) {}

  readonly metadata: CommitStores['metadata'] = {
    write: (state) => this.#inTime(() => this.stores.metadata.write(state)),
  }

  readonly recovery: CommitStores['recovery'] = {
    write: (record, isObsolete) => this.#inTime(() => this.stores.recovery.write(record, isObsolete)),
    remove: (windowId, documentId) => this.#inTime(() => this.stores.recovery.remove(windowId, documentId)),
    keepElsewhere: (documentId, marker) => this.stores.recovery.keepElsewhere(documentId, marker),
  }

  async #inTime(work: () => Promise<void>): Promise<void> {
    if (this.#isSilent) throw new SilentDiskError()
    const working = work()
    await new Promise<void>((resolve, reject) => {
      const timer = setTimeout(() => {
        this.#isSilent = true
        reject(new SilentDiskError())
      }, this.#patience)
      working.then(resolve, reject).finally(() => {
        clearTimeout(timer)
        if (!this.#isSilent) return
        this.#isSilent = false
        // A disk that is always slow would be written to without end.
        this.#patience = Math.min(this.#patience * 2, LONGEST_PATIENCE_MS)
        this.onReturn()
      })
    })
  }
}
