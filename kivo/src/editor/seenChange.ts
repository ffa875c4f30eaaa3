import type { JSONOp } from 'ot-json1'
import type { Engine } from '../engine'
import type { SelectionState } from '../selection/types'
import { findScrollContainer } from '../utils/dom'

/**
 * Whether a change concerns a top-level block that is in view, and none with the caret, before or after it. What a tool has
 * changed can be undone where it is seen, wherever the caret is.
 */
export function isSeenElsewhere(
  { domNode, editor }: Engine,
  operation: JSONOp,
  selection: SelectionState | null,
): boolean {
  const places = (Array.isArray(operation?.[0]) ? operation : [operation]).map((part) =>
    Array.isArray(part) ? part[0] : null,
  )
  const carets = [editor.selection.getSelectionState(), selection]
  if (selection?.kind !== 'text' || carets.some((caret) => places.includes(topBlockOf(caret)))) return false
  const view = findScrollContainer(domNode).getBoundingClientRect()
  return places.some((place) => {
    const block = typeof place === 'number' && editor.scrollPage?.find(place)
    if (!block) return false
    const { top, bottom } = block.domNode.getBoundingClientRect()
    return bottom > view.top && top < view.bottom
  })
}

/** Which top-level block has the caret; undefined when there is none. */
const topBlockOf = (selection: SelectionState | null) =>
  selection?.kind === 'text' ? selection.focus.path[0] : undefined
