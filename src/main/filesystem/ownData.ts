import { existsSync, realpathSync } from 'node:fs'
import * as paths from 'node:path'
import { join } from 'node:path'
import { containsPath } from '#common/filesystem/paths'
import { codedError } from './errors'

/** Where pages put pictures, unless the user has chosen other folders. */
const PICTURE_FOLDERS = ['images', 'screenshot']

/** Where the folders of settings really are. Asked once: later their disk may not respond. */
const realPaths = new Map<string, string>()

export function rememberOwnFolder(userDataPath: string): string {
  const known = realPaths.get(userDataPath)
  if (known !== undefined) return known
  const real = existsSync(userDataPath) ? realpathSync.native(userDataPath) : userDataPath
  realPaths.set(userDataPath, real)
  return real
}

/**
 * Rejects a path that a page must not write: settings choose programs, and stored sessions hold other windows' texts. All
 * links in `canonicalPath` are resolved.
 */
export function requireForeign(userDataPath: string, canonicalPath: string): void {
  const own = rememberOwnFolder(userDataPath)
  const isInside = (folder: string) => containsPath(paths, folder, canonicalPath)
  if (!isInside(own) || PICTURE_FOLDERS.some((name) => isInside(join(own, name)))) return
  throw codedError('EACCES', `"${canonicalPath}" belongs to the application`)
}
