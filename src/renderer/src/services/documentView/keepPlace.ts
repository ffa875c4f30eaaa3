import { followBlock, groupsInWindow, type Kivo } from 'kivo'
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
  const index = followBlock(place.index, before, engine.editor.shownState)
  // At the start of the document, it stays there as long as nothing has come in above.
  if (index > 0 || place.index > 0) returnToBlock(engine, { ...place, index })
}

/** The first block that begins in the view, or the one that fills it. Null at the start of the document. */
export function topBlockOf(engine: Kivo): BlockPlace | null {
  return engine.domNode.scrollTop === 0 ? null : firstInView(engine)
}

function firstInView({ domNode: container, editor: { scrollPage } }: Kivo): BlockPlace | null {
  if (!scrollPage) return null
  const view = container.getBoundingClientRect()
  const inView = groupsInWindow(scrollPage.domNode)
    .flatMap((group) => [...group.children])
    .map((element) => ({ element, box: element.getBoundingClientRect() }))
    .filter(({ box }) => box.bottom > view.top && box.top < view.bottom)
  const first = inView.find(({ box }) => box.top >= view.top) ?? inView[0]
  if (!first) return null
  return { index: scrollPage.offsetOfElement(first.element), topPx: Math.round(first.box.top - view.top) }
}

export function returnToBlock(
  { domNode: container, editor: { scrollPage } }: Kivo,
  { index, topPx }: BlockPlace,
): void {
  const block = scrollPage?.find(index)?.domNode
  if (!block) return
  const place = () =>
    block.checkVisibility() ? block.getBoundingClientRect().top - container.getBoundingClientRect().top : null
  void holdPlace(container, topPx, place, scrollPage?.domNode)
}
