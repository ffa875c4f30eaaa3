import { KIVO_DEFAULT_OPTIONS, type KivoOptions } from '../config/options'
import { loadEmojiNames } from '../utils/emoji'
import { escapeHTML } from '../utils/escape'
import { HeadingAnchors } from '../utils/headingAnchors'
import { sanitizer } from '../utils/sanitize'
import { loadTypesetter } from '../utils/typesetter'
import { drawDiagrams } from './diagrams'
import { SOFT_NEWLINE_AS_SPACE_OVERRIDE } from './exportStyle'
import { fitToWidth } from './fitToWidth'
import { transformFootnotes } from './footnotes'
import { getHighlightHtml, getSourceHtml } from './html'
import { TEXT_TAG_CLASS } from './inlineHtml'
import { keepInPlace } from './keepInPlace'
import { sanitizeExportHtml } from './sanitizeExport'

/** A heading of an exported article. */
export interface ExportHeading {
  readonly lvl: number
  readonly content: string
  readonly contentHtml: string
  /** The id of its element. */
  readonly slug: string
}

interface ExportPageOptions {
  readonly title?: string
  /** Style sheets of the caller, which win over ours. */
  readonly extraCSS?: string
  /** Without it, the basic looks come from public servers. */
  readonly inlineStyles?: boolean
  /** "rtl" and "auto" are written into the page. */
  readonly dir?: string
}

/**
 * Turns Markdown into a page of its own that reads the same everywhere. It works in a page, where diagrams are measured.
 *
 * ```ts
 * const html = await new MarkdownToHtml(kivo.getMarkdown(), kivo).generate({ title: 'Notes' })
 * ```
 */
export class MarkdownToHtml {
  private readonly options: KivoOptions

  constructor(
    readonly markdown: string,
    engine?: { readonly options: KivoOptions },
    /** Where the document's images are: by default in the folder of the one that is in the editor now. */
    private readonly folder = globalThis.DIRNAME ?? '',
  ) {
    this.options = { ...KIVO_DEFAULT_OPTIONS, ...engine?.options }
  }

  async renderHtml(): Promise<string> {
    return (await this.renderHtmlWithHeadings()).html
  }

  /** The article alone, with its headings in order. It fits pages that have the caller's style sheets. */
  async renderHtmlWithHeadings(extraCSS = ''): Promise<{ html: string; headings: ExportHeading[] }> {
    await Promise.all([loadTypesetter(), loadEmojiNames()])
    const article = this.makeArticle(await getHighlightHtml(this.markdown, this.syntax))
    keepInPlace(article)
    const { BASE_STYLES, PAGE_STYLE } = await import('./baseStyles')
    await fitToWidth(article, [...BASE_STYLES, PAGE_STYLE, extraCSS])
    await drawDiagrams(article, this.options)
    const headings = nameHeadings(article)
    return { html: article.outerHTML, headings }
  }

  /**
   * The article with its formulas, code and diagrams as they are written, for what makes another format of it. Elements
   * that no article may hold are in `removed`.
   */
  async readArticle(): Promise<{ article: HTMLElement; removed: readonly Element[] }> {
    await loadEmojiNames()
    const article = this.makeArticle(getSourceHtml(this.markdown, this.syntax), '')
    const removed = sanitizer.removed.flatMap((entry) =>
      'element' in entry && entry.element instanceof Element ? entry.element : [],
    )
    nameHeadings(article)
    return { article, removed }
  }

  private get syntax(): KivoOptions {
    return { ...this.options, frontMatter: true }
  }

  /** In a document of its own nothing loads, is laid out or restyles the page. */
  private makeArticle(html: string, folder = this.folder): HTMLElement {
    const article = document.implementation.createHTMLDocument().createElement('article')
    article.className = 'markdown-body'
    article.innerHTML = sanitizeExportHtml(this.options.footnote ? transformFootnotes(html) : html, folder)
    return article
  }

  async generate(options: ExportPageOptions = {}): Promise<string> {
    return (await this.generateWithHeadings(options)).html
  }

  /** The whole page, with the headings of its article. */
  async generateWithHeadings({
    title = '',
    extraCSS = '',
    inlineStyles = true,
    dir,
  }: ExportPageOptions = {}): Promise<{ html: string; headings: ExportHeading[] }> {
    const { html: article, headings } = await this.renderHtmlWithHeadings(extraCSS)
    const { BASE_STYLES, CDN_STYLESHEET_LINKS, PAGE_STYLE } = await import('./baseStyles')
    const baseStyles = inlineStyles ? BASE_STYLES.map(styleElement) : CDN_STYLESHEET_LINKS
    const html = [
      '<!DOCTYPE html>',
      dir === 'rtl' || dir === 'auto' ? `<html lang="en" dir="${dir}">` : '<html lang="en">',
      '<head>',
      '  <meta charset="UTF-8">',
      '  <meta name="viewport" content="width=device-width, initial-scale=1">',
      `  <title>${escapeHTML(title)}</title>`,
      ...baseStyles.map((line) => `  ${line}`),
      `  ${styleElement(PAGE_STYLE + this.style)}`,
      `  ${styleElement(extraCSS)}`,
      '</head>',
      '<body>',
      `  ${article}`,
      '</body>',
      '</html>',
    ].join('\n')
    return { html, headings }
  }

  private get style(): string {
    const { softNewlineAsSpace, codeFontFamily } = this.options
    // The browser leaves out a value that would end the rule.
    const { style } = document.createElement('span')
    if (codeFontFamily) style.setProperty('--pk-code-font-family', codeFontFamily)
    return [
      softNewlineAsSpace ? SOFT_NEWLINE_AS_SPACE_OVERRIDE : '',
      style.cssText && `.markdown-body { ${style.cssText} }\n`,
    ].join('')
  }
}

/** Whatever the style sheet holds, it does not end the element. */
const styleElement = (css: string): string => `<style>${css.replaceAll('</', '<\\/')}</style>`

/** Gives each heading an id to link to, and leads the links there that use another form of it. */
function nameHeadings(article: HTMLElement): ExportHeading[] {
  const headings = [...article.querySelectorAll('h1, h2, h3, h4, h5, h6')]
  const anchors = new HeadingAnchors(headings.map((heading) => ({ text: nameOf(heading), id: heading.id })))
  for (const [position, heading] of headings.entries()) heading.id = anchors.ids[position] ?? ''
  for (const link of article.querySelectorAll('a[href^="#"]')) {
    const anchor = link.getAttribute('href')?.slice(1) ?? ''
    const id = anchors.ids[anchors.find(anchor)]
    if (id) link.setAttribute('href', `#${id}`)
  }
  return headings.map(({ tagName, textContent, innerHTML, id }) => ({
    lvl: Number(tagName[1]),
    content: textContent,
    contentHtml: innerHTML,
    slug: id,
  }))
}

/**
 * The text that the editor makes a heading's anchor from: formulas as they are written, and neither marks of footnotes nor
 * tags.
 */
function nameOf(heading: Element): string {
  const copy = heading.ownerDocument.importNode(heading, true)
  for (const formula of copy.querySelectorAll('.katex')) formula.replaceWith(formula.ariaLabel ?? '')
  for (const nameless of copy.querySelectorAll(`.footnote-ref, .${TEXT_TAG_CLASS}`)) nameless.remove()
  return copy.textContent
}
