import { realpath } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import type { FileLocation } from '#common/applicationState/records'
import { contentSha256 } from '../filesystem/contentHash'

export async function locate(pathname: string): Promise<FileLocation> {
  if (pathname === '') throw new Error('Resource path must not be empty')
  const path = resolve(pathname)
  const canonicalPath = await resolveCanonicalPath(path)
  return { path, canonicalPath, key: contentSha256(canonicalPath) }
}

/** Of a link, the link itself instead of what it leads to. */
export async function locateEntry(pathname: string): Promise<FileLocation> {
  const path = resolve(pathname)
  const canonicalPath = join(await resolveCanonicalPath(dirname(path)), basename(path))
  return { path, canonicalPath, key: contentSha256(canonicalPath) }
}

/**
 * The path with every link resolved. Names that do not exist yet follow the nearest folder that does, so that a path
 * keeps its key when its file is made.
 */
async function resolveCanonicalPath(pathname: string): Promise<string> {
  const missing: string[] = []
  for (let path = pathname; ; path = dirname(path)) {
    try {
      return join(await realpath(path), ...missing)
    } catch {
      const parent = dirname(path)
      if (parent === path) return pathname
      missing.unshift(path.slice(parent.length).replace(/^[/\\]/, ''))
    }
  }
}
