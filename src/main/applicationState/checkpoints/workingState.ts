import { isDeepStrictEqual } from 'node:util'
import type { CheckpointFailure, CheckpointResult } from '#common/applicationState/protocol'
import type { ApplicationState, SessionState, WindowSnapshot } from '#common/applicationState/records'
import { failureInWords } from '../../filesystem/failureWords'
import type { Silence } from '../../filesystem/silence'
import { t } from '../../i18n'
import { log } from '../../utils/logger'
import { idAmong } from '../records/codec'
import type { RecoveryRecord } from '../records/recoveryRecord'
import { unchanged } from '../records/unchanged'
import { ProtectedFileError } from '../storage/atomicJsonFile'
import { CheckpointContext, CloseGuard } from './closeGuard'
import { requireExplicitEnds } from './documentEnds'
import { DocumentRegistry } from './documentRegistry'
import { type CommitStores, StateCommits, StorageError } from './stateCommits'

export interface WindowContext {
  readonly contextToken: string
}

/**
 * The session in memory: its windows, their documents and page contexts, and the steps that make a change durable. Only
 * `CheckpointService` uses it, from the tasks of its queue.
 */
export class WorkingState {
  readonly documents = new DocumentRegistry()
  readonly commits: StateCommits
  /** The present context of each attached window. */
  readonly contexts = new Map<string, CheckpointContext>()
  /** The latest save of each document that is being saved. */
  readonly saves = new Map<string, { readonly ended: Promise<unknown>; readonly silence: Silence }>()
  /** Why the last write that failed did so. */
  #obstacle = ''

  constructor(
    initial: ApplicationState,
    stores: CommitStores,
    now: () => number,
    private readonly onWrite: (isWritten: boolean) => void,
  ) {
    this.commits = new StateCommits(initial, this.documents, stores, now)
  }

  getState(): ApplicationState {
    return this.commits.state
  }

  getWindow(id: string): WindowSnapshot | null {
    return this.getState().session.windows.find((window) => window.id === id) ?? null
  }

  /** A save whose disk does not respond keeps nothing from going on. */
  hasPendingSave(documentId: string): boolean {
    return this.saves.get(documentId)?.silence.hasBegun === false
  }

  setWindow(window: WindowSnapshot): void {
    const { windows } = this.getState().session
    if (windows.includes(window)) return
    this.setSession({ windows: windows.map((known) => (known.id === window.id ? window : known)) })
  }

  setSession(changes: Partial<SessionState>): void {
    const state = this.getState()
    this.commits.state = { ...state, session: { ...state.session, ...changes } }
  }

  listsDocument(windowId: string, documentId: string): boolean {
    return this.getWindow(windowId)?.documents.some(({ id }) => id === documentId) ?? false
  }

  /** Writes a changed working state. When that fails the change stays, and the next commit of any window writes it. */
  async persist(windowId: string): Promise<CheckpointResult> {
    if (await this.write()) return this.persisted(windowId)
    return { status: 'failed', reason: 'storage-unavailable', obstacle: this.#obstacle }
  }

  async write(): Promise<boolean> {
    try {
      await this.commits.persist(this.getState())
      this.onWrite(true)
      return true
    } catch (error) {
      log.warn('Session state was not written', error)
      this.#obstacle = obstacleInWords(error)
      this.onWrite(false)
      return false
    }
  }

  /** The same, after the registry's documents of a window changed. */
  persistDocuments(windowId: string): Promise<CheckpointResult> {
    const window = this.getWindow(windowId)
    if (!window) throw new Error('Unknown window')
    const open = new Map(this.documents.ownedDocuments(windowId).map((document) => [document.id, document]))
    const kept = window.documents.flatMap(({ id }) => open.get(id) ?? [])
    const documents = unchanged(window.documents, [...new Set([...kept, ...open.values()])])
    if (documents !== window.documents) {
      const activeDocumentId = idAmong(documents, window.activeDocumentId)
      this.setWindow({ ...window, documents, activeDocumentId, updatedAtMs: this.commits.stamp() })
    }
    return this.persist(windowId)
  }

  persisted(windowId: string): CheckpointResult {
    const documents = this.getWindow(windowId)?.documents ?? []
    return { status: 'persisted', receipt: { metadataRevision: this.getState().revision, documents } }
  }

  guard(windows: readonly Pick<WindowSnapshot, 'id' | 'documents'>[]): CloseGuard {
    return new CloseGuard(windows, this.contexts, (id) => this.hasPendingSave(id))
  }

  /**
   * Commits the end of documents and windows, unless something newer arrives for them before it is written: then it
   * throws. It also throws when a required write fails. Resolves to whether it was written.
   */
  async commitEnds(
    candidate: ApplicationState,
    ended: readonly RecoveryRecord[],
    guard: CloseGuard,
    mustBeWritten: boolean,
  ): Promise<boolean> {
    const before = this.getState()
    this.requireExplicitEnds(candidate, ended)
    try {
      await this.commits.persist(candidate, ended, guard)
    } catch (error) {
      if (!mustBeWritten && guard.holds) {
        log.warn('Session state was not written', error)
        this.commits.adopt(candidate, ended)
        this.renewContexts(before)
        return false
      }
      // An end marker may be on disk in place of a text that stays open: the text goes back at once.
      for (const { documentId } of ended) this.documents.requireRecoveryWrite(documentId)
      await this.write()
      guard.check()
      throw new StorageError('Session state was not written', { cause: error })
    }
    this.renewContexts(before)
    return true
  }

  requireExplicitEnds(candidate: ApplicationState, ended: readonly RecoveryRecord[] = []): void {
    const endedIds = new Set(ended.map(({ documentId }) => documentId))
    requireExplicitEnds(this.getState(), candidate, endedIds, (id) => this.hasPendingSave(id))
  }

  /** A window that left the session has no context any more; one whose folders changed needs a new one. */
  renewContexts(before: ApplicationState): void {
    const { session } = this.getState()
    for (const windowId of this.contexts.keys()) {
      const window = this.getWindow(windowId)
      if (!window || session.lifecycle === 'closed') {
        this.documents.releaseWindow(windowId)
        this.contexts.delete(windowId)
        continue
      }
      const previous = before.session.windows.find(({ id }) => id === windowId)
      const isSame =
        before.session.id === session.id && isDeepStrictEqual(previous?.workspace, window.workspace)
      if (!isSame) this.rotateContext(windowId)
    }
  }

  rotateContext(windowId: string): WindowContext {
    const context = new CheckpointContext()
    this.contexts.set(windowId, context)
    return { contextToken: context.token }
  }
}

function obstacleInWords(error: unknown): string {
  const reason = failureInWords(error)
  const isOfFile = error instanceof ProtectedFileError && error.reason !== 'unreadable'
  if (isOfFile) return t('session.fileUnreadable', { path: error.pathname, reason })
  return `${t('session.settingsNotWritten')} ${reason}`
}

export function failed(reason: CheckpointFailure): CheckpointResult {
  return { status: 'failed', reason }
}
