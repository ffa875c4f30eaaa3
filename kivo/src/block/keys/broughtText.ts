import { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import type { Content } from '../base/content'
import { isListBlock, type ListBlock } from '../base/listBlock'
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

/** The marker of the only item of a list that begins with another number than 1: that may be a date. Null for all others. */
export function ownNumberOf(list: ListBlock): string | null {
  const { meta } = list
  if (list.length() > 1 || !('start' in meta) || meta.style || meta.start === 1) return null
  return `${meta.start}${meta.delimiter} `
}

/** Makes a paragraph of such an item, whoever wrote it, with its marker. */
export function withOwnNumber({ parent: block, text, kivo }: Content): Block | null {
  const item = block?.parent ?? null
  const list = item?.parent ?? null
  if (!(block instanceof Block) || !block.isFirstChild() || !isListItem(item) || !isListBlock(list))
    return null
  const marker = ownNumberOf(list)
  if (!text || !marker) return null
  kivo.editor.closers.leave()
  leaveList(block, item, emptyRecordOf)
  return block.replaceWith(createBlock(kivo, { name: 'paragraph', text: marker + text }))
}
