import { isBlankParagraph } from '../../state/blockBoundaries'
import { BlockLexer } from '../../utils/markdown/blockLexer'
import { FOOTNOTE_INDENT } from '../../utils/markdown/blockRules'
import { Block } from '../base/block'
import { moveBlocks, removeWithEmptied } from '../base/blockMoves'
import type { Parent } from '../base/parent'
import type { TreeNode } from '../base/treeNode'
import type { Format } from '../content/formattedText'
import { acceptOffer, type OfferedLine, offer } from '../writing/offeredLine'

// In a file, a footnote goes on with the lines that begin with four blanks.

const MARGIN = ' '.repeat(FOOTNOTE_INDENT)

/** Footnotes whose authors write this margin, so that a text without it stands below. */
const writtenInFull = new WeakSet<TreeNode>()

/** What lines in a footnote begin with in a file, if its author writes that. */
export const marginOfNote = (note: TreeNode | null): string => (note && writtenInFull.has(note) ? MARGIN : '')

/**
 * A line that Enter has begun in a footnote or below it belongs to that if its author types the margin. Below an empty
 * line, one without it leaves a footnote whose author types margins. True when either has happened.
 */
export function takeNoteLine(content: Format, line: OfferedLine, typed: string): boolean {
  const around = content.closestBlock('footnote')
  const note = around ?? blockAbove(content.block)
  if (!(note instanceof Block) || note.blockName !== 'footnote' || line.isInNote) return false
  const hasMargin = typed.startsWith(MARGIN)
  const canLeave =
    around !== null && writtenInFull.has(note) && line.gaps.length > 0 && isLastIn(note, content)
  if (!hasMargin && !(canLeave && /\S/.test(typed))) return false
  content.kivo.editor.transactions.thenConvert(() => {
    if (!hasMargin) bring(content.block, note.parent, note.next)
    else if (!around) bring(content.block, note, null)
    writtenInFull.add(note)
    const used = hasMargin ? MARGIN.length : 0
    content.edit({ start: 0, end: used, insert: '' })
    content.setCursor(typed.length - used, typed.length - used, true)
    // The rest says where it stands in there.
    offer(content, { ...line, left: line.tail, length: 0, isInNote: hasMargin })
    content.checkInlineUpdate(line.tail)
  })
  return true
}

/** Takes a note out of the one in whose lines it is being typed: they don't nest. */
export function takeNextNote(content: Format, before: string): boolean {
  const { block, text, kivo } = content
  const note = content.closestBlock('footnote')
  const begins = (line: string): boolean =>
    line.startsWith('[^') && new BlockLexer(line, kivo.options).tokens()[0]?.type === 'footnote'
  if (!(note instanceof Block) || block === note.firstChild || begins(before) || !begins(text)) return false
  const caret = content.getCursor()?.end.offset ?? text.length
  kivo.editor.transactions.thenConvert(() => {
    bring(block, note.parent, note.next)
    content.setCursor(caret, caret, true)
    acceptOffer(content)
  })
  return true
}

const isLastIn = (note: Block, { parent }: Format): boolean => {
  let block: TreeNode | null = parent
  while (block && block !== note && !block.next) block = block.parent
  return block === note
}

/** Moves a paragraph, without the empty lines above it. */
function bring(block: Block, parent: Parent | null, reference: TreeNode | null): void {
  const { parent: item } = block
  while (isGap(block.prev)) block.prev.remove()
  if (parent) moveBlocks([block], parent, reference)
  if (item instanceof Block && item.length() === 0) removeWithEmptied(item)
}

const isGap = (node: TreeNode | null): node is Block =>
  node instanceof Block && isBlankParagraph(node.getState())

/** Without the empty lines between the two. */
function blockAbove({ prev }: Block): TreeNode | null {
  let above = prev
  while (isGap(above)) above = above.prev
  return above
}
