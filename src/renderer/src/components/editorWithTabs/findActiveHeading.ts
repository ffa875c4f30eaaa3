import { countBefore } from '@quirelle/primitives'

/** The line below the upper edge of a view that decides the active heading while it scrolls, in pixels. */
export const SCROLL_PROBE = 80

/**
 * The last heading that stands at or above `line`. `topOf` returns null for one that is hidden, and is called only for
 * the few that the binary search visits.
 */
export function findActiveHeadingSlug<Heading extends { readonly slug: string }>(
  headings: readonly Heading[],
  topOf: (heading: Heading, index: number) => number | null,
  line: number,
): string | null {
  const topAt = (index: number) => (headings[index] ? topOf(headings[index], index) : null)
  /** A hidden heading is where the one above it is. */
  const isAbove = (index: number) => {
    let top = topAt(index)
    for (let above = index - 1; top === null && above >= 0; above -= 1) top = topAt(above)
    return top === null || top <= line
  }
  let active = countBefore(headings, (_, index) => isAbove(index)) - 1
  while (active >= 0 && topAt(active) === null) active -= 1
  return headings[active]?.slug ?? null
}
