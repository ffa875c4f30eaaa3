import { emptyStates } from '../../state/blockState'
import { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import type { TreeNode } from '../base/treeNode'
import type { Format } from '../content/formattedText'
import { tailOf } from '../writing/offeredLine'
import { isKeptAsText } from '../writing/writing'
import { blockOnEnter } from './blockOnEnter'

/** Texts that Enter had brought along from behind the caret, until a block was typed in front of them. */
const tails = new WeakSet<TreeNode>()

/** Whoever types the first line of a block in the middle of a text means that line: the rest of the text goes below it. */
export function putTailBelow(content: Format): void {
  const { text, block, kivo } = content
  const tail = tailOf(content)
  const place = text.length - tail.length
  const cursor = content.getCursor()
  if (!tail.trim() || !cursor?.isCollapsed || cursor.end.offset !== place || !text.endsWith(tail)) return
  if (isKeptAsText(content) || !blockOnEnter(text.slice(0, place), kivo.options)) return
  content.edit({ start: place, end: text.length, insert: '' })
  const state = { ...emptyStates.paragraph, text: tail.replace(/^[ \t]*\n/, '') }
  const below = block.parent?.insertAfter(createBlock(kivo, state), block)
  if (below) tails.add(below)
}

/** Where somebody goes on who has ended a block: in what he had parted there, or in a new paragraph. */
export function paragraphBelow(block: Block): Block | undefined {
  const { next, kivo } = block
  return next instanceof Block && tails.delete(next)
    ? next
    : block.parent?.insertAfter(createBlock(kivo, emptyStates.paragraph), block)
}
