import { blockInView, followBlock, type Kivo, placeWithin, stepsOf, topOfPlace } from 'kivo'
import type { BlockPlace } from '#common/applicationState/records'
import { holdPlace } from './caret'

/** A line that the upper edge of the view cuts through is seen from so many pixels on. */
const EDGE = 10

/**
 * Keeps the first block in view where it stands while the document is drawn anew or gets another text. The scroll position
 * alone would not do: the heights of the new blocks above the view are guesses.
 */
export function keepPlace(engine: Kivo, change: () => void): void {
  const place = firstInView(engine)
  const before = engine.editor.shownState
  change()
  if (!place) return
  const steps = followBlock(stepsTo(place), before, engine.editor.shownState)
  // At the start of the document, it stays there as long as nothing has come in above.
  const isAtStart = !place.within && ![...steps, ...stepsTo(place)].some(Boolean)
  if (!isAtStart) returnToBlock(engine, placeAt(steps, place))
}

/** The steps that lead to the block, from child to child. */
export const stepsTo = ({ index, inside = [] }: BlockPlace): number[] => [index, ...inside]

/** The same place in the view, for a block that stands elsewhere in the document. */
export function placeAt(
  [index = 0, ...inside]: readonly number[],
  { within, topPx }: Pick<BlockPlace, 'within' | 'topPx'>,
): BlockPlace {
  return { index, ...(inside.length > 0 && { inside }), ...(within && { within }), topPx }
}

/** The first block that begins in the view, or the one that fills it. Null at the start of the document. */
export function topBlockOf(engine: Kivo): BlockPlace | null {
  return engine.domNode.scrollTop === 0 ? null : firstInView(engine)
}

function firstInView({ domNode: container, editor: { scrollPage } }: Kivo): BlockPlace | null {
  const view = container.getBoundingClientRect()
  const steps = stepsOf((scrollPage && blockInView(scrollPage.domNode, view))?.path ?? [])
  const block = scrollPage?.queryBlock(steps)?.domNode
  if (steps.length === 0 || !block) return null
  const { top } = block.getBoundingClientRect()
  // The heights between the start of a long block and the view will be guesses.
  const within = top < view.top ? placeWithin(block, view.top + EDGE) : null
  const place = (within && topOfPlace(block, within)) ?? top
  return placeAt(steps, { ...(within && { within }), topPx: Math.round(place - view.top) })
}

export function returnToBlock({ domNode: container, editor: { scrollPage } }: Kivo, place: BlockPlace): void {
  const { within, topPx } = place
  const block = scrollPage?.queryBlock(stepsTo(place))?.domNode
  if (!block) return
  const currentPlace = () => {
    if (!block.checkVisibility()) return null
    const top = (within && topOfPlace(block, within)) ?? block.getBoundingClientRect().top
    return top - container.getBoundingClientRect().top
  }
  void holdPlace(container, topPx, currentPlace, scrollPage?.domNode)
}

/** Who scrolls down to the end of a long document gets there, though the last heights are known only then. */
export function keepAtEnd(container: HTMLElement): void {
  let last = container.scrollTop
  const follow = () => {
    const { scrollTop, scrollHeight, clientHeight } = container
    const isAtEnd = scrollTop > last && scrollTop + clientHeight >= scrollHeight - 1
    last = scrollTop
    if (isAtEnd) void holdPlace(container, clientHeight, () => container.scrollHeight - container.scrollTop)
  }
  container.addEventListener('scroll', follow, { passive: true })
}
