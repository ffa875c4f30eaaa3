import type { Element } from '#common/pandocTree'
import { type DocumentTree, mapLists } from './tree'

type OrderedList = Extract<Element, { t: 'OrderedList' }>
export type List = OrderedList | Extract<Element, { t: 'BulletList' }>
type Items = readonly (readonly Element[])[]

export const isList = (block: Element | undefined): block is List =>
  block?.t === 'BulletList' || block?.t === 'OrderedList'

export const itemsOf = (list: List): Items => (list.t === 'BulletList' ? list.c : list.c[1])

export const withItems = (list: List, items: Items): List =>
  list.t === 'BulletList' ? { t: 'BulletList', c: items } : { t: 'OrderedList', c: [list.c[0], items] }

/** Pandoc writes nothing for it, but knows that the next block has another one above it. */
const GAP: Element = { t: 'RawBlock', c: ['markdown', ''] }

/**
 * A document for which pandoc needs no remarks between lists: those that Markdown would read as one are one, or have other
 * signs behind their numbers.
 */
export const withListsApart = (document: DocumentTree): DocumentTree => mapLists(document, listsApart)

function listsApart(blocks: readonly Element[]): readonly Element[] {
  const result: Element[] = []
  /** Those of the last list. */
  let items: (readonly Element[])[] = []
  for (const block of blocks) {
    if (!isList(block)) {
      result.push(block)
      continue
    }
    const last = result.at(-1)
    const isBelowNumbers = last?.t === 'OrderedList' && block.t === 'OrderedList'
    const goesOn = isBelowNumbers ? block.c[0][0] === last.c[0][0] + items.length : last?.t === block.t
    if (!goesOn) items = []
    for (const item of itemsOf(block)) items.push(withReadableQuote(item))
    if (goesOn) continue
    if (isBelowNumbers) result.push(GAP, withItems(withOtherSigns(block, last), items))
    else result.push(withItems(block, items))
  }
  return result
}

/** Right behind the number of an item, pandoc would leave out the mark of a quote. */
const withReadableQuote = (item: readonly Element[]): readonly Element[] =>
  item[0]?.t === 'BlockQuote' ? [GAP, ...item] : item

function withOtherSigns({ c: [[start, style], items] }: OrderedList, above: OrderedList): OrderedList {
  const delimiter = { t: above.c[0][2].t.includes('Paren') ? 'Period' : 'OneParen' } as const
  return { t: 'OrderedList', c: [[start, style, delimiter], items] }
}
