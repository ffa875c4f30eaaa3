import { dirname, extname, isAbsolute, join, resolve, sep } from 'node:path'
import { unescape as decode } from 'node:querystring'
import type { DesktopWindow } from 'shell'
import type { MessageKey } from '#common/i18n'
import type { Work } from '../../apart/work'
import { WorkApart } from '../../apart/workApart'
import { mainEvents } from '../../events'
import { disk, unhurriedDisk } from '../../filesystem'
import { failureInWords } from '../../filesystem/failureWords'
import { t } from '../../i18n'
import { log } from '../../utils/logger'
import { fromTree, LONGEST_OUTPUT, listExtensions, REWRITING_LIMIT, toTree } from '.'
import { asBuffer } from './archive'
import { AMPERSAND } from './readableParts'
import { summarizePandocWarnings } from './warnings'

/** Pandoc knows only the other extension of reStructuredText, and no extension of a text that it is given. */
const FORMATS: Readonly<Record<string, string>> = {
  '.docx': 'docx',
  '.odt': 'odt',
  '.epub': 'epub',
  '.html': 'html',
  '.rest': 'rst',
  '.tex': 'latex',
  '.latex': 'latex',
  '.ltx': 'latex',
}
/** LaTeX finds a picture without its ending. */
const TEX_PICTURES = ['.png', '.jpg', '.jpeg', '.svg', '.pdf', '']
const MOST_FOLDERS = 10
/**
 * Of each byte in a file a writer's document has some 20 in pandoc's tree. What becomes much more was made to keep this
 * process busy.
 */
const MOST_GROWTH = 200
const ALWAYS_ALLOWED = 8 * 1024 ** 2
/** Pandoc does not read all that is in them. */
const REWRITTEN = ['.docx', '.odt', '.epub', '.html', '.tex', '.latex', '.ltx']
/** They hold their pictures. */
const ARCHIVES = ['.docx', '.odt', '.epub']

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
    const isTex = format === 'latex'
    // Pandoc would open the files that a document names.
    const parameters = ['--sandbox', ...(format ? ['-f', format] : []), ...(isTex ? ['--verbose'] : [])]
    // A large file may take its time; a disk that does not respond at all is reported sooner.
    await disk.requireOrdinaryFile(path)
    const file = REWRITTEN.includes(extension) ? await unhurriedDisk.readBytes(path) : null
    const text = file && (await apart.run('readableText', file, extension))
    const longestOutput = file
      ? Math.min(ALWAYS_ALLOWED + file.length * MOST_GROWTH, LONGEST_OUTPUT)
      : LONGEST_OUTPUT
    const read = await (text ? toTree(parameters, { text, longestOutput }) : toTree([...parameters, path]))
    const { pictures, refused } =
      file && ARCHIVES.includes(extension)
        ? await storePictures(await apart.run('unpackedPictures', read.output, file), imageFolder, path)
        : { pictures: await findPictures(await apart.run('picturesIn', read.output), path), refused: [] }
    const tree = await apart.run('importedTree', read.output, pictures, extension)
    const { output } = await fromTree(tree, ['-t', await markdownWriter(), '--wrap=none'])
    mainEvents.emit('app-open-markdown-by-id', window.id, output.replaceAll(AMPERSAND, '&'))
    const notLoaded = refused.map((name) => t('dialog.exportNotLoaded', { name }))
    const count = file ? await apart.run('countComments', file, extension) : 0
    const comments = count > 0 ? [t('dialog.importNoComments', { count })] : []
    const said = isTex
      ? await apart.run('skippedTex', read.complaint, asBuffer(text ?? file ?? new Uint8Array()).toString())
      : { warnings: read.complaint, skipped: [] }
    const skipped = said.skipped.map((name) => t('dialog.exportLeftOut', { name }))
    const warnings = summarizePandocWarnings(
      [...comments, ...notLoaded, ...skipped, said.warnings].join('\n'),
    )
    if (warnings) notify('warning', warnings)
  } catch (error) {
    log.error('Error while converting file:', error)
    notify('error', failureInWords(error))
  } finally {
    apart.end()
  }
}

/** Puts the pictures that a document holds below `imageFolder`, and returns their new addresses by the old ones. */
async function storePictures(
  unpacked: Awaited<ReturnType<Work['unpackedPictures']>>,
  imageFolder: string,
  source: string,
) {
  // biome-ignore lint/suspicious/noTemplateCurlyInString: the user's placeholder, for a document that has no name yet
  const folder = join(imageFolder.replaceAll('${filename}', ''), unpacked.folder)
  const pictures = await findLinkedPictures(unpacked.linked, source)
  for (const { addresses, type, bytes } of unpacked.pictures) {
    const name = await unhurriedDisk.storePicture(folder, { address: addresses[0], type, bytes })
    for (const address of addresses) pictures.set(address, asAddress(join(folder, name)))
  }
  return { pictures, refused: unpacked.refused }
}

/** OpenDocument files count from inside of themselves, and Word writes whole addresses. */
async function findLinkedPictures(
  addresses: readonly string[],
  source: string,
): Promise<Map<string, string>> {
  const isInside = extname(source).toLowerCase() === '.odt'
  const names = addresses.map((address) => {
    const path = address.replace(/^file:\/\/\/(?=[a-z]:)|^file:\/\/(?=\/[^/])/i, '')
    return [address, isInside ? path.replace(/^\.\.\//, '') : path] as const
  })
  const found = await findPictures(
    names.map(([, name]) => name).filter((name) => !/^[a-z][a-z\d+.-]+:/i.test(name)),
    source,
  )
  return new Map(names.map(([address, name]) => [address, found.get(name) ?? name]))
}

/** A document without a file cannot name pictures by the way from its folder: those beside the source get whole paths. */
async function findPictures(addresses: readonly string[], source: string): Promise<Map<string, string>> {
  const isTex = FORMATS[extname(source).toLowerCase()] === 'latex'
  const folders = isTex
    ? ['', ...texFolders(asBuffer(await unhurriedDisk.readBytes(source)).toString())]
    : ['']
  const endings = isTex ? TEX_PICTURES : ['']
  const wanted = addresses.filter((address) => address && (isTex || !isAbsolute(address)))
  const files = wanted.map((address) => {
    const paths = folders.map((folder) => resolve(dirname(source), folder, decode(address)))
    return [address, paths.flatMap((path) => endings.map((ending) => path + ending))] as const
  })
  const existing = new Set(await unhurriedDisk.existing(files.flatMap(([, paths]) => paths)))
  return new Map(
    files.flatMap(([address, paths]) => {
      const file = paths.find((path) => existing.has(path))
      return file ? [[address, asAddress(file)]] : []
    }),
  )
}

/** The folders that a text in LaTeX names for its pictures. */
function texFolders(text: string): readonly string[] {
  const [, folders = ''] = /\\graphicspath\s*\{((?:\s*\{[^{}]*\})+)/.exec(text) ?? []
  return Array.from(folders.matchAll(/\{([^{}]*)\}/g), ([, folder = '']) => folder).slice(0, MOST_FOLDERS)
}

const asAddress = (path: string): string => path.split(sep).join('/').replace(/[%?#]/g, encodeURIComponent)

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
