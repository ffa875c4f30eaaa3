/*
 * Works out what a message from a page would make of a window and its documents, without storing
 * anything. A checkpoint describes the whole window: its shape is checked first, then it is
 * compared with the documents that the registry holds for the window, and the result is handed
 * back for the caller to apply. A draft carries only edits to one document and is turned into the
 * same kind of prepared document. A misfit in a checkpoint throws, while an outdated draft gives
 * null.
 */
import type {
  DocumentUpdate,
  Draft,
  RendererDocumentCheckpoint,
  WindowCheckpointRequest,
} from '#common/applicationState/protocol'
import type { WindowSnapshot } from '#common/applicationState/records'
import { applyEdits } from '#common/textEdits'
import { parseWindowSnapshot } from '../records/codec'
import { unchanged } from '../records/unchanged'
import { object } from '../records/values'
import type { DocumentRegistry, PreparedDocument } from './documentRegistry'

/** Checks the shape of a request. The contents of its records are checked where they are applied. */
export function isCheckpointRequest(value: unknown): value is WindowCheckpointRequest {
  // `isSafeInteger` does not convert, so a sequence sent as text is refused; `Number` only
  // satisfies the compiler. The layout and the project view are not looked at here but go through
  // `parseWindowSnapshot` later.
  return (
    object(value) &&
    typeof value.contextToken === 'string' &&
    Number.isSafeInteger(value.sequence) &&
    Number(value.sequence) >= 1 &&
    isTextOrNull(value.closeTransactionId) &&
    isTextOrNull(value.activeDocumentId) &&
    Array.isArray(value.documents) &&
    value.documents.every((document) => object(document) && typeof document.id === 'string') &&
    Array.isArray(value.dirtyContents) &&
    value.dirtyContents.every((body) => object(body) && typeof body.documentId === 'string')
  )
}

function isTextOrNull(value: unknown): boolean {
  return value === null || typeof value === 'string'
}

interface PreparedCheckpoint {
  readonly window: WindowSnapshot
  readonly documents: readonly PreparedDocument[]
}

/** Computes the window and documents that a request results in; throws if it does not fit them. Changes nothing. */
export function prepareCheckpoint(
  registry: DocumentRegistry,
  window: WindowSnapshot,
  request: WindowCheckpointRequest,
  now: number,
): PreparedCheckpoint {
  const bodies = byDocument(request.dirtyContents, (body) => body.documentId)
  const listed = byDocument(request.documents, (document) => document.id)
  const owned = registry.ownedDocuments(window.id)
  // A tab that is left out is not closed: only an explicit close ends a document.
  if (listed.size !== owned.length || !owned.every(({ id }) => listed.has(id))) {
    throw new Error('Documents do not match the window')
  }
  const active = request.activeDocumentId
  // New text and the active tab may only name listed documents. No active tab at all is allowed.
  if (![...bodies.keys(), ...(active === null ? [] : [active])].every((id) => listed.has(id))) {
    throw new Error('Unknown document')
  }

  // The order of the request becomes the order of the window. A document without new text is
  // prepared with `undefined` for its body.
  const documents = request.documents.map((document) =>
    registry.prepare(window.id, document, bodies.get(document.id)),
  )
  const next = parseWindowSnapshot({
    ...window,
    layout: unchanged(window.layout, request.layout),
    projectView: unchanged(window.projectView, request.projectView),
    documents: documents.map(({ document }) => document.snapshot),
    activeDocumentId: active,
  })
  // Catches a snapshot that could not be parsed as well as one with a different number of
  // documents. Without a result the left side is `undefined`, which differs even from 0.
  if (next?.documents.length !== documents.length) throw new Error('Invalid window')
  const isSame = unchanged(window, next) === window
  // If nothing has changed, the very same object is returned with its old time, so a caller can
  // tell by identity that there is nothing new.
  return { window: isSame ? window : { ...next, updatedAtMs: now }, documents }
}

/** What a draft makes of its document; null when a checkpoint has overtaken it. Changes nothing. */
export function prepareDraft(
  registry: DocumentRegistry,
  windowId: string,
  draft: Draft,
): PreparedDocument | null {
  const { documentId } = draft
  // The edits fit only the text they were made on. A draft made on revision 3 yields revision 4;
  // if the registry is already at 4, the draft is dropped.
  if (registry.revision(documentId) !== draft.contentRevision) return null
  const markdown = applyEdits(registry.text(documentId), draft.edits)
  // The page sends the length it ended up with; another length here means that both sides did not
  // edit the same text.
  if (markdown.length !== draft.length) return null
  const contentRevision = draft.contentRevision + 1
  const content = { kind: 'recovery', contentRevision } as const
  const document = { ...registry.get(documentId), content, view: draft.view }
  return registry.prepare(windowId, document, { documentId, contentRevision, markdown })
}

function byDocument<T extends RendererDocumentCheckpoint | DocumentUpdate>(
  records: readonly T[],
  idOf: (record: T) => string,
): ReadonlyMap<string, T> {
  // A map keeps one record for an id, so duplicates show in its size: `a, b, a` leaves 2 of 3.
  const map = new Map(records.map((record) => [idOf(record), record]))
  if (map.size !== records.length) throw new Error('Duplicate document')
  return map
}
