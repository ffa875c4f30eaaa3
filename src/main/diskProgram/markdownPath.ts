import { lstat } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { hasMarkdownExtension, isNameLost } from '#common/filesystem/paths'
import { errorCode } from '../filesystem/errors'
import { log } from '../utils/logger'
import { isDirectory2, isMarkdownFile } from './files'
import { normalizeAndResolvePath } from './paths'

export interface MarkdownPath {
  readonly isDir: boolean
  readonly path: string
  /** The file is not there yet; its first save makes it. */
  readonly allowMissing?: true
}

/** What a path opens: a folder or a Markdown file, a link resolved. Null for everything else. */
export async function normalizeMarkdownPath(pathname: string): Promise<MarkdownPath | null> {
  const isDir = await isDirectory2(pathname)
  if (!isDir && !(await isMarkdownFile(pathname))) return null
  const path = await normalizeAndResolvePath(pathname)
  if (path) return { isDir, path }
  log.error(`Cannot resolve "${pathname}".`)
  return null
}

/**
 * The same for the command line, where a missing Markdown file in an existing folder is a document to be made. "refused":
 * what is there cannot be opened.
 */
export async function normalizeCliMarkdownPath(pathname: string): Promise<MarkdownPath | 'refused' | null> {
  const path = resolve(pathname)
  try {
    await lstat(path)
    return (await normalizeMarkdownPath(path)) ?? 'refused'
  } catch (error) {
    if (errorCode(error) !== 'ENOENT' || isNameLost(path)) return 'refused'
    return missingMarkdownPath(path)
  }
}

async function missingMarkdownPath(path: string): Promise<MarkdownPath | null> {
  if (!hasMarkdownExtension(path) || isNameLost(path) || !(await isDirectory2(dirname(path)))) return null
  return { isDir: false, path, allowMissing: true }
}
