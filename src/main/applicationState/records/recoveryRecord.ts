import type { DiskBaseline, DocumentResource, DocumentSnapshot } from '#common/applicationState/records'
import { contentSha256 } from '../../filesystem/contentHash'
import { baseline, parseDocument, remembering, version } from './codec'
import type { HashedText } from './hashedText'
import { hash, nonnegative, validIdentity, wholeNumber } from './values'

/**
 * `dirty` holds unsaved text; the other two are end markers, deleted once the application state records the outcome.
 */
export type RecoveryStatus = 'dirty' | 'saved' | 'discarded'

export interface RecordOrigin {
  readonly schemaVersion: 1
  readonly ownerWindowId: string
  readonly documentId: string
  readonly contentRevision: number
  readonly updatedAtMs: number
}

export interface DiscardedRecord extends RecordOrigin {
  readonly status: 'discarded'
}

export interface SavedRecord extends RecordOrigin {
  readonly status: 'saved'
  readonly document: DocumentSnapshot
}

export interface DirtyRecoveryRecord extends RecordOrigin {
  readonly status: 'dirty'
  readonly document: DocumentSnapshot
  readonly markdown: string
  readonly contentSha256: string
  /** When the text was changed last. Earlier versions did not store it. */
  readonly changedAtMs?: number
  /** What the text started from on disk; null for an untitled document. */
  readonly baseline: DiskBaseline | null
  /**
   * The hash of an older text that a save was writing at that moment: if the file holds it now, it is our own write.
   */
  readonly savingSha256?: string
  /** A save was writing into the file itself, which may be incomplete. */
  readonly isOverwriting?: boolean
  /** The end marker that could not take the place of this record. It is stored elsewhere. */
  readonly laterMarker?: SavedRecord
}

/** What survives of one document beside the application state: a file in the folder of its window. */
export type RecoveryRecord = DiscardedRecord | SavedRecord | DirtyRecoveryRecord

export const parseRecoveryRecord = remembering((value): RecoveryRecord => {
  const {
    status,
    markdown,
    contentSha256: textHash,
    changedAtMs,
    savingSha256,
    isOverwriting,
    ...record
  } = version(value)
  const { ownerWindowId, documentId, contentRevision, updatedAtMs } = record
  if (!validIdentity(ownerWindowId) || !validIdentity(documentId))
    throw new Error('Invalid recovery identity')
  if (!wholeNumber(contentRevision) || !nonnegative(updatedAtMs)) throw new Error('Invalid recovery identity')
  const origin = { schemaVersion: 1, ownerWindowId, documentId, contentRevision, updatedAtMs } as const
  if (status === 'discarded') return { ...origin, status }

  const document = parseDocument(record.document)
  if (document?.id !== documentId) throw new Error('Invalid recovery document')
  const { content, resource } = document
  if (status === 'saved' && content.kind === 'disk') return { ...origin, status, document }

  const isUnsavedText = content.kind === 'recovery' && content.contentRevision === contentRevision
  if (status !== 'dirty' || !isUnsavedText || typeof markdown !== 'string' || !hash(textHash)) {
    throw new Error('Invalid recovery content')
  }
  if (textHash !== contentSha256(markdown)) throw new Error('Invalid recovery content')

  const onDisk = baseline(record.baseline)
  if (onDisk === null && record.baseline !== null) throw new Error('Invalid recovery baseline')
  requireBaseline(resource, onDisk)
  const text = { document, markdown, contentSha256: textHash, baseline: onDisk }
  const optional = {
    ...(nonnegative(changedAtMs) && { changedAtMs }),
    ...(hash(savingSha256) && { savingSha256 }),
    ...(isOverwriting === true && { isOverwriting }),
  }
  return { ...origin, status, ...text, ...optional }
})

interface WritingState {
  readonly changedAtMs: number
  readonly saving: HashedText | null
  readonly isOverwriting: boolean
}

/** The record of an unsaved text. The text's hash is known, so it is not computed again for the check. */
export function createDirtyRecord(
  origin: RecordOrigin,
  document: DocumentSnapshot,
  text: HashedText,
  onDisk: DiskBaseline | null,
  { changedAtMs, saving, isOverwriting }: WritingState,
): RecoveryRecord {
  requireBaseline(document.resource, onDisk)
  return parseRecoveryRecord.accept({
    ...origin,
    status: 'dirty',
    document,
    markdown: text.markdown,
    contentSha256: text.sha256,
    baseline: onDisk,
    changedAtMs,
    ...(saving && { savingSha256: saving.sha256 }),
    ...(isOverwriting && { isOverwriting }),
  })
}

/** Without it, a save after a restart could not tell whether another program changed the file. */
function requireBaseline(resource: DocumentResource, onDisk: DiskBaseline | null): void {
  if (onDisk === null && resource.kind === 'file') throw new Error('Missing original disk baseline')
}
