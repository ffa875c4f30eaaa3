/** How many items two lists share at their start, and how many of the others at their end. */
export function sharedEnds(
  before: readonly unknown[],
  after: readonly unknown[],
): { readonly start: number; readonly tail: number } {
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start++
  let tail = 0
  while (tail < shorter - start && before[before.length - 1 - tail] === after[after.length - 1 - tail]) tail++
  return { start, tail }
}
