import { decodeHTMLAttribute } from 'entities/decode'
import type { MarkFinder } from './markFinder'
import type { HtmlTagKind } from './token'

/** Blanks with at most one line ending among them. */
const SPACE = String.raw`[ \t]*(?:(?:\r\n?|\n)[ \t]*)?`
const NAME = '[a-z][a-z\\d-]*'
const VALUE = `"[^"]*"|'[^']*'|[^\\s"'=<>\`]+`
const ATTRIBUTE = String.raw`(?=[ \t\r\n])${SPACE}([a-z_:][\w.:-]*)(?:${SPACE}=${SPACE}(${VALUE}))?`

const OPENING_TAG = new RegExp(`<(${NAME})(?:${ATTRIBUTE})*${SPACE}/?>`, 'iy')
const CLOSING_TAG = new RegExp(`</(${NAME})${SPACE}>`, 'iy')
const SOURCES = new RegExp(`^(?:${SPACE}<source(?:${ATTRIBUTE})*${SPACE}/?>)+`, 'i')
const ATTRIBUTES = new RegExp(ATTRIBUTE, 'gi')

/** What is no element, by how it begins. The closing mark may not overlap the opening one. */
const DECLARATIONS = [
  { kind: 'comment', opening: /<!--/y, closing: '-->' },
  { kind: 'processing-instruction', opening: /<\?/y, closing: '?>' },
  { kind: 'cdata', opening: /<!\[CDATA\[/y, closing: ']]>' },
  { kind: 'declaration', opening: /<![a-z]/iy, closing: '>' },
] as const

interface RawHtml {
  readonly kind: HtmlTagKind
  /** The element's name in lower case, `<!---->` for whatever is no element. */
  readonly tag: string
  readonly end: number
}

const matchAt = (pattern: RegExp, text: string, index: number): RegExpExecArray | null => {
  pattern.lastIndex = index
  return pattern.exec(text)
}

/** Reads the tag, comment or declaration that starts at `index`. */
export function readRawHtml(text: string, index: number, finder: MarkFinder): RawHtml | null {
  const opening = matchAt(OPENING_TAG, text, index)
  if (opening) return { kind: 'tag', tag: opening[1]?.toLowerCase() ?? '', end: index + opening[0].length }
  const closing = matchAt(CLOSING_TAG, text, index)
  if (closing)
    return { kind: 'closing-tag', tag: closing[1]?.toLowerCase() ?? '', end: index + closing[0].length }

  for (const { kind, opening, closing } of DECLARATIONS) {
    const start = matchAt(opening, text, index)
    if (!start) continue
    const emptyComment = kind === 'comment' && text.slice(index, index + 6).match(/^<!--(?:-?>)/)
    if (emptyComment) return { kind, tag: '<!---->', end: index + emptyComment[0].length }
    const end = finder.next(closing, index + start[0].length)
    return end < 0 ? null : { kind, tag: '<!---->', end: end + closing.length }
  }
  return null
}

/** The sources that the content of a picture begins with. Like the tag before them, they are nothing to see. */
export const leadingSources = (content: string): string => SOURCES.exec(content)?.[0] ?? ''

/** The attributes that a document may set. */
const WHITELIST_ATTRIBUTES: ReadonlySet<string> = new Set(
  (
    'align alt checked class color dir disabled for height hidden href id lang lazyload rel spellcheck src srcset ' +
    'start style target title type value width data-align'
  ).split(' '),
)

const validWidthAndHeight = (value: string): string => (/^\d+$/.test(value) ? String(BigInt(value)) : '')

/** The allowed attributes of an opening tag; the first of several with one name counts. */
export function getAttributes(openTag: string): Record<string, string> {
  const attributes: Record<string, string> = /^<img(?![\w-])/i.test(openTag)
    ? { title: '', src: '', alt: '' }
    : {}
  const seen = new Set<string>()
  for (const [, written = '', quoted = ''] of openTag.matchAll(ATTRIBUTES)) {
    const name = written.toLowerCase()
    if (!WHITELIST_ATTRIBUTES.has(name) || seen.has(name)) continue
    seen.add(name)
    const value = decodeHTMLAttribute(quoted.replace(/^(["'])([\s\S]*)\1$/, '$2'))
    attributes[name] = name === 'width' || name === 'height' ? validWidthAndHeight(value) : value
  }
  return attributes
}
