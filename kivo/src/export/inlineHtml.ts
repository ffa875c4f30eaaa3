import { isTextOfDocument } from '../inline/literalHtml'
import { formatTags, inlineDiffHtml, tokenEvents } from '../inline/projections'
import type { ContainerToken, HtmlTagToken, InlineToken, LeafToken, ReferenceInfo } from '../inline/token'
import { emojiDisplayText } from '../utils/emoji'
import { escapeHTML } from '../utils/escape'

interface InlineHtmlSettings {
  /** Where a reference with this label leads. */
  readonly resolve: (label: string) => ReferenceInfo | undefined
  /** What a line ending within the text becomes. */
  readonly lineEnd: '\n' | '<br>'
  /**
   * The HTML of a formula. Without it formulas, and the names of emoji too, stay as they are written, and footnotes keep
   * their names.
   */
  readonly typeset?: (formula: string, displayMode: boolean) => string
  /** Whether an end tag that stands alone is that of an element around the text. */
  readonly endsElement?: ((name: string) => boolean) | undefined
}

/** Stands around a tag that is text, which is no part of a heading's name. */
export const TEXT_TAG_CLASS = 'tag-in-text'

const CLOSING_MARKERS: Readonly<Record<string, string>> = {
  '$`': '`$',
  '\\(': '\\)',
  '\\[': '\\]',
  '\\\\(': '\\\\)',
  '\\\\[': '\\\\]',
}

const isDisplayMath = (token: InlineToken) =>
  token.type === 'inline_math' && ['$$', '\\[', '\\\\['].includes(token.marker)

/** Formulas are set on lines of their own only where nothing else stands beside them. */
const isAllDisplayMath = (tokens: readonly InlineToken[]) =>
  tokens.some(isDisplayMath) && tokens.every((token) => isDisplayMath(token) || !token.raw.trim())

/** The HTML of a block's inline Markdown, as the editor reads it. */
export function inlineHtml(tokens: readonly InlineToken[], settings: InlineHtmlSettings): string {
  const isDisplayMode = isAllDisplayMath(tokens)
  let html = ''
  for (const { token, exiting } of tokenEvents(tokens)) {
    if ('children' in token) html += tagsAround(token, settings)[exiting ? 1 : 0]
    else if (!exiting) html += leafHtml(token, settings, isDisplayMode)
  }
  return html
}

function tagsAround(token: ContainerToken, settings: InlineHtmlSettings): readonly [string, string] {
  const { resolve } = settings
  switch (token.type) {
    case 'link':
      return linkTags(token)
    case 'reference_link':
      return linkTags(resolve(token.label))
    case 'html_tag':
      return htmlTags(token, settings)
    default: {
      const [opening, closing] = formatTags(token)
      // Backslashes before the closing marker escape each other.
      return [opening, token.backlash.slice(token.backlash.length / 2) + closing]
    }
  }
}

function htmlTags(
  token: HtmlTagToken,
  { endsElement, typeset }: InlineHtmlSettings,
): readonly [string, string] {
  const { kind, tag, openTag, closeTag = '' } = token
  if (!isTextOfDocument(token) || (kind === 'closing-tag' && endsElement?.(tag))) return [openTag, closeTag]
  const asText = (source: string) =>
    typeset && source ? `<span class="${TEXT_TAG_CLASS}">${escapeHTML(source)}</span>` : escapeHTML(source)
  return [asText(openTag), asText(closeTag)]
}

function leafHtml(
  token: LeafToken,
  { resolve, lineEnd, typeset }: InlineHtmlSettings,
  displayMode: boolean,
): string {
  switch (token.type) {
    case 'text':
    case 'html_escape':
      return escapeHTML(token.content)
    case 'inline_code':
      return `<code>${escapeHTML(token.content)}</code>`
    case 'inline_math': {
      const formula = token.content.trim()
      if (typeset) return typeset(formula, displayMode)
      return escapeHTML(token.marker + formula + (CLOSING_MARKERS[token.marker] ?? token.marker))
    }
    case 'inline_diff':
      return inlineDiffHtml(token.marker, token.content)
    case 'super_sub_script': {
      const tag = token.marker === '^' ? 'sup' : 'sub'
      return `<${tag}>${escapeHTML(token.content.trim())}</${tag}>`
    }
    case 'emoji':
      return escapeHTML(typeset ? emojiDisplayText(token) : token.raw)
    case 'footnote_identifier':
      return typeset
        ? `<span class="footnote-ref" data-identifier="${escapeHTML(token.content)}"></span>`
        : footnoteMark(token.content)
    case 'image':
      return imageHtml(token.attrs.alt, token)
    case 'reference_image': {
      const { href = '', title = '' } = resolve(token.label) ?? {}
      return imageHtml(token.attrs.alt, { src: href, title })
    }
    case 'auto_link': {
      const [opening, closing] = linkTags({
        href: token.isLink ? token.href : `mailto:${token.email}`,
        title: '',
      })
      return opening + escapeHTML(token.raw.slice(1, -1)) + closing
    }
    case 'auto_link_extension': {
      const [opening, closing] = linkTags({ href: BARE_LINK_SCHEMES[token.linkType] + token.raw, title: '' })
      return opening + escapeHTML(token.raw) + closing
    }
    case 'soft_line_break':
      return lineEnd
    case 'hard_line_break':
      return '<br>'
    case 'backlash':
    case 'header':
    case 'tail_header':
    case 'hr':
    case 'code_fence':
    case 'multiple_math':
    case 'reference_definition':
      return ''
  }
}

/** What refers to a footnote, and stands before its text, where footnotes are not numbered. */
export const footnoteMark = (name: string): string => `<sup>${escapeHTML(name)}</sup>`

const BARE_LINK_SCHEMES = { www: 'http://', url: '', email: 'mailto:' } as const

/** An address with its other characters encoded, and those that were encoded left alone; null when it is none. */
function encodedAddress(address: string): string | null {
  try {
    return escapeHTML(encodeURI(address).replaceAll('%25', '%'))
  } catch {
    return null
  }
}

const titleAttribute = (title: string) => (title ? ` title="${escapeHTML(title)}"` : '')

function linkTags(info: ReferenceInfo | undefined): readonly [string, string] {
  const address = info ? encodedAddress(info.href) : null
  return info && address !== null ? [`<a href="${address}"${titleAttribute(info.title)}>`, '</a>'] : ['', '']
}

function imageHtml(description: string, { src, title }: { src: string; title: string }): string {
  const alt = escapeHTML(description)
  const address = encodedAddress(src)
  return address === null ? alt : `<img src="${address}" alt="${alt}"${titleAttribute(title)}>`
}
