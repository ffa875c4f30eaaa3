import { emptyStates } from '../../state/blockState'
import { createBlock } from '../base/blockTypes'
import type { TreeNode } from '../base/treeNode'
import { Format } from '../content/formattedText'
import { rejoin, rememberSplit } from '../writing/takenBack'

// A text keeps its block when an empty paragraph comes above it, or goes: a long one takes a while to be drawn anew.

/** Enter at the start of a paragraph puts an empty one above it. True when it did. */
export function insertEmptyAbove(content: Format, event: KeyboardEvent): boolean {
  const { kivo, block, text } = content
  const cursor = content.getCursor()
  if (!text || cursor?.end.offset !== 0 || !isPlain(block)) return false
  event.preventDefault()
  kivo.editor.history.markInputBoundary('insertParagraph', '\n')
  const above = createBlock(kivo, emptyStates.paragraph)
  if (above.content) rememberSplit(content, '', text, above.content)
  block.parent?.insertBefore(above, block)
  // The caret that the browser has set by itself at the start of the document would write into the new paragraph.
  document.getSelection()?.removeAllRanges()
  content.setCursor(0, 0, true)
  return true
}

/** Removes the empty paragraph right above another. True when there was one. */
export function removeEmptyAbove(content: Format, above: TreeNode | null): boolean {
  const { block, text } = content
  if (!(above instanceof Format) || above.text || !text || above.block !== block.prev) return false
  if (!isPlain(above.block) || !isPlain(block)) return false
  const place = rejoin(above, text, content) ?? 0
  above.block.remove()
  content.setCursor(place, place, true)
  return true
}

/** Whether a block is a paragraph by itself, and does not belong to the link definition above it. */
function isPlain(block: Format['block']): boolean {
  const state = block.getState()
  return state.name === 'paragraph' && !state.meta
}
