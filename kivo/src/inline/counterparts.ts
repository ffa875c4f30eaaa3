/**
 * For each item of the wanted list, the one of the shown list that it can take over. The lists are compared from both ends;
 * what differs between is taken for new.
 */
export function findCounterparts<Item>(
  shown: readonly Item[],
  wanted: readonly Item[],
  isSame: (shown: Item, wanted: Item) => boolean,
): (Item | undefined)[] {
  const counterparts = new Array<Item | undefined>(wanted.length)
  const match = (shownIndex: number, wantedIndex: number): boolean => {
    const [old, next] = [shown[shownIndex], wanted[wantedIndex]]
    if (old === undefined || next === undefined || !isSame(old, next)) return false
    counterparts[wantedIndex] = old
    return true
  }
  let start = 0
  while (match(start, start)) start++
  let [shownEnd, wantedEnd] = [shown.length - 1, wanted.length - 1]
  while (shownEnd >= start && wantedEnd >= start && match(shownEnd, wantedEnd)) {
    shownEnd--
    wantedEnd--
  }
  return counterparts
}
