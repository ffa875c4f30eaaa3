/*
 * Builds locations, documents, windows and workspaces with fixed defaults, so that a test spells
 * out only what matters to it. The larger records are composed of the smaller ones, with hashes
 * and ids derived from the given paths and texts. Where a builder takes changes, they are spread
 * last and win over the defaults.
 */
import { resolve } from 'node:path'
import { createDefaultLayout } from '#common/applicationState/defaults'
import type {
  DocumentSnapshot,
  DocumentViewState,
  ExistingFile,
  FileLocation,
  SaveFormat,
  WindowSnapshot,
  WorkspaceDescriptor,
} from '#common/applicationState/records'
import { contentSha256 } from '../../filesystem/contentHash'
import { createStateId, workspaceId } from '../records/identity'

/** Records for tests. Nothing here touches a disk. */

export const UTF8: SaveFormat = {
  encoding: { encoding: 'utf8', isBom: false },
  lineEnding: 'lf',
  adjustLineEndingOnSave: false,
  trimTrailingNewline: 2,
}

export function locationOf(path: string): FileLocation {
  // A relative path lands under /notes, so 'a.md' becomes '/notes/a.md'; an absolute path keeps
  // its own root. Equal paths get equal keys.
  const absolute = resolve('/notes', path)
  return { path: absolute, canonicalPath: absolute, key: contentSha256(absolute) }
}

export function onDisk(markdown: string): ExistingFile {
  return { exists: true, sizeBytes: markdown.length, mtimeMs: 1, rawSha256: contentSha256(markdown) }
}

export function viewOf(markdown: string, changes: Partial<DocumentViewState> = {}): DocumentViewState {
  return {
    contentSha256: contentSha256(markdown),
    sourceSelection: null,
    kivoSelection: null,
    sourceScrollTopPx: 0,
    renderedScrollTopPx: 0,
    collapsedOutlineKeys: [],
    ...changes,
  }
}

export function fileDocument(path: string, markdown: string, changes: Partial<DocumentSnapshot> = {}) {
  const location = locationOf(path)
  return {
    id: createStateId(),
    title: path,
    resource: { kind: 'file', location, pendingCreation: false },
    content: { kind: 'disk', baseline: onDisk(markdown) },
    readOnly: false,
    saveFormat: UTF8,
    view: null,
    ...changes,
  } satisfies DocumentSnapshot
}

export function untitledDocument(contentRevision = 0): DocumentSnapshot {
  return {
    id: createStateId(),
    title: 'Untitled-1',
    resource: { kind: 'untitled' },
    content: contentRevision > 0 ? { kind: 'recovery', contentRevision } : { kind: 'empty' },
    readOnly: false,
    saveFormat: UTF8,
    view: null,
  }
}

export function windowOf(
  documents: readonly DocumentSnapshot[] = [],
  changes: Partial<WindowSnapshot> = {},
): WindowSnapshot {
  return {
    id: createStateId(),
    updatedAtMs: 100,
    lastActivatedAtMs: 100,
    workspace: null,
    layout: createDefaultLayout(),
    projectView: { roots: [] },
    geometry: {
      normalBounds: { x: 0, y: 0, width: 1200, height: 800 },
      maximized: false,
      displayId: null,
    },
    documents,
    activeDocumentId: documents[0]?.id ?? null,
    ...changes,
  }
}

export function workspaceOf(...paths: string[]): WorkspaceDescriptor {
  // A root's id is its location key, and the workspace id is computed from these ids, so it
  // depends on the paths alone.
  const roots = paths.map(locationOf).map((location) => ({ id: location.key, location }))
  return { id: workspaceId(roots.map(({ id }) => id)), roots }
}
