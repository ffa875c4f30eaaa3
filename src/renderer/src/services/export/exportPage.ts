import { type KivoOptions, MarkdownToHtml, resolveLinkHref } from 'kivo'
import { element } from './element'
import HEADER_FOOTER_CSS from './headerFooter.css?raw'
import type { ExportOptions, HeaderFooterSpec, TocOptions } from './options'
import { EXPORT_SANITIZE_CONFIG, sanitize } from './sanitize'
import { insertToc } from './tableOfContents'

export interface StyledHtmlOptions extends Pick<ExportOptions, 'header' | 'footer' | 'headerFooterStyled'> {
  readonly title?: string
  readonly extraCss?: string
  /** Without them there is no table of contents. */
  readonly tocOptions?: TocOptions
  readonly dir?: string
  /** The document's own, from which its links and pictures count; empty for one without a file. */
  readonly folder?: string
}

/** The whole page of an export, for a file or for paper. Nothing in it runs or loads. */
export async function buildExportPage(
  engine: { readonly options: KivoOptions } | undefined,
  markdown: string,
  options: StyledHtmlOptions = {},
): Promise<Document> {
  const { title, extraCss = '', tocOptions, header, footer, dir, folder = '' } = options
  const extraCSS = header || footer ? HEADER_FOOTER_CSS + extraCss : extraCss
  const html = await new MarkdownToHtml(markdown, engine, folder).generate({ title, extraCSS, dir })
  const page = new DOMParser().parseFromString(html, 'text/html')
  const article = page.querySelector('article.markdown-body') ?? page.body
  for (const link of article.querySelectorAll('a[href]'))
    link.setAttribute('href', resolveLinkHref(link.getAttribute('href') ?? '', folder))
  if (tocOptions) insertToc(article, tocOptions)
  if (header || footer) addPageTable(article, options)
  return page
}

export const pageToHtml = (page: Document): string => `<!DOCTYPE html>\n${page.documentElement.outerHTML}\n`

/** Puts the article into a table, whose head and foot are repeated on every printed page. */
function addPageTable(article: Element, { header, footer, headerFooterStyled }: StyledHtmlOptions): void {
  const look = headerFooterStyled === undefined ? '' : headerFooterStyled ? 'styled' : 'simple'
  const classes = (name: string, { type }: HeaderFooterSpec) =>
    [name, type === 1 && 'single', look].filter(Boolean).join(' ')
  const row = (cell: 'th' | 'td', content: Node) => element('tr', '', element(cell, '', content))

  const table = element('table', 'page-container')
  if (header)
    table.append(element('thead', classes('page-header', header), row('th', cells('header', header))))
  if (footer) {
    table.append(element('tfoot', 'page-footer-fake', row('td', element('div', 'hf-container', '\u00a0'))))
    article.before(element('div', classes('page-footer', footer), cells('footer', footer)))
  }
  const main = element('div', 'main-container')
  table.append(element('tbody', '', row('td', main)))
  article.replaceWith(table)
  main.append(article)
}

function cells(name: 'header' | 'footer', { left, center, right }: HeaderFooterSpec): HTMLElement {
  const cell = (suffix: string, html = '') =>
    element('div', `${name}-content${suffix}`, sanitize(html, EXPORT_SANITIZE_CONFIG))
  return element('div', 'hf-container', cell('-left', left), cell('', center), cell('-right', right))
}
