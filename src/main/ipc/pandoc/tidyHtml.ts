const words = (list: string): ReadonlySet<string> => new Set(list.split(' '))

const INLINE_TAGS = words('a b br del em i img ins kbd mark q s span strike strong sub sup u')
const BLOCK_TAGS = words(
  'blockquote caption center col colgroup div h1 h2 h3 h4 h5 h6 hr li ol p table tbody td tfoot th thead tr ul',
)
/** Are read as "div": pandoc would lose a part of what they hold. */
const BOX_TAGS = words(
  'address article aside dd details dl dt figcaption figure footer header main nav section summary',
)
/** Where such elements stand; their own end tags may be missing. */
const PARENTS: ReadonlyMap<string, ReadonlySet<string>> = new Map([
  ['li', words('ul ol')],
  ['td', words('tr')],
  ['th', words('tr')],
  ['tr', words('table thead tbody tfoot')],
])
/** These keep nothing but text, and so must not stand around Markdown. */
const CODE_TAGS = words('code pre samp tt')
const VOID_TAGS = words('br col hr img')
/** Left out with all that they hold. */
const FOREIGN_TAGS = words(
  'audio canvas embed iframe input object script select style svg template textarea video',
)
const TEXT_ATTRIBUTES = words('alt href src title')
const PLAIN_ATTRIBUTES = words('align colspan height id name rowspan start width')
const PLAIN_VALUE = /^[\p{L}\p{N}_.:%-]+$/u
/** Pandoc and its formats go through what is inside again and again. */
const DEEPEST = 100

const TOKEN =
  /<!--.*?(?:-->|$)|<[!?][^<>]*>|<(?<slash>\/?)(?<tag>[a-z][\w:-]*)(?<attributes>(?:"[^"]*"|'[^']*'|[^"'<>])*)>|[^<]+|</gis
const ATTRIBUTE = /(?<![^\s"'/])([^\s"'<>/=]+)\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+))/g
const STYLED_SIZE = /(?<![\w-])(width|height)\s*:\s*([\d.]+(?:px|in|cm|mm|pt|em|%))/gi

/** The HTML with every element closed, and with harmless tags and attributes only. */
export function tidyHtml(html: string, isInline: boolean, leftOut: Set<string>): string {
  const open: string[] = []
  let tidied = ''
  const closeFrom = (index: number) => {
    for (const tag of open.splice(index).reverse()) tidied += `</${tag}>`
  }
  const begin = (tag: string, attributes = '') => {
    const parents = PARENTS.get(tag)
    if (parents) closeFrom(open.findLastIndex((outer) => parents.has(outer)) + 1)
    else beginListItem()
    tidied += `<${tag}${attributes}>`
    if (!VOID_TAGS.has(tag)) open.push(tag)
  }
  /** Pandoc loses what stands between the items of a list. */
  const beginListItem = () => {
    if (open.at(-1) === 'ul' || open.at(-1) === 'ol') begin('li')
  }
  for (const { 0: text, groups = {} } of withoutForeignElements(html, leftOut)) {
    const written = groups.tag?.toLowerCase() ?? ''
    const tag = BOX_TAGS.has(written) ? 'div' : written
    if (!tag) {
      if (text.trim()) beginListItem()
      tidied += text === '<' ? '&lt;' : text
    } else if (isInline && BLOCK_TAGS.has(tag)) tidied += ' '
    else if (!INLINE_TAGS.has(tag) && (isInline || !(BLOCK_TAGS.has(tag) || CODE_TAGS.has(tag)))) continue
    else if (!groups.slash) {
      const attributes = harmlessAttributes(groups.attributes ?? '')
      // Pandoc may fail at an image without a source.
      const isEmpty = tag === 'img' && !attributes.includes(' src="')
      if (!isEmpty && open.length < DEEPEST) begin(tag, attributes)
    } else if (open.includes(tag)) closeFrom(open.lastIndexOf(tag))
  }
  closeFrom(0)
  // The frame of a table, for example, whose cells are Markdown: these follow as paragraphs.
  const isEmpty = !/<(?:a|hr|img|span)\b/.test(tidied) && !tidied.replace(/<[^>]*>/g, '').trim()
  return isEmpty ? '' : tidied
}

/** The tokens outside of comments and foreign elements. One that is never closed holds nothing. */
function* withoutForeignElements(html: string, leftOut: Set<string>): Generator<RegExpExecArray> {
  const token = new RegExp(TOKEN)
  const unclosed = new Set<string>()
  for (let match = token.exec(html); match; match = token.exec(html)) {
    const tag = match.groups?.tag?.toLowerCase() ?? ''
    if (!FOREIGN_TAGS.has(tag)) {
      if (!/^<[!?]/.test(match[0])) yield match
      continue
    }
    if (match.groups?.slash) continue
    leftOut.add(`<${tag}>`)
    if (unclosed.has(tag)) continue
    const end = new RegExp(`</${tag}`, 'gi')
    end.lastIndex = token.lastIndex
    const found = end.exec(html)
    if (found) token.lastIndex = found.index
    else unclosed.add(tag)
  }
}

/** A size may be written as a style, which most formats do not read. */
function harmlessAttributes(written: string): string {
  const attributes = Array.from(written.matchAll(ATTRIBUTE), ([, name = '', ...values]) => ({
    name: name.toLowerCase(),
    value: values.find((value) => value !== undefined) ?? '',
  }))
  const style = attributes.find(({ name }) => name === 'style')?.value ?? ''
  const sizes = Array.from(style.matchAll(STYLED_SIZE), ([, name = '', value = '']) => ({ name, value }))
  return [...sizes, ...attributes]
    .filter(
      ({ name, value }) =>
        TEXT_ATTRIBUTES.has(name) || (PLAIN_ATTRIBUTES.has(name) && PLAIN_VALUE.test(value)),
    )
    .map(({ name, value }) => ` ${name}="${value.replaceAll('"', '&quot;')}"`)
    .join('')
}
