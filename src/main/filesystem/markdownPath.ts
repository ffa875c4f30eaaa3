import { lstatSync, statSync } from 'node:fs'
import { basename, dirname, resolve } from 'node:path'
import type { SessionNotification } from '#common/applicationState/protocol'
import { hasMarkdownExtension, MARKDOWN_EXTENSIONS } from '#common/filesystem/paths'
import { t } from '../i18n'
import { log } from '../utils/logger'
import { errorCode } from './errors'
import { failureInWords } from './failureWords'
import { isDirectory2, isMarkdownFile } from './files'
import { normalizeAndResolvePath } from './paths'

interface MarkdownPath {
  readonly isDir: boolean
  readonly path: string
  /** The file is not there yet; its first save makes it. */
  readonly allowMissing?: true
}

/** What a path opens: a folder or a Markdown file, a link resolved. Null for everything else. */
export function normalizeMarkdownPath(pathname: string): MarkdownPath | null {
  const isDir = isDirectory2(pathname)
  if (!isDir && !isMarkdownFile(pathname)) return null
  const path = normalizeAndResolvePath(pathname)
  if (path) return { isDir, path }
  log.error(`Cannot resolve "${pathname}".`)
  return null
}

/** Names are read as UTF-8. One from an old disk or archive can be in another encoding, and then leads nowhere. */
export function isNameLost(path: string): boolean {
  return path.includes('\uFFFD')
}

/** Tells the user why `normalizeMarkdownPath` found nothing to open. */
export function refusalOf(pathname: string): SessionNotification {
  const title = t('session.openFailed', { name: basename(pathname) })
  try {
    statSync(pathname)
  } catch (error) {
    const message = isNameLost(pathname) ? t('fileFailure.nameNotUtf8') : failureInWords(error)
    return { title, type: 'error', message }
  }
  const extensions = MARKDOWN_EXTENSIONS.map((extension) => `.${extension}`).join(', ')
  return { title, type: 'warning', message: t('fileFailure.notMarkdown', { extensions }) }
}

/** On the command line, a missing Markdown file in an existing folder is a document to be made. */
export function normalizeCliMarkdownPath(pathname: string): MarkdownPath | null {
  try {
    lstatSync(pathname)
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return missingMarkdownPath(resolve(pathname))
    log.error(error)
    return null
  }
  return normalizeMarkdownPath(pathname)
}

function missingMarkdownPath(path: string): MarkdownPath | null {
  if (!hasMarkdownExtension(path) || isNameLost(path) || !isDirectory2(dirname(path))) return null
  return { isDir: false, path, allowMissing: true }
}
