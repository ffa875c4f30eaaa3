/*
 * Turns parsed block tokens into the HTML of an exported article. The tokens first pass through
 * `asRead`, which makes unknown HTML a paragraph and cleans the rest; then `of` writes them in
 * order, and `block` picks the markup by type. Quotes, alerts, footnotes and list items call `of`
 * again for their content, so `listDepth` and `elements` are shared along that recursion and have
 * to be put back after it. Text goes through `settings.inline`, which also decides how end tags
 * inside it are treated.
 */
import { EXPORT_SANITIZE_CONFIG } from '../config/sanitizeConfig'
import { isUnknownHtml } from '../inline/literalHtml'
import type { BlockProfile } from '../inline/parseInline'
import { escapeHTML } from '../utils/escape'
import { githubAlertIcon, githubAlertTitle } from '../utils/githubAlert'
import type { ListDelimiter, ListStyle } from '../utils/listMarker'
import type {
  BlockToken,
  CodeToken,
  FootnoteToken,
  GithubAlertToken,
  ListItemToken,
  ListToken,
  TableToken,
} from '../utils/markdown/tokens'
import { separateHtml } from '../utils/sanitize'
import { type HighlightedCode, writtenLanguage } from './highlight'
import { footnoteMark } from './inlineHtml'
import { OpenElements } from './openElements'

/**
 * `typeset` has a second effect: where it is given, a footnote block gets no mark of its own.
 */
export interface BlockHtmlSettings {
  /** The HTML of a block's text. `endsElement` says whether an end tag in it is that of an element around the block. */
  readonly inline: (text: string, profile?: BlockProfile, endsElement?: (name: string) => boolean) => string
  /** Whether all ordered lists carry the style of their numbers, also those that look as usual. */
  readonly hasListStyles: boolean
  /** Whether the line breaks and blanks of a text are shown. Those of the author's own HTML never are. */
  readonly keepsSpaces: boolean
  /** All other code is not coloured. */
  readonly highlighted?: HighlightedCode
  /** The HTML of a formula; without it formulas stay source. */
  readonly typeset?: (formula: string, displayMode: boolean) => string
}

/** White space that a page folds into one blank. */
const FOLDED = /[\n\t]| {2}/

/**
 * Each call has a writer of its own, so the list depth starts at zero and no open element is
 * carried over from another call.
 */
export const blocksToHtml = (tokens: readonly BlockToken[], settings: BlockHtmlSettings): string =>
  new BlockHtml(settings).of(tokens)

/** Words in angle brackets are text, whichever way they are read, and no HTML takes in the words of other blocks. */
function asRead(token: BlockToken, index: number, tokens: readonly BlockToken[]): BlockToken {
  // Other tokens go on as the same objects, which matters for `highlighted`: it is asked with the
  // token itself.
  if (token.type !== 'html') return token
  // Only HTML behind this token counts, and in its raw form, as `tokens` is the list before any of
  // it was mapped.
  const below = tokens.slice(index + 1).flatMap((next) => (next.type === 'html' ? next.text : []))
  return isUnknownHtml(token.text, below)
    ? { ...token, type: 'paragraph' }
    : { ...token, text: separateHtml(token.text, EXPORT_SANITIZE_CONFIG) }
}

/**
 * Good for one run: both fields change while blocks are written, so calls to `of` may nest but not
 * overlap.
 */
class BlockHtml {
  /** Line feeds stand in the outermost lists only. */
  private listDepth = 0
  /** Those of the author's HTML around the block that is written. */
  private elements = new OpenElements()

  constructor(private readonly settings: BlockHtmlSettings) {}

  of(tokens: readonly BlockToken[]): string {
    // Nested content gets a fresh `OpenElements`. An end tag in the text of a quote is thus
    // compared with the HTML inside that quote, not with what stands around it.
    const outside = this.elements
    const elements = new OpenElements()
    this.elements = elements
    const blocks = tokens.map(asRead).map((token, index) => {
      // The index has to be set before the block is followed or written, and it has to be the one
      // that `missingEnds` is asked with below.
      elements.enter(index)
      if (token.type === 'html') elements.follow(token.text)
      return this.block(token)
    })
    this.elements = outside
    // The missing ends are asked for after the last block is written, because the text of a later
    // block may still report an end tag through `text`.
    return blocks.map((html, index) => html + elements.missingEnds(index)).join('')
  }

  private text(text: string, profile?: BlockProfile): string {
    // The arrow function reads `this.elements` when it is called, so it reaches the elements of
    // the innermost `of` that is running.
    return this.settings.inline(text, profile, (name) => this.elements.end(name))
  }

  private block(token: BlockToken): string {
    const { typeset } = this.settings
    switch (token.type) {
      case 'frontmatter': {
        const { style, lang, text } = token
        return `<pre class="front-matter" data-style="${style}" data-lang="${lang}">\n${escapeHTML(text)}</pre>\n`
      }
      case 'paragraph': {
        const html = this.text(token.text)
        return `<p${this.spacing(html)}>${html}</p>\n`
      }
      case 'text': {
        const html = this.text(token.text)
        // Text without a paragraph, as in tight lists, has no element to carry the class. It gets
        // a span only if there is something to keep.
        const spacing = this.spacing(html)
        return spacing ? `<span${spacing}>${html}</span>` : html
      }
      case 'def':
        // An empty string still holds the place of the block, so the indexes of those behind it
        // stay right.
        return ''
      case 'heading': {
        const isAtx = token.headingStyle === 'atx'
        // Other headings bring their underline as the last line of the text: `Title\n===` has its
        // last line feed at 5, which leaves `Title`. The text must therefore contain a line feed.
        const text = isAtx ? token.text : token.text.slice(0, token.text.lastIndexOf('\n'))
        const html = this.text(text.trim(), isAtx ? 'atx-heading' : 'inline')
        return `<h${token.depth}${this.spacing(html)}>${html}</h${token.depth}>\n`
      }
      case 'hr':
        return '<hr>\n'
      case 'code':
        return this.code(token)
      case 'multiplemath':
        return typeset
          ? `${typeset(token.text, token.displayMode)}\n`
          : `<pre class="multiple-math" data-math-style="${token.mathStyle}">${escapeHTML(token.text)}</pre>\n`
      case 'html':
        // Goes out as it is, since `asRead` has already sent it through `separateHtml`.
        return token.text
      case 'table':
        return this.table(token)
      case 'blockquote':
      case 'multilineBlockquote':
        return `<blockquote>\n${this.of(token.tokens)}</blockquote>\n`
      case 'githubAlert':
        return this.alert(token)
      case 'footnote':
        return this.footnote(token)
      case 'list':
        return this.list(token)
    }
  }

  private spacing(html: string): string {
    // Tests the written HTML, not the source: `a  b` gets the class, `a b` does not.
    return this.settings.keepsSpaces && FOLDED.test(html) ? ' class="keeps-spaces"' : ''
  }

  private code(token: CodeToken): string {
    const language = writtenLanguage(token)
    const code = this.settings.highlighted?.get(token) ?? escapeHTML(token.text)
    const className = language ? ` class="language-${escapeHTML(language)}"` : ''
    // Empty code gets no line feed either, so its element stays empty.
    return `<pre><code${className}>${code && `${code}\n`}</code></pre>\n`
  }

  private table({ align, header, rows }: TableToken): string {
    const row = (cells: TableToken['header'], tag: 'th' | 'td') => {
      const html = cells.map(({ text }, column) => {
        // A row can have more cells than `align` has entries; those count as not aligned.
        const alignment = align[column] ?? 'none'
        const attribute = alignment === 'none' ? '' : ` align="${alignment}"`
        // Calls `inline` without `endsElement`, so end tags in a cell are not matched with
        // elements around the table.
        return `<${tag}${attribute}>${this.settings.inline(text)}</${tag}>\n`
      })
      return `<tr>\n${html.join('')}</tr>\n`
    }
    const body = rows.map((cells) => row(cells, 'td')).join('')
    return `<table>\n<thead>\n${row(header, 'th')}</thead>\n${body && `<tbody>${body}</tbody>`}</table>\n`
  }

  private alert({ meta: { type }, tokens }: GithubAlertToken): string {
    const title = `<p class="markdown-alert-title">${githubAlertIcon(type)}${githubAlertTitle(type)}</p>`
    return `<div class="markdown-alert markdown-alert-${type.toLowerCase()}">${title}\n${this.of(tokens)}</div>\n`
  }

  private footnote({ identifier, tokens }: FootnoteToken): string {
    const html = this.of(tokens)
    const content = this.settings.typeset ? html : atStart(html, `${footnoteMark(identifier)} `)
    return `<div class="footnote-block" data-identifier="${escapeHTML(identifier)}">${content}</div>\n`
  }

  private list(list: ListToken): string {
    // Taken before the depth goes up, so that the start and the end of one list agree. Lists in
    // its items see a depth of 1 or more and get no line feeds.
    const lineEnd = this.listDepth === 0 ? '\n' : ''
    this.listDepth++
    const items = list.items.map((item) => `<li>${this.item(item, list.loose)}</li>${lineEnd}`).join('')
    this.listDepth--
    const start = list.ordered && list.start !== 1 ? ` start="${list.start}"` : ''
    const hasStyle = this.settings.hasListStyles || isInParenthesis(list)
    const style = list.ordered && hasStyle ? orderedListAttributes(list) : ''
    const tag = list.ordered ? 'ol' : 'ul'
    return `<${tag}${start}${style}>${lineEnd}${items}</${tag}>${lineEnd}`
  }

  private item({ tokens, task, checked }: ListItemToken, isLoose: boolean): string {
    const html = this.of(tokens)
    if (!task) return html
    const box = `<input ${checked ? 'checked="" ' : ''}disabled="" type="checkbox"> `
    // The paragraphs of a loose item are blocks of their own, and a box before `<p>` would stand
    // on a line above the words.
    return isLoose ? atStart(html, box) : box + html
  }
}

/** Puts `mark` into the first line. */
function atStart(html: string, mark: string): string {
  // Has to match the start tag that `block` writes for paragraphs, class included. Before any
  // other start, such as a list, the mark simply goes in front.
  const start = /^<p(?: class="keeps-spaces")?>/.exec(html)?.[0] ?? ''
  return start + mark + html.slice(start.length)
}

const TYPES: Readonly<Record<ListStyle, string>> = {
  default: '1',
  decimal: '1',
  'lower-alpha': 'a',
  'upper-alpha': 'A',
  'lower-roman': 'i',
  'upper-roman': 'I',
}
const DELIMITER_SUFFIXES: Readonly<Record<ListDelimiter, string>> = {
  '.': '',
  ')': '-paren',
  '()': '-parens',
}

/**
 * The first item speaks for the list; one without items counts as not in parentheses.
 */
const isInParenthesis = ({ items }: ListToken): boolean => items[0]?.bulletMarkerOrDelimiter === ')'

/** How the numbers of a list look, for browsers and for the style sheet of an export. */
function orderedListAttributes(list: ListToken): string {
  const { style = 'decimal', delimiter = isInParenthesis(list) ? ')' : '.' } = list
  // A `lower-alpha` list with `()` gives `type="a"` and the class `fancy-list-lower-alpha-parens`.
  // `exportStyle` has rules for these class names, so both must change together.
  const suffix = DELIMITER_SUFFIXES[delimiter]
  return ` type="${TYPES[style]}" class="fancy-list-${style === 'default' ? 'decimal' : style}${suffix}"`
}
