import { PARAGRAPH_TYPES } from '../config/htmlTags'
import type { KivoOptions } from '../config/options'
import type { BlockState } from '../state/blockState'
import { codeToMarkdown } from '../state/leafMarkdown'
import { MarkdownToState } from '../state/markdownToState'
import { escapeHTML } from '../utils/escape'
import { blankEnd, trimBlanks } from '../utils/markdown/blanks'
import { toLines } from '../utils/range'
import type { HtmlToMarkdown } from './htmlToMarkdown'
import { isMarkedAsMarkdown, parseHtml } from './markedHtml'
import { singleHttpUrl } from './pageTitle'
import { isFromWordProcessor, normalizePastedHtml } from './pastedHtml'
import { copiedSource, OWN_FORMAT, PasteType } from './types'

/** An element with its start tag on one line. */
const SINGLE_ELEMENT = /^<([a-z\d-]+)(?: [^\n>]*)?>[\s\S]+<\/[^<>]+>$/i

/** What a paste brings, in the forms in which the other program offers it. */
export interface PasteData {
  readonly text: string
  readonly html: string
  readonly pasteType: PasteType
  /** The language of the text, if it comes from an editor of code. */
  readonly language?: string | undefined
  readonly imageFiles: readonly File[]
  /** What this editor says of its copy: nothing in "words" is the mark of a block, and no such mark in "blocks" is a word. */
  readonly own?: string
}

export function readPaste(data: DataTransfer): PasteData {
  const imagesAmong = (files: Iterable<File | null>): File[] =>
    [...files].filter((file) => file !== null).filter(({ type }) => type.startsWith('image/'))
  const imageFiles = imagesAmong(data.files)
  const [own = ''] = data.getData(OWN_FORMAT).split('\n')
  // Where a page may divide its words, nobody sees, and no search would find them.
  const plain = copiedSource(data) ?? toLines(data.getData('text/plain'))
  const [text, html] = [plain, data.getData('text/html')].map((copy) =>
    own ? copy : copy.replace(/\u00ad|&shy;/g, ''),
  ) as [string, string]
  return {
    text,
    // The text beside a copy of this editor is the Markdown that its HTML was made of.
    html: text && isMarkedAsMarkdown(html, data.getData('text/plain')) ? '' : asHtml(html, text),
    pasteType: PasteType.NORMAL,
    own,
    language: languageOf(data.getData('vscode-editor-data')),
    imageFiles:
      imageFiles.length > 0 ? imageFiles : imagesAmong(Array.from(data.items, (item) => item.getAsFile())),
  }
}

/** Some browsers offer the text of a PDF as HTML, just as it is: what looks like tags in it would be lost. */
const asHtml = (html: string, text: string): string => (html === text ? escapeHTML(html) : html)

/** Code editors name the language of what they copy. */
function languageOf(json: string): string | undefined {
  try {
    const { mode }: { mode?: unknown } = JSON.parse(json)
    return typeof mode === 'string' ? mode : undefined
  } catch {
    return undefined
  }
}

let Converter: typeof HtmlToMarkdown | null = null

export const hasHtmlConverter = (): boolean => Converter !== null

/** No first screen waits for it. An engine loads it when it starts; until then HTML is pasted as the text beside it. */
export async function loadHtmlConverter(): Promise<void> {
  Converter ??= (await import('./htmlToMarkdown')).HtmlToMarkdown
}

/**
 * The Markdown of a paste. What is Markdown already stays as it is; otherwise HTML is preferred to the text beside it.
 */
export function pastedMarkdown(data: PasteData, options: KivoOptions): string {
  const { bulletListMarker } = options
  const { text, html, language, pasteType, own } = data
  if (pasteType === PasteType.PASTE_AS_PLAIN_TEXT) return text
  if (language !== undefined) return isProse(language) || !text.includes('\n') ? text : asCode(text, language)
  // In a document of this editor, a table is HTML because its author wants it so.
  const source = html || (!own && isTable(text) ? text : '')
  const marker = bulletListMarker === '*' || bulletListMarker === '+' ? bulletListMarker : '-'
  const converter = Converter && new Converter({ bulletListMarker: marker })
  const markdown =
    source &&
    converter?.generate(normalizePastedHtml(source, text), isFromWordProcessor(source) ? options : null)
  return markdown ? withBlanksOf(text, markdown) : text
}

/**
 * Browsers write the blanks at the ends of a copied text as non-breaking ones, and the conversion drops some. Tabs there are the
 * edges of cells, and four blanks set an item in. The first of several lines is set in like the others.
 */
function withBlanksOf(text: string, markdown: string): string {
  if (!text.trim()) return markdown
  if (markdown.includes('\n'))
    return markdown.trim() === text.trim() ? text.replace(/^\n+|\s+$/g, '') : markdown
  const [[before], [after]] = [/^ {0,3}(?! )/.exec(text) ?? [''], /(?<! ) {0,3}$/.exec(text) ?? ['']]
  return before + markdown.trim() + after
}

/** The links of pasted HTML that show nothing but their address. */
export function bareLinksOf({ html }: PasteData): string[] {
  if (!/<a\s/i.test(html)) return []
  return [...parseHtml(html).querySelectorAll('a')]
    .filter((link) => link.textContent === link.getAttribute('href'))
    .flatMap((link) => singleHttpUrl(link.textContent) ?? [])
}

/** The blocks that pasted Markdown is. A single HTML element is one of them, whatever blank lines it holds. */
export function pastedBlocks(
  markdown: string,
  { html, pasteType, own }: PasteData,
  options: KivoOptions,
): readonly BlockState[] {
  if (own === 'words') return [{ name: 'paragraph', text: trimBlanks(markdown) }]
  const element = html ? null : SINGLE_ELEMENT.exec(markdown.trim())
  if (!element || !PARAGRAPH_TYPES.has(element[1]?.toLowerCase() ?? '')) {
    // A document that ends with these blocks ends with a whole line, and with no empty ones.
    const end = markdown.indexOf('\n', blankEnd(markdown))
    // What a number of another program is, depends on where it is pasted.
    const reader = new MarkdownToState({ ...options, countsDates: !own })
    return reader.generate(`${end < 0 ? markdown : markdown.slice(0, end)}\n`)
  }
  const [source] = element
  if (pasteType === PasteType.NORMAL) return [{ name: 'html-block', text: source }]
  const [line = '', ...lines] = source.split('\n')
  const below = lines.length > 0 ? [{ name: 'html-block', text: lines.join('\n') } as const] : []
  return [{ name: 'paragraph', text: line }, ...below]
}

const isProse = (language: string): boolean => language === 'markdown' || language === 'plaintext'

const asCode = (text: string, lang: string): string =>
  codeToMarkdown({
    name: 'code-block',
    meta: { type: 'fenced', lang, fenceChar: '`' },
    text: text.replace(/\n$/, ''),
  })

/** Whether a text is the HTML of one table. */
function isTable(text: string): boolean {
  const html = text.trim()
  return (
    /^<table[\s>]/i.test(html) && /<\/table>$/i.test(html) && parseHtml(html).body.childElementCount === 1
  )
}
