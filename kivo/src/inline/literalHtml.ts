import type { HtmlTagToken } from './token'

/** What stands between the tags of these is no Markdown and is not meant to be read. */
const LITERAL_TAGS: ReadonlySet<string> = new Set(
  'title textarea style xmp iframe noembed noframes script plaintext'.split(' '),
)

/** An element that is never closed would take all text below it in, where no page can show that. */
const COVERING_TAGS: ReadonlySet<string> = new Set(
  'audio button canvas math object select svg template video'.split(' '),
)

/** Whether an exported page has to hold a tag as text. It needs most others that stand alone, as ends of what began above. */
export const isLiteralInPage = ({ kind, tag, closeTag }: HtmlTagToken): boolean =>
  kind === 'tag' && (LITERAL_TAGS.has(tag) || (closeTag === undefined && COVERING_TAGS.has(tag)))

/** Whether a tag is shown as it is written, whatever it holds. */
export const isLiteralHtml = ({ kind, tag, closeTag }: HtmlTagToken): boolean =>
  kind !== 'tag' || LITERAL_TAGS.has(tag) || (closeTag === undefined && tag !== 'img' && tag !== 'br')
