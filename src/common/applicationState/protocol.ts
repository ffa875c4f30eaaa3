import type { SearchMatch } from '../filesystem/search'
import type { Preferences } from '../preferences/schema'
import type { TextEdit } from '../textEdits'
import type { ProjectRootsSnapshot } from '../types/projectRoots'
import type {
  DocumentContentState,
  DocumentSnapshot,
  DocumentViewState,
  ProjectViewState,
  SaveFormat,
  WindowLayout,
  WindowSnapshot,
} from './records'

/**
 * The records of the session protocol (`channels/session.ts`) between the page of an editor window and the main process. The page owns the text, the layout
 * and the view; the main process owns what a document is, where it lives and whether it is saved. Each request carries
 * the token of the page's present context; one with an older token is refused and has no effect.
 */

export interface SessionNotification {
  readonly title: string
  readonly type: 'error' | 'warning'
  readonly message: string
  /** With 0 it stays until it is closed. */
  readonly time?: number
}

export interface WindowInitialization {
  readonly context: { readonly contextToken: string }
  readonly snapshot: WindowSnapshot
  /** One for each document of the snapshot, in its order. */
  readonly documentContents: readonly DocumentBody[]
  readonly preferences: Preferences
  readonly projectRoots: ProjectRootsSnapshot
  readonly documentStatuses: readonly DocumentDiskStatus[]
  /** False when what was typed last could not be stored. */
  readonly persistenceAvailable: boolean
  /** Why not, in words for the user. */
  readonly obstacle?: string | undefined
  /** Sent to one page only, once. */
  readonly startupWarning?: string
  /**
   * Titles of unsaved documents in windows that this start did not open. The page offers to restore them. Sent to one
   * page only, at every start until they are restored.
   */
  readonly unsavedElsewhere?: readonly string[]
}

/** The whole text of a document at one revision. */
export interface DocumentBody {
  readonly documentId: string
  readonly contentRevision: number
  readonly markdown: string
}

/** What changed in the text of a document since the main process took it last. */
export interface DocumentChange {
  readonly documentId: string
  readonly contentRevision: number
  /** Absent when the last draft had them: those of a book take a while to send. */
  readonly edits?: readonly TextEdit[]
  /** Of the whole new text in UTF-8. A change with another result is refused. */
  readonly sha256: string
}

/**
 * What was typed since a revision. A page cannot be asked for it when it is ended together with the main process, so it
 * sends it as it goes. It costs no writing, and counts only if the page dies.
 */
export interface Draft {
  readonly documentId: string
  readonly contentRevision: number
  readonly edits: readonly TextEdit[]
  /** The length of the text after the edits. */
  readonly length: number
  /** The stored view fits the older text only: without this one, caret and folds would be lost. */
  readonly view: DocumentSnapshot['view']
}

/** A part of a document's text that the main process holds, in UTF-16 units. */
export interface DocumentPart {
  readonly documentId: string
  readonly contentRevision: number
  readonly from: number
  readonly to: number
}

export type DocumentUpdate = DocumentBody | DocumentChange

/** The state of an unsaved document's file: gone, or changed since the text was based on it. */
export interface DocumentDiskStatus {
  readonly documentId: string
  readonly diskMissing: boolean
  readonly diskConflict: boolean
  /** The version on disk that the text is based on. */
  readonly originSha256: string | null
  /** When the text was changed last. */
  readonly changedAtMs: number
}

export interface OpenFileOptions {
  readonly readOnly?: boolean
  readonly allowMissing?: boolean
  readonly preview?: boolean
  readonly requestId?: number
  /** The file was clicked in the side bar of another window. */
  readonly isFromSideBar?: boolean
  readonly anchor?: string
  /** What to select and show, wherever it is in the text by now. */
  readonly match?: SearchMatch
}

export interface DocumentOpenedPayload {
  readonly document: DocumentSnapshot
  readonly markdown: string
  readonly contentRevision: number
  readonly selected: boolean
  readonly options?: OpenFileOptions
  /** Documents whose tabs this one replaces. */
  readonly replacedDocumentIds?: readonly string[]
  /** When a text from before was changed last, of which the file has another version now. */
  readonly keptSinceMs?: number
  /** Its tab stands before that of this document; otherwise it is the last. */
  readonly nextDocumentId?: string
}

export interface RegisterUntitledRequest {
  readonly contextToken: string
  /** Empty for the next free number. */
  readonly title: string
  readonly markdown?: string
  readonly selected?: boolean
}

export type RegisterUntitledResult =
  | { readonly status: 'registered'; readonly document: DocumentSnapshot }
  | { readonly status: 'failed'; readonly reason: 'stale-context' | 'invalid-data' }

export interface WindowCheckpointRequest {
  readonly contextToken: string
  /** Counts from 1 in each context. A request that failed is repeated with its number. */
  readonly sequence: number
  /** The id of the `prepare-close` push that this checkpoint replies to. */
  readonly closeTransactionId: string | null
  readonly layout: WindowLayout
  readonly projectView: ProjectViewState
  /** All documents of the window, in tab order. Leaving one out does not close it. */
  readonly documents: readonly RendererDocumentCheckpoint[]
  readonly activeDocumentId: string | null
  /** The texts that the main process has not acknowledged yet. */
  readonly dirtyContents: readonly DocumentUpdate[]
  readonly previewDocumentId: string | null
}

export interface RendererDocumentCheckpoint {
  readonly id: string
  /** Of the disk version that the tab has accepted; null while undo has taken back what another program wrote. */
  readonly acceptedDiskSha256?: string | null
  /** `recovery` at the text's revision. The main process determines whether the text is in fact saved. */
  readonly content: DocumentContentState
  readonly saveFormat: SaveFormat
  readonly readOnly: boolean
  readonly view: DocumentViewState | null
}

export type CheckpointFailure = 'invalid-data' | 'stale-context' | 'stale-sequence' | 'storage-unavailable'

/** With `storage-unavailable`, the checkpoint was applied but could not be written: the user can be told the obstacle. */
export type CheckpointResult =
  | { readonly status: 'persisted'; readonly receipt: CheckpointReceipt }
  | { readonly status: 'failed'; readonly reason: CheckpointFailure; readonly obstacle?: string }

export interface CheckpointReceipt {
  readonly metadataRevision: number
  readonly documents: readonly DocumentSnapshot[]
}

export interface SavedDocument {
  readonly status: 'saved'
  readonly document: DocumentSnapshot
  readonly savedMarkdown: string
  readonly savedFormat: SaveFormat
  readonly metadataRevision: number
}

/** "auto-save" never brings back a file that was removed. */
export type SaveKind = 'save' | 'save-as' | 'auto-save'

export type DocumentSaveResult = SavedDocument | { readonly status: 'canceled' | 'failed' }

export interface CloseDocumentsResult {
  readonly status: 'closed' | 'canceled' | 'failed'
}

export interface PrepareCloseRequest {
  readonly contextToken: string
  readonly transactionId: string
}

/** A checkpoint follows the last change by this long. */
export const CHECKPOINT_DELAY_MS = 250
/** It follows the first unsent change by this long at most: somebody who types without a pause loses no more either. */
export const LONGEST_CHECKPOINT_DELAY_MS = 500
