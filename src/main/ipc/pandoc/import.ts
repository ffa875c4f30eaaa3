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
import { unwrappedOpenDocument, unwrappedWord } from './unwrapped'
import { summarizePandocWarnings } from './warnings'

/** Pandoc knows only the other extension of reStructuredText. */
const FORMATS: Readonly<Record<string, string>> = { '.docx': 'docx', '.odt': 'odt', '.rest': 'rst' }
/** Archives with their text in a file that pandoc does not read whole. */
const UNWRAPPED: Readonly<Record<string, readonly [path: RegExp, unwrap: (xml: string) => string]>> = {
  '.docx': [/^word\/document\d*\.xml$/, unwrappedWord],
  '.odt': [/^content\.xml$/, unwrappedOpenDocument],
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
    const parameters = format ? ['-f', format] : []
    const archive = extension === '.epub' || extension in UNWRAPPED ? await readFile(path) : null
    const unwrapped = archive && UNWRAPPED[extension]
    // Pandoc opens the files that a document names, except for these two.
    const { document, complaint } = unwrapped
      ? await toTree(parameters, { text: withRewritten(archive, ...unwrapped, LONGEST_TEXT) })
      : await toTree(['--sandbox', ...parameters, path])
    const whole = archive
      ? await withUnpackedPictures(document, archive, imageFolder)
      : { document: withPicturesBeside(document, path), refused: [] }
    const writer = ['-t', await markdownWriter(), '--wrap=none']
    const { output } = await fromTree(withReadableParts(whole.document), writer)
    mainEvents.emit('app-open-markdown-by-id', window.id, output)
    const refused = whole.refused.map((name) => t('dialog.exportNotLoaded', { name }))
    const warnings = summarizePandocWarnings([...refused, complaint].join('\n'))
    if (warnings) notify('warning', warnings)
  } catch (error) {
    log.error('Error while converting file:', error)
    notify('error', failureInWords(error))
  }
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
