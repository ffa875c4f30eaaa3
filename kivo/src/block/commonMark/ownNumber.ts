import { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import type { Content } from '../base/content'
import { isListBlock, type ListBlock } from '../base/listBlock'
import { isListItem } from '../base/nodeKinds'
import { leaveList } from './levelMoves'
import { emptyRecordOf } from './listRecords'

/**
 * The marker of the only item of a list that begins with another number than 1, or `isWord`: that may be a date. Null for all
 * others.
 */
export function ownNumberOf(list: ListBlock, isWord = false): string | null {
  const { meta } = list
  if (list.length() > 1 || !('start' in meta) || meta.style || (meta.start === 1 && !isWord)) return null
  return `${meta.start}${meta.delimiter} `
}

/** Makes a paragraph of such an item, whoever wrote it, with its marker. At the end of a longer list, that is the one that was `typed`. */
export function withOwnNumber(
  { parent: block, text, kivo }: Content,
  isWord = false,
  typed: string | null = null,
): Block | null {
  const item = block?.parent ?? null
  const list = item?.parent ?? null
  if (!(block instanceof Block) || !block.isFirstChild() || !isListItem(item) || !isListBlock(list))
    return null
  const marker = ownNumberOf(list, isWord) ?? (item.next ? null : typed)
  if (!text || !marker) return null
  kivo.editor.closers.leave()
  leaveList(block, item, emptyRecordOf)
  return block.replaceWith(createBlock(kivo, { name: 'paragraph', text: marker + text }))
}
