/*
 * Compares window snapshots and derives or refuses states in which documents have gone. Each
 * function reads its arguments without changing them: one tests a decision against the current
 * window, one builds the state after documents end, and one throws when a state loses documents
 * that its caller did not name.
 */
import { isDeepStrictEqual } from 'node:util'
import type { ApplicationState, DocumentSnapshot, WindowSnapshot } from '#common/applicationState/records'
import { idAmong } from '../records/codec'

/** Whether a window still holds the documents as the user saw them when deciding about them. */
export function holdsDocuments(window: WindowSnapshot, prepared: readonly DocumentSnapshot[]): boolean {
  const held = new Map(window.documents.map((document) => [document.id, document]))
  const ids = new Set(prepared.map(({ id }) => id))
  // A duplicate in `prepared` fails the size check, and a document that has left the window is
  // compared with undefined and fails too. Further documents in the window do not matter.
  return (
    ids.size === prepared.length &&
    prepared.every((document) => isDeepStrictEqual(document, held.get(document.id)))
  )
}

export function withoutDocuments(
  state: ApplicationState,
  ended: readonly DocumentSnapshot[],
): ApplicationState {
  const ids = new Set(ended.map(({ id }) => id))
  const windows = state.session.windows.map((window) => {
    const documents = window.documents.filter(({ id }) => !ids.has(id))
    if (documents.length === window.documents.length) return window
    return { ...window, documents, activeDocumentId: idAmong(documents, window.activeDocumentId) }
  })
  return { ...state, session: { ...state.session, windows } }
}

/** Refuses a state that drops a document, or a window with unsaved text, as a side effect. */
export function requireExplicitEnds(
  before: ApplicationState,
  after: ApplicationState,
  ended: ReadonlySet<string>,
  hasPendingSave: (documentId: string) => boolean,
): void {
  const documentsOf = (state: ApplicationState) => state.session.windows.flatMap(({ documents }) => documents)
  if (after.session.lifecycle === 'closed' && documentsOf(before).some(({ id }) => hasPendingSave(id))) {
    throw new Error('Cannot finish session with pending saves')
  }
  for (const window of before.session.windows) {
    const kept = after.session.windows.find(({ id }) => id === window.id)
    // The search stays within the same window, so a document that moved to another window counts
    // as lost unless `ended` names it.
    const lost = window.documents.filter(
      ({ id }) => !ended.has(id) && !kept?.documents.some((document) => document.id === id),
    )
    if (kept && lost.length > 0) throw new Error('Document removal requires an explicit end operation')
    // Only a window that is gone altogether gets here with losses; its documents may go along if
    // they are saved.
    if (lost.some(({ id, content }) => content.kind === 'recovery' || hasPendingSave(id))) {
      throw new Error('Cannot remove a window with unsaved documents or pending saves')
    }
  }
}
