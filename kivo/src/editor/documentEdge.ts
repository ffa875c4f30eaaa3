import type { Content } from '../block/base/content'
import type { Engine, ResolvedTextSelection } from '../engine'
import { scrollToSee } from '../selection/showCaret'
import { createTextSelectionState } from '../selection/state'
import { isOsx } from '../utils/platform'

const SETTLING_FRAMES = 10

/**
 * Moves the caret, or with Shift the end of the selection, to the start or the end of the document. The
 * browser's own keys for this stop where it has left blocks out of the layout.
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
  if (!scrollPage || !block) return false

  event.preventDefault()
  event.stopPropagation()
  const offset = edge === 'start' ? 0 : block.text.length
  if (event.shiftKey) selection.setSelection(createTextSelectionState(anchor, { block, offset }))
  else block.setCursor(offset, offset, true)
  if (edge === 'start') scrollToSee(block.domNode, scrollPage.domNode.getBoundingClientRect())
  else showEnd(block)
  return true
}

/** What comes into sight above the end gets its true height only then, and pushes the end away again. */
function showEnd(block: Content, framesLeft = SETTLING_FRAMES): void {
  const { kivo, domNode } = block
  if (!domNode.isConnected || kivo.editor.selection.getTextSelection()?.focus.block !== block) return
  // The browser may have less of a selection than its end.
  const { bottom } = domNode.getBoundingClientRect()
  scrollToSee(domNode, { top: bottom - Number.parseFloat(getComputedStyle(domNode).lineHeight), bottom })
  if (framesLeft > 0) requestAnimationFrame(() => showEnd(block, framesLeft - 1))
}

function edgeFor({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): 'start' | 'end' | null {
  if (altKey) return null
  if (key === 'Home' || key === 'End') return ctrlKey && !metaKey ? (key === 'Home' ? 'start' : 'end') : null
  if (!isOsx || !metaKey || ctrlKey) return null
  return key === 'ArrowUp' ? 'start' : key === 'ArrowDown' ? 'end' : null
}
