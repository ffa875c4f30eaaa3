import { showCaret } from '../block/base/showCaret'
import type { Engine, ResolvedTextSelection } from '../engine'
import { createTextSelectionState } from '../selection/state'
import { isOsx } from '../utils/platform'

/**
 * Moves the caret, or with Shift the end of the selection, to the start or the end of the document. The page's own keys
 * for this stop where the browser has left blocks out of the layout.
 */
export function moveToDocumentEdge(
  kivo: Engine,
  event: KeyboardEvent,
  { anchor }: ResolvedTextSelection,
): boolean {
  const edge = event.type === 'keydown' ? edgeFor(event) : null
  if (!edge) return false
  const { scrollPage, selection } = kivo.editor
  const block =
    edge === 'start' ? scrollPage?.firstContentInDescendant() : scrollPage?.lastContentInDescendant()
  if (!block) return false

  event.preventDefault()
  event.stopPropagation()
  const offset = edge === 'start' ? 0 : block.text.length
  if (event.shiftKey) {
    selection.setSelection(createTextSelectionState(anchor, { block, offset }))
    // The page may have less of the selection than its end.
    block.domNode.scrollIntoView({ block: edge, behavior: 'instant' })
  } else {
    block.setCursor(offset, offset, true)
    showCaret(block)
  }
  return true
}

function edgeFor({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): 'start' | 'end' | null {
  if (altKey) return null
  if (key === 'Home' || key === 'End') return ctrlKey && !metaKey ? (key === 'Home' ? 'start' : 'end') : null
  if (!isOsx || !metaKey || ctrlKey) return null
  return key === 'ArrowUp' ? 'start' : key === 'ArrowDown' ? 'end' : null
}
