import { isMonth } from '../months'
import type { BlockToken, ListItemToken, ListToken, ParagraphToken } from './tokens'

// Many languages write a full stop behind a day and a year, as Markdown does behind the number of an item: "12. Mai". Its readers
// count such lines, which would change all dates of a diary but the first.

/** From here on, the number at the start of a line is a year. */
export const FIRST_YEAR = 1000
const LAST_YEAR = 2999

type TopToken = BlockToken & Pick<BlockToken, 'charsToEnd'>

/** What a diary or a chronicle holds that has been read as a list; null for any other list. */
export function datesAsText({ charsToEnd, ...list }: TopToken & ListToken): BlockToken[] | null {
  const { raw } = list
  const isPlain = list.items.every(({ orderMarker = '' }) => /^\d+\.$/.test(orderMarker))
  if (!isPlain || !hasDates(list.items)) return null
  const tokens: TopToken[] = []
  let end = 0
  for (const { items, isList } of partsOf(list.items)) {
    const [item] = items
    if (!item) continue
    const start = raw.indexOf(item.raw, end)
    const isBelowBlank = hasGap(raw.slice(end, start))
    end = items.reduce((place, next) => raw.indexOf(next.raw, place) + next.raw.length, start)
    const source = raw.slice(start, end)
    const [first, ...others]: TopToken[] = isList
      ? [{ ...list, start: numberOf(item), loose: hasGap(source), raw: source, items }]
      : textsOf(item)
    const above = tokens.at(-1)
    if (first && above && isParagraph(above) && isParagraph(first) && !isBelowBlank) {
      above.text += `\n${first.text}`
      above.raw += `\n${first.raw}`
    } else if (first) {
      if (charsToEnd !== undefined && (isBelowBlank || !above)) first.charsToEnd = charsToEnd - start
      tokens.push(first)
    }
    tokens.push(...others)
  }
  return tokens
}

const hasGap = (source: string): boolean => /\n[ \t>]*\n/.test(source)

interface Part {
  readonly items: ListItemToken[]
  readonly isList: boolean
}

/** The texts, and the lists above, between and below them, such as "1. milk", "2. bread". */
function partsOf(items: readonly ListItemToken[]): Part[] {
  const parts: Part[] = []
  for (const item of items) {
    const { isList = false, items: above = [] } = parts.at(-1) ?? {}
    const [number, last] = [numberOf(item), above.at(-1)]
    const isNext = last && (number === numberOf(last) + 1 || (number === 1 && numberOf(last) === 1))
    if (isList && isNext && !isDate(item)) above.push(item)
    else parts.push({ items: [item], isList: !isDate(item) && (number === 1 || parts.length === 0) })
  }
  return parts
}

function hasDates(items: readonly ListItemToken[]): boolean {
  // "1. January", "2. February" counts the months.
  if (items.length > 1 && items.every((item) => isMonth(wordOf(item), numberOf(item)))) return false
  const numbers = items.map(numberOf)
  const isNext = numbers.every((number, index) => number === (numbers[0] ?? 0) + index)
  const isCounted = isNext || numbers.every((number) => number === 1)
  return isCounted ? items.every(isDate) : items.some(isDate)
}

const isDate = (item: ListItemToken): boolean =>
  (numberOf(item) >= FIRST_YEAR && numberOf(item) <= LAST_YEAR) || isDay(item)

const numberOf = ({ orderMarker = '' }: ListItemToken): number => Number.parseInt(orderMarker, 10)

/**
 * A month stands behind the number, by its name or by a number of its own: "12. 6." But "1. 1." begins a list in a list, and the
 * first of "1. 3. Mai" is the number of an item.
 */
function isDay(item: ListItemToken): boolean {
  const [first] = item.tokens
  if (first?.type !== 'list') return isMonth(wordOf(item))
  const [month, other] = first.items
  const [day, number] = [numberOf(item), month && first.ordered ? numberOf(month) : 0]
  return !other && day <= 31 && number <= 12 && day * number > 1 && !isMonth(month ? wordOf(month) : '')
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
