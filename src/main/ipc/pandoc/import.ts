import { createHash } from 'node:crypto'
import { mkdir, readFile } from 'node:fs/promises'
import { extname, join, sep } from 'node:path'
import { unescape as decode } from 'node:querystring'
import type { DesktopWindow } from 'shell'
import type { MessageKey } from '#common/i18n'
import { mainEvents } from '../../events'
import { failureInWords } from '../../filesystem/failureWords'
import { t } from '../../i18n'
import { log } from '../../utils/logger'
import { fromTree, listExtensions, toTree } from '.'
import { readArchived, withRewritten } from './archive'
import { storeBelow } from './pictureFolder'
import { imageType, withPictureAddresses } from './pictures'
import { withReadableParts } from './readableParts'
import { type DocumentTree, findAll } from './tree'
import { summarizePandocWarnings } from './warnings'

/** Pandoc reads nothing but the file itself for these. For all others it would also open what they name. */
const READ_ALONE = ['.docx', '.odt']
/** These hold their pictures; every other format only links them. */
const ARCHIVES = [...READ_ALONE, '.epub']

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
    const sandbox = READ_ALONE.includes(extension) ? [] : ['--sandbox']
    // Pandoc knows only the other extension of reStructuredText.
    const format = extension === '.rest' ? ['-f', 'rst'] : []
    const { document, complaint } =
      extension === '.odt'
        ? await toTree(['-f', 'odt'], { text: await readOpenDocument(path) })
        : await toTree([...sandbox, ...format, path])
    const whole = ARCHIVES.includes(extension)
      ? await withUnpackedPictures(document, path, imageFolder)
      : document
    const { output } = await fromTree(withReadableParts(whole), ['-t', await markdownWriter(), '--wrap=none'])
    mainEvents.emit('app-open-markdown-by-id', window.id, output)
    const warnings = summarizePandocWarnings(complaint)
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

/** Pandoc loses the headings of tables, which become ordinary rows here, and the formulas that it wrote itself. */
async function readOpenDocument(path: string): Promise<Buffer> {
  return withRewritten(await readFile(path), /^content\.xml$/, (text) =>
    text.replace(/<\/?table:table-header-rows>|(?<=<draw:object xlink:href="[^"]*)\/(?=")/g, ''),
  )
}

async function withUnpackedPictures(
  document: DocumentTree,
  path: string,
  imageFolder: string,
): Promise<DocumentTree> {
  const archive = await readFile(path)
  // Documents give their pictures the same names: each gets a folder of its own.
  const digest = createHash('sha1').update(archive).digest('hex').slice(0, 12)
  // biome-ignore lint/suspicious/noTemplateCurlyInString: the user's placeholder, for a document that has no name yet
  const folder = join(imageFolder.replaceAll('${filename}', ''), digest)
  const unpacked = new Map<string, string>()
  for (const address of new Set(findAll(document, 'Image').map(({ c }) => c[2][0]))) {
    const bytes = readArchived(archive, decode(address))
    const type = bytes && imageType(bytes)
    if (!type) continue
    await mkdir(folder, { recursive: true })
    const path = join(folder, await storeBelow(folder, { address, type, bytes }))
    unpacked.set(address, path.split(sep).join('/'))
  }
  return withPictureAddresses(document, unpacked)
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
