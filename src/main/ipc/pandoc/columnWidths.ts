import type { Element, TableContent } from '#common/pandocTree'
import { withoutSpans } from './olderTree'
import { type DocumentTree, findAll, mapLists, plainText } from './tree'

/** Characters that a line of a page holds, and those that a column leaves free. */
const LINE_LENGTH = 80
const GAP = 4
/** Of a longer word, such as an address, a part may go to the next line. */
const LONGEST_WORD = 16
/** Of a picture only the file says how wide it is. */
const PICTURE = LINE_LENGTH / 2
/** Beside a text of many lines, a short one still gets its room. */
const LONGEST_TEXT = 2 * LINE_LENGTH

/** Tables whose columns share the line by what stands in them. Left alone, Writer gives all of them the same room. */
export const withColumnWidths = (document: DocumentTree): DocumentTree =>
  mapLists(document, (list) =>
    list.map((element): Element => {
      if (element.t !== 'Table') return element
      const [attributes, caption, columns, ...rows] = element.c
      const widths = sharesOfLine(element.c)
      const shared = columns.map(
        ([alignment], column) => [alignment, { t: 'ColWidth', c: widths[column] ?? 0 }] as const,
      )
      return { t: 'Table', c: [attributes, caption, shared, ...rows] }
    }),
  )

function sharesOfLine([, , columns, [, head], bodies]: TableContent): number[] {
  const words = columns.map(() => GAP)
  const texts = columns.map(() => GAP)
  for (const section of [head, ...bodies.map(([, , , rows]) => rows)])
    for (const row of withoutSpans(section, columns.length))
      for (const [column, cell] of row.entries()) {
        const text = plainText(cell)
        const longest = text.split(/\s/).reduce((most, { length }) => Math.max(most, length), 0)
        const word = findAll(cell, 'Image').length > 0 ? PICTURE : Math.min(longest, LONGEST_WORD)
        words[column] = Math.max(words[column] ?? 0, word + GAP)
        texts[column] = Math.max(texts[column] ?? 0, Math.min(text.length, LONGEST_TEXT) + GAP)
      }
  const sum = (lengths: readonly number[]) => lengths.reduce((total, length) => total + length, 0)
  // What is left when each column has its longest word goes to those that have more to say.
  const left = Math.max(0, LINE_LENGTH - sum(words))
  const more = texts.map((length, column) => Math.max(0, length - (words[column] ?? 0)))
  const wanted = words.map((length, column) => length + (left * (more[column] ?? 0)) / Math.max(1, sum(more)))
  const all = sum(wanted)
  return wanted.map((length) => length / all)
}
