import htmlTags, { voidHtmlTags } from 'html-tags'

export const HTML_TAGS: ReadonlySet<string> = new Set(htmlTags)

/** Elements that have no end tag. */
export const VOID_HTML_TAGS: ReadonlySet<string> = new Set(voidHtmlTags)

/** Plain text that is one whole element of these is pasted as code. */
export const PARAGRAPH_TYPES: ReadonlySet<string> = new Set(
  'p h1 h2 h3 h4 h5 h6 blockquote pre ul ol li figure'.split(' '),
)

/** Elements that would break a line of text apart and are therefore drawn as spans inside one. */
export const BLOCK_TYPE6: ReadonlySet<string> = new Set(
  (
    'address article aside base basefont blockquote body caption center col colgroup dd details dialog dir div dl dt ' +
    'fieldset figcaption figure footer form frame frameset h1 h2 h3 h4 h5 h6 head header hr html iframe legend li link ' +
    'main menu menuitem meta nav noframes ol optgroup option p param section source summary table tbody td tfoot th ' +
    'thead title tr track ul'
  ).split(' '),
)
