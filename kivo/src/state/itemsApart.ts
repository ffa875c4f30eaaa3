import { indentationWidth, TAB_STOP } from '../utils/indentation'
import { startOf } from './authorLayout'
import { fencesAround, itemsAround, type Line, linesOf } from './writtenLines'

/** A block further in than the text of its list begins below a blank line. */
const INNER_BLOCK = /\n[ \t>]*\n[ \t>]*(?: {4}|\t)/

/**
 * Some programs read the lines of a list down to the next blank one as a single block. An item right below a further block of
 * the item above would become a part of that, so it gets a blank line above it, unless the author's own texts do without.
 */
export function withItemsApart(text: string, authors: readonly string[]): string {
  const items = itemsTakenIn(text)
  if (items.length === 0 || authors.some((author) => itemsTakenIn(author).length > 0)) return text
  const rows = text.split('\n')
  for (const { row, text: line } of items.reverse()) rows.splice(row, 0, quoteMarksOf(line).trimEnd())
  return rows.join('\n')
}

/** The same for a text right above the item `below`, which is not returned. */
export function withItemApart(text: string, below: string, author: string): string {
  const apart = withItemsApart(`${text}\n${below}`, [`${author}\n${below}`])
  return apart.slice(0, -below.length - 1)
}

function itemsTakenIn(text: string): Line[] {
  if (!INNER_BLOCK.test(text)) return []
  const lines = linesOf(text)
  const [items, fences] = [itemsAround(lines), fencesAround(lines)]
  const depthOf = (index: number | undefined): number => (index === undefined ? 0 : 1 + depthOf(items[index]))
  /** The first line below a blank one. */
  let first = 0
  return lines.filter((line, index) => {
    const above = lines[first]
    const isTakenIn =
      above !== undefined &&
      line.above.length === 0 &&
      fences[index] === undefined &&
      isFurtherIn(above.text, line.text) &&
      // Where levels take fewer columns, these programs find none.
      indentOf(above.text, quoteMarksOf(line.text)) >= TAB_STOP * Math.max(1, depthOf(items[first]))
    if (isTakenIn || (line.above.length > 0 && fences[index] === undefined)) first = index
    return isTakenIn
  })
}

/** Whether a line stands further in than an item below it, or is a text or a quote right above that. */
function isFurtherIn(above: string, line: string): boolean {
  const quote = quoteMarksOf(line)
  if (!startOf(line).marker || !above.startsWith(quote)) return false
  const difference = indentOf(above, quote) - indentOf(line, quote)
  return difference > 0 || (difference === 0 && (!startOf(above).marker || quoteMarksOf(above) !== quote))
}

const quoteMarksOf = (line: string): string => /^(?:[ \t]*> ?)*/.exec(line)?.[0] ?? ''

/** The columns between the marks of a quote around a line and what that holds. */
const indentOf = (line: string, quote: string): number =>
  indentationWidth(/^[ \t]*/.exec(line.slice(quote.length))?.[0] ?? '')
