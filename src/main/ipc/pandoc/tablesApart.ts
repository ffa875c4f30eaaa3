import type { Element, Row, TableContent } from '#common/pandocTree'
import { isList, itemsOf, type List } from './listsApart'
import { withoutSpans } from './olderTree'
import { mapLists } from './tree'

/** The blocks of a document with tables beside lists and not in their items, where Writer shows none. A list goes on behind. */
export const withTablesApart = (blocks: readonly Element[]): readonly Element[] =>
  apartFromLists(withPlainNotes(blocks))

/** Those with the rows of tables as lines in notes, where few programs show a table. */
export const withPlainNotes = (blocks: readonly Element[]): readonly Element[] =>
  mapLists(blocks, (list) =>
    list.map((element) => (element.t === 'Note' ? { t: 'Note', c: withRowsAsLines(element.c) } : element)),
  )

const withRowsAsLines = (note: readonly Element[]): readonly Element[] =>
  mapLists(note, (list) => list.flatMap((block) => (block.t === 'Table' ? linesOf(block.c) : block)))

/** The rows of a table as paragraphs. */
export function linesOf([, [, caption], columns, [, head], bodies]: TableContent): readonly Element[] {
  const rows: readonly Row[] = [...head, ...bodies.flatMap(([, , , body]) => body)]
  const lines = withoutSpans(rows, columns.length).flatMap((cells): readonly Element[] => {
    const texts = cells.map(([text, ...more]) =>
      more.length === 0 && (text?.t === 'Plain' || text?.t === 'Para') ? text.c : null,
    )
    if (texts.includes(null)) return cells.flat()
    const tab: Element = { t: 'Str', c: '\t' }
    return [{ t: 'Para', c: texts.flatMap((text, index) => [...(index > 0 ? [tab] : []), ...(text ?? [])]) }]
  })
  return [...caption, ...lines]
}

/** Lists in several parts, with the tables of their items between these. */
const apartFromLists = (blocks: readonly Element[]): readonly Element[] =>
  blocks.flatMap((block) => {
    if (isList(block)) return listApart(block)
    return block.t === 'BlockQuote' ? { t: 'BlockQuote', c: apartFromLists(block.c) } : block
  })

function listApart(list: List): readonly Element[] {
  const parts: Element[] = []
  let begun = 0
  let open: (readonly Element[])[] = []
  const endPart = () => {
    if (open.length > 0) parts.push(partOf(list, open, begun - open.length))
    open = []
  }
  for (const item of itemsOf(list)) {
    const blocks = item.flatMap(blockApart)
    const table = blocks.findIndex(({ t }) => t === 'Table')
    begun++
    open.push(table < 0 ? blocks : blocks.slice(0, table))
    if (table < 0) continue
    endPart()
    parts.push(...blocks.slice(table))
  }
  endPart()
  return parts
}

/** A block of an item, with all tables in it beside it. */
function blockApart(block: Element): readonly Element[] {
  if (isList(block)) return listApart(block)
  if (block.t !== 'BlockQuote' && block.t !== 'Div') return [block]
  const inner = block.t === 'Div' ? block.c[1] : block.c
  const parts: Element[] = []
  let open: Element[] = []
  const endPart = () => {
    if (open.length > 0)
      parts.push(block.t === 'Div' ? { t: 'Div', c: [block.c[0], open] } : { t: 'BlockQuote', c: open })
    open = []
  }
  for (const part of inner.flatMap(blockApart)) {
    if (part.t !== 'Table') open.push(part)
    else {
      endPart()
      parts.push(part)
    }
  }
  endPart()
  return parts
}

function partOf(list: List, items: readonly (readonly Element[])[], before: number): Element {
  if (list.t === 'BulletList') return { t: 'BulletList', c: items }
  const [[start, style, delimiter]] = list.c
  return { t: 'OrderedList', c: [[start + before, style, delimiter], items] }
}
