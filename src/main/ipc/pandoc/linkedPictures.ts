/*
 * Brings pictures that a Word file merely links through pandoc, in two steps around its reading.
 * First the XML is scanned, and a drawing with a linked address gives way to a text mark that
 * holds address and description. Later the marks are found in the tree and become images. Both
 * steps depend on the same three separator characters.
 */
import { type Element, NO_ATTRIBUTES } from '#common/pandocTree'
import { type DocumentTree, mapLists } from './tree'

/** No text holds these characters. */
const [EDGE, BETWEEN, BLANK] = ['\ufdd0', '\ufdd1', '\ufdd2']
/**
 * Its one group makes split put the marks at odd indexes: text, mark, text gives three parts, with
 * the mark at 1.
 */
const PLACE = new RegExp(`${EDGE}([^${EDGE}]*)${EDGE}`)

const PART_OF_DRAWING = /<\/?w:drawing>|<(?:a:blip|wp:docPr)\s[^<>]*>/g
const RELATIONSHIP = /<Relationship\s[^<>]*>/g

/** A Word text with a mark where it links a picture: pandoc knows only those that are in the file. */
export function withMarkedPictures(xml: string, relationships: string): string {
  const addresses = new Map(
    Array.from(relationships.matchAll(RELATIONSHIP), ([tag]) => [said(tag, 'Id'), said(tag, 'Target')]),
  )
  let text = ''
  let end = 0
  let start = 0
  let address = ''
  let description = ''
  for (const { 0: tag, index } of xml.matchAll(PART_OF_DRAWING)) {
    if (tag === '<w:drawing>') {
      start = index
      address = description = ''
    } else if (tag.startsWith('<wp:docPr')) description ||= said(tag, 'descr')
    else if (tag.startsWith('<a:blip'))
      address ||= addresses.get(said(tag, 'r:embed') ? '' : said(tag, 'r:link')) ?? ''
    else if (address) {
      // A blank would part the mark into several Str elements, and it would not be found whole.
      const mark = EDGE + address + BETWEEN + description + EDGE
      text += `${xml.slice(end, start)}<w:t>${mark.replace(/\s/g, BLANK)}</w:t>`
      // A drawing without a linked address does not move this, so the next slice copies it
      // unchanged.
      end = index + tag.length
      address = ''
    }
  }
  return text + xml.slice(end)
}

/** The value of an attribute. */
const said = (tag: string, name: string): string => new RegExp(`\\s${name}="([^"]*)"`).exec(tag)?.[1] ?? ''

/** A document with its linked pictures where they are marked. */
export const withLinkedPictures = (document: DocumentTree): DocumentTree =>
  mapLists(document, (list) =>
    list.flatMap((element) =>
      element.t === 'Str' && element.c.includes(EDGE)
        ? element.c
            .split(PLACE)
            .flatMap((part, index) => (index % 2 > 0 ? picture(part) : part ? { t: 'Str', c: part } : []))
        : element,
    ),
  )

function picture(mark: string): Element {
  const [address = '', description = ''] = mark.split(BETWEEN)
  const words: readonly Element[] = description ? [{ t: 'Str', c: description.replaceAll(BLANK, ' ') }] : []
  return { t: 'Image', c: [NO_ATTRIBUTES, words, [address.replaceAll(BLANK, '%20'), '']] }
}
