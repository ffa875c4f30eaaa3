/*
 * Carries out an export from the request to the report of its outcome. `handleExport` queues the
 * job and looks up in `EXPORTS` how its type runs and how its failure is worded. Each type gets
 * its page from `buildPage`: HTML goes to the editor store as text, while PDF and print put the
 * page into the window's print view and wait for the `print-service-clearup` event. Missing
 * pictures lead to a warning and do not stop the export.
 */
import { errorMessage, SerialQueue } from '@quirelle/primitives'
import type { KivoOptions } from 'kivo'
import type { ExportType } from '#common/exports'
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

interface ExportKind {
  readonly run: (job: ExportJob) => Promise<void>
  /** A title, and the lines below it. */
  readonly failure: (job: ExportJob, reason: string) => readonly [title: string, ...lines: string[]]
}

/**
 * The `Record` type demands an entry for each `ExportType`, so a new type does not compile until
 * it has one.
 */
const EXPORTS: Readonly<Record<ExportType, ExportKind>> = {
  styledHtml: {
    run: exportHtml,
    failure: ({ options }, reason) => [
      t('editor.export.failed', { type: options.htmlTitle || 'html' }),
      reason || t('editor.export.error'),
    ],
  },
  pdf: {
    run: exportPdf,
    failure: (_, reason) => [
      t('editor.export.failed', { type: 'PDF' }),
      t('editor.export.errorExporting', { type: 'PDF' }),
      reason,
    ],
  },
  print: {
    run: (job) => showPrintView(job, () => useEditorStore().PRINT_RESPONSE()),
    failure: ({ document }, reason) => [
      t('editor.print.failed'),
      t('editor.print.error', { title: document.title }),
      reason,
    ],
  },
}

const LISTED_PICTURES = 5

const queue = new SerialQueue()

/** One export at a time: a window has one print view. Failures are reported here. */
export function handleExport(job: ExportJob): Promise<void> {
  // Progress shows from the request on, also while the job waits for its turn.
  const endProgress = showProgress()
  // The failure is caught here, so the returned promise fulfils even then and callers cannot tell
  // the difference. Progress ends after both outcomes.
  return queue
    .run(() => EXPORTS[job.options.type].run(job))
    .catch((error: unknown) => reportFailure(job, error))
    .finally(endProgress)
}

async function exportHtml(job: ExportJob): Promise<void> {
  // Header and footer are not passed on: they are for the print view.
  const page = await buildPage(job, { title: job.options.htmlTitle })
  reportPictures(await missingFiles(page))
  useEditorStore().EXPORT(job.document, 'styledHtml', { content: pageToHtml(page) })
}

function exportPdf(job: ExportJob): Promise<void> {
  const { pageSize, pageSizeWidth, pageSizeHeight, isLandscape } = job.options
  const pageOptions = { pageSize, pageSizeWidth, pageSizeHeight, isLandscape }
  return showPrintView(job, () => useEditorStore().EXPORT(job.document, 'pdf', { pageOptions }))
}

/** Has the window printed by the main process, which tells when it is done. */
async function showPrintView(job: ExportJob, print: () => void): Promise<void> {
  const { header, footer, headerFooterStyled } = job.options
  const { title, pathname } = job.document
  const page = await buildPage(job, {
    title: title || path.parse(pathname).name,
    header,
    footer,
    headerFooterStyled,
  })
  const printView = new MarkdownPrint()
  // The `finally` takes the view out of the window even if rendering or printing throws, so that
  // the next job finds none left over.
  try {
    reportPictures(await printView.renderMarkdown(page))
    await new Promise<void>((resolve) => {
      // Subscribed before `print` is called, so that the event cannot come too early. It
      // unsubscribes at the first event, because each print job subscribes anew.
      const stop = subscribe('print-service-clearup', () => {
        stop()
        resolve()
      })
      print()
    })
  } finally {
    printView.clearup()
  }
}

async function buildPage(
  { options, document, engine, dir }: ExportJob,
  page: StyledHtmlOptions,
): Promise<Document> {
  // A document without a file has an empty `pathname`, which makes `folder` empty as well and
  // leaves relative links as they are.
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
  // A set, so that a picture used several times is looked up and named once.
  const sources = new Set(Array.from(page.images, (image) => image.getAttribute('src') ?? ''))
  const local = [...sources].filter((source) => source.startsWith('file:'))
  const exists = async (source: string) => fileUtils.isFile(clipboardImagePath(source))
  // `exists` is async, so an address that cannot be turned into a path rejects instead of
  // throwing, and counts as missing. The results keep the order of `local`, which the filter by
  // index relies on.
  const found = await Promise.all(local.map((source) => exists(source).catch(() => false)))
  return local.filter((_, index) => !found[index])
}

function reportPictures(missing: readonly string[]): void {
  if (missing.length === 0) return
  // With 7 missing, 5 are named and a last line counts the other 2. With 5 or fewer that line is
  // left out.
  const more = missing.length - LISTED_PICTURES
  const lines = [
    t('editor.export.missingPictures'),
    ...missing.slice(0, LISTED_PICTURES).map(pictureName),
    ...(more > 0 ? [t('dialog.exportWarningMore', { count: more })] : []),
  ]
  void notification.notify({ title: t('dialog.exportWarning'), type: 'warning', message: lines.join('\n') })
}

/**
 * An address that cannot be converted is shown as it stands. The cut at 120 characters keeps a
 * long one from filling the message.
 */
function pictureName(source: string): string {
  try {
    return clipboardImagePath(source).slice(0, 120)
  } catch {
    return source.slice(0, 120)
  }
}

function reportFailure(job: ExportJob, error: unknown): void {
  log.error('Failed to export document:', error)
  // The first text becomes the title, the rest the message, one per line.
  const [title, ...lines] = EXPORTS[job.options.type].failure(job, errorMessage(error))
  void notification.notify({ title, type: 'error', message: lines.join('\n') })
}
