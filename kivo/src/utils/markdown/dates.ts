import { isMonth } from '../months'
import type { BlockToken, ListItemToken, ListToken, ParagraphToken } from './tokens'

// Many languages write a full stop behind a day and a year, as Markdown does behind the number of an item: "12. Mai". Its readers
// count such lines, which would change all dates of a diary but the first.

/** From here on, the number at the start of a line is a year. */
export const FIRST_YEAR = 1000
const LAST_YEAR = 2999

/** The texts of a diary or a chronicle, which has been read as a list; null for any other list. */
export function datesAsText(list: ListToken & Pick<BlockToken, 'charsToEnd'>): BlockToken[] | null {
  const { items, raw, charsToEnd } = list
  if (items.some(({ orderMarker = '' }) => !/^\d+\.$/.test(orderMarker)) || !hasDates(items)) return null
  const tokens: BlockToken[] = []
  let end = 0
  for (const item of items) {
    const start = raw.indexOf(item.raw, end)
    const isBelowBlank = /\n[ \t>]*\n/.test(raw.slice(end, start))
    const [first, ...others] = textsOf(item)
    end = start + item.raw.length
    const above = tokens.at(-1)
    if (above && isParagraph(above) && isParagraph(first) && !isBelowBlank) {
      above.text += `\n${first.text}`
      above.raw += `\n${first.raw}`
    } else {
      if (charsToEnd !== undefined && (isBelowBlank || !above)) first.charsToEnd = charsToEnd - start
      tokens.push(first)
    }
    tokens.push(...others)
  }
  return tokens
}

function hasDates(items: readonly ListItemToken[]): boolean {
  const numbers = items.map(numberOf)
  const [start = 0] = numbers
  if (numbers.every((number) => number >= FIRST_YEAR && number <= LAST_YEAR)) return true
  // "1. January", "2. February" counts the months.
  if (items.length > 1 && items.every((item) => isMonth(wordOf(item), numberOf(item)))) return false
  const isCounted = numbers.every((number, index) => number === start + index || number === 1)
  return isCounted ? items.every(isDay) : items.some(isDay)
}

const numberOf = ({ orderMarker = '' }: ListItemToken): number => Number.parseInt(orderMarker, 10)

/** A month stands behind the number, by its name or by a number of its own: "12. 6." But "1. 1." begins a list in a list. */
function isDay(item: ListItemToken): boolean {
  const [first] = item.tokens
  if (first?.type !== 'list') return isMonth(wordOf(item))
  const [month, other] = first.items
  const [day, number] = [numberOf(item), month && first.ordered ? numberOf(month) : 0]
  return !other && day <= 31 && number <= 12 && day * number > 1
}

function wordOf({ tokens: [first] }: ListItemToken): string {
  return first && isParagraph(first) ? (/^\S*/.exec(first.text)?.[0] ?? '') : ''
}

const isParagraph = (token: BlockToken): token is BlockToken & ParagraphToken =>
  token.type === 'paragraph' || token.type === 'text'

/** What an item holds, with its number before the first words. */
function textsOf({ orderMarker = '', tokens, raw }: ListItemToken): [BlockToken, ...BlockToken[]] {
  const [first, ...others] = tokens
  const [month] = first?.type === 'list' && first.ordered ? first.items : []
  const [words, ...below] = month ? textsOf(month) : first ? [first] : []
  if (words && isParagraph(words)) {
    const text = `${orderMarker} ${words.text}`
    return [{ type: 'paragraph', raw: text, text }, ...below, ...others]
  }
  return [{ type: 'paragraph', raw, text: orderMarker }, ...tokens]
}
