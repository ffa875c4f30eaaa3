import type { ApplicationState, WindowSnapshot } from '#common/applicationState/records'
import { log } from '../../utils/logger'
import { parseApplicationState } from '../records/codec'
import type { RecoveryRecord } from '../records/recoveryRecord'
import { rememberWindowContext } from '../records/workspaceRecents'
import type { ApplicationStateStore, RecoveryStore } from '../storage/stores'
import type { CloseGuard } from './closeGuard'
import type { DocumentRegistry } from './documentRegistry'

export interface CommitStores {
  readonly metadata: Pick<ApplicationStateStore, 'write'>
  readonly recovery: Pick<RecoveryStore, 'write' | 'remove' | 'keepElsewhere'>
}

/** The disk is full, gone or not writable, or the state file is one that must not be touched. */
export class StorageError extends Error {}

/**
 * Writes the working state to disk: first the unsaved text, in recovery records; then the state that refers to them;
 * last it deletes the records that are no longer needed. After a kill at any step, the next start finds everything.
 */
export class StateCommits {
  /** The last committed state with the changes since then. */
  state: ApplicationState
  /** What the file holds, as far as this run has written it. */
  #written: ApplicationState | null = null
  #lastStamp: number

  constructor(
    initial: ApplicationState,
    private readonly documents: DocumentRegistry,
    private readonly stores: CommitStores,
    private readonly now: () => number,
  ) {
    this.state = initial
    this.#lastStamp = initial.updatedAtMs
  }

  /** A strictly increasing time: the next start uses it to decide whether a record is newer than the state. */
  stamp(): number {
    this.#lastStamp = Math.max(this.now(), this.#lastStamp + 1)
    return this.#lastStamp
  }

  /** Makes `candidate` durable and then the working state. `ended` are the end markers of documents that it lacks. */
  async persist(
    candidate: ApplicationState,
    ended: readonly RecoveryRecord[] = [],
    guard?: CloseGuard,
  ): Promise<void> {
    guard?.check()
    const stamp = this.stamp()
    const records = this.#recordsToWrite(stamp, ended)
    await this.#write(records)
    const markers = records.filter((record) => record.status !== 'dirty')
    const state = this.#withRecentWorkspaces(candidate, stamp, markers.length > 0)
    guard?.check(' during recovery IO')
    if (state !== this.#written) await this.#writeState(state)
    guard?.check(' during metadata IO')
    const removed = await this.#remove(markers)
    guard?.check(' during recovery cleanup')

    this.adopt(state, ended)
    for (const marker of removed) this.documents.settle(marker)
  }

  /** Makes a state the working one, written or not. */
  adopt(state: ApplicationState, ended: readonly RecoveryRecord[]): void {
    this.state = state
    for (const { documentId } of ended) this.documents.discard(documentId)
  }

  /** An end marker takes the place of whatever else was to be written for its document. */
  #recordsToWrite(stamp: number, ended: readonly RecoveryRecord[]): readonly RecoveryRecord[] {
    const records = [...this.documents.pendingRecords(stamp), ...ended]
    return [...new Map(records.map((record) => [record.documentId, record])).values()]
  }

  /** One record that cannot be written does not keep the others from disk. */
  async #write(records: readonly RecoveryRecord[]): Promise<void> {
    const failures: unknown[] = []
    const { recovery } = this.stores
    for (const record of records) {
      const { documentId } = record
      const missing = this.documents.missingMarker(documentId, record.updatedAtMs)
      try {
        await recovery.write(record, missing !== null)
        if (record.status === 'dirty') this.documents.settle(record)
        await recovery.keepElsewhere(documentId, null)
      } catch (error) {
        failures.push(error)
        await recovery.keepElsewhere(documentId, missing)
      }
    }
    if (failures.length > 0) throw failures[0]
  }

  /** What the file holds is noted at once: if the commit is cancelled afterwards, the file has to be written again. */
  async #writeState(state: ApplicationState): Promise<void> {
    this.#written = null
    await this.stores.metadata.write(state)
    this.#written = state
  }

  /** The markers whose files are gone. The others are tried again by the next commit. */
  async #remove(markers: readonly RecoveryRecord[]): Promise<readonly RecoveryRecord[]> {
    const removed: RecoveryRecord[] = []
    for (const marker of markers) {
      try {
        await this.stores.recovery.remove(marker.ownerWindowId, marker.documentId)
        removed.push(marker)
      } catch (error) {
        log.warn('Recovery cleanup will be retried', error)
      }
    }
    return removed
  }

  /** The state to write, or what the file holds when that is the same in substance. */
  #withRecentWorkspaces(candidate: ApplicationState, stamp: number, isSettling: boolean): ApplicationState {
    const { session } = candidate
    const savedDocuments = this.documents.savedDocuments()
    const remember = (state: ApplicationState, window: WindowSnapshot) =>
      rememberWindowContext(state, window, { savedDocuments })

    const gone = this.state.session.windows.filter(
      ({ id }) => !session.windows.some((window) => window.id === id),
    )
    const background = session.windows.filter(({ id }) => id !== session.activeWindowId)
    const active = session.windows.filter(({ id }) => id === session.activeWindowId)
    let folded = [...gone, ...background, ...active].reduce(remember, candidate)
    const { lastWindow } = session
    if (lastWindow) {
      folded = remember({ ...folded, session: { ...session, activeWindowId: lastWindow.id } }, lastWindow)
    }

    const written = this.#written
    const isSame =
      written?.session === session &&
      written.recentWorkspaces === folded.recentWorkspaces &&
      written.lastActiveWorkspaceId === folded.lastActiveWorkspaceId &&
      written.recentEmptyWindowLayout === folded.recentEmptyWindowLayout
    // The next start ignores an end marker only when the state is at least as new.
    if (isSame && !isSettling) return written
    const revision = this.state.revision + 1
    return parseApplicationState({ ...folded, session, revision, updatedAtMs: stamp })
  }
}
