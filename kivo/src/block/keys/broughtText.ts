import { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import type { Content } from '../base/content'
import { isListBlock } from '../base/listBlock'
import { isListItem, isQuote } from '../base/nodeKinds'
import { leaveList, leaveQuote } from '../commonMark/levelMoves'
import { emptyRecordOf } from '../commonMark/listRecords'
import { marksBrought } from '../writing/writing'

// Enter in the middle of a line can bring marks to the start of a block that were a part of that line, as the number in a date.
// They go back there with the text.

/** Backspace at the start of such a block. False for one that somebody has marked, and for one with no text above. */
export function joinBroughtText(content: Content, event: KeyboardEvent): boolean {
  if (!marksBrought(content) || !content.previousContentInContext()) return false
  const { closers, history } = content.kivo.editor
  closers.leave()
  const text = unmarkedBlock(content)?.content
  if (!text) return false
  history.cutoff()
  text.setCursor(0, 0, true)
  text.keydownHandler(event)
  return true
}

/** Makes a paragraph of such a block, with its marks in the text; null for any other one. */
export function unmarkedBlock(content: Content): Block | null {
  const { parent: block, kivo } = content
  const brought = marksBrought(content)
  if (!brought || !(block instanceof Block)) return null
  const { marks, startBelow } = brought
  const { parent: holder } = block
  if (marks) {
    if (!block.isFirstChild()) return null
    if (isListItem(holder) && holder.isFirstChild()) {
      const list = holder.parent
      leaveList(block, holder, emptyRecordOf)
      // It had gone on with the one below.
      if (isListBlock(list) && list.parent && startBelow !== null) list.setStart(startBelow)
    } else if (isQuote(holder)) leaveQuote(block, holder)
    else return null
  }
  return block.replaceWith(createBlock(kivo, { name: 'paragraph', text: marks + content.text }))
}
