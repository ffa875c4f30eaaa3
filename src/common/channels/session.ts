import type {
  CheckpointResult,
  CloseDocumentsResult,
  DocumentOpenedPayload,
  DocumentPart,
  DocumentSaveResult,
  Draft,
  OpenFileOptions,
  PrepareCloseRequest,
  RegisterUntitledRequest,
  RegisterUntitledResult,
  SavedDocument,
  SaveKind,
  WindowCheckpointRequest,
  WindowInitialization,
} from '../applicationState/protocol'
import type { DocumentSnapshot } from '../applicationState/records'
import type { FileRecord } from '../filesystem/watchRecords'

export interface Requests {
  /** First thing a page asks for. The token in it makes every earlier one invalid. */
  'lv::state::get-window-initialization'(): WindowInitialization
  'lv::state::register-untitled'(request: RegisterUntitledRequest): RegisterUntitledResult
  'lv::state::checkpoint'(request: WindowCheckpointRequest): CheckpointResult
  'lv::state::save-document'(contextToken: string, documentId: string, kind: SaveKind): DocumentSaveResult
  'lv::state::close-documents'(contextToken: string, documentIds: readonly string[]): CloseDocumentsResult
  /** Opens windows with the unsaved text that `WindowInitialization` listed. */
  'lv::state::restore-unsaved'(): void
}

export interface Messages {
  /** The page has applied its initialization: its window can be shown. */
  'lv::window-initialized'(): void
  'lv::state::draft'(draft: Draft): void
  /** The view that belongs to the last draft of a document. */
  'lv::state::draft-view'(draft: Omit<Draft, 'edits' | 'length'>): void
  /** What `lv::clipboard::offer-selected-text` does, for a text that is too long to be sent at each selection. */
  'lv::state::offer-selected-part'(part: DocumentPart): void
  /** The document's tab is gone. */
  'lv::forget-document'(documentId: string): void
}

export interface Pushes {
  'lv::state::document-opened'(payload: DocumentOpenedPayload): void
  /** The folders changed. Tabs, layout and view stay as they are. */
  'lv::state::context-changed'(initialization: WindowInitialization): void
  /** Asks for a checkpoint that carries the transaction id, within ten seconds. */
  'lv::state::prepare-close'(request: PrepareCloseRequest): void
  'lv::state::document-saved'(result: SavedDocument): void
  'lv::state::document-relocated'(document: DocumentSnapshot, metadataRevision: number): void
  'lv::state::documents-ended'(documentIds: readonly string[]): void
  /** Shows the document that the user is asked about; with null, after the question, the one from before. */
  'lv::state::show-asked'(documentId: string | null): void
  /** Why the document has to wait for its disk, for the user; null when that is back. */
  'lv::state::disk-silent'(documentId: string, reason: string | null): void
  'lv::update-file'(record: FileRecord): void
  'lv::tab-save-failure'(documentId: string, message: string): void
  'lv::switch-tab-by-file_path'(pathname: string, options: OpenFileOptions): void
}
