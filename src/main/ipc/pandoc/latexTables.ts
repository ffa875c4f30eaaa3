import type { Element, TableContent } from '#common/pandocTree'
import { mapCells } from './cells'
import { LINE_LENGTH, lengthsIn, sharedRoom, sum, widthOf, withWidths } from './columnWidths'
import { linesOf } from './tablesApart'
import { type DocumentTree, findAll, mapLists } from './tree'

/** Usual letters in a line with narrow margins, and in what is free between two columns. */
const WIDE_LINE = 88
const GAP = 2.4
/** The sizes of letters, as parts of the usual one: a table of many columns gets smaller ones. */
const SIZES = [
  ['', 1],
  ['\\small', 0.9],
  ['\\footnotesize', 0.8],
  ['\\scriptsize', 0.7],
] as const
const SMALLEST = ['\\scriptsize', 0.7] as const
/** A picture is made to fit its column. */
const PICTURE = 16

const raw = (text: string): Element => ({ t: 'RawInline', c: ['latex', text] })
const block = (text: string): Element => ({ t: 'RawBlock', c: ['latex', text] })

/**
 * A document whose tables stay on the paper, whatever is in them. Left alone, LaTeX gives each column the room of its text,
 * and beside that very wide margins.
 */
export function withFittingTables(document: DocumentTree): DocumentTree {
  const single = mapLists(document, (list) =>
    list.map((element) =>
      element.t === 'Table' ? { t: 'Table', c: withoutInnerTables(element.c) } : element,
    ),
  )
  const isWide = findAll(single.blocks, 'Table').some(({ c }) => {
    const { words } = lengthsIn(c, PICTURE)
    return sum(words) > roomOf(words.length, LINE_LENGTH)
  })
  const line = isWide ? WIDE_LINE : LINE_LENGTH
  const { meta, ...rest } = mapLists(single, (list) =>
    list.flatMap((element) => (element.t === 'Table' ? fitting(element.c, line) : element)),
  )
  return { ...rest, meta: isWide ? { ...meta, geometry: { t: 'MetaString', c: 'margin=1in' } } : meta }
}

/** There a table cannot stand in another one. */
const withoutInnerTables = (table: TableContent): TableContent =>
  mapCells(table, (blocks) =>
    mapLists(blocks, (list) => list.flatMap((inner) => (inner.t === 'Table' ? linesOf(inner.c) : inner))),
  )

const roomOf = (columns: number, line: number): number => line - GAP * (columns - 1)

function fitting(table: TableContent, line: number): readonly Element[] {
  const { words, texts, isPlain } = lengthsIn(table, PICTURE)
  const room = roomOf(words.length, line)
  if (isPlain && sum(texts) <= room) return [{ t: 'Table', c: table }]

  const [size, scale] = SIZES.find(([, part]) => sum(words) <= room / part) ?? SMALLEST
  const wanted = sharedRoom(words, texts, room / scale)
  const shares = wanted.map((length) => length / sum(wanted))
  const broken = mapCells(withWidths(table, shares), (blocks, column) =>
    withBreaks(blocks, ((shares[column] ?? 0) * room) / scale),
  )
  const fit: Element = { t: 'Table', c: broken }
  return size ? [block(`\\begingroup${size}`), fit, block('\\endgroup')] : [fit]
}

/** Others break their lines anywhere, or join their letters. */
const WITH_HYPHENS = /^[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{Script=Common}\p{M}]+$/u

/** A text whose words can end with the line where they are longer than that. */
function withBreaks(blocks: readonly Element[], most: number): readonly Element[] {
  const length = Math.max(2, Math.floor(most / 3))
  const parts = (text: string) => text.match(new RegExp(`.{1,${length}}`, 'gsu')) ?? []
  const joined = (all: readonly Element[], sign: string) =>
    all.flatMap((part, index) => (index > 0 ? [raw(sign), part] : part))
  return mapLists(blocks, (list) =>
    list.flatMap((element): Element | readonly Element[] => {
      if (element.t === 'Str' && widthOf(element.c) > most && WITH_HYPHENS.test(element.c))
        return joined(
          parts(element.c).map((c) => ({ t: 'Str', c })),
          // A hyphen would be read as one of an address.
          /^[\p{L}\p{M}]+\P{L}?$/u.test(element.c) ? '\\-' : '\\allowbreak{}',
        )
      if (element.t !== 'Code' || 1.1 * element.c[1].length <= most) return element
      const [attributes, code] = element.c
      return joined(
        parts(code).map((part) => ({ t: 'Code', c: [attributes, part] })),
        '\\allowbreak{}',
      )
    }),
  )
}
