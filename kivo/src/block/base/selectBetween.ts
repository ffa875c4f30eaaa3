import type { SelectionEndpoint } from '../../engine'
import { createTextSelectionState } from '../../selection/state'

/** A place in a text. */
export type Place = Pick<SelectionEndpoint, 'block' | 'offset'>

/** Selects from one place to the other; around a selection in one text, its syntax is shown. */
export function selectBetween(anchor: Place, focus: Place): void {
  const { block } = anchor
  if (block === focus.block) block.setCursor(anchor.offset, focus.offset, true)
  else block.kivo.editor.selection.setSelection(createTextSelectionState(anchor, focus))
}
