import { existsSync, realpathSync } from 'node:fs'
import * as paths from 'node:path'
import { join } from 'node:path'
import { containsPath } from '#common/filesystem/paths'
import { codedError } from '../filesystem/errors'

/** Where pages put pictures, unless the user has chosen other folders. */
const PICTURE_FOLDERS = ['images', 'screenshot']

/**
 * Rejects a path that a page must not write: settings choose programs, and stored sessions hold other windows' texts. All
 * links in `canonicalPath` are resolved.
 */
export function requireForeign(userDataPath: string, canonicalPath: string): void {
  const own = existsSync(userDataPath) ? realpathSync.native(userDataPath) : userDataPath
  const isInside = (folder: string) => containsPath(paths, folder, canonicalPath)
  if (!isInside(own) || PICTURE_FOLDERS.some((name) => isInside(join(own, name)))) return
  throw codedError('EACCES', `"${canonicalPath}" belongs to the application`)
}
