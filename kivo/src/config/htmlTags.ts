import htmlTags, { voidHtmlTags } from 'html-tags'

export const HTML_TAGS: ReadonlySet<string> = new Set(htmlTags)

/** Elements that have no end tag. */
export const VOID_HTML_TAGS: ReadonlySet<string> = new Set(voidHtmlTags)

/** Plain text that is one whole element of these is pasted as code. */
export const PARAGRAPH_TYPES: ReadonlySet<string> = new Set(
  'p h1 h2 h3 h4 h5 h6 blockquote pre ul ol li figure'.split(' '),
)
