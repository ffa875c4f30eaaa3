import { errorMessage, SerialQueue } from '@quirelle/primitives'
import type { KivoOptions } from 'kivo'
import { subscribe } from '../../bus'
import { t } from '../../i18n'
import { log } from '../../log'
import { notification } from '../../notification'
import { showProgress } from '../../notification/progress'
import { useEditorStore } from '../../store/editor'
import type { ExportedDocument } from '../../store/editor/exports'
import { clipboardImagePath } from '../../util/clipboard'
import { getCssForOptions } from './exportCss'
import { buildExportPage, pageToHtml, type StyledHtmlOptions } from './exportPage'
import type { ExportOptions } from './options'
import { MarkdownPrint } from './printService'

interface ExportJob {
  readonly options: ExportOptions
  readonly document: ExportedDocument
  readonly engine: { readonly options: KivoOptions }
  /** The direction of the text. */
  readonly dir: string
}

const LISTED_PICTURES = 5

const queue = new SerialQueue()

/** One export at a time: a window has one print view. Failures are reported here. */
export function handleExport(job: ExportJob): Promise<void> {
  const endProgress = showProgress()
  return queue
    .run(() => (job.options.type === 'styledHtml' ? exportHtml(job) : exportOnPaper(job)))
    .catch((error: unknown) => reportFailure(job, error))
    .finally(endProgress)
}

async function exportHtml(job: ExportJob): Promise<void> {
  const page = await buildPage(job, { title: job.options.htmlTitle })
  reportPictures(await missingFiles(page))
  useEditorStore().EXPORT(job.document, { type: 'styledHtml', content: pageToHtml(page) })
}

async function exportOnPaper(job: ExportJob): Promise<void> {
  const { type, header, footer, headerFooterStyled, pageSize, pageSizeWidth, pageSizeHeight, isLandscape } =
    job.options
  const { title, pathname } = job.document
  const page = await buildPage(job, {
    title: title || path.parse(pathname).name,
    header,
    footer,
    headerFooterStyled,
  })
  const printView = new MarkdownPrint()
  try {
    reportPictures(await printView.renderMarkdown(page))
    await new Promise<void>((resolve) => {
      const stop = subscribe('print-service-clearup', () => {
        stop()
        resolve()
      })
      const editor = useEditorStore()
      if (type === 'print') editor.PRINT_RESPONSE()
      else
        editor.EXPORT(job.document, {
          type: 'pdf',
          pageOptions: { pageSize, pageSizeWidth, pageSizeHeight, isLandscape },
        })
    })
  } finally {
    printView.clearup()
  }
}

async function buildPage(
  { options, document, engine, dir }: ExportJob,
  page: StyledHtmlOptions,
): Promise<Document> {
  return buildExportPage(engine, document.markdown, {
    ...page,
    dir,
    folder: document.pathname && path.dirname(document.pathname),
    extraCss: await getCssForOptions(options),
    tocOptions: options,
  })
}

/** An HTML file links its pictures: those on the web are left for its reader to load. */
async function missingFiles(page: Document): Promise<string[]> {
  const sources = new Set(Array.from(page.images, (image) => image.getAttribute('src') ?? ''))
  const local = [...sources].filter((source) => source.startsWith('file:'))
  const exists = async (source: string) => fileUtils.isFile(clipboardImagePath(source))
  const found = await Promise.all(local.map((source) => exists(source).catch(() => false)))
  return local.filter((_, index) => !found[index])
}

function reportPictures(missing: readonly string[]): void {
  if (missing.length === 0) return
  const more = missing.length - LISTED_PICTURES
  const lines = [
    t('editor.export.missingPictures'),
    ...missing.slice(0, LISTED_PICTURES).map(pictureName),
    ...(more > 0 ? [t('dialog.exportWarningMore', { count: more })] : []),
  ]
  void notification.notify({ title: t('dialog.exportWarning'), type: 'warning', message: lines.join('\n') })
}

function pictureName(source: string): string {
  try {
    return clipboardImagePath(source).slice(0, 120)
  } catch {
    return source.slice(0, 120)
  }
}

function reportFailure({ options: { type, htmlTitle }, document }: ExportJob, error: unknown): void {
  log.error('Failed to export document:', error)
  const reason = errorMessage(error)
  const [title, ...lines] = {
    styledHtml: [
      t('editor.export.failed', { type: htmlTitle || 'html' }),
      reason || t('editor.export.error'),
    ],
    pdf: [
      t('editor.export.failed', { type: 'PDF' }),
      t('editor.export.errorExporting', { type: 'PDF' }),
      reason,
    ],
    print: [t('editor.print.failed'), t('editor.print.error', { title: document.title }), reason],
  }[type]
  void notification.notify({ title, type: 'error', message: lines.join('\n') })
}
