import type { Element, TableContent } from '#common/pandocTree'
import { mapCells } from './cells'
import { type DocumentTree, findAll, mapInside, mapLists } from './tree'

/** Usual letters in a line of the page, and in what a column leaves free. */
export const LINE_LENGTH = 64
const GAP = 1.7
/** Longer ones are broken where the column ends. */
const LONGEST_WORD = 20
/** Beside a text of many lines, a short one still gets its room. */
const LONGEST_TEXT = 2 * LINE_LENGTH
/** Of a picture only the file says how wide it is. */
const PICTURE = LINE_LENGTH / 2

/**
 * Tables whose columns share the line by what stands in them. Left alone, programs give all of them the same room, and cut
 * the words that are longer. Where `areFull`, also small tables take the whole line.
 */
export const withColumnWidths = (document: DocumentTree, areFull: boolean): DocumentTree =>
  mapLists(document, (list) =>
    list.map((element) => {
      if (element.t !== 'Table') return element
      // An inner one has the line of its cell, and nobody knows how long that is.
      const outer = mapInside(element, (inner) => inner.map((item) => sharing(item, true)))
      return sharing(outer, areFull)
    }),
  )

function sharing(element: Element, isFull: boolean): Element {
  if (element.t !== 'Table') return element
  const { words, texts, isPlain } = lengthsIn(element.c, PICTURE)
  const gaps = GAP * words.length
  const room = LINE_LENGTH - gaps
  const isSmall = isPlain && sum(texts) <= room
  const lengths = isSmall ? texts : sharedRoom(words, texts, room)
  const line = isSmall && !isFull ? LINE_LENGTH : sum(lengths) + gaps
  const widths = lengths.map((length) => (length + GAP) / line)
  return { t: 'Table', c: withWidths(element.c, widths) }
}

export const withWidths = (
  [attributes, caption, columns, ...rows]: TableContent,
  widths: readonly number[],
): TableContent => [
  attributes,
  caption,
  columns.map(([alignment], column) => [alignment, { t: 'ColWidth', c: widths[column] ?? 0 }] as const),
  ...rows,
]

/** How many letters each column gets when all have `room` for so many. */
export function sharedRoom(
  words: readonly number[],
  texts: readonly number[],
  room: number,
): readonly number[] {
  // What is left when each column has its longest word goes to those that have more to say.
  const left = Math.max(0, room - sum(words))
  const more = texts.map((length, column) => Math.max(0, length - (words[column] ?? 0)))
  return words.map((length, column) => length + (left * (more[column] ?? 0)) / Math.max(1, sum(more)))
}

/** What each column needs for its longest word, or for a picture, and for all text of a cell. */
export function lengthsIn(
  table: TableContent,
  picture: number,
): { words: number[]; texts: number[]; isPlain: boolean } {
  const words = table[2].map(() => 1)
  const texts = table[2].map(() => 1)
  let isPlain = true
  mapCells(table, (blocks, column) => {
    const lengths = wordsIn(blocks)
    const pictures = picture * findAll(blocks, 'Image').length
    const word = Math.max(Math.min(Math.max(...lengths), LONGEST_WORD), Math.min(pictures, picture))
    words[column] = Math.max(words[column] ?? 0, word)
    texts[column] = Math.max(texts[column] ?? 0, Math.min(sum(lengths) + pictures, LONGEST_TEXT))
    const isLine = blocks.length === 0 || (blocks.length === 1 && blocks[0]?.t === 'Plain')
    isPlain &&= isLine && pictures === 0
    return blocks
  })
  return { words, texts, isPlain }
}

export const sum = (lengths: readonly number[]): number =>
  lengths.reduce((total, length) => total + length, 0)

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
      else if (element.t === 'Space' || element.t === 'LineBreak') lengths.push(1)
    }
    return list
  })
  return lengths
}

/** What letters take in most fonts, beside an ordinary small one. */
const WIDTHS: readonly (readonly [letters: RegExp, more: number])[] = [
  [/[fijlrstI.,:;!|]/g, -0.25],
  [/[A-HJ-LN-VX-Zw&]/g, 0.4],
  [/[MWm@%]/g, 0.9],
  [/[\u2e80-\uffff]/g, 1],
]

export const widthOf = (text: string): number =>
  WIDTHS.reduce((width, [letters, more]) => width + more * (text.match(letters)?.length ?? 0), text.length)
