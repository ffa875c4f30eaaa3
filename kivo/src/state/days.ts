import { isMonth } from '../utils/months'
import { type BlockState, childrenOf, type OrderListMeta } from './blockState'

/** Whether the number of an item is a word, since a month follows, as in "12. Mai". */
export function isDay(item: BlockState): boolean {
  const [first] = childrenOf(item)
  const [word] = (first?.name === 'paragraph' && /^\S+/.exec(first.text)) || []
  return word !== undefined && isMonth(word)
}

/** From here on, the number at the start of a line is a year. */
export const FIRST_YEAR = 1000

/** The marker with which an item of a list has been read, if it is a day, or a year of a chronicle. */
export function dateMarkerOf(item: BlockState, { start }: OrderListMeta): string | undefined {
  const marker = 'meta' in item && item.meta && 'orderMarker' in item.meta ? item.meta.orderMarker : undefined
  return marker && (start >= FIRST_YEAR || isDay(item)) ? marker : undefined
}
