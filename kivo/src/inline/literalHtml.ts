import { HTML_TAGS } from '../config/htmlTags'
import type { HtmlTagToken } from './token'

/** What stands between the tags of these is no Markdown and is not meant to be read. */
const LITERAL_TAGS: ReadonlySet<string> = new Set(
  'title textarea style xmp iframe noembed noframes script plaintext'.split(' '),
)

/** Whether a tag is shown as it is written, whatever it holds. */
export const isLiteralHtml = ({ kind, tag, closeTag }: HtmlTagToken): boolean =>
  kind !== 'tag' || LITERAL_TAGS.has(tag) || (closeTag === undefined && tag !== 'img' && tag !== 'br')

/** Whether a tag is text for readers too: it leaves the document with the other words. Comments are for its authors. */
export const isTextOfDocument = (token: HtmlTagToken): boolean =>
  isLiteralHtml(token) && token.kind !== 'comment'

/**
 * Whether HTML is nothing but beginnings of elements that there are not, such as "<Your name>": these are words. What an author
 * names himself has a hyphen, or ends in the HTML `below`.
 */
export function isUnknownHtml(html: string, below: readonly string[]): boolean {
  if (!/^(?:\s*<[a-z][a-z\d]*(?:\s[^<>]*)?>)+\s*$/i.test(html)) return false
  const names = Array.from(html.matchAll(/<([a-z\d]+)/gi), ([, name = '']) => name.toLowerCase())
  const hasEnd = (name: string): boolean => below.some((text) => text.toLowerCase().includes(`</${name}`))
  return names.every((name) => !HTML_TAGS.has(name) && !hasEnd(name))
}
