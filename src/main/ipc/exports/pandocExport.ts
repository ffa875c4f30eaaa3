/*
 * Converts a page's document with pandoc and puts the result where the user chose.
 * `handlePandocExport` asks for the destination and reports to the page, while `convert` does the
 * work: a worker builds the document tree, the pictures are loaded and entered into it, pandoc
 * writes into a temporary folder, and the finished bytes go to the destination. Refused pictures,
 * tags left out and pandoc's own complaints do not stop the export; they come back as warnings.
 * The worker and the temporary folder belong to one export and are given up at its end.
 */
import { dirname, isAbsolute, join, resolve } from 'node:path'
import type { Desktop, Fetch, Page } from 'shell'
import type { PandocExportRequest } from '#common/exports'
import { PANDOC_EXPORT_FORMATS, type PandocExportFormat } from '#common/pandocFormats'
import { WorkApart } from '../../apart/workApart'
import { disk, unhurriedDisk } from '../../filesystem'
import { failureInWords } from '../../filesystem/failureWords'
import { getCurrentLanguage, t } from '../../i18n'
import { log } from '../../utils/logger'
import { fromTree, REWRITING_LIMIT } from '../pandoc'
import { describedDocument } from '../pandoc/metadata'
import { loadPictures, type PictureOptions, type Refusal } from '../pandoc/pictures'
import { summarizePandocWarnings } from '../pandoc/warnings'
import { askForDestination, exportName } from './destination'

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
    // The `finally` takes the working sign away before any outcome is shown, whether the
    // conversion succeeded or not.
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
    page.push('lv::export-success', { type: format.id, filePath, linksMedia: format.linksMedia })
  } catch (error) {
    log.error('Error while exporting with pandoc:', error)
    const title = t('editor.export.failed', { type: format.label })
    const message = failureInWords(error)
    // The failure may be a long output of pandoc, so its summary is preferred; the full message
    // stands in when the summary is empty.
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
  const { pathname, blocks, leftOut, isRightToLeft } = request
  const { document, cover } = await describedDocument(request.frontMatter, {
    lang: getPandocLanguage(getCurrentLanguage()),
    title: format.target === 'epub3' ? title : '',
  })
  // Pandoc finds its pictures here. The file that it replaces stays as it is if pandoc fails.
  const workFolder = await disk.makeTemporaryFolder(dirname(filePath))
  // Started just before the `try`, whose `finally` ends it together with the folder. Later steps
  // that may throw belong inside.
  const apart = new WorkApart(REWRITING_LIMIT)
  try {
    const folder = pathname ? dirname(pathname) : undefined
    const { target } = format
    // The tree is made first because it yields the addresses of the pictures; only when those are
    // loaded can `withPictures` complete it.
    const written = await apart.run('exportedTree', { ...document, blocks }, target, isRightToLeft)
    const coverPicture = target === 'epub3' ? cover : ''
    // Formats that link their media may leave addresses as they are or store copies beside the
    // output. For the others no address stays linked, and each picture goes into the work folder
    // for pandoc to take in.
    const pictures = await loadPictures([...written.addresses, coverPicture], {
      folder,
      fetch,
      ...(format.linksMedia
        ? linkedPictures(format, dirname(filePath), folder)
        : { staysLinked: () => false, store: storeIn(workFolder) }),
    })
    const output = join(workFolder, 'output')
    const parameters = ['-t', target, '-o', output]
    // A format that goes over several lines is none in Org.
    if (target === 'org') parameters.push('--wrap=none')
    const tree = await apart.run('withPictures', written.tree, pictures, coverPicture, target)
    const { complaint } = await fromTree(tree, parameters, workFolder)
    const converted = await unhurriedDisk.readBytes(output)
    // The destination is touched only here, after pandoc has succeeded and the worker has finished
    // the file.
    await unhurriedDisk.writeFile(filePath, await apart.run('finishedFile', converted, target, isRightToLeft))
    const refused = Array.from(pictures.refused, describeRefusal)
    const tags = leftOut.map((name) => t('dialog.exportLeftOut', { name }))
    return { warnings: [...refused, ...tags, withOldNames(complaint, pictures.stored)].join('\n') }
  } finally {
    apart.end()
    // A folder that cannot be removed is only logged, as a rejection here would replace the result
    // of an export that succeeded.
    await disk
      .removeTemporaryFolder(workFolder)
      .catch((error) => log.warn('The folder of an export remains until the next start:', error))
  }
}

/**
 * A text refers to its pictures. Those on the web stay there, except for LaTeX, which reads files only. Local ones are
 * copied, unless the text goes beside the document and their addresses count from there.
 */
function linkedPictures(
  { target }: PandocExportFormat,
  outputFolder: string,
  sourceFolder: string | undefined,
): Pick<PictureOptions, 'staysLinked' | 'store'> {
  // With the document in `/docs` and the output in `/docs` too, `img/a.png` still leads to the
  // picture and stays. With the output in `/out` it would not, so the picture is stored there. An
  // unsaved document has no folder and is never beside its output.
  const isBesideSource = sourceFolder !== undefined && resolve(sourceFolder) === resolve(outputFolder)
  return {
    staysLinked: (address) => {
      // Addresses that begin with `//` count as web addresses too, since they only leave out the
      // scheme.
      if (/^(?:https?:)?\/\//i.test(address)) return target !== 'latex'
      return isBesideSource && !isAbsolute(address) && !/^(?:data|file):/i.test(address)
    },
    store: (picture) => unhurriedDisk.storePicture(outputFolder, picture),
  }
}

function storeIn(folder: string): PictureOptions['store'] {
  let count = 0
  // Numbers replace the addresses, `picture-1`, `picture-2` and so on, as an address may be a
  // whole file in itself and two of them may end in the same name. The count starts anew for each
  // export.
  return (picture) => unhurriedDisk.storePicture(folder, { ...picture, address: `picture-${++count}` })
}

function describeRefusal([address, refusal]: readonly [string, Refusal]): string {
  const key = refusal === 'noImage' ? 'dialog.exportNoImage' : 'dialog.exportNotLoaded'
  return t(key, { name: shortened(address) })
}

function withOldNames(warnings: string, stored: ReadonlyMap<string, string>): string {
  let named = warnings
  // Pandoc knows a picture only by its stored name, so its complaints are turned back to the
  // addresses that the user wrote. The replacement is a function because a string would have `$&`
  // and the like in an address read as patterns.
  for (const [address, name] of stored) named = named.replaceAll(name, () => shortened(address))
  return named
}

/**
 * At most 120 characters of the address remain, followed by an ellipsis.
 */
const shortened = (address: string): string =>
  address.length > LONGEST_NAME ? `${address.slice(0, LONGEST_NAME)}…` : address

/** Pandoc tells the two kinds of Chinese apart by their script. */
export function getPandocLanguage(locale: string): string {
  // Accepts `-` and `_` and looks at the first two parts only: `zh_TW` gives `zh-Hant`, `zh` and
  // `zh-CN` give `zh-Hans`, and `en-US` is returned unchanged.
  const [language = '', region = ''] = locale.trim().split(/[-_]/)
  if (language.toLowerCase() !== 'zh') return locale
  return ['hant', 'tw', 'hk', 'mo'].includes(region.toLowerCase()) ? 'zh-Hant' : 'zh-Hans'
}
