import type {
  CheckpointResult,
  DocumentPart,
  DocumentSaveResult,
  SaveKind,
} from '#common/applicationState/protocol'

export type SaveResult =
  | {
      readonly status: 'saved'
      readonly pathname: string
      readonly filename: string
      readonly savedMarkdown: string
    }
  | Exclude<DocumentSaveResult, { readonly status: 'saved' }>

/** What stores ask of the window session. The main process does it; its outcome reaches the tabs by itself. */
interface SessionActions {
  /** Stores the window now. */
  checkpoint(transactionId: string | null): Promise<CheckpointResult>
  /** Stores the window a moment after the last of several calls. */
  scheduleCheckpoint(): void
  /** Where a text stands in what the main process holds of a document; null where that may have changed. */
  findHeld(documentId: string, text: string): DocumentPart | null
  /** Remembers how the current document is viewed, before another one takes its place. */
  captureView(): void
  save(id: string, kind?: SaveKind): Promise<SaveResult>
  saveAll(closeTabs: boolean): Promise<void>
  /** A new document, which arrives as an opened one. */
  create(markdown: string, selected: boolean): Promise<void>
  /** Asks the user about unsaved documents; those that may go are ended. */
  close(ids: readonly string[]): Promise<void>
}

let actions: SessionActions | null = null

/** Null while no session runs: nothing is saved, closed or stored then. */
export function getSessionActions(): SessionActions | null {
  return actions
}

export function setSessionActions(session: SessionActions | null): void {
  actions = session
}

/** Whoever changes what the session stores calls this. */
export function scheduleWindowCheckpoint(): void {
  actions?.scheduleCheckpoint()
}

/** Returns false without a session. */
export async function requestWindowCheckpoint(
  transactionId: string | null = null,
): Promise<CheckpointResult | false> {
  return actions ? actions.checkpoint(transactionId) : false
}
