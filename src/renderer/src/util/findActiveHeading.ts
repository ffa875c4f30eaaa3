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
  let active = -1
  let [low, high] = [0, headings.length - 1]
  while (low <= high) {
    const middle = (low + high) >> 1
    let probe = middle
    let top = topAt(probe)
    while (top === null && probe > low) top = topAt(--probe)
    if (top !== null && top > line) {
      high = probe - 1
    } else {
      if (top !== null) active = probe
      low = middle + 1
    }
  }
  return headings[active]?.slug ?? null
}
