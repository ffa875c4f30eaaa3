import { errorMessage } from '@quirelle/primitives'
import { type KivoOptions, MarkdownToHtml } from 'kivo'
import { PANDOC_EXPORT_FORMATS, type PandocExportFormat } from '#common/pandocFormats'
import { t } from '../../i18n'
import { log } from '../../log'
import { send } from '../../messages'
import { notification } from '../../notification'
import { showProgress } from '../../notification/progress'
import type { ExportedDocument } from '../../store/editor/exports'
import { drawDiagramPictures } from './diagramPictures'
import { pandocBlocks } from './pandocBlocks'
import { redrawPictures } from './redrawnPictures'
import { insertToc } from './tableOfContents'

interface PandocJob {
  /** The id of a format. */
  readonly target: string
  readonly document: ExportedDocument
  readonly engine: { readonly options: KivoOptions }
  readonly dir: string
}

/** Hands a document to the main process for a conversion. Failures are reported here. */
export async function exportWithPandoc(job: PandocJob): Promise<void> {
  const format = PANDOC_EXPORT_FORMATS.find(({ id }) => id === job.target)
  if (!format) return
  const endProgress = showProgress()
  try {
    await sendDocument(job, format)
  } catch (error) {
    log.error('Failed to read the document for pandoc:', error)
    const title = t('editor.export.failed', { type: format.label })
    void notification.notify({ title, type: 'error', message: errorMessage(error) })
  } finally {
    endProgress()
  }
}

/** The document goes as pandoc's own elements: from the Markdown, pandoc would read another document than the page shows. */
async function sendDocument({ target, document, engine, dir }: PandocJob, format: PandocExportFormat) {
  const { markdown, title, pathname } = document
  const source = await new MarkdownToHtml(markdown, engine).readArticle()
  const { article } = source
  const frontMatter = article.querySelector(':scope > .front-matter:first-child')
  frontMatter?.remove()
  insertToc(article, { tocIncludeTopHeading: true })
  article.querySelector('.toc-container > .toc-title')?.remove()
  // Formats that only link their pictures keep the source of a diagram.
  if (!format.linksMedia) await drawDiagramPictures(article, engine.options)
  await redrawPictures(article, format, pathname && path.dirname(pathname))
  send('lv::response-pandoc-export', {
    target,
    title,
    pathname,
    ...pandocBlocks(source, engine.options.softNewlineAsSpace),
    frontMatter: frontMatter?.textContent ?? '',
    isRightToLeft: dir === 'rtl',
  })
}
