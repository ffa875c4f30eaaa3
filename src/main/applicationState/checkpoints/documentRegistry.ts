import type {
  DocumentDiskStatus,
  DocumentUpdate,
  RendererDocumentCheckpoint,
} from '#common/applicationState/protocol'
import type { DiskBaseline, DocumentSnapshot, FileLocation } from '#common/applicationState/records'
import { HashedText } from '../records/hashedText'
import type { RecoveryRecord, SavedRecord } from '../records/recoveryRecord'
import {
  checkpointed,
  deleted,
  diskStatusOf,
  markerOf,
  missingMarkerOf,
  type OpenDocument,
  observed,
  overwriting,
  type RegisterOptions,
  recordOf,
  registered,
  relocated,
  written,
} from './openDocument'

interface Registration {
  readonly snapshot: DocumentSnapshot
  readonly markdown: string
  readonly options?: RegisterOptions | undefined
}

/** The result of a checkpoint for one document. Invalid once the document has changed in another way. */
export interface PreparedDocument {
  readonly id: string
  readonly generation: number
  readonly document: OpenDocument
}

/** The document as it was when a save of it began. */
export interface SaveCapture {
  readonly snapshot: DocumentSnapshot
  readonly markdown: string
  readonly contentRevision: number
  readonly baseline: DiskBaseline | null
  /** When the text was changed last. */
  readonly changedAtMs: number
}

const NO_TEXT = new HashedText('')

/** All open documents, by id. An operation that fails changes nothing. */
export class DocumentRegistry {
  readonly #documents = new Map<string, { readonly generation: number; readonly document: OpenDocument }>()

  get(id: string): DocumentSnapshot {
    return this.#open(id).snapshot
  }

  text(id: string): string {
    return this.#open(id).text.markdown
  }

  revision(id: string): number {
    return this.#open(id).revision
  }

  diskStatus(id: string): DocumentDiskStatus {
    return diskStatusOf(this.#open(id))
  }

  ownedDocuments(windowId: string): readonly DocumentSnapshot[] {
    return this.#owned(windowId).map((document) => document.snapshot)
  }

  /** The version on disk of each document that has one. */
  savedDocuments(): ReadonlyMap<string, DocumentSnapshot> {
    const versions = new Map<string, DocumentSnapshot>()
    for (const { document } of this.#documents.values()) {
      if (document.saved && !document.isClosed) versions.set(document.snapshot.id, document.saved.snapshot)
    }
    return versions
  }

  register(owner: string, snapshot: DocumentSnapshot, markdown: string, options?: RegisterOptions): void {
    this.registerAll(owner, [{ snapshot, markdown, options }])
  }

  /** All or none. */
  registerAll(owner: string, registrations: readonly Registration[]): void {
    const documents = registrations.map(({ snapshot, markdown, options }) =>
      registered(owner, snapshot, markdown, options),
    )
    const ids = new Set(documents.map(({ snapshot }) => snapshot.id))
    if (ids.size !== documents.length || [...ids].some((id) => this.#documents.has(id))) {
      throw new Error('Invalid document registration')
    }
    for (const document of documents) this.#documents.set(document.snapshot.id, { generation: 0, document })
  }

  /** Computes the result of a page's checkpoint for one document. Nothing changes before `apply`. */
  prepare(owner: string, metadata: RendererDocumentCheckpoint, update?: DocumentUpdate): PreparedDocument {
    const { id } = metadata
    const document = this.#open(id)
    if (document.owner !== owner) throw new Error('Invalid document owner')
    return { id, generation: this.#generation(id), document: checkpointed(document, metadata, update) }
  }

  /** Takes over a batch, or nothing of it when one of its documents has changed since it was prepared. */
  apply(prepared: readonly PreparedDocument[]): void {
    const ids = new Set(prepared.map(({ id }) => id))
    const isCurrent = ({ id, generation }: PreparedDocument) =>
      this.#generation(id) === generation && this.#documents.get(id)?.document.isClosed === false
    if (ids.size !== prepared.length || !prepared.every(isCurrent)) {
      throw new Error('Stale or duplicate prepared document')
    }
    for (const { document } of prepared) this.#change(document)
  }

  /** Until the save ends, the records of newer text also name the text that is being written. */
  beginSave(id: string): SaveCapture {
    const document = this.#open(id)
    const { snapshot, text, revision, baseline, changedAtMs } = document
    this.#mark({ ...document, saving: text })
    return { snapshot, markdown: text.markdown, contentRevision: revision, baseline, changedAtMs }
  }

  beginOverwrite(id: string): void {
    this.#change(overwriting(this.#open(id)))
  }

  /** Whether the document's text is in a recovery record on disk. */
  isRecorded(id: string): boolean {
    const { snapshot, pending } = this.#open(id)
    return snapshot.content.kind === 'recovery' && pending === null
  }

  /** `markdown` is what was written: a later save may have begun. */
  endSave(id: string, markdown: string): void {
    const document = this.#documents.get(id)?.document
    if (document?.saving?.markdown === markdown) this.#mark({ ...document, saving: null })
  }

  markSaved(id: string, revision: number, version: DocumentSnapshot, markdown: string): void {
    this.#change(written(this.#open(id), revision, version, markdown))
  }

  relocate(id: string, location: FileLocation, title: string): void {
    this.#change(relocated(this.#open(id), location, title))
  }

  /** Records another program's change of the file; null when it was deleted. */
  observeDisk(id: string, version: DocumentSnapshot | null, markdown = ''): void {
    const document = this.#open(id)
    this.#change(version ? observed(document, version, markdown) : deleted(document))
  }

  /** The end marker of a document. Throws for unsaved text, unless `discard` is set. */
  prepareClose(id: string, discard: boolean, now: number): RecoveryRecord {
    const document = this.#open(id)
    if (!discard && document.snapshot.content.kind === 'recovery') {
      throw new Error('Cannot close unsaved document')
    }
    return recordOf(document, 'discarded', now)
  }

  /** Ends a document. Its id stays taken until the end marker is settled. */
  discard(id: string): void {
    const document = this.#open(id)
    this.#change({ ...document, isClosed: true, text: NO_TEXT, saved: null, pending: 'discarded' })
  }

  /** For a document whose record on disk may be the end marker of a close that was called off. */
  requireRecoveryWrite(id: string): void {
    const document = this.#open(id)
    this.#mark({ ...document, pending: markerOf(document.snapshot) })
  }

  /** The records that the next commit has to write. */
  pendingRecords(now: number): readonly RecoveryRecord[] {
    return [...this.#documents.values()].flatMap(({ document }) =>
      document.pending ? [recordOf(document, document.pending, now)] : [],
    )
  }

  /** What the document's record on disk does not say: that its file has a later text. Null when there is none. */
  missingMarker(id: string, now: number): SavedRecord | null {
    const document = this.#documents.get(id)?.document
    return document ? missingMarkerOf(document, now) : null
  }

  /** Clears the pending marker of a record that was written. A change that came after it keeps its own marker. */
  settle(record: RecoveryRecord): void {
    const document = this.#documents.get(record.documentId)?.document
    if (!document) return
    const recorded =
      record.status === 'dirty' ? { revision: record.contentRevision, sha256: record.contentSha256 } : null
    const isLatest = document.revision === record.contentRevision && document.pending === record.status
    if (isLatest && document.isClosed) this.#documents.delete(record.documentId)
    else this.#mark({ ...document, pending: isLatest ? null : document.pending, recorded, laterSave: null })
  }

  /** The window has left the session. */
  releaseWindow(windowId: string): void {
    const owned = this.#owned(windowId)
    if (owned.some(({ snapshot }) => snapshot.content.kind === 'recovery')) {
      throw new Error('Cannot release unsaved window contents')
    }
    for (const document of owned) {
      if (document.pending) this.#change({ ...document, isClosed: true, text: NO_TEXT, saved: null })
      else this.#documents.delete(document.snapshot.id)
    }
  }

  #open(id: string): OpenDocument {
    const document = this.#documents.get(id)?.document
    if (!document) throw new Error('Unknown document')
    if (document.isClosed) throw new Error('Document is closed')
    return document
  }

  #owned(windowId: string): readonly OpenDocument[] {
    return [...this.#documents.values()].flatMap(({ document }) =>
      document.owner === windowId && !document.isClosed ? [document] : [],
    )
  }

  #generation(id: string): number {
    return this.#documents.get(id)?.generation ?? -1
  }

  #change(document: OpenDocument): void {
    const { id } = document.snapshot
    this.#documents.set(id, { generation: this.#generation(id) + 1, document })
  }

  /** A change that does not make a prepared checkpoint stale. */
  #mark(document: OpenDocument): void {
    const { id } = document.snapshot
    this.#documents.set(id, { generation: this.#generation(id), document })
  }
}
