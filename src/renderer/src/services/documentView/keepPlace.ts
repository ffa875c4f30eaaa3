import { groupsInWindow, type Kivo } from 'kivo'
import type { BlockPlace } from '#common/applicationState/records'
import { holdPlace } from './caret'

/**
 * Keeps the first block in view where it stands while `rebuild` makes all blocks anew. The scroll position alone would
 * not do: the heights of the new blocks above the view are guesses.
 */
export function keepPlace(engine: Kivo, rebuild: () => void): void {
  const place = topBlockOf(engine)
  const record = place && engine.editor.shownState[place.index]
  rebuild()
  if (!place) return
  // Another syntax may read the text above as more blocks, or fewer.
  const moved = record ? engine.editor.shownState.indexOf(record) : -1
  returnToBlock(engine, moved < 0 ? place : { ...place, index: moved })
}

/** The first block that begins in the view, or the one that fills it. Null at the start of the document. */
export function topBlockOf({ domNode: container, editor: { scrollPage } }: Kivo): BlockPlace | null {
  if (!scrollPage || container.scrollTop === 0) return null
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
