import { randomUUID } from 'node:crypto'
import { realpathSync } from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'
import type { FileLocation, WorkspaceDescriptor } from '#common/applicationState/records'
import { contentSha256 } from '../../filesystem/contentHash'

/** A new id for a session, a window or a document. */
export function createStateId(): string {
  return randomUUID()
}

/**
 * The path with every link resolved. Names that do not exist yet follow the nearest folder that does, so that a path
 * keeps its key when its file is made.
 */
function resolveCanonicalPath(pathname: string): string {
  const missing: string[] = []
  for (let path = pathname; ; path = dirname(path)) {
    try {
      return join(realpathSync.native(path), ...missing)
    } catch {
      const parent = dirname(path)
      if (parent === path) return pathname
      missing.unshift(path.slice(parent.length).replace(/^[/\\]/, ''))
    }
  }
}

export function createFileLocation(pathname: string): FileLocation {
  if (pathname === '') throw new Error('Resource path must not be empty')
  const path = resolve(pathname)
  const canonicalPath = resolveCanonicalPath(path)
  return { path, canonicalPath, key: contentSha256(canonicalPath) }
}

/** Of a link, the link itself instead of what it leads to. */
export function createEntryLocation(pathname: string): FileLocation {
  const path = resolve(pathname)
  const canonicalPath = join(resolveCanonicalPath(dirname(path)), basename(path))
  return { path, canonicalPath, key: contentSha256(canonicalPath) }
}

/** The id of a set of folders, whatever their order. */
export function workspaceId(rootIds: readonly string[]): string {
  return contentSha256(JSON.stringify([...rootIds].sort()))
}

/** Null for no folders. Of two paths to the same folder the first one stays. */
export function createWorkspaceDescriptor(pathnames: readonly string[]): WorkspaceDescriptor | null {
  const byKey = new Map<string, FileLocation>()
  for (const location of pathnames.map(createFileLocation)) {
    if (!byKey.has(location.key)) byKey.set(location.key, location)
  }
  if (byKey.size === 0) return null
  const roots = [...byKey].map(([id, location]) => ({ id, location }))
  return { id: workspaceId([...byKey.keys()]), roots }
}
