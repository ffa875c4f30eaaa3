import { blockInView, followBlock, type Kivo, stepsOf } from 'kivo'
import type { BlockPlace } from '#common/applicationState/records'
import { holdPlace } from './caret'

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
  if (steps.some(Boolean) || stepsTo(place).some(Boolean)) returnToBlock(engine, placeAt(steps, place.topPx))
}

/** The steps that lead to the block, from child to child. */
export const stepsTo = ({ index, inside = [] }: BlockPlace): number[] => [index, ...inside]

export function placeAt([index = 0, ...inside]: readonly number[], topPx: number): BlockPlace {
  return { index, ...(inside.length > 0 && { inside }), topPx }
}

/** The first block that begins in the view, or the one that fills it. Null at the start of the document. */
export function topBlockOf(engine: Kivo): BlockPlace | null {
  return engine.domNode.scrollTop === 0 ? null : firstInView(engine)
}

function firstInView({ domNode: container, editor: { scrollPage } }: Kivo): BlockPlace | null {
  const view = container.getBoundingClientRect()
  const steps = stepsOf((scrollPage && blockInView(scrollPage.domNode, view))?.path ?? [])
  const top = scrollPage?.queryBlock(steps)?.domNode.getBoundingClientRect().top
  return steps.length > 0 && top !== undefined ? placeAt(steps, Math.round(top - view.top)) : null
}

export function returnToBlock({ domNode: container, editor: { scrollPage } }: Kivo, place: BlockPlace): void {
  const block = scrollPage?.queryBlock(stepsTo(place))?.domNode
  if (!block) return
  const currentPlace = () =>
    block.checkVisibility() ? block.getBoundingClientRect().top - container.getBoundingClientRect().top : null
  void holdPlace(container, place.topPx, currentPlace, scrollPage?.domNode)
}
