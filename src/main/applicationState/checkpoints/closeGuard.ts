import type { CheckpointResult, WindowCheckpointRequest } from '#common/applicationState/protocol'
import type { WindowSnapshot } from '#common/applicationState/records'
import { createStateId } from '../records/identity'

/** One load of a window's page in the session. A reload gets a new context, which invalidates this one. */
export class CheckpointContext {
  readonly token = createStateId()
  /** The last checkpoint that was applied, and its result. */
  accepted: { readonly request: WindowCheckpointRequest; readonly result: CheckpointResult } | null = null
  /** Checkpoints that have arrived and wait for their turn, or are being applied. */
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
 * Checks, from the user's decision to close until it is carried out, that no newer checkpoint arrives for those
 * windows. The state that it reads changes outside the service's queue, so a running commit sees a checkpoint that is
 * queued behind it.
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

  /** Throws when the decision no longer holds. `step` is what was done last. */
  check(step = ''): void {
    if (!this.holds) throw new StaleCloseError(`Close preparation changed${step}`)
  }
}
