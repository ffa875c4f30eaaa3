import { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import type { Content } from '../base/content'
import { isListBlock } from '../base/listBlock'
import { isListItem } from '../base/nodeKinds'
import { leaveList } from '../commonMark/levelMoves'
import { emptyRecordOf } from '../commonMark/listRecords'
import { broughtMarker } from '../writing/writing'

// Enter in the middle of a line can make the marker of an item of a word in it, such as the number in a date. It goes back
// there with the text.

/** Backspace at the start of such an item. False for any other text. */
export function joinBroughtText(content: Content, event: KeyboardEvent): boolean {
  const text = withBroughtMarker(content)?.content
  if (!text) return false
  content.kivo.editor.history.cutoff()
  text.setCursor(0, 0, true)
  text.keydownHandler(event)
  return true
}

/** Makes a paragraph of such an item, with its marker; null for any other one, and once another text stands above it. */
export function withBroughtMarker(content: Content): Block | null {
  const { parent: block, text, kivo } = content
  const brought = broughtMarker(content)
  if (!brought || !text || content.previousContentInContext() !== brought.from) return null
  if (!(block instanceof Block) || !block.isFirstChild()) return null
  const { parent: item } = block
  if (!isListItem(item) || !item.isFirstChild() || !isListBlock(item.parent)) return null
  const { parent: list } = item
  // Somebody has gone on with the list.
  if (list.length() > 1 + brought.itemsBelow) return null
  kivo.editor.closers.leave()
  leaveList(block, item, emptyRecordOf)
  // It had gone on with the one below.
  if (list.parent && brought.startBelow !== null) list.setStart(brought.startBelow)
  return block.replaceWith(createBlock(kivo, { name: 'paragraph', text: brought.marker + text }))
}
