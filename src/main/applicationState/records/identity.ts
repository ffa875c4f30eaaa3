import { randomUUID } from 'node:crypto'
import type { FileLocation, WorkspaceDescriptor } from '#common/applicationState/records'
import { contentSha256 } from '../../filesystem/contentHash'

/** A new id for a session, a window or a document. */
export function createStateId(): string {
  return randomUUID()
}

/** The location of something whose real path is known. */
export function locationOf(path: string, canonicalPath = path): FileLocation {
  return { path, canonicalPath, key: contentSha256(canonicalPath) }
}

/** The id of a set of folders, whatever their order. */
export function workspaceId(rootIds: readonly string[]): string {
  return contentSha256(JSON.stringify([...rootIds].sort()))
}

/** Null for no folders. Of two paths to the same folder the first one stays. */
export function createWorkspaceDescriptor(locations: readonly FileLocation[]): WorkspaceDescriptor | null {
  const byKey = new Map<string, FileLocation>()
  for (const location of locations) {
    if (!byKey.has(location.key)) byKey.set(location.key, location)
  }
  if (byKey.size === 0) return null
  const roots = [...byKey].map(([id, location]) => ({ id, location }))
  return { id: workspaceId([...byKey.keys()]), roots }
}
