import type { Element } from '#common/pandocTree'
import { apartFromPictures, cut, type DocumentTree, mapInside, mapLists } from './tree'

/** Makes up marks, as in "[[page]]", "''word''" or "__TOC__". */
const DOUBLED = /((?<=\[)(?=\[)|(?<=')(?=')|(?<=~)(?=~)|(?<=_)(?=_))/
/** Ends a cell of a table, or begins one, whatever it stands in. */
const CELL_MARK = /(\||(?<![^!])!)/
/** Ends a link or a picture, and parts what is said of one. */
const LINK_MARK = /([\]|])/

/** Text and code without marks of MediaWiki, and links, pictures and cells that hold all of theirs. */
export function plainWiki(
  element: Element,
  index: number,
  list: readonly Element[],
): Element | readonly Element[] {
  switch (element.t) {
    case 'Str':
      return cut(element.c, DOUBLED, 'mediawiki', () => '<nowiki/>')
    // Their marks are apostrophes, which those of the text beside them would join.
    case 'Emph':
    case 'Strong':
      return [
        ...apartAfter(list[index - 1]),
        { t: element.t, c: [...apartBefore(element.c[0]), ...element.c, ...apartAfter(element.c.at(-1))] },
        ...apartBefore(list[index + 1]),
      ]
    // Marks mean something in code, too.
    case 'Code':
      return DOUBLED.test(element.c[1]) ? code(element.c[1]) : element
    case 'Link': {
      const text = plain(element.c[1]).flatMap((inner) => (inner.t === 'Link' ? inner.c[1] : inner))
      return apartFromPictures({ t: 'Link', c: [element.c[0], text, element.c[2]] })
    }
    case 'Image': {
      // A wiki shows its own only: others can be linked.
      const [attributes, description, [written, title]] = element.c
      const text = plain(description)
      const address = written.replace(/^(?=\/\/)/, 'https:')
      if (!/^https?:/i.test(address)) return { t: 'Image', c: [attributes, text, [address, title]] }
      const words: readonly Element[] = text.length > 0 ? text : [{ t: 'Str', c: address }]
      return { t: 'Link', c: [attributes, words, [address, title]] }
    }
    case 'Table':
      return mapInside(element, withoutMarks(CELL_MARK))
    default:
      return element
  }
}

/** A document whose pictures have their links, which are properties there and stand before the description. */
export const withLinksOfPictures = (document: DocumentTree): DocumentTree =>
  mapLists(document, (list) =>
    list.map((element) => {
      const picture = element.t === 'Link' ? element.c[1][0] : undefined
      if (element.t !== 'Link' || picture?.t !== 'Image') return element
      const [attributes, description, target] = picture.c
      const link = raw(`link=${withoutBars(element.c[2][0])}|`)
      return { t: 'Image', c: [attributes, [link, ...description], target] }
    }),
  )

const withoutMarks = (mark: RegExp) => (list: readonly Element[]) =>
  list.flatMap((element) => withReferences(element, mark))
/** The description of a link or a picture. */
const plain = (text: readonly Element[]) => mapLists(text, withoutMarks(LINK_MARK))

const raw = (text: string): Element => ({ t: 'RawInline', c: ['mediawiki', text] })
const APART = raw('<nowiki/>')
const apartBefore = (next: Element | undefined) =>
  next?.t === 'Str' && next.c.startsWith("'") ? [APART] : []
const apartAfter = (last: Element | undefined) => (last?.t === 'Str' && last.c.endsWith("'") ? [APART] : [])

function withReferences(element: Element, mark: RegExp): Element | readonly Element[] {
  switch (element.t) {
    case 'Str':
      return cut(element.c, mark, 'mediawiki', reference)
    case 'Code':
      return mark.test(element.c[1]) ? withReferences(code(element.c[1]), mark) : element
    case 'RawInline':
      return element.c[1].startsWith('<code>')
        ? raw(element.c[1].split(mark).map(referenceAtOdd).join(''))
        : element
    case 'Link':
    case 'Image': {
      const [attributes, content, [address, title]] = element.c
      return { t: element.t, c: [attributes, content, [withoutBars(address), title]] }
    }
    default:
      return element
  }
}

const withoutBars = (address: string): string =>
  address.replace(/[|!]/g, (sign) => (sign === '|' ? '%7C' : '%21'))

const code = (text: string): Element =>
  raw(`<code>${text.replace(/[&<>]/g, reference).replace(new RegExp(DOUBLED, 'g'), '<nowiki/>')}</code>`)

const referenceAtOdd = (part: string, index: number): string => (index % 2 > 0 ? reference(part) : part)

const reference = (character: string): string => `&#${character.charCodeAt(0)};`
