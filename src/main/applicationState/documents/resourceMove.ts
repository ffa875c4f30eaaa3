import path, { join, relative } from 'node:path'
import type { FileLocation } from '#common/applicationState/records'
import { containsPath } from '#common/filesystem/paths'

export interface ResourceMove {
  readonly source: FileLocation
  readonly destination: FileLocation
}

/** Where a path is after a file or folder was moved; null when it did not go along. */
export function relocateResourcePath(pathname: string, { source, destination }: ResourceMove): string | null {
  const moved = [source.path, source.canonicalPath].find((folder) => containsPath(path, folder, pathname))
  return moved === undefined ? null : join(destination.path, relative(moved, pathname))
}

/** The same for an open file, which may have been reached through a link. */
export function movedPath({ path: own, canonicalPath }: FileLocation, move: ResourceMove): string | null {
  return relocateResourcePath(own, move) ?? relocateResourcePath(canonicalPath, move)
}
