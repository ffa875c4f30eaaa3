import type { Element, TableContent } from '#common/pandocTree'
import { mapCells } from './cells'
import { linesOf } from './tablesApart'
import { type DocumentTree, findAll, mapLists } from './tree'

/** Usual letters in a line of the page, in one with narrow margins, and in what is free between two columns. */
const LINE_LENGTH = 64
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
/** Longer ones are broken where the column ends. */
const LONGEST_WORD = 20
/** Of a picture only the file says how wide it is; it is made to fit the column. */
const PICTURE = 16
/** Beside a text of many lines, a short one still gets its room. */
const LONGEST_TEXT = 2 * LINE_LENGTH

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
    const { words } = lengthsIn(c)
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

/** What each column needs for its longest word, and for all text of a cell. */
function lengthsIn(table: TableContent): { words: number[]; texts: number[]; isPlain: boolean } {
  const words = table[2].map(() => 1)
  const texts = table[2].map(() => 1)
  let isPlain = true
  mapCells(table, (blocks, column) => {
    const lengths = wordsIn(blocks)
    words[column] = Math.max(words[column] ?? 0, Math.min(Math.max(...lengths), LONGEST_WORD))
    texts[column] = Math.max(texts[column] ?? 0, Math.min(sum(lengths), LONGEST_TEXT))
    const isLine = blocks.length === 0 || (blocks.length === 1 && blocks[0]?.t === 'Plain')
    isPlain &&= isLine && findAll(blocks, 'Image').length === 0
    return blocks
  })
  return { words, texts, isPlain }
}

const roomOf = (columns: number, line: number): number => line - GAP * (columns - 1)

function fitting(table: TableContent, line: number): readonly Element[] {
  const [attributes, caption, columns, ...rows] = table
  const { words, texts, isPlain } = lengthsIn(table)
  const room = roomOf(columns.length, line)
  if (isPlain && sum(texts) <= room) return [{ t: 'Table', c: table }]

  const [size, scale] = SIZES.find(([, part]) => sum(words) <= room / part) ?? SMALLEST
  // What is left when each column has its longest word goes to those that have more to say.
  const left = Math.max(0, room / scale - sum(words))
  const more = texts.map((length, column) => Math.max(0, length - (words[column] ?? 0)))
  const wanted = words.map((length, column) => length + (left * (more[column] ?? 0)) / Math.max(1, sum(more)))
  const shares = wanted.map((length) => length / sum(wanted))
  const shared = columns.map(
    ([alignment], column) => [alignment, { t: 'ColWidth', c: shares[column] ?? 0 }] as const,
  )
  const broken = mapCells([attributes, caption, shared, ...rows], (blocks, column) =>
    withBreaks(blocks, ((shares[column] ?? 0) * room) / scale),
  )
  const fit: Element = { t: 'Table', c: broken }
  return size ? [block(`\\begingroup${size}`), fit, block('\\endgroup')] : [fit]
}

const sum = (lengths: readonly number[]): number => lengths.reduce((total, length) => total + length, 0)

/** The lengths of all words, each with the blank behind it. */
function wordsIn(blocks: readonly Element[]): number[] {
  const lengths = [0]
  const add = (length: number) => lengths.splice(-1, 1, (lengths.at(-1) ?? 0) + length)
  mapLists(blocks, (list) => {
    for (const element of list) {
      if (element.t === 'Str') add(widthOf(element.c))
      else if (element.t === 'Code' || element.t === 'CodeBlock') add(1.1 * element.c[1].length)
      // Its commands are signs.
      else if (element.t === 'Math') add(widthOf(element.c[1].replace(/\\[a-z]+|[{}_^&\s]/gi, '')))
      else if (element.t === 'Image') add(PICTURE)
      else if (element.t === 'Space' || element.t === 'LineBreak') lengths.push(1)
    }
    return list
  })
  return lengths
}

/** Letters are counted by about what they take. */
const widthOf = (text: string): number =>
  text.length + 0.5 * (text.match(/[A-Zmw@%&]/g)?.length ?? 0) + (text.match(/[\u2e80-\uffff]/g)?.length ?? 0)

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
