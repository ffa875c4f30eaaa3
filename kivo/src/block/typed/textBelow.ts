import { emptyStates } from '../../state/blockState'
import { lineBounds } from '../../utils/range'
import { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import type { TreeNode } from '../base/treeNode'
import type { Format } from '../content/formattedText'
import { tailOf, withdrawOffer } from '../writing/offeredLine'
import { isKeptAsText, typedBefore } from '../writing/writing'
import { blockInLastLine, blockOnEnter } from './blockOnEnter'

/** Texts that Enter had brought along from behind the caret, until a block was typed in front of them or `above` their line. */
const tails = new WeakMap<TreeNode, 'beside' | 'above'>()

/** Whoever types the first line of a block in the middle of a text means that line: the rest of the text goes below it. */
export function putTailBelow(content: Format): void {
  const { text, kivo } = content
  const cursor = content.getCursor()
  const place = cursor?.isCollapsed ? cursor.end.offset : 0
  const tail = text.slice(place)
  if (!tail.trim() || (tail !== tailOf(content) && !isLineTyped(content, place))) return
  const head = text.slice(0, place)
  const { options } = kivo
  if (isKeptAsText(content) || !(blockOnEnter(head, options, place) ?? blockInLastLine(head, options))) return
  part(content, place)
}

/** Does that for code, which is a block from its first letter on. False when Enter has brought nothing along. */
export function putTailBelowCode(content: Format): boolean {
  const tail = tailOf(content)
  if (!tail.trim() || !content.text.endsWith(tail)) return false
  part(content, content.text.length - tail.length)
  withdrawOffer(content)
  return true
}

function part(content: Format, place: number): void {
  const { text, block, kivo } = content
  content.edit({ start: place, end: text.length, insert: '' })
  const tail = text.slice(place)
  const state = { ...emptyStates.paragraph, text: tail.replace(/^[ \t]*\n/, '') }
  const below = block.parent?.insertAfter(createBlock(kivo, state), block)
  if (below) expectReturn(below, state.text === tail ? 'beside' : 'above')
}

/** Whoever ends the block above goes on in this one. */
export function expectReturn(block: TreeNode, place: 'beside' | 'above' = 'beside'): void {
  tails.set(block, place)
}

/**
 * Whether all that stands before a place in its line has just been typed. In the first line of a text, something has to
 * follow in the same line: those below it belong to its block.
 */
function isLineTyped(content: Format, place: number): boolean {
  const [start, end] = lineBounds(content.text, place)
  const typed = typedBefore(content, place)
  return typed !== null && typed.start <= start && (start > 0 || content.text.slice(place, end).trim() !== '')
}

/** Where somebody goes on who has ended a block: in what he had parted there, or in a new paragraph. */
export function paragraphBelow(block: Block): Block | undefined {
  const { next, kivo } = block
  const place = next && tails.get(next)
  if (!place || !(next instanceof Block))
    return block.parent?.insertAfter(createBlock(kivo, emptyStates.paragraph), block)
  tails.delete(next)
  // What is typed there gets a line of its own, as the block had.
  if (place === 'above') next.content?.edit({ start: 0, end: 0, insert: '\n' })
  return next
}
