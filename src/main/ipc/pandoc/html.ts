import { type DocumentTree, type Element, mapLists, NO_ATTRIBUTES } from './tree'

const words = (list: string): ReadonlySet<string> => new Set(list.split(' '))

const INLINE_TAGS = words('a b br del em i img ins kbd mark q s span strike strong sub sup u')
const BLOCK_TAGS = words(
  'address article aside blockquote caption center col colgroup dd details div dl dt figcaption figure footer h1 h2 h3 ' +
    'h4 h5 h6 header hr li main nav ol p section summary table tbody td tfoot th thead tr ul',
)
/** These keep nothing but text, and so must not stand around Markdown. */
const CODE_TAGS = words('code pre samp tt')
const VOID_TAGS = words('br col hr img')
/** Left out with all that they hold. */
const FOREIGN_TAGS = words(
  'audio canvas embed iframe input object script select style svg template textarea video',
)
const ATTRIBUTES = words('align alt colspan height href id name rowspan src start title width')

const TOKEN =
  /<!--.*?(?:-->|$)|<[!?][^>]*>|<(?<slash>\/?)(?<tag>[a-z][\w:-]*)(?<attributes>(?:"[^"]*"|'[^']*'|[^"'<>])*)>|[^<]+|</gis
const ATTRIBUTE = /([^\s"'<>/=]+)\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+))/g
const STYLED_SIZE = /(?<![\w-])(width|height)\s*:\s*([\d.]+(?:px|in|cm|mm|pt|em|%))/gi

/**
 * Turns the document's HTML into elements of pandoc's own, which every format can write, and lists the tags that were
 * left out. Pandoc reads it as a document by itself, in which a mark stands for each piece of Markdown between the tags.
 */
export async function withNativeHtml(
  document: DocumentTree,
  readHtml: (html: string) => Promise<DocumentTree>,
): Promise<{ document: DocumentTree; leftOut: ReadonlySet<string> }> {
  const leftOut = new Set<string>()
  const pieces: string[] = []
  const addPiece = (html: string, isInline: boolean) => {
    const id = `html-${pieces.length}`
    pieces.push(`<div id="${id}">${tidy(html, isInline, leftOut)}</div>`)
    return [id, [], []] as const
  }
  const marked = mapLists(document, (written) => {
    const list = written.map(withoutForeignCode)
    if (list.some(({ t }) => t === 'RawInline')) {
      return [{ t: 'Span', c: [addPiece(list.map(tagOrMark).join(''), true), list] }]
    }
    return list.map((element) =>
      element.t === 'RawBlock' ? { t: 'Div', c: [addPiece(element.c[1], false), []] } : element,
    )
  })
  if (pieces.length === 0) return { document: marked, leftOut }

  const { blocks } = mapLists(await readHtml(pieces.join('\n')), (list) => list.flatMap(withoutIdleBox))
  const read = new Map(blocks.flatMap((block) => (block.t === 'Div' ? [[block.c[0][0], block.c[1]]] : [])))
  const native = mapLists(marked, (list) =>
    list.flatMap((element) => {
      if (element.t !== 'Div' && element.t !== 'Span') return element
      const [[id], markdown] = element.c
      const content = read.get(id)
      if (!content) return element
      return element.t === 'Div'
        ? content.map(asParagraph)
        : content.flatMap((block) => withMarkdown(block, markdown))
    }),
  )
  return { document: native, leftOut }
}

/** Code of another format, which would go into the output as it is. */
function withoutForeignCode(element: Element): Element {
  if ((element.t !== 'RawInline' && element.t !== 'RawBlock') || element.c[0] === 'html') return element
  return { t: element.t === 'RawInline' ? 'Code' : 'CodeBlock', c: [NO_ATTRIBUTES, element.c[1]] }
}

/** A "div" is of use only as the target of a link. */
const withoutIdleBox = (element: Element): Element | readonly Element[] =>
  element.t === 'Div' && !element.c[0][0] ? element.c[1] : element

/** Loose text, which some formats would join with the text after it. */
const asParagraph = (block: Element): Element => (block.t === 'Plain' ? { ...block, t: 'Para' } : block)

const tagOrMark = (element: Element, index: number): string =>
  element.t === 'RawInline' ? element.c[1] : `<span id="markdown-${index}"></span>`

function withMarkdown(paragraph: Element, markdown: readonly Element[]): readonly Element[] {
  if (paragraph.t !== 'Plain' && paragraph.t !== 'Para') return []
  return mapLists(paragraph.c, (list) =>
    list.map((element) => {
      const index = element.t === 'Span' ? /^markdown-(\d+)$/.exec(element.c[0][0])?.[1] : undefined
      return markdown[Number(index)] ?? element
    }),
  )
}

/** The HTML with every element closed, and with harmless tags and attributes only. */
function tidy(html: string, isInline: boolean, leftOut: Set<string>): string {
  const open: string[] = []
  let tidied = ''
  const closeFrom = (index: number) => {
    for (const tag of open.splice(index).reverse()) tidied += `</${tag}>`
  }
  for (const { 0: text, groups = {} } of withoutForeignElements(html, leftOut)) {
    const tag = groups.tag?.toLowerCase()
    if (!tag) tidied += text.startsWith('<') ? (text === '<' ? '&lt;' : '') : text
    else if (isInline && BLOCK_TAGS.has(tag)) tidied += ' '
    else if (!INLINE_TAGS.has(tag) && (isInline || !(BLOCK_TAGS.has(tag) || CODE_TAGS.has(tag)))) continue
    else if (groups.slash) {
      if (open.includes(tag)) closeFrom(open.lastIndexOf(tag))
    } else {
      tidied += `<${tag}${harmlessAttributes(groups.attributes ?? '')}>`
      if (!VOID_TAGS.has(tag)) open.push(tag)
    }
  }
  closeFrom(0)
  return tidied
}

/** The tokens outside of foreign elements. One that is never closed holds nothing. */
function* withoutForeignElements(html: string, leftOut: Set<string>): Generator<RegExpExecArray> {
  const lowerCase = html.toLowerCase()
  const token = new RegExp(TOKEN)
  const lastEnds = new Map<string, number>()
  for (let match = token.exec(html); match; match = token.exec(html)) {
    const tag = match.groups?.tag?.toLowerCase() ?? ''
    if (!FOREIGN_TAGS.has(tag)) {
      yield match
      continue
    }
    if (match.groups?.slash) continue
    leftOut.add(`<${tag}>`)
    const lastEnd = lastEnds.get(tag) ?? lowerCase.lastIndexOf(`</${tag}`)
    lastEnds.set(tag, lastEnd)
    if (lastEnd >= token.lastIndex) token.lastIndex = lowerCase.indexOf(`</${tag}`, token.lastIndex)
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
    .filter(({ name }) => ATTRIBUTES.has(name))
    .map(({ name, value }) => ` ${name}="${value.replaceAll('"', '&quot;')}"`)
    .join('')
}
