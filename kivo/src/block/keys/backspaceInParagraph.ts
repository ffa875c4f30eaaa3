import { parseListMarker } from '../../utils/listMarker'
import { Block } from '../base/block'
import { blocksOf, moveBlocks, removeWithEmptied } from '../base/blockMoves'
import type { Content } from '../base/content'
import { isListBlock } from '../base/listBlock'
import { isListItem } from '../base/nodeKinds'
import { leaveList } from '../commonMark/levelMoves'
import { emptyRecordOf } from '../commonMark/listRecords'
import { withOwnNumber } from '../commonMark/ownNumber'
import type { ParagraphContent } from '../content/paragraphContent'
import { convertGithubAlert } from '../gfm/githubAlertConversion'
import { keepAsText, lastEdit, takeLastEdit } from '../writing/writing'
import { removeEmptyAbove } from './emptyAbove'
import { joinParagraph } from './joinParagraph'

/**
 * Backspace at the start of a paragraph takes it out of whatever it is the first of: a quote, an item, a footnote.
 * Everywhere else, and right after Enter, it joins the text before it.
 */
export function backspaceAtStart(content: ParagraphContent, event: KeyboardEvent): void {
  const { block, kivo } = content
  const holder = block.parent
  kivo.editor.history.cutoff()
  const marker = takeLastEdit(content, 'item')
  if (marker !== undefined && isListItem(holder)) {
    // The marker has just been typed. Its number may belong to the text, as in a date.
    const { value = 1 } = parseListMarker(marker.trim()) ?? {}
    const kept = value === 1 ? '' : marker
    leaveList(block, holder, emptyRecordOf)
    content.edit({ start: 0, end: 0, insert: kept })
    content.setCursor(kept.length, kept.length, true)
    if (kept) keepAsText(content)
    return
  }
  const numbered = withOwnNumber(content)?.content
  if (numbered) {
    const place = numbered.text.length - content.text.length
    numbered.setCursor(place, place, true)
    keepAsText(numbered)
    numbered.setCursor(0, 0, true)
    return
  }
  const previous = content.previousContentInContext()
  const isSplit = previous && lastEdit(previous, 'split')?.tail === content.text
  const isHalf = isListItem(holder) && isListItem(holder.prev) && block.isOnlyChild() && isSplit
  if (!(holder instanceof Block) || !block.isFirstChild() || isHalf || isBelowTightText(holder, previous)) {
    joinPreviousText(content)
    return
  }
  if (holder.blockName === 'github-alert') {
    if (event.ctrlKey || event.altKey || event.metaKey) joinPreviousText(content)
    else convertGithubAlert(holder, 'block-quote')
    return
  }
  if (isListItem(holder)) leaveItem(holder)
  else if (holder.blockName === 'footnote') moveOut(blocksOf(holder), holder)
  else moveOut([block], holder)
  content.setCursor(0, 0, true)
}

/** In a list without blank lines, a second paragraph would part all items of the list. */
function isBelowTightText(holder: Block, previous: Content | null): boolean {
  const sublist = holder.parent
  const above = holder.prev ?? (sublist?.prev ? sublist.parent : null)
  const list = isListItem(holder) && isListItem(above) ? above.parent : null
  return isListBlock(list) && !list.meta.loose && previous?.blockName === 'paragraph.content'
}

/** The blocks of an item go to the item above it, or out of the list. */
function leaveItem(item: Block): void {
  const list = item.parent
  const blocks = blocksOf(item)
  if (isListItem(item.prev)) moveBlocks(blocks, item.prev)
  else if (list?.parent) moveBlocks(blocks, list.parent, list)
  removeWithEmptied(item)
}

/** Puts blocks above the one that holds them, which goes once it is empty. */
function moveOut(blocks: readonly Block[], holder: Block): void {
  if (holder.parent) moveBlocks(blocks, holder.parent, holder)
  if (holder.length() === 0) holder.remove()
}

function joinPreviousText(content: ParagraphContent): void {
  content.kivo.editor.closers.leave()
  const { block, text } = content
  const previous = content.previousContentInContext()
  if (!previous) return
  if (text && previous.blockName === 'thematicbreak.content') {
    // The text would no longer be seen in the rule, which would no longer be one.
    previous.reveal()
    if (previous.parent instanceof Block) removeWithEmptied(previous.parent)
    content.setCursor(0, 0, true)
    return
  }
  if (removeEmptyAbove(content, previous)) return
  joinParagraph(previous, block)
}
