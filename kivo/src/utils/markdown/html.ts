import katex from 'katex'
import { Marked, type Token } from 'marked'
import { KIVO_DEFAULT_OPTIONS, type SyntaxOptions } from '../../config/options'
import { EXPORT_SANITIZE_CONFIG } from '../../config/sanitizeConfig'
import { type BlockProfile, parseInline } from '../../inline/parseInline'
import { getReferenceDefinition, normalizeReferenceLabel } from '../../inline/references'
import type { ReferenceInfo } from '../../inline/token'
import { escapeHTML } from '../escape'
import { firstWordOfInfo } from '../fence'
import { sanitize } from '../sanitize'
import { blockHtml } from './blockHtml'
import { blockSyntax } from './blockSyntax'
import { compactNestedLists, orderedListAttributes } from './compactLists'
import { splitDocument } from './frontMatter'
import { highlight } from './highlight'
import { inlineHtml } from './inlineHtml'
import { BlockLexer } from './lexer'
import type { FrontMatterToken } from './tokens'
import { walkTokens } from './walkTokens'

type Options = Partial<SyntaxOptions>

/** Inline Markdown as a token of its own: it is read when all reference definitions are known. */
const INLINE = 'inlineMarkdown'

class HtmlLexer extends BlockLexer {
  override inlineTokens(src: string, tokens: Token[] = []): Token[] {
    tokens.push({ type: INLINE, raw: src })
    return tokens
  }
}

const typeset = (formula: string, displayMode: boolean) =>
  katex.renderToString(formula, { displayMode, throwOnError: false })

const frontMatterHtml = ({ style, lang, text }: FrontMatterToken) =>
  `<pre class="front-matter" data-style="${style}" data-lang="${lang}">\n${escapeHTML(text)}</pre>\n`

/** The HTML of a Markdown text, for another editor or, with formulas, emoji and code drawn, for readers. */
function toHtml(src: string, options: Options, isForReaders: boolean): string {
  const syntax = { ...KIVO_DEFAULT_OPTIONS, ...options }
  const { frontMatter, text } = splitDocument(src, syntax)
  const labels = new Map<string, ReferenceInfo>()
  const settings = {
    resolve: (label: string) => labels.get(normalizeReferenceLabel(label)),
    ...(isForReaders && { typeset }),
  }
  const marked = new Marked(...blockSyntax(syntax, text), {
    extensions: [
      ...blockHtml(settings.typeset),
      {
        name: INLINE,
        renderer: ({ raw, profile = 'inline' }) =>
          inlineHtml(parseInline(raw, { profile, labels, options: syntax }), settings),
      },
    ],
  })
  if (syntax.fancyLists) marked.use(compactNestedLists(orderedListAttributes))
  else if (isForReaders) marked.use(compactNestedLists())

  const tokens = new HtmlLexer(marked.defaults, syntax).lex(text)
  const walk = walkTokens(syntax)
  marked.walkTokens(tokens, (token) => {
    walk(token)
    if (token.type === 'def') addDefinition(token.raw, labels)
    if (token.type === 'heading') readMarker(token)
    if (token.type === 'code' && isForReaders) drawCode(token)
  })
  return (frontMatter ? frontMatterHtml(frontMatter) : '') + marked.parser(tokens)
}

function addDefinition(text: string, labels: Map<string, ReferenceInfo>): void {
  const { label, info } = getReferenceDefinition({ text: text.trimEnd() })
  if (label !== null && !labels.has(label)) labels.set(label, info)
}

/** The editor's text of a heading begins with its marker, before which nothing else can stand. */
function readMarker(token: Token): void {
  if (!('headingStyle' in token) || token.headingStyle !== 'atx') return
  const profile: BlockProfile = 'atx-heading'
  token.tokens = [{ type: INLINE, raw: token.raw.trimEnd(), profile }]
}

function drawCode(token: Token): void {
  if (!('text' in token) || !('lang' in token)) return
  const html = highlight(token.text, firstWordOfInfo(token.lang ?? ''))
  if (html !== null) Object.assign(token, { text: html, escaped: true })
}

/** HTML for the clipboard: formulas, emoji and code stay as they are written. It is not sanitised. */
export const getClipBoardHtml = (src: string, options: Options = {}): string => toHtml(src, options, false)

/** The same, safe to show. It needs a page. */
export const getSanitizeClipboardHtml = (src: string, options: Options = {}): string =>
  sanitize(getClipBoardHtml(src, options), EXPORT_SANITIZE_CONFIG, false)

/** HTML for an export, with formulas typeset and code coloured in the languages that are loaded. It is not sanitised. */
export const getHighlightHtml = (src: string, options: Options = {}): string => toHtml(src, options, true)
