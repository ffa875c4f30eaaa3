import { commonEnd, commonStart } from './textDiff'

/** A stretch of this length is seldom in a text by chance, one of the shorter length seldom near its place. */
const LONG_STRETCH = 24
const SHORT_STRETCH = 6
/** Where a stretch occurs again and again, this many places are compared, each by this much of what is around it. */
const PLACES = 1000
const SURROUNDINGS = 10_000

export interface FoundPlace {
  readonly offset: number
  /** What is still next to the place. With neither, this is only near it. */
  readonly neighbour: 'before' | 'after' | null
}

/**
 * Finds a place again in another text: the one between `before` and `after`, parts of which may have changed, moved or gone.
 * When they are no longer next to each other, the place stays behind `before` or, without `isBehind`, ahead of `after`.
 */
export function findAgain(
  before: string,
  after: string,
  text: string,
  isBehind: boolean,
  stretch = LONG_STRETCH,
): FoundPlace {
  const lengthBefore = Math.min(before.length, Math.max(stretch / 2, stretch - after.length))
  const found =
    mostAlike(before, after, text, lengthBefore, stretch - lengthBefore) ??
    mostAlike(before, after, text, isBehind ? stretch : 0, isBehind ? 0 : stretch)
  if (found !== null) return { offset: found, neighbour: isBehind ? 'before' : 'after' }

  const isLast = stretch === SHORT_STRETCH
  const above = nearestKept(before.length, 0, (gone) => {
    const rest = before.slice(0, before.length - gone)
    return isLast || rest.length >= stretch ? mostAlike(rest, '', text, stretch, 0) : null
  })
  const below = nearestKept(after.length, text.length, (gone) => {
    const rest = after.slice(gone)
    return isLast || rest.length >= stretch ? mostAlike('', rest, text, 0, stretch) : null
  })
  const neighbour = above.gone === 0 ? 'before' : below.gone === 0 ? 'after' : null
  const isNearerAbove = above.gone <= below.gone
  if (above.offset >= below.offset) return { offset: isNearerAbove ? above.offset : below.offset, neighbour }
  // Between what is left on both sides stands something else.
  const changed = text.slice(above.offset, below.offset)
  if (!isLast) {
    const gone = [before.slice(before.length - above.gone), after.slice(0, below.gone)] as const
    const inChanged = findAgain(...gone, changed, isBehind, stretch / 2)
    return { ...inChanged, offset: above.offset + inChanged.offset }
  }
  const near = isNearerAbove ? above.gone : changed.length - below.gone
  return { offset: above.offset + Math.max(0, Math.min(near, changed.length)), neighbour }
}

/**
 * The place in `text` with the last letters of `before` ahead of it and the first of `after` behind it; of several, the one
 * that has most in common with both. Fewer letters than asked for count only as far from the text's start or end as before.
 */
function mostAlike(
  before: string,
  after: string,
  text: string,
  lengthBefore: number,
  lengthAfter: number,
): number | null {
  const start = before.slice(Math.max(0, before.length - lengthBefore))
  const stretch = start + after.slice(0, lengthAfter)
  const places = [before.length, text.length - after.length].filter(
    (place) => place >= start.length && text.startsWith(stretch, place - start.length),
  )
  if (stretch.length === lengthBefore + lengthAfter)
    for (
      let at = text.indexOf(stretch);
      at >= 0 && places.length < PLACES;
      at = text.indexOf(stretch, at + 1)
    )
      places.push(at + start.length)

  let best: { readonly place: number; readonly common: number } | null = null
  for (const place of places) {
    const [ahead, behind] = [text.slice(0, place), text.slice(place)]
    const common =
      commonEnd(before, ahead, Math.min(before.length, ahead.length, SURROUNDINGS)) +
      commonStart(after, behind, Math.min(after.length, behind.length, SURROUNDINGS))
    if (!best || common > best.common) best = { place, common }
  }
  return best?.place ?? null
}

/** How much has to go until what is left is found, and where that is. When all has to go, it is at `edge`. */
function nearestKept(
  length: number,
  edge: number,
  find: (gone: number) => number | null,
): { gone: number; offset: number } {
  const findRest = (gone: number): number | null => (gone < length ? find(gone) : edge)
  let [tooFew, gone] = [-1, 0]
  let offset = findRest(gone)
  while (offset === null) {
    tooFew = gone
    gone = Math.min(Math.max(1, 2 * gone), length)
    offset = findRest(gone)
  }
  while (gone - tooFew > 1) {
    const middle = Math.floor((tooFew + gone) / 2)
    const found = findRest(middle)
    if (found === null) tooFew = middle
    else [gone, offset] = [middle, found]
  }
  return { gone, offset }
}
