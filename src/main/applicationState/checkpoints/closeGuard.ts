import type { CheckpointResult, WindowCheckpointRequest } from '#common/applicationState/protocol'
import type { WindowSnapshot } from '#common/applicationState/records'
import { createStateId } from '../records/identity'

/** One life of a window's page in the session. A new life gets a new context; this one is then void. */
export class CheckpointContext {
  readonly token = createStateId()
  /** The last checkpoint that was taken in, and its result. */
  accepted: { readonly request: WindowCheckpointRequest; readonly result: CheckpointResult } | null = null
  /** Checkpoints that have arrived and wait for their turn, or are at work. */
  pendingCheckpoints = 0
}

/**
 * How often a close is tried when its window changes meanwhile. The change may be as harmless as scrolling that has not
 * come to rest.
 */
export const COMMIT_ATTEMPTS = 3

/** Something changed a window after the user had decided to close it, or some of its documents. */
export class StaleCloseError extends Error {}

/**
 * Watches, from the user's decision until it is carried out, that nothing newer arrives for the windows concerned. What
 * it looks at changes outside the service's queue: that is how a commit under way learns of a checkpoint behind it.
 */
export class CloseGuard {
  readonly #contexts: readonly (readonly [string, CheckpointContext | undefined])[]
  readonly #documentIds: readonly string[]

  constructor(
    windows: readonly Pick<WindowSnapshot, 'id' | 'documents'>[],
    private readonly contexts: ReadonlyMap<string, CheckpointContext>,
    private readonly hasPendingSave: (documentId: string) => boolean,
  ) {
    this.#contexts = windows.map(({ id }) => [id, contexts.get(id)])
    this.#documentIds = windows.flatMap(({ documents }) => documents.map(({ id }) => id))
  }

  get holds(): boolean {
    return (
      this.#contexts.every(
        ([id, context]) => context?.pendingCheckpoints === 0 && this.contexts.get(id) === context,
      ) && !this.#documentIds.some(this.hasPendingSave)
    )
  }

  /** Throws when it holds no longer. `step` is what was done last. */
  check(step = ''): void {
    if (!this.holds) throw new StaleCloseError(`Close preparation changed${step}`)
  }
}
