import type {
  DocumentUpdate,
  RendererDocumentCheckpoint,
  WindowCheckpointRequest,
} from '#common/applicationState/protocol'
import type { WindowSnapshot } from '#common/applicationState/records'
import { parseWindowSnapshot } from '../records/codec'
import { unchanged } from '../records/unchanged'
import { object } from '../records/values'
import type { DocumentRegistry, PreparedDocument } from './documentRegistry'

/** The outline of a request. What its records hold is checked where they are taken in. */
export function isCheckpointRequest(value: unknown): value is WindowCheckpointRequest {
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

/** What a request makes of its window and its documents; throws on one that does not fit them. Changes nothing. */
export function prepareCheckpoint(
  registry: DocumentRegistry,
  window: WindowSnapshot,
  request: WindowCheckpointRequest,
  now: number,
): PreparedCheckpoint {
  const bodies = byDocument(request.dirtyContents, (body) => body.documentId)
  const listed = byDocument(request.documents, (document) => document.id)
  const owned = registry.ownedDocuments(window.id)
  // A tab left out was not closed: nothing but an end closes a document.
  if (listed.size !== owned.length || !owned.every(({ id }) => listed.has(id))) {
    throw new Error('Documents do not match the window')
  }
  const active = request.activeDocumentId
  if (![...bodies.keys(), ...(active === null ? [] : [active])].every((id) => listed.has(id))) {
    throw new Error('Unknown document')
  }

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
  if (next?.documents.length !== documents.length) throw new Error('Invalid window')
  const isSame = unchanged(window, next) === window
  return { window: isSame ? window : { ...next, updatedAtMs: now }, documents }
}

function byDocument<T extends RendererDocumentCheckpoint | DocumentUpdate>(
  records: readonly T[],
  idOf: (record: T) => string,
): ReadonlyMap<string, T> {
  const map = new Map(records.map((record) => [idOf(record), record]))
  if (map.size !== records.length) throw new Error('Duplicate document')
  return map
}
