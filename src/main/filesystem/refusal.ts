import { basename } from 'node:path'
import type { SessionNotification } from '#common/applicationState/protocol'
import type { FileStatus } from '#common/bridge/pageGlobals'
import { isNameLost, MARKDOWN_EXTENSIONS } from '#common/filesystem/paths'
import { t } from '../i18n'
import { disk } from '.'
import { codedError } from './errors'
import { failureInWords } from './failureWords'

/** Whoever reads a pipe waits until somebody writes into it, and would take that for a silent disk. */
export function requireOrdinary({ isFile, isDirectory }: FileStatus): void {
  if (!isFile && !isDirectory) throw codedError('ENXIO', 'This is no ordinary file')
}

/** Tells the user why `normalizeMarkdownPath` found nothing to open, or with which `failure` it ended. */
export async function refusalOf(pathname: string, failure?: unknown): Promise<SessionNotification> {
  const title = t('session.openFailed', { name: basename(pathname) })
  try {
    if (failure) throw failure
    requireOrdinary(await disk.readStatus(pathname))
  } catch (error) {
    const message = isNameLost(pathname) ? t('fileFailure.nameNotUtf8') : failureInWords(error)
    return { title, type: 'error', message }
  }
  const extensions = MARKDOWN_EXTENSIONS.map((extension) => `.${extension}`).join(', ')
  return { title, type: 'warning', message: t('fileFailure.notMarkdown', { extensions }) }
}
