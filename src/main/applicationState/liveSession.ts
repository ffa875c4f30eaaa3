import { isDeepStrictEqual } from 'node:util'
import type { CheckpointFailure, CheckpointResult } from '../../common/applicationState/protocol'
import type { ApplicationState, SessionState, WindowSnapshot } from '../../common/applicationState/records'
import { log } from '../utils/logger'
import { CheckpointContext, CloseGuard } from './closeGuard'
import { idAmong } from './codec'
import { requireExplicitEnds } from './documentEnds'
import { DocumentRegistry } from './documentRegistry'
import type { RecoveryRecord } from './recoveryRecord'
import { type CommitStores, StateCommits, StorageError } from './stateCommits'
import { unchanged } from './unchanged'

export interface WindowContext {
  readonly contextToken: string
}

/** The running session: its windows, their documents and pages, and how a change of them becomes durable. */
export class LiveSession {
  protected readonly documents = new DocumentRegistry()
  protected readonly commits: StateCommits
  /** The present context of each attached window. */
  protected readonly contexts = new Map<string, CheckpointContext>()
  /** The latest save of each document that is being saved. */
  protected readonly saves = new Map<string, Promise<unknown>>()

  constructor(initial: ApplicationState, stores: CommitStores, now: () => number = Date.now) {
    this.commits = new StateCommits(initial, this.documents, stores, now)
  }

  getState(): ApplicationState {
    return this.commits.state
  }

  getWindow(id: string): WindowSnapshot | null {
    return this.getState().session.windows.find((window) => window.id === id) ?? null
  }

  hasPendingSave(documentId: string): boolean {
    return this.saves.has(documentId)
  }

  protected setWindow(window: WindowSnapshot): void {
    const { windows } = this.getState().session
    if (windows.includes(window)) return
    this.setSession({ windows: windows.map((known) => (known.id === window.id ? window : known)) })
  }

  protected setSession(changes: Partial<SessionState>): void {
    const state = this.getState()
    this.commits.state = { ...state, session: { ...state.session, ...changes } }
  }

  protected listsDocument(windowId: string, documentId: string): boolean {
    return this.getWindow(windowId)?.documents.some(({ id }) => id === documentId) ?? false
  }

  /** Writes a changed working state. When that fails the change stays, and the next commit of any window writes it. */
  protected async persist(windowId: string): Promise<CheckpointResult> {
    return (await this.write()) ? this.persisted(windowId) : failed('storage-unavailable')
  }

  protected async write(): Promise<boolean> {
    try {
      await this.commits.persist(this.getState())
      return true
    } catch (error) {
      log.warn('Session state was not written', error)
      return false
    }
  }

  /** The same, after the registry's documents of a window changed. */
  protected persistDocuments(windowId: string): Promise<CheckpointResult> {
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

  protected persisted(windowId: string): CheckpointResult {
    const documents = this.getWindow(windowId)?.documents ?? []
    return { status: 'persisted', receipt: { metadataRevision: this.getState().revision, documents } }
  }

  protected guard(windows: readonly Pick<WindowSnapshot, 'id' | 'documents'>[]): CloseGuard {
    return new CloseGuard(windows, this.contexts, (id) => this.hasPendingSave(id))
  }

  /**
   * Commits the end of documents and windows, unless something newer arrives for them before it is written: then it
   * throws, and so it does when it cannot be written although it must be. Resolves to whether it was written.
   */
  protected async commitEnds(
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

  protected requireExplicitEnds(candidate: ApplicationState, ended: readonly RecoveryRecord[] = []): void {
    const endedIds = new Set(ended.map(({ documentId }) => documentId))
    requireExplicitEnds(this.getState(), candidate, endedIds, (id) => this.hasPendingSave(id))
  }

  /** A window that left the session has no context any more; one whose folders changed needs a new one. */
  protected renewContexts(before: ApplicationState): void {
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

  protected rotateContext(windowId: string): WindowContext {
    const context = new CheckpointContext()
    this.contexts.set(windowId, context)
    return { contextToken: context.token }
  }
}

export function failed(reason: CheckpointFailure): CheckpointResult {
  return { status: 'failed', reason }
}
