import { type Kivo, placeOf, pointAt, startOf, stepsOf } from 'kivo'
import type { TextPlace } from '#common/applicationState/records'
import { caretPlace, holdCaret } from './caret'
import { placeAt, returnToBlock, stepsTo, topBlockOf } from './keepPlace'

/** By so many characters on each side, a text is found in the other view. */
export const REACH = 1000

/**
 * What stands where in a view, so that the other one shows the same: the caret or, when somebody reads elsewhere, the text at
 * the upper edge. Null at the start of the document. Heights are in pixels below that edge.
 */
export type ShownPlace =
  { readonly caretPx: number } | { readonly top: TextPlace; readonly topPx: number } | null

export function shownPlaceOf(engine: Kivo): ShownPlace {
  const { domNode: container, editor } = engine
  const caretPx = caretPlace(container)
  if (caretPx !== null && caretPx >= 0 && caretPx < container.clientHeight) return { caretPx }
  const block = topBlockOf(engine)
  const start = block && startOf(editor.shownState, stepsTo(block))
  if (!start) return null
  const offset = block.within && 'offset' in block.within ? block.within.offset : 0
  const top = placeOf(editor.shownState, { ...start, offset }, REACH)
  return top && { top, topPx: block.topPx }
}

export function showPlace(engine: Kivo, place: ShownPlace): void {
  const { domNode: container, editor } = engine
  if (!place) {
    container.scrollTop = 0
  } else if ('caretPx' in place) {
    void holdCaret(container, place.caretPx, editor.scrollPage?.domNode)
  } else {
    const point = pointAt(editor.committedState, place.top, true)
    if (!point) return
    const { path, offset } = point
    returnToBlock(
      engine,
      placeAt(stepsOf(path), { ...(offset && { within: { offset } }), topPx: place.topPx }),
    )
  }
}
