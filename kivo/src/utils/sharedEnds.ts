type List = readonly unknown[]

interface SharedEnds {
  /** How many items two lists share at their start. */
  readonly start: number
  /** How many of the others they share at their end. */
  readonly tail: number
}

/** Shorter lists are compared faster than remembered. */
const LONG = 100

/** The long lists that were compared last: whoever follows an edit compares the same ones. Nobody changes them. */
let last: (SharedEnds & { readonly before: List; readonly after: List }) | undefined

export function sharedEnds(before: List, after: List): SharedEnds {
  if (last?.before === before && last.after === after) return last
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start++
  let tail = 0
  while (tail < shorter - start && before[before.length - 1 - tail] === after[after.length - 1 - tail]) tail++
  if (shorter < LONG) return { start, tail }
  last = { before, after, start, tail }
  return last
}
