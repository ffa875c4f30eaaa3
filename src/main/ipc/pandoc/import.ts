import { extname } from 'node:path'
import type { DesktopWindow } from 'shell'
import type { MessageKey } from '#common/i18n'
import { WorkApart } from '../../apart/workApart'
import { mainEvents } from '../../events'
import { failureInWords } from '../../filesystem/failureWords'
import { t } from '../../i18n'
import { log } from '../../utils/logger'
import { fromTree, listExtensions, REWRITING_LIMIT, toTree } from '.'
import { summarizePandocWarnings } from './warnings'

/** Pandoc knows only the other extension of reStructuredText, and no extension of a text that it is given. */
const FORMATS: Readonly<Record<string, string>> = {
  '.docx': 'docx',
  '.odt': 'odt',
  '.epub': 'epub',
  '.html': 'html',
  '.rest': 'rst',
}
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
  const apart = new WorkApart(REWRITING_LIMIT)
  try {
    const extension = extname(path).toLowerCase()
    const format = FORMATS[extension]
    // Pandoc would open the files that a document names.
    const parameters = ['--sandbox', ...(format ? ['-f', format] : [])]
    const text = await apart.run('readableText', path)
    const read = await (text ? toTree(parameters, { text }) : toTree([...parameters, path]))
    const { tree, refused } = await apart.run('importedTree', read.output, path, imageFolder)
    const { output } = await fromTree(tree, ['-t', await markdownWriter(), '--wrap=none'])
    mainEvents.emit('app-open-markdown-by-id', window.id, output)
    const notLoaded = refused.map((name) => t('dialog.exportNotLoaded', { name }))
    const warnings = summarizePandocWarnings([...notLoaded, read.complaint].join('\n'))
    if (warnings) notify('warning', warnings)
  } catch (error) {
    log.error('Error while converting file:', error)
    notify('error', failureInWords(error))
  } finally {
    apart.end()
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
