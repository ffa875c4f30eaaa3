import { readFile, rm } from 'node:fs/promises'
import { dirname, isAbsolute, resolve } from 'node:path'
import type { Desktop, Fetch, Page } from 'shell'
import type { PandocExportRequest } from '#common/exports'
import { formatLinksMedia, PANDOC_EXPORT_FORMATS, type PandocExportFormat } from '#common/pandocFormats'
import { failureInWords } from '../../filesystem/failureWords'
import { namingFinalPath, temporaryName } from '../../filesystem/temporary'
import { writeFile } from '../../filesystem/writeFile'
import { getCurrentLanguage, t } from '../../i18n'
import { log } from '../../utils/logger'
import { getReaderExtensions, listLinkedMedia, toFile, toTree } from '../pandoc'
import { withDiagramPictures } from '../pandoc/diagrams'
import { type Refusal, withImagesOnly } from '../pandoc/imagesOnly'
import { getPandocReader } from '../pandoc/reader'
import { askForDestination, exportName } from './destination'

const MAX_PANDOC_WARNING_LINES = 5
/** An address can hold a whole file. */
const LONGEST_NAME = 120

/** Converts the document of a page with pandoc, and reports the outcome to the page. */
export async function handlePandocExport(
  desktop: Desktop,
  page: Page,
  request: PandocExportRequest,
): Promise<void> {
  const format = PANDOC_EXPORT_FORMATS.find(({ id }) => id === request.target)
  if (!format) {
    log.error(`Unknown pandoc export target: ${request.target}`)
    return
  }
  try {
    const name = exportName(request)
    const filePath = await askForDestination(desktop, page.window, request, name, format)
    if (!filePath) return
    page.push('lv::export-working', true)
    const converting = convert(request, format, filePath, request.title || name, desktop.fetch)
    const { warnings } = await converting.finally(() => page.push('lv::export-working', false))
    const summary = summarizePandocWarnings(warnings)
    if (summary) {
      log.warn(`pandoc export warnings for ${filePath}:`, warnings)
      page.push('lv::show-notification', {
        title: t('dialog.exportWarning'),
        type: 'warning',
        message: summary,
      })
    }
    page.push('lv::export-success', { type: format.id, filePath, linksMedia: formatLinksMedia(format) })
  } catch (error) {
    log.error('Error while exporting with pandoc:', error)
    const title = t('editor.export.failed', { type: format.label })
    const message = failureInWords(error)
    page.push('lv::show-notification', {
      title,
      type: 'error',
      message: summarizePandocWarnings(message) || message,
    })
  }
}

async function convert(
  request: PandocExportRequest,
  format: PandocExportFormat,
  filePath: string,
  title: string,
  fetch: Fetch,
): Promise<{ warnings: string }> {
  const { markdown, pathname, footnote, diagrams = [], ...switches } = request
  const reader = getPandocReader({ ...switches, footnotes: footnote }, await getReaderExtensions())
  const sourceFolder = pathname ? dirname(pathname) : undefined
  const media = formatLinksMedia(format) ? await listLinkedMedia(markdown, reader) : []
  const mirrorMedia = formatLinksMedia(format) && shouldMirrorMedia(media, sourceFolder, dirname(filePath))
  const written = await toTree(markdown, reader)
  const takesFiles = mirrorMedia || !formatLinksMedia(format)
  const { tree, refused } = takesFiles
    ? await withImagesOnly(written, { folder: sourceFolder, packsHtml: format.target === 'epub3', fetch })
    : { tree: written, refused: [] }
  const options = {
    cwd: sourceFolder,
    resourcePath: sourceFolder,
    mirrorMedia,
    reader: 'json',
    metadata: {
      lang: getPandocLanguage(getCurrentLanguage()),
      ...(format.target === 'epub3' ? { title } : {}),
    },
  }
  // Beside the file that it replaces, which stays as it is if pandoc fails.
  const temporary = temporaryName(dirname(filePath))
  try {
    const { warnings } = await toFile(format.target, temporary, withDiagramPictures(tree, diagrams), options)
    await writeFile(filePath, await readFile(temporary))
    return { warnings: [...Array.from(refused, describeRefusal), warnings].join('\n') }
  } catch (error) {
    throw namingFinalPath(error, temporary, filePath)
  } finally {
    await rm(temporary, { force: true })
  }
}

function describeRefusal([address, refusal]: readonly [string, Refusal]): string {
  const name = address.length > LONGEST_NAME ? `${address.slice(0, LONGEST_NAME)}…` : address
  return t(refusal === 'noImage' ? 'dialog.exportNoImage' : 'dialog.exportNotLoaded', { name })
}

/** Images are copied beside the output when its links to them would lead nowhere otherwise, and pandoc can reach them. */
export function shouldMirrorMedia(
  media: readonly string[],
  sourceFolder: string | undefined,
  outputFolder: string,
): boolean {
  if (media.some((target) => /^(https?:)?\/\//i.test(target))) return false
  if (!sourceFolder) return media.every((target) => isAbsolute(target))
  return resolve(sourceFolder) !== resolve(outputFolder)
}

/** Pandoc tells the two kinds of Chinese apart by their script. */
export function getPandocLanguage(locale: string): string {
  const [language = '', region = ''] = locale.trim().split(/[-_]/)
  if (language.toLowerCase() !== 'zh') return locale
  return ['hant', 'tw', 'hk', 'mo'].includes(region.toLowerCase()) ? 'zh-Hant' : 'zh-Hans'
}

/** The first lines, and how many more there are. */
export function summarizePandocWarnings(warnings: string): string {
  const lines = warnings
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  const left = lines.length - MAX_PANDOC_WARNING_LINES
  const kept = lines.slice(0, MAX_PANDOC_WARNING_LINES)
  return [...kept, ...(left > 0 ? [t('dialog.exportWarningMore', { count: left })] : [])].join('\n')
}
