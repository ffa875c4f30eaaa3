import { isDeepStrictEqual } from 'node:util'
import type {
  DocumentDiskStatus,
  DocumentUpdate,
  RendererDocumentCheckpoint,
} from '#common/applicationState/protocol'
import type {
  DiskBaseline,
  DocumentSnapshot,
  ExistingFile,
  FileLocation,
  SaveFormat,
} from '#common/applicationState/records'
import { applyEdits } from '#common/textEdits'
import { parseDocument } from '../records/codec'
import { HashedText } from '../records/hashedText'
import {
  createDirtyRecord,
  type RecordOrigin,
  type RecoveryRecord,
  type RecoveryStatus,
  type SavedRecord,
} from '../records/recoveryRecord'
import { unchanged } from '../records/unchanged'
import { validIdentity } from '../records/values'

/**
 * One open document: its text and what is known of its file. A change makes a new record, and fails when it would lose
 * unsaved text. Whether a text is saved is determined here by comparing it, never taken from what a page says.
 */
export interface OpenDocument {
  /** The window that holds the document. */
  readonly owner: string
  readonly snapshot: DocumentSnapshot
  readonly text: HashedText
  readonly changedAtMs: number
  /** Grows with each new text or save format. */
  readonly revision: number
  /** The last version known to be on disk. */
  readonly saved: SavedVersion | null
  /** An empty new document counts as empty only in the format that it began with. */
  readonly emptyFormat: SaveFormat
  /** What the text started from on disk. */
  readonly baseline: DiskBaseline | null
  /** The text that a save is writing. */
  readonly saving: HashedText | null
  /** The file is being written in place, or that has failed: the text is safe only in its recovery record. */
  readonly isOverwriting: boolean
  /** The recovery record that the next commit must write. */
  readonly pending: RecoveryStatus | null
  /** What the document's record on disk holds, as far as this run knows it. */
  readonly recorded: { readonly revision: number; readonly sha256: string } | null
  /** The version of the file that the record does not know of, and the latest revision that went into it. */
  readonly laterSave: { readonly revision: number; readonly snapshot: DocumentSnapshot } | null
  /** The document has ended and waits for its end marker to be settled. */
  readonly isClosed: boolean
}

interface SavedVersion {
  readonly snapshot: DocumentSnapshot
  readonly file: ExistingFile
  readonly text: HashedText
}

export interface RegisterOptions {
  readonly contentRevision?: number
  readonly saved?: { readonly snapshot: DocumentSnapshot; readonly markdown: string }
  readonly baseline?: DiskBaseline | null
  readonly changedAtMs?: number
  /** The document is as its file, and its record on disk has an older text. */
  readonly hasOldRecord?: boolean
}

export function registered(
  owner: string,
  document: DocumentSnapshot,
  markdown: string,
  options: RegisterOptions = {},
): OpenDocument {
  const snapshot = checkedDocument(document)
  const { content, resource, saveFormat } = snapshot
  if (!validIdentity(owner) || typeof markdown !== 'string') throw new Error('Invalid document registration')
  const known = content.kind === 'recovery' ? content.contentRevision : undefined
  const revision = options.contentRevision ?? known ?? 0
  if (!isRevision(revision) || (known !== undefined && revision !== known)) {
    throw new Error('Invalid content revision')
  }
  if (content.kind === 'empty' && (markdown !== '' || !isNew(snapshot))) {
    throw new Error('Invalid empty document')
  }

  const text = new HashedText(markdown)
  const unmade: DiskBaseline | null =
    resource.kind === 'file' && resource.pendingCreation ? { exists: false } : null
  const baseline = content.kind === 'disk' ? content.baseline : (options.baseline ?? unmade)
  if (content.kind === 'recovery' && resource.kind === 'file' && !baseline) {
    throw new Error('Missing original disk baseline')
  }
  const saved = versionOnDisk(snapshot, text) ?? givenVersion(snapshot.id, options.saved)
  const opened: OpenDocument = {
    owner,
    snapshot,
    text,
    changedAtMs: options.changedAtMs ?? (baseline?.exists ? baseline.mtimeMs : Date.now()),
    revision,
    saved,
    emptyFormat: saveFormat,
    baseline,
    saving: null,
    isOverwriting: false,
    pending: content.kind === 'recovery' ? 'dirty' : null,
    recorded: content.kind === 'recovery' ? { revision, sha256: text.sha256 } : null,
    laterSave: null,
    isClosed: false,
  }
  // Its text has reached the file already; only its record does not know that yet.
  const isSaved = content.kind === 'recovery' && saved !== null && isVersion(saved, text, saveFormat)
  return saved && (isSaved || options.hasOldRecord) ? asOnDisk(opened, saved) : opened
}

/** The document is the same as its file, and its next record says so. */
function asOnDisk(document: OpenDocument, saved: SavedVersion): OpenDocument {
  const { resource, content } = saved.snapshot
  const snapshot = checkedDocument({ ...document.snapshot, resource, content })
  return {
    ...document,
    saved,
    baseline: saved.file,
    snapshot: unchanged(document.snapshot, snapshot),
    pending: 'saved',
    laterSave: { revision: document.revision, snapshot: saved.snapshot },
  }
}

function givenVersion(id: string, given: RegisterOptions['saved']): SavedVersion | null {
  if (!given) return null
  const saved = versionOnDisk(checkedDocument(given.snapshot), new HashedText(given.markdown))
  if (saved?.snapshot.id !== id) throw new Error('Invalid saved document')
  return saved
}

/** The document as a page's checkpoint has it. `update` carries its text when that has changed. */
export function checkpointed(
  document: OpenDocument,
  metadata: RendererDocumentCheckpoint,
  update?: DocumentUpdate,
): OpenDocument {
  const { saved } = document
  const { returnsReadOnly, ...current } = document.snapshot
  // The page has nothing of the document yet, unless somebody writes in its place.
  const isAwaited = returnsReadOnly !== undefined && metadata.readOnly
  // Title and resource are the main process's own, whatever the page says.
  const proposed = checkedDocument({
    ...current,
    ...(isAwaited && { returnsReadOnly }),
    content: metadata.content,
    saveFormat: unchanged(current.saveFormat, metadata.saveFormat),
    readOnly: metadata.readOnly,
    view: isAwaited ? current.view : unchanged(current.view, metadata.view),
  })
  const { text, revision } = nextText(document, proposed, update)
  const format = proposed.saveFormat
  const wasWritten = saved !== null && isVersion(saved, text, format)
  const isSaved = wasWritten && !document.isOverwriting
  const isEmpty =
    !saved && isNew(current) && text.markdown === '' && isDeepStrictEqual(format, document.emptyFormat)
  if (proposed.content.kind !== 'recovery' && !wasWritten && !isEmpty) {
    throw new Error('Clean content does not match saved content')
  }

  const origin = isSaved ? saved.file : originOnDisk(document, text, metadata.acceptedDiskSha256)
  const baseline = unchanged(document.baseline, origin)
  const unsaved = { kind: 'recovery', contentRevision: revision } as const
  const snapshot = checkedDocument({
    ...proposed,
    resource: isSaved ? saved.snapshot.resource : current.resource,
    content: isSaved ? saved.snapshot.content : isEmpty ? { kind: 'empty' } : unsaved,
  })
  const isChanged =
    text !== document.text ||
    format !== current.saveFormat ||
    revision !== document.revision ||
    baseline !== document.baseline
  const pending = nextMarker(document, snapshot, isChanged)
  return {
    ...document,
    snapshot: unchanged(document.snapshot, snapshot),
    text,
    changedAtMs: text === document.text ? document.changedAtMs : Date.now(),
    revision,
    baseline,
    pending,
    laterSave: isSaved && pending ? { revision, snapshot: saved.snapshot } : laterSaveBefore(document, text),
  }
}

/** What the text started from, by what the page has accepted. */
function originOnDisk(
  { baseline, saved }: OpenDocument,
  { sha256 }: HashedText,
  accepted: RendererDocumentCheckpoint['acceptedDiskSha256'],
): DiskBaseline | null {
  if (!saved) return baseline
  // Undo has led back to before this version: only a file with the very same text may be replaced unasked.
  if (accepted === null) return { ...saved.file, rawSha256: sha256 }
  return saved.file.rawSha256 === accepted ? saved.file : baseline
}

/** Whoever undoes a save has the recorded text again, and may go on from there. */
function laterSaveBefore({ laterSave, recorded }: OpenDocument, text: HashedText): OpenDocument['laterSave'] {
  return laterSave && recorded?.sha256 === text.sha256 ? null : laterSave
}

/** A new text or save format needs a new revision, and no revision goes back. */
function nextText(document: OpenDocument, proposed: DocumentSnapshot, update: DocumentUpdate | undefined) {
  const { content, saveFormat } = proposed
  const revision = update ? update.contentRevision : document.revision
  if (update && update.documentId !== proposed.id) throw new Error('Invalid content revision')
  if (!isRevision(revision) || revision < document.revision) throw new Error('Invalid content revision')
  if (content.kind === 'recovery' && content.contentRevision !== revision) {
    throw new Error('Invalid content revision')
  }
  const text = update ? sentText(document, update) : document.text
  const isChanged = text !== document.text || saveFormat !== document.snapshot.saveFormat
  if (isChanged && revision === document.revision) throw new Error('Content changed without a new revision')
  return { text, revision }
}

/** A change names its expected result, so that it is never applied to another text than the one it was made for. */
function sentText(document: OpenDocument, update: DocumentUpdate): HashedText {
  if ('markdown' in update) {
    if (typeof update.markdown !== 'string') throw new Error('Invalid content revision')
    return knownText(document, update.markdown)
  }
  const text = knownText(document, applyEdits(document.text.markdown, update.edits ?? []))
  if (text.sha256 === update.sha256) return text
  // The same checkpoint once more, after it could not be written.
  if (document.text.sha256 === update.sha256) return document.text
  throw new Error('Change of another text')
}

/** A change of the view alone leaves a record that is written as it is. */
function nextMarker(
  document: OpenDocument,
  next: DocumentSnapshot,
  isChanged: boolean,
): RecoveryStatus | null {
  const wasUnsaved = document.snapshot.content.kind === 'recovery'
  const isUnsaved = next.content.kind === 'recovery'
  const needsRecord = isUnsaved ? isChanged || !wasUnsaved : wasUnsaved || document.pending !== null
  return needsRecord ? markerOf(next) : document.pending
}

/** A save is about to write into the file itself. Even a text without changes needs a record until that has ended well. */
export function overwriting(document: OpenDocument): OpenDocument {
  return { ...asUnsaved(document), isOverwriting: true }
}

function asUnsaved(document: OpenDocument): OpenDocument {
  const content = { kind: 'recovery', contentRevision: document.revision }
  return { ...document, snapshot: checkedDocument({ ...document.snapshot, content }), pending: 'dirty' }
}

/** The text of `revision` has reached disk as `version`. What was typed since then stays unsaved. */
export function written(
  document: OpenDocument,
  revision: number,
  version: DocumentSnapshot,
  markdown: string,
): OpenDocument {
  const onDisk = versionOnDisk(checkedDocument(version), knownText(document, markdown))
  if (onDisk?.snapshot.id !== document.snapshot.id || !isRevision(revision) || revision > document.revision) {
    throw new Error('Invalid saved document revision')
  }
  const { title, resource, content } = onDisk.snapshot
  const isClean = isVersion(onDisk, document.text, document.snapshot.saveFormat)
  const unsaved = { kind: 'recovery', contentRevision: document.revision } as const
  return {
    ...document,
    saved: onDisk,
    saving: null,
    isOverwriting: false,
    baseline: onDisk.file,
    snapshot: checkedDocument({
      ...document.snapshot,
      title,
      resource,
      content: isClean ? content : unsaved,
    }),
    pending: isClean ? 'saved' : 'dirty',
    laterSave: { revision: isClean ? document.revision : revision, snapshot: onDisk.snapshot },
  }
}

/** The file moved. The document keeps its identity, its text and what that started from. */
export function relocated(document: OpenDocument, location: FileLocation, title: string): OpenDocument {
  if (document.snapshot.resource.kind !== 'file') throw new Error('Cannot relocate an untitled document')
  const moved = (snapshot: DocumentSnapshot) =>
    checkedDocument({ ...snapshot, title, resource: { ...snapshot.resource, location } })
  const snapshot = moved(document.snapshot)
  const { saved, laterSave } = document
  return {
    ...document,
    snapshot,
    saved: saved && { ...saved, snapshot: moved(saved.snapshot) },
    laterSave: laterSave && { ...laterSave, snapshot: moved(laterSave.snapshot) },
    pending: markerOf(snapshot),
  }
}

/** The file was deleted: its text is now here only. */
export function deleted(document: OpenDocument): OpenDocument {
  return { ...asUnsaved(document), saved: null }
}

/** Another program wrote the file. A text of our own that differs stays, and so does what it started from. */
export function observed(document: OpenDocument, version: DocumentSnapshot, markdown: string): OpenDocument {
  const onDisk = versionOnDisk(checkedDocument(version), knownText(document, markdown))
  if (onDisk?.snapshot.id !== document.snapshot.id) throw new Error('Invalid observed disk document')
  const isSame = isVersion(onDisk, document.text, document.snapshot.saveFormat)
  // What is seen while the file is being overwritten does not last.
  if (document.isOverwriting && document.saving) return document
  const known = { ...document, saved: onDisk, isOverwriting: false }
  return isSame ? asOnDisk(known, onDisk) : known
}

/** Only an unsaved document can differ from its file. */
export function diskStatusOf({ snapshot, saved, baseline, changedAtMs }: OpenDocument): DocumentDiskStatus {
  const isUnsavedFile = snapshot.resource.kind === 'file' && snapshot.content.kind === 'recovery'
  const originSha256 = baseline?.exists ? baseline.rawSha256 : null
  return {
    documentId: snapshot.id,
    diskMissing: isUnsavedFile && !saved && originSha256 !== null,
    diskConflict: isUnsavedFile && saved !== null && saved.file.rawSha256 !== originSha256,
    originSha256,
    changedAtMs,
  }
}

/** The recovery record for a document's current content. */
export function markerOf({ content }: DocumentSnapshot): RecoveryStatus {
  return ({ recovery: 'dirty', disk: 'saved', empty: 'discarded' } as const)[content.kind]
}

/** The end marker that a document's record on disk lacks; null while the record may have the newest text that there is. */
export function missingMarkerOf(document: OpenDocument, now: number): SavedRecord | null {
  const { recorded, laterSave } = document
  if (!laterSave || (recorded && recorded.revision > laterSave.revision)) return null
  const { revision } = laterSave
  return {
    ...originOf(document, revision, now),
    status: 'saved',
    document: { ...laterSave.snapshot, view: null },
  }
}

export function recordOf(document: OpenDocument, status: RecoveryStatus, now: number): RecoveryRecord {
  const { snapshot, text, revision, baseline } = document
  const origin = originOf(document, revision, now)
  if (status === 'dirty') return createDirtyRecord(origin, snapshot, text, baseline, document)
  return status === 'saved' ? { ...origin, status, document: snapshot } : { ...origin, status }
}

function originOf({ owner, snapshot }: OpenDocument, contentRevision: number, now: number): RecordOrigin {
  return {
    schemaVersion: 1,
    ownerWindowId: owner,
    documentId: snapshot.id,
    contentRevision,
    updatedAtMs: now,
  }
}

function checkedDocument(value: unknown): DocumentSnapshot {
  const document = parseDocument(value)
  if (!document) throw new Error('Invalid document')
  return document
}

function isRevision(value: unknown): boolean {
  return Number.isSafeInteger(value) && Number(value) >= 0
}

/** Never on disk yet. */
export function isNew({ resource }: DocumentSnapshot): boolean {
  return resource.kind === 'untitled' || resource.pendingCreation
}

/** The version on disk that a snapshot describes; null when it describes none. */
function versionOnDisk(snapshot: DocumentSnapshot, text: HashedText): SavedVersion | null {
  return snapshot.content.kind === 'disk' ? { snapshot, file: snapshot.content.baseline, text } : null
}

function isVersion(version: SavedVersion, text: HashedText, format: SaveFormat): boolean {
  return version.text.markdown === text.markdown && isDeepStrictEqual(version.snapshot.saveFormat, format)
}

/** A text that the document has already keeps the hash that was computed for it. */
function knownText(document: OpenDocument, markdown: string): HashedText {
  const known = [document.text, document.saving, document.saved?.text]
  return known.find((text) => text?.markdown === markdown) ?? new HashedText(markdown)
}
