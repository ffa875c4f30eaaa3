import { isMonth } from '../utils/months'
import { type BlockState, childrenOf, type OrderListMeta } from './blockState'

/**
 * Whether the number of an item is a word, since a month follows, as in "12. Mai". In figures, as in "12. 6.", that is read as a list
 * with one item, below which others may have come. With `month`, only that one counts.
 */
export function isDay(item: BlockState, month?: number): boolean {
  const [first] = childrenOf(item)
  if (first?.name === 'order-list')
    return first.children.every((inner, index) => (orderMarkerOf(inner) !== undefined) === (index === 0))
  const [word] = (first?.name === 'paragraph' && /^\S+/.exec(first.text)) || []
  return word !== undefined && isMonth(word, month)
}

/** From here on, the number at the start of a line is a year. */
export const FIRST_YEAR = 1000

/** The marker with which an item has been read; undefined for a new one. */
export const orderMarkerOf = (item: BlockState): string | undefined =>
  'meta' in item && item.meta && 'orderMarker' in item.meta ? item.meta.orderMarker : undefined

/** Whether an item has been read with a day, or with a year of a chronicle. */
export const isDate = (item: BlockState, { start }: OrderListMeta): boolean =>
  orderMarkerOf(item) !== undefined && (start >= FIRST_YEAR || isDay(item))
