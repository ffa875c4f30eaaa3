import { unescape as decode } from 'node:querystring'
import type { Element } from '#common/pandocTree'
import { apartFromPictures, type DocumentTree, findAll, type Link, mapLists } from './tree'

type Picture = Extract<Element, { t: 'Image' }>

/** Would be a property of a heading there, or hide all below it. */
const HEADING_START = /^(?:COMMENT|TODO|DONE|\[#.\])$/
const HEADING_END = /^:\S*:$/
const APART: Element = { t: 'Str', c: '\u200b' }

/** Addresses of files, which Org takes as they stand there, and what would end one. */
const WITH_SCHEME = /^(?:[\\/]{2}|#|[a-z][a-z\d+.-]+:)/i
// biome-ignore lint/suspicious/noControlCharactersInRegex: these stay encoded
const UNREADABLE = /[\0-\x1f\x7f\x85\u2028\u2029[\]]/g

const raw = (text: string): Element => ({ t: 'RawInline', c: ['org', text] })

/** Org ends every export at a link to a place that it does not find: by its "#" only a heading, by its name any other. */
export function withFoundPlaces(document: DocumentTree): DocumentTree {
  const headings = new Set(findAll(document.blocks, 'Header').map(({ c: [, [id]] }) => `#${id}`))
  const named = (['Div', 'Span'] as const).flatMap((name) => findAll(document.blocks, name))
  const places = new Set(named.flatMap(({ c: [[id]] }) => (id ? `#${id}` : [])))
  return mapLists(document, (list) =>
    list.flatMap((element, index): Element | readonly Element[] => {
      // Only something can have an index.
      if ((element.t === 'Superscript' || element.t === 'Subscript') && list[index - 1]?.t !== 'Str')
        return [raw('\\zwnj{}'), element]
      // Pandoc names a place only where nothing stands in it.
      if (element.t === 'Span' && element.c[0][0])
        return [{ t: 'Span', c: [element.c[0], []] }, ...element.c[1]]
      if (element.t === 'Header') return plainHeading(element)
      if (element.t !== 'Link') return element
      const [, text, [address]] = element.c
      if (!address.startsWith('#') || headings.has(address)) return element
      return places.has(address) ? [raw(`[[${address.slice(1)}][`), ...text, raw(']]')] : text
    }),
  )
}

function plainHeading(heading: Extract<Element, { t: 'Header' }>): Element {
  const [level, attributes, text] = heading.c
  const isLike = (word: Element | undefined, sign: RegExp) => word?.t === 'Str' && sign.test(word.c)
  const start = isLike(text[0], HEADING_START) ? [APART] : []
  const end = isLike(text.at(-1), HEADING_END) ? [APART] : []
  return { t: 'Header', c: [level, attributes, [...start, ...text, ...end]] }
}

/** A document with the names of its files, and pictures as texts of links, which Org knows by their address alone. */
export const withFileNames = (document: DocumentTree): DocumentTree =>
  mapLists(document, (list) =>
    list.flatMap((element): Element | readonly Element[] => {
      if (element.t === 'Image') return withName(element)
      return element.t === 'Link' ? apartFromPictures(element).map(withName).map(withLinkedPicture) : element
    }),
  )

function withName<Kind extends Link | Picture>(element: Kind): Kind {
  const [attributes, content, [address, title]] = element.c
  const name = decode(address).replace(UNREADABLE, encodeURIComponent)
  const isName = !WITH_SCHEME.test(address) && !WITH_SCHEME.test(name)
  return isName ? { ...element, c: [attributes, content, [name, title]] } : element
}

function withLinkedPicture(link: Link): Link {
  const [attributes, [picture], target] = link.c
  if (picture?.t !== 'Image') return link
  const [address] = picture.c[2]
  // There a blank would end it.
  const text = (WITH_SCHEME.test(address) ? '' : 'file:') + address.replace(/\s/g, encodeURIComponent)
  return { t: 'Link', c: [attributes, [raw(text)], target] }
}
