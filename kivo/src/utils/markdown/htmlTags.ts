import { VOID_HTML_TAGS } from '../../config/htmlTags'

const HTML_TAG = /<!--[\s\S]*?(?:-->|$)|<(\/?)([a-z][\w:-]*)(?![\w:-])((?:[^"'<>]|"[^"]*"|'[^']*')*)>/gi

interface PairedTag {
  /** The element's, in lower case. */
  readonly name: string
  readonly isEnd: boolean
}

/** The tags in a stretch of HTML that begin and end elements with a content. */
export function* pairedTags(html: string): Generator<PairedTag> {
  for (const [, slash, tag = '', attributes = ''] of html.matchAll(HTML_TAG)) {
    const name = tag.toLowerCase()
    if (name && !VOID_HTML_TAGS.has(name) && !attributes.endsWith('/')) yield { name, isEnd: slash !== '' }
  }
}
