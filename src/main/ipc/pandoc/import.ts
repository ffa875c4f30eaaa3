import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import type { DesktopWindow } from 'shell'
import { mainEvents } from '../../events'
import { failureInWords } from '../../filesystem/failureWords'
import { t } from '../../i18n'
import { log } from '../../utils/logger'
import { getReaderExtensions, pandoc } from '.'
import { getPandocWriter } from './reader'

/** These hold their pictures. Every other format only links them, and pandoc would fetch whatever it names. */
const ARCHIVES = ['.docx', '.odt', '.epub']

/**
 * Opens a file of another format as a new document, whose pictures go below `imageFolder`. When pandoc fails, the user
 * reads what it said.
 */
export async function openPandocFile(
  window: DesktopWindow,
  path: string,
  imageFolder: string,
): Promise<void> {
  try {
    const writer = getPandocWriter(await getReaderExtensions())
    const markdown = await pandoc(path, writer, '--wrap=none', ...(await extractMedia(path, imageFolder)))
    mainEvents.emit('app-open-markdown-by-id', window.id, markdown)
  } catch (error) {
    log.error('Error while converting file:', error)
    window.page.push('lv::show-notification', {
      title: t('dialog.importWarning'),
      type: 'error',
      message: failureInWords(error),
    })
  }
}

/** Documents give their pictures the same names: each gets a folder of its own. */
async function extractMedia(path: string, imageFolder: string): Promise<string[]> {
  if (!ARCHIVES.includes(extname(path).toLowerCase())) return []
  const digest = createHash('sha1')
    .update(await readFile(path))
    .digest('hex')
  // biome-ignore lint/suspicious/noTemplateCurlyInString: the user's placeholder, for a document that has no name yet
  return [`--extract-media=${join(imageFolder.replaceAll('${filename}', ''), digest.slice(0, 12))}`]
}

/** Tells the user how to get pandoc. The page offers to open its web site. */
export function noticePandocNotFound(window: DesktopWindow, titleKey = 'dialog.importWarning'): void {
  window.page.push('lv::pandoc-not-exists', {
    title: t(titleKey),
    type: 'warning',
    message: t('dialog.installPandoc'),
    time: 10_000,
  })
}
