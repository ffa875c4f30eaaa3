import { readFile } from 'node:fs/promises'
import { extname } from 'node:path'
import type { DesktopWindow } from 'shell'
import type { MessageKey } from '#common/i18n'
import { mainEvents } from '../../events'
import { failureInWords } from '../../filesystem/failureWords'
import { t } from '../../i18n'
import { log } from '../../utils/logger'
import { fromTree, listExtensions, toTree } from '.'
import { withRewritten } from './archive'
import { withPicturesBeside, withUnpackedPictures } from './importedPictures'
import { withReadableParts } from './readableParts'
import { unwrappedOpenDocument, unwrappedPage, unwrappedWord } from './unwrapped'
import { summarizePandocWarnings } from './warnings'
import { withoutWrappers } from './withoutWrappers'

/** Pandoc knows only the other extension of reStructuredText, and no extension of a text that it is given. */
const FORMATS: Readonly<Record<string, string>> = {
  '.docx': 'docx',
  '.odt': 'odt',
  '.epub': 'epub',
  '.html': 'html',
  '.rest': 'rst',
}
/** Archives with their text in files that pandoc does not read whole. */
const UNWRAPPED: Readonly<Record<string, readonly [path: RegExp, unwrap: (xml: string) => string]>> = {
  '.docx': [/^word\/document\d*\.xml$/, unwrappedWord],
  '.odt': [/^content\.xml$/, unwrappedOpenDocument],
  '.epub': [/\.x?html?$/i, unwrappedPage],
}

/** More would keep the application busy; pandoc reads it as it is. */
const LONGEST_TEXT = 64 * 1024 ** 2

/**
 * Opens a file of another format as a new document, whose pictures go below `imageFolder`. When pandoc fails or leaves
 * something out, the user reads what it said.
 */
export async function openPandocFile(
  window: DesktopWindow,
  path: string,
  imageFolder: string,
): Promise<void> {
  const notify = (type: 'error' | 'warning', message: string) =>
    window.page.push('lv::show-notification', { title: t('dialog.importWarning'), type, message })
  try {
    const extension = extname(path).toLowerCase()
    const format = FORMATS[extension]
    // Pandoc would open the files that a document names.
    const parameters = ['--sandbox', ...(format ? ['-f', format] : [])]
    const unwrapped = UNWRAPPED[extension]
    const archive = unwrapped ? await readFile(path) : null
    const text =
      unwrapped && archive ? withRewritten(archive, ...unwrapped, LONGEST_TEXT) : await pageText(path)
    const { document, complaint } = await (text === null
      ? toTree([...parameters, path])
      : toTree(parameters, { text }))
    const whole = archive
      ? await withUnpackedPictures(document, archive, imageFolder)
      : { document: withPicturesBeside(document, path), refused: [] }
    const writer = ['-t', await markdownWriter(), '--wrap=none']
    const { output } = await fromTree(withReadableParts(withoutWrappers(whole.document)), writer)
    mainEvents.emit('app-open-markdown-by-id', window.id, output)
    const refused = whole.refused.map((name) => t('dialog.exportNotLoaded', { name }))
    const warnings = summarizePandocWarnings([...refused, complaint].join('\n'))
    if (warnings) notify('warning', warnings)
  } catch (error) {
    log.error('Error while converting file:', error)
    notify('error', failureInWords(error))
  }
}

/** A web page, whatever its encoding is; null for a file that is none, or too long. */
async function pageText(path: string): Promise<Buffer | null> {
  if (!/\.html$/i.test(path)) return null
  const page = await readFile(path)
  return page.length > LONGEST_TEXT ? null : Buffer.from(unwrappedPage(page.toString('latin1')), 'latin1')
}

/** Writes tables, lists and formulas that the editor can show; pandoc's own Markdown has other ones. */
async function markdownWriter(): Promise<string> {
  const known = await listExtensions('gfm')
  const flags = {
    alerts: '+alerts',
    // Older releases have it off.
    tex_math_dollars: '+tex_math_dollars',
    tex_math_gfm: '-tex_math_gfm',
  }
  return `gfm${Object.entries(flags)
    .map(([name, flag]) => (known.has(name) ? flag : ''))
    .join('')}`
}

/** Tells the user how to get pandoc. The page offers to open its web site. */
export function noticePandocNotFound(
  window: DesktopWindow,
  titleKey: MessageKey = 'dialog.importWarning',
): void {
  window.page.push('lv::pandoc-not-exists', {
    title: t(titleKey),
    type: 'warning',
    message: t('dialog.installPandoc'),
    time: 10_000,
  })
}
