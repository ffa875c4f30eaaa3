import { isDeepStrictEqual } from 'node:util'
import { SerialQueue } from '@quirelle/primitives'
import type {
  CheckpointResult,
  DocumentBody,
  DocumentDiskStatus,
  DocumentPart,
  Draft,
} from '#common/applicationState/protocol'
import type {
  ApplicationState,
  DocumentSnapshot,
  FileLocation,
  WindowSnapshot,
} from '#common/applicationState/records'
import { Silence } from '../../filesystem/silence'
import { log } from '../../utils/logger'
import { parseWindowSnapshot } from '../records/codec'
import { closeSessionWindow, finishSession, unsavedDocuments } from '../records/sessionTransitions'
import { object } from '../records/values'
import { PatientStores } from '../storage/patientStores'
import { isCheckpointRequest, prepareCheckpoint, prepareDraft } from './checkpointRequest'
import { StaleCloseError } from './closeGuard'
import { holdsDocuments, withoutDocuments } from './documentEnds'
import type { SaveCapture } from './documentRegistry'
import type { RegisterOptions } from './openDocument'
import type { CommitStores } from './stateCommits'
import { failed, type WindowContext, WorkingState } from './workingState'

/** The text of a document that joins the session, with what is known of its file. */
export type DocumentContent = { readonly documentId: string; readonly markdown: string } & RegisterOptions

/** A document as a save left it on disk. */
export interface WrittenDocument {
  readonly snapshot: DocumentSnapshot
  readonly markdown: string
}

interface RendererInitialization {
  readonly context: WindowContext
  readonly snapshot: WindowSnapshot
  readonly documentContents: readonly DocumentBody[]
}

type SaveStep = (capture: SaveCapture) => Promise<WrittenDocument | null>

/** In milliseconds; doubled after each failure. */
const FIRST_RETRY = 5000
const LAST_RETRY = 300_000

type SaveResult = CheckpointResult | { readonly status: 'cancelled' }

/**
 * Every change of windows, documents and unsaved text passes through here, one at a time, and is written before its
 * call resolves.
 *
 * A task of the queue must never wait for a page: the page's reply is itself a task behind it.
 */
export class CheckpointService {
  readonly #state: WorkingState
  readonly #queue = new SerialQueue()
  #retry: NodeJS.Timeout | undefined
  #retryDelay = FIRST_RETRY

  constructor(
    initial: ApplicationState,
    stores: CommitStores,
    /** Called when a write succeeds after others have failed. */
    private readonly onStorageReturn = () => {},
  ) {
    const patientStores = new PatientStores(stores, () => this.#writeAgain())
    this.#state = new WorkingState(initial, patientStores, Date.now, (isWritten) => this.#written(isWritten))
  }

  /** A disk that was full or away takes the unsaved text as soon as it can, also when nobody types on. */
  #written(isWritten: boolean): void {
    clearTimeout(this.#retry)
    if (isWritten) {
      const hadFailed = this.#retryDelay > FIRST_RETRY
      this.#retryDelay = FIRST_RETRY
      if (hadFailed) this.onStorageReturn()
      return
    }
    this.#retry = setTimeout(() => this.#writeAgain(), this.#retryDelay).unref()
    this.#retryDelay = Math.min(this.#retryDelay * 2, LAST_RETRY)
  }

  #writeAgain(): void {
    void this.#queue.run(() => this.#state.write())
  }

  getState(): ApplicationState {
    return this.#state.getState()
  }

  getWindow(id: string): WindowSnapshot | null {
    return this.#state.getWindow(id)
  }

  hasPendingSave(documentId: string): boolean {
    return this.#state.hasPendingSave(documentId)
  }

  getDocument(id: string): DocumentSnapshot {
    return this.#state.documents.get(id)
  }

  /** Nothing when the text has changed since. */
  getPart(windowId: string, { documentId, contentRevision, from, to }: DocumentPart): string {
    const { documents } = this.#state
    const isCurrent =
      this.#state.listsDocument(windowId, documentId) && documents.revision(documentId) === contentRevision
    return isCurrent ? documents.text(documentId).slice(from, to) : ''
  }

  getDiskStatuses(windowId: string): readonly DocumentDiskStatus[] {
    const documents = this.getWindow(windowId)?.documents ?? []
    return documents.map(({ id }) => this.#state.documents.diskStatus(id))
  }

  /** Takes a window and its documents into the session. The first `flush` writes them. */
  attachWindow(snapshot: WindowSnapshot, contents: readonly DocumentContent[]): Promise<WindowContext> {
    return this.#queue.run(() => {
      const window = parseWindowSnapshot(snapshot)
      const byId = new Map(contents.map((content) => [content.documentId, content]))
      const count = snapshot.documents.length
      if (window?.documents.length !== count || contents.length !== count || byId.size !== count) {
        throw new Error('Invalid window registration')
      }
      const { windows, activeWindowId, lifecycle } = this.getState().session
      if (lifecycle === 'closed') throw new Error('The session has ended')
      const others = windows.filter(({ id }) => id !== window.id)
      if (others.some(({ documents }) => documents.some(({ id }) => byId.has(id)))) {
        throw new Error('Invalid document owner')
      }
      if (this.#state.contexts.has(window.id)) throw new Error('Window already attached')
      const registrations = window.documents.map((document) => {
        const content = byId.get(document.id)
        if (!content) throw new Error('Missing document content')
        return { snapshot: document, markdown: content.markdown, options: content }
      })
      this.#state.documents.registerAll(window.id, registrations)
      const attached = { ...window, documents: this.#state.documents.ownedDocuments(window.id) }
      this.#state.setSession({
        windows:
          others.length === windows.length
            ? [...windows, attached]
            : windows.map((known) => (known.id === window.id ? attached : known)),
        lastWindow: null,
        activeWindowId: activeWindowId ?? window.id,
      })
      return this.#state.rotateContext(window.id)
    })
  }

  /** Gives a window's page a new context: requests with the old one are refused from now on. */
  initializeRenderer(windowId: string): Promise<RendererInitialization> {
    return this.#queue.run(() => {
      const snapshot = this.getWindow(windowId)
      if (!snapshot || !this.#state.contexts.has(windowId)) throw new Error('Unknown window')
      const documentContents = snapshot.documents.map(({ id }) => ({
        documentId: id,
        contentRevision: this.#state.documents.revision(id),
        markdown: this.#state.documents.text(id),
      }))
      return { context: this.#state.rotateContext(windowId), snapshot, documentContents }
    })
  }

  /** Applies a page's checkpoint. The caller must not change the request afterwards. */
  async checkpoint(windowId: string, request: unknown): Promise<CheckpointResult> {
    if (!object(request)) return failed('invalid-data')
    const current = this.#state.contexts.get(windowId)
    const context = current?.token === request.contextToken ? current : undefined
    // Seen at once by a close that is under way, which must not go on over newer text.
    if (context) context.pendingCheckpoints += 1
    try {
      return await this.#queue.run(() => this.#takeIn(windowId, request))
    } finally {
      if (context) context.pendingCheckpoints -= 1
    }
  }

  async #takeIn(windowId: string, request: Readonly<Record<string, unknown>>): Promise<CheckpointResult> {
    const window = this.getWindow(windowId)
    const context = this.#state.contexts.get(windowId)
    if (!window || !context || context.token !== request.contextToken) return failed('stale-context')
    if (!isCheckpointRequest(request)) return failed('invalid-data')
    const { accepted } = context
    if (accepted && request.sequence <= accepted.request.sequence) {
      if (!isDeepStrictEqual(request, accepted.request)) return failed('stale-sequence')
      // A request whose write failed is applied again.
      if (accepted.result.status === 'persisted') return accepted.result
    }
    try {
      const prepared = prepareCheckpoint(this.#state.documents, window, request, this.#state.commits.stamp())
      this.#state.documents.apply(prepared.documents)
      this.#state.setWindow(prepared.window)
    } catch (error) {
      log.warn('Checkpoint refused', error)
      return failed('invalid-data')
    }
    const result = await this.#state.persist(windowId)
    context.accepted = { request, result }
    return result
  }

  /** Call it only when the page is gone: a running page would use the same revision numbers for other texts. */
  takeInDrafts(windowId: string, drafts: readonly Draft[]): Promise<void> {
    return this.#queue.run(async () => {
      const { documents } = this.#state
      const prepared = drafts
        .filter(({ documentId }) => this.#state.listsDocument(windowId, documentId))
        .flatMap((draft) => prepareDraft(documents, windowId, draft) ?? [])
      if (prepared.length === 0) return
      documents.apply(prepared)
      await this.#state.persistDocuments(windowId)
    })
  }

  /** Resolves when the changes that have come so far are written, or have failed. */
  settled(): Promise<void> {
    return this.#queue.settled()
  }

  /** Writes all pending changes. */
  flush(windowId: string): Promise<CheckpointResult> {
    return this.#queue.run(() => {
      const isAttached = this.getWindow(windowId) !== null && this.#state.contexts.has(windowId)
      return isAttached ? this.#state.persist(windowId) : failed('stale-context')
    })
  }

  addDocument(
    windowId: string,
    snapshot: DocumentSnapshot,
    markdown: string,
    options?: RegisterOptions,
  ): Promise<CheckpointResult> {
    return this.#queue.run(() => {
      if (!this.getWindow(windowId) || !this.#state.contexts.has(windowId)) throw new Error('Unknown window')
      this.#state.documents.register(windowId, snapshot, markdown, options)
      return this.#state.persistDocuments(windowId)
    })
  }

  /** A document whose file moved keeps its identity and its unsaved text. */
  relocateDocument(
    windowId: string,
    documentId: string,
    location: FileLocation,
    title: string,
  ): Promise<CheckpointResult> {
    return this.#queue.run(() => {
      if (!this.#state.listsDocument(windowId, documentId) || this.hasPendingSave(documentId)) {
        throw new Error('Document cannot be relocated while saving')
      }
      this.#state.documents.relocate(documentId, location, title)
      return this.#state.persistDocuments(windowId)
    })
  }

  /** Records another program's change of a file; null when it was deleted. */
  observeDisk(
    windowId: string,
    documentId: string,
    version: DocumentSnapshot | null,
    markdown?: string,
  ): Promise<CheckpointResult> {
    return this.#queue.run(() => {
      // Its tab may have been closed since the change was noticed.
      if (!this.#state.listsDocument(windowId, documentId)) return this.#state.persisted(windowId)
      this.#state.documents.observeDisk(documentId, version, markdown)
      return this.#state.persistDocuments(windowId)
    })
  }

  /**
   * Runs one save of a document, after the earlier ones. `write` may take its time, and ask the user: it runs outside
   * the queue. When it resolves to null, the save was given up. Nobody waits for one whose disk falls silent; it goes on
   * by itself, and counts if the document is still open and was not saved elsewhere meanwhile.
   */
  saveDocument(
    windowId: string,
    documentId: string,
    write: SaveStep,
    silence = new Silence(),
  ): Promise<SaveResult> {
    const ended = this.settlePendingSaves([documentId]).then(() =>
      this.#save(windowId, documentId, write, silence),
    )
    const save = { ended, silence }
    this.#state.saves.set(documentId, save)
    const forget = () => {
      if (this.#state.saves.get(documentId) === save) this.#state.saves.delete(documentId)
    }
    ended.then(forget, forget)
    return ended
  }

  async #save(windowId: string, documentId: string, write: SaveStep, silence: Silence): Promise<SaveResult> {
    const capture = await this.#queue.run(() => {
      if (!this.#state.listsDocument(windowId, documentId)) throw new Error('Invalid document owner')
      return this.#state.documents.beginSave(documentId)
    })
    const isObsolete = () =>
      silence.hasBegun &&
      (!this.#state.listsDocument(windowId, documentId) ||
        !isDeepStrictEqual(this.getDocument(documentId).resource, capture.snapshot.resource))
    try {
      const written = await write(capture)
      if (!written) return { status: 'cancelled' }
      const { snapshot, markdown } = written
      return await this.#queue.run((): SaveResult | Promise<SaveResult> => {
        if (isObsolete()) return { status: 'cancelled' }
        this.#state.documents.markSaved(documentId, capture.contentRevision, snapshot, markdown)
        return this.#state.persistDocuments(windowId)
      })
    } finally {
      this.#state.documents.endSave(documentId, capture.markdown)
    }
  }

  /** Whether a save of the document waits for a disk that does not respond. */
  isSilent(documentId: string): boolean {
    return this.#state.saves.get(documentId)?.silence.hasBegun ?? false
  }

  /** For a save that is about to write its file in place. False when the text could not be put into its record first. */
  beginOverwrite(windowId: string, documentId: string): Promise<boolean> {
    return this.#queue.run(async () => {
      this.#state.documents.beginOverwrite(documentId)
      await this.#state.persistDocuments(windowId)
      return this.#state.documents.isRecorded(documentId)
    })
  }

  /** Resolves when the saves have ended, except for those whose disks do not respond. */
  async settlePendingSaves(documentIds: readonly string[]): Promise<void> {
    const saves = documentIds.flatMap((id) => this.#state.saves.get(id) ?? [])
    await Promise.all(saves.map(({ ended, silence }) => silence.orEndOf(ended)))
  }

  /**
   * Closes documents as the caller last saw them. When the window has changed since then, or changes before the end is
   * written, they stay. Storage that fails does not keep them open: the result says so, and the next commit tries again.
   */
  endDocuments(
    windowId: string,
    documents: readonly DocumentSnapshot[],
    discard: boolean,
  ): Promise<CheckpointResult> {
    return this.#queue.run(async () => {
      const window = this.getWindow(windowId)
      if (!window) return failed('invalid-data')
      const guard = this.#state.guard([{ id: windowId, documents }])
      if (!holdsDocuments(window, documents) || !guard.holds) return failed('stale-sequence')
      const now = this.#state.commits.stamp()
      const ended = documents.map(({ id }) => this.#state.documents.prepareClose(id, discard, now))
      const state = withoutDocuments(this.getState(), documents)
      try {
        const isWritten = await this.#state.commitEnds(state, ended, guard, false)
        return isWritten ? this.#state.persisted(windowId) : failed('storage-unavailable')
      } catch (error) {
        if (error instanceof StaleCloseError) return failed('stale-sequence')
        throw error
      }
    })
  }

  /**
   * Closes one window, or all of them for a quit, as `snapshots` have them; their unsaved documents are given up. False
   * when something has changed since the snapshots were taken. Storage that fails rejects, unless the user has agreed to
   * close without it.
   */
  closeWindows(
    snapshots: readonly WindowSnapshot[],
    windowId?: string,
    mustBeWritten = true,
  ): Promise<boolean> {
    return this.#queue.run(async () => {
      const state = this.getState()
      const windows = state.session.windows.filter(({ id }) => windowId === undefined || id === windowId)
      const guard = this.#state.guard(windows)
      const isCurrent = windows.every((window) => {
        const snapshot = snapshots.find(({ id }) => id === window.id)
        const count = snapshot?.documents.length
        return snapshot && count === window.documents.length && holdsDocuments(window, snapshot.documents)
      })
      if (snapshots.length !== windows.length || !isCurrent || !guard.holds) return false
      if (windowId !== undefined && windows.length === 0) return false

      const now = this.#state.commits.stamp()
      const unsaved = windows.flatMap(unsavedDocuments)
      const ended = unsaved.map(({ id }) => this.#state.documents.prepareClose(id, true, now))
      const left = withoutDocuments(state, unsaved)
      const session = windowId ? closeSessionWindow(left.session, windowId) : finishSession(left.session)
      try {
        await this.#state.commitEnds({ ...left, session }, ended, guard, mustBeWritten)
        return true
      } catch (error) {
        if (error instanceof StaleCloseError) return false
        throw error
      }
    })
  }

  /** Makes any other change to the state. It cannot remove documents. */
  commitState(transform: (state: ApplicationState) => ApplicationState): Promise<void> {
    return this.#queue.run(async () => {
      const before = this.getState()
      const candidate = transform(before)
      this.#state.requireExplicitEnds(candidate)
      this.#state.commits.adopt(candidate, [])
      this.#state.renewContexts(before)
      await this.#state.write()
    })
  }
}
