/**
 * How many items of a sorted list come before some place. `isBefore` decides that for one item, and is asked about a few of
 * them only.
 */
export function countBefore<Item>(
  items: ArrayLike<Item>,
  isBefore: (item: Item, index: number) => boolean,
): number {
  let low = 0
  let high = items.length
  while (low < high) {
    const middle = (low + high) >>> 1
    const item = items[middle]
    if (item !== undefined && isBefore(item, middle)) low = middle + 1
    else high = middle
  }
  return low
}
