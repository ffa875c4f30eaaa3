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
