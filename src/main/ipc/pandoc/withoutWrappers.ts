import { type Attributes, type Element, NO_ATTRIBUTES } from '#common/pandocTree'
import { type DocumentTree, mapLists, plainText } from './tree'

/** Classes of spans with elements of their own, which the editor knows. */
const TAGS = ['mark', 'kbd']
/** Pandoc keeps them as HTML around the blocks that it reads. */
const SECTION_TAG = /^<\/?(?:article|aside|footer|header|hgroup|main|nav|section)\b[^<>]*>\s*$/i
const SIZES = ['width', 'height']

/**
 * Web pages, books and word processors put their texts into elements that say nothing in Markdown, where they would be HTML
 * between the paragraphs. The text remains.
 */
export const withoutWrappers = (document: DocumentTree): DocumentTree =>
  mapLists(document, (list) => apart(list.flatMap(unwrapped).flatMap(withCaption)))

function unwrapped(element: Element): Element | readonly Element[] {
  switch (element.t) {
    case 'Div':
    case 'Span': {
      const [[, classes, values], content] = element.c
      const tag = element.t === 'Span' && TAGS.find((name) => classes.includes(name))
      if (tag) return [html(`<${tag}>`), ...content, html(`</${tag}>`)]
      const directions = values.filter(([name]) => name === 'dir')
      return directions.length > 0 && content.length > 0
        ? { t: element.t, c: [['', [], directions], content] }
        : content
    }
    case 'RawBlock':
      return SECTION_TAG.test(element.c[1]) ? [] : element
    case 'SmallCaps':
      return element.c
    case 'Cite': {
      // Of a citation in LaTeX there is nothing but its command.
      const [sources, text] = element.c
      if (!text.every(({ t }) => t === 'RawInline')) return text
      const cited = sources.flatMap(({ citationId, citationPrefix, citationSuffix }, index) => [
        ...(index > 0 ? [word(', ')] : []),
        ...(citationPrefix.length > 0 ? [...citationPrefix, word(' ')] : []),
        word(citationId),
        ...(citationSuffix.length > 0 ? [word(', '), ...citationSuffix] : []),
      ])
      return [word('['), ...cited, word(']')]
    }
    case 'Figure': {
      const [, [, caption], content] = element.c
      return [...content, ...caption]
    }
    case 'Link': {
      const [, content, target] = element.c
      return content.length > 0 ? { t: 'Link', c: [NO_ATTRIBUTES, content, target] } : []
    }
    case 'CodeBlock': {
      // Without an attribute pandoc sets the code in, and at the beginning of an item that would be text.
      const [[, classes], code] = element.c
      return { t: 'CodeBlock', c: [['', classes, [['', '']]], code] }
    }
    case 'Image': {
      const [[, , values], description, target] = element.c
      const sizes: Attributes = [
        '',
        [],
        values.filter(([name, value]) => SIZES.includes(name) && /^\d/.test(value)),
      ]
      return { t: 'Image', c: [sizes, description, target] }
    }
    case 'Para':
    case 'Plain':
      return element.c.length > 0 ? element : []
    case 'Header':
      return element.c[2].length > 0 ? element : []
    default:
      return element
  }
}

const word = (text: string): Element => ({ t: 'Str', c: text })

const html = (tag: string): Element => ({ t: 'RawInline', c: ['html', tag] })

/** Older releases of pandoc take the text below a picture for its description, which nobody sees. */
function withCaption(block: Element): Element | readonly Element[] {
  const picture = pictureOf(block)
  const [attributes, caption, [address, title]] = picture?.c ?? [NO_ATTRIBUTES, [], ['', '']]
  if (!title.startsWith('fig:')) return block
  const bare: Element = { t: 'Image', c: [attributes, caption, [address, title.slice(4)]] }
  return [
    { t: 'Para', c: [bare] },
    { t: 'Para', c: caption },
  ]
}

/** The blocks that stood in wrappers of their own as paragraphs, and every caption once. */
function apart(list: readonly Element[]): readonly Element[] {
  return list.flatMap((block, index): Element | readonly Element[] => {
    const next = list[index + 1]
    if (block.t === 'Table') {
      const [attributes, [, caption], ...content] = block.c
      const title = plainText(caption).trim()
      const isRepeated = [list[index - 1], next].some((text) => isText(text) && says(text, title))
      const table: Element = { t: 'Table', c: [attributes, [null, []], ...content] }
      // Pandoc would write it twice beside a table that becomes HTML.
      return isRepeated ? table : [table, ...caption.map(asParagraph)]
    }
    if (!isText(next)) return block
    const picture = pictureOf(block)
    const isRepeated = picture && plainText(picture.c[1]).trim() === plainText(next.c).trim()
    if (isRepeated) return { t: 'Para', c: [{ t: 'Image', c: [picture.c[0], [], picture.c[2]] }] }
    return asParagraph(block)
  })
}

const asParagraph = (block: Element): Element => (block.t === 'Plain' ? { t: 'Para', c: block.c } : block)

/** "Table 1:" and its like, before a title. */
const NUMBER = /^(?:\p{L}{1,20}\.?\s?\S{0,9}\d\S{0,9}\s?[–—-]?\s?)?$/u

function says({ c }: { readonly c: readonly Element[] }, title: string): boolean {
  const text = plainText(c).trim()
  return text.endsWith(title) && NUMBER.test(text.slice(0, text.length - title.length))
}

const isText = (block: Element | undefined): block is Extract<Element, { t: 'Para' | 'Plain' }> =>
  block?.t === 'Para' || block?.t === 'Plain'

/** The picture that is all of a block. */
function pictureOf(block: Element): Extract<Element, { t: 'Image' }> | undefined {
  const [only, ...others] = isText(block) ? block.c : []
  return only?.t === 'Image' && others.length === 0 ? only : undefined
}
