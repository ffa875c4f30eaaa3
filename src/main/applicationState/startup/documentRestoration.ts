import type { SessionNotification } from '#common/applicationState/protocol'
import type { DiskBaseline, DocumentSnapshot } from '#common/applicationState/records'
import { patientDisk, startingDisk } from '../../filesystem'
import { contentSha256, versionOf } from '../../filesystem/contentHash'
import { failureInWords } from '../../filesystem/failureWords'
import { t } from '../../i18n'
import { log } from '../../utils/logger'
import type { DocumentContent } from '../checkpoints/checkpointService'
import { type FilePreferences, type ReadDocument, readDocument } from '../documents/reading'
import { createStateId } from '../records/identity'
import type { DirtyRecoveryRecord, RecoveryRecord, SavedRecord } from '../records/recoveryRecord'
import type { ProtectedFileError } from '../storage/atomicJsonFile'
import { StoredFile } from './storedFile'

export interface RestoredDocument {
  readonly document: DocumentSnapshot
  readonly content: DocumentContent
}

/** A stored document whose disk does not respond yet, or is not connected. */
export interface SilentDocument {
  readonly document: DocumentSnapshot
  readonly file: StoredFile
  /** Why it has to wait, for its user. */
  readonly reason: string
}

type FailureSearch = (documentId: string) => Promise<ProtectedFileError | null>

/** The outcome of restoring a document, with a message for the user when it is not the expected one. */
interface Restoration {
  readonly restored: RestoredDocument | null
  readonly notice?: SessionNotification
  readonly silent?: SilentDocument
}

/**
 * Brings a document of a stored window back: its unsaved text from its record, everything else from its file. `findFailure`
 * returns why the record of a document cannot be read, if there is one.
 */
export async function restoreDocument(
  preferences: FilePreferences,
  document: DocumentSnapshot,
  records: readonly RecoveryRecord[],
  findFailure: FailureSearch = async () => null,
): Promise<Restoration> {
  const { id, content, resource, view, returnsReadOnly: readOnly = document.readOnly } = document
  if (content.kind === 'empty') return { restored: { document, content: { documentId: id, markdown: '' } } }
  const record = records.find((candidate) => candidate.documentId === id)
  const unsaved = record?.status === 'dirty' ? record : null
  if (unsaved?.laterMarker && (await wasSavedLater(unsaved)))
    return restoreSaved(preferences, document, unsaved.laterMarker)
  const baseline = content.kind === 'disk' ? content.baseline : unsaved?.baseline
  const mountPoint = baseline?.exists ? baseline.mountPoint : undefined
  const file = new StoredFile(document.title, async () => {
    if (resource.kind !== 'file') return null
    const known = { id, mountPoint, reader: patientDisk() }
    return readDocument(preferences, resource.location.path, { readOnly }, known)
  })
  const { onDisk, awaited: reason } = await file.readInTime()
  const silence = reason !== undefined && { silent: { document, file, reason } }
  if (content.kind === 'recovery') {
    if (unsaved) return { ...restoreText(document, unsaved, onDisk), ...silence }
    return withoutText(document, onDisk, await findFailure(id))
  }
  if (onDisk) return { restored: fromFile(onDisk, view) }
  if (silence) return { restored: withoutFile(document, readOnly, mountPoint), ...silence }
  log.warn('Ordinary file unavailable during restoration', id)
  const notice = file.failureNotice
  return { restored: null, ...(notice && { notice }) }
}

/**
 * Whether a document's file still holds what was saved, or accepted, after the document's record was written. Only then is
 * the record's text of no use: the time of a file proves nothing, and once the saved text is gone the record may be all
 * that is left of it.
 */
export async function wasSavedLater({ laterMarker }: DirtyRecoveryRecord): Promise<boolean> {
  if (!laterMarker) return false
  const { resource, content } = laterMarker.document
  if (resource.kind !== 'file' || content.kind !== 'disk') return false
  const { path, key } = resource.location
  const version = await startingDisk.versionAt(path).catch(() => null)
  return version === versionOf(content.baseline.rawSha256, key)
}

/** The document as it was saved last, perhaps under another name. Its record gets the end marker that it lacks. */
async function restoreSaved(
  preferences: FilePreferences,
  document: DocumentSnapshot,
  { contentRevision, document: { title, resource, content } }: SavedRecord,
): Promise<Restoration> {
  const restoration = await restoreDocument(preferences, { ...document, title, resource, content }, [])
  const { restored, silent } = restoration
  if (!restored || silent) return restoration
  const hasOldRecord = { contentRevision, hasOldRecord: true }
  return { ...restoration, restored: { ...restored, content: { ...restored.content, ...hasOldRecord } } }
}

function fromFile({ document, markdown }: ReadDocument, view: DocumentSnapshot['view']): RestoredDocument {
  return { document: { ...document, view }, content: { documentId: document.id, markdown } }
}

/** Holds the place of a document until its file can be read. Nobody can write in it, and no file is like it. */
function withoutFile(
  document: DocumentSnapshot,
  returnsReadOnly: boolean,
  mountPoint: string | undefined,
): RestoredDocument {
  const nothing = { exists: true, sizeBytes: 0, mtimeMs: 0, rawSha256: contentSha256('') } as const
  const baseline = mountPoint === undefined ? nothing : { ...nothing, mountPoint }
  return {
    document: { ...document, readOnly: true, returnsReadOnly, content: { kind: 'disk', baseline } },
    content: { documentId: document.id, markdown: '' },
  }
}

/**
 * The text of the record, beside the version that is on disk now. When the application was killed during a save, that
 * version is our own, and nobody needs to be asked about it. Only a file that was written in place can be left
 * with a part of each.
 */
function restoreText(
  document: DocumentSnapshot,
  record: DirtyRecoveryRecord,
  onDisk: ReadDocument | null,
): Restoration {
  const { markdown, savingSha256, changedAtMs = record.updatedAtMs } = record
  const version = onDisk?.document.content
  const isOwn = onDisk && [record.contentSha256, savingSha256].includes(contentSha256(onDisk.markdown))
  const baseline: DiskBaseline | null = isOwn && version?.kind === 'disk' ? version.baseline : record.baseline
  const saved = onDisk && { snapshot: onDisk.document, markdown: onDisk.markdown }
  const restored = {
    document,
    content: { documentId: document.id, markdown, baseline, changedAtMs, ...(saved && { saved }) },
  }
  const isKnown =
    version?.kind === 'disk' && baseline?.exists && version.baseline.rawSha256 === baseline.rawSha256
  if (!record.isOverwriting || !onDisk || isKnown) return { restored }
  const message = t('session.saveInterrupted')
  return { restored, notice: { title: document.title, type: 'warning', message, time: 0 } }
}

/** The record is gone or unreadable. An unreadable one stays as it is, so the document needs a new id for its next one. */
function withoutText(
  document: DocumentSnapshot,
  onDisk: ReadDocument | null,
  failure: ProtectedFileError | null,
): Restoration {
  log.warn('Recovery content unavailable', document.id, failure)
  const missing = onDisk ? 'session.unsavedChangesMissing' : 'session.unsavedTextMissing'
  const notice = failure
    ? unreadableText(document, failure)
    : ({ title: document.title, type: 'warning', message: t(missing) } as const)
  if (!onDisk) return { restored: null, notice }
  const renewed = { ...onDisk, document: { ...onDisk.document, id: createStateId() } }
  return { restored: fromFile(renewed, document.view), notice }
}

export function unreadableText(
  { title }: DocumentSnapshot,
  failure: ProtectedFileError,
): SessionNotification {
  const reason = failureInWords(failure)
  const message = t('session.unsavedTextUnreadable', { path: failure.pathname, reason })
  return { title, type: 'warning', message, time: 0 }
}
