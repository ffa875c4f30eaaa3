import { isBlankParagraph } from '../../state/blockBoundaries'
import {
  type BlockState,
  isAnyListState,
  type ListItemState,
  markdownListMarker,
  type OrderListState,
} from '../../state/blockState'
import { FIRST_YEAR } from '../../utils/markdown/dates'
import { isMonth } from '../../utils/months'
import { Block } from '../base/block'
import { isListBlock, type ListBlock } from '../base/listBlock'
import type { TreeNode } from '../base/treeNode'
import { markerOf } from '../commonMark/listRecords'

// Readers count the items of a list from its first number on. A typed number that is not the next one is meant, as in a date: it
// stays, and its line is no item. Only a 1 below items that are counted from 1 says nothing: some give it to all of them.

export const isCounted = (typed: BlockState): typed is OrderListState =>
  typed.name === 'order-list' && !typed.meta.style

/**
 * Whether each number follows the one before it, and neither another mark nor a month does. Writers of Markdown may give 1 to all
 * items.
 */
export function countsOn({ children }: OrderListState): boolean {
  const isDate = ({ children: [first] }: ListItemState): boolean =>
    first?.name === 'paragraph' && isMonth(/^\S*/.exec(first.text)?.[0] ?? '')
  if (children.every(isDate) || children.some(({ children: [first] }) => first && isAnyListState(first)))
    return false
  const numbers = children.map(numberOf)
  const [first = 0] = numbers
  const isNext = first < FIRST_YEAR && numbers.every((number, index) => number === first + index)
  return isNext || numbers.every((number) => number === 1)
}

const numberOf = ({ meta }: ListItemState): number => Number(/\d+/.exec(meta?.orderMarker ?? '')?.[0])

/** Whether a typed number can be that of the item below another one. */
export function canFollow(item: TreeNode | null, typed: BlockState): boolean {
  const list = item?.parent ?? null
  if (isNextNumber(item, typed) || !isCounted(typed) || !isListBlock(list)) return true
  return typed.meta.start === 1 && firstNumber(list) === 1
}

/** Whether it is exactly the next one. Where nothing else says that the line is an item, any other may be a date. */
export function isNextNumber(item: TreeNode | null, typed: BlockState): boolean {
  const list = item?.parent ?? null
  if (!isCounted(typed) || !item || !isListBlock(list) || !('start' in list.meta)) return true
  return typed.meta.start === list.meta.start + list.offset(item) + 1
}

/** Whether it is the one that an item has. The first item has the number that its list begins with. */
export function isNumberOf(item: Block, typed: BlockState): boolean {
  const list = item.parent
  if (item.prev || typed.name !== 'order-list') return isNextNumber(item.prev, typed)
  return isListBlock(list) && 'start' in list.meta && list.meta.start === typed.meta.start
}

/** Whether a list can begin right behind the marker of an item. With another number than 1, or behind one, that is a date. */
export const canBeginItem = (typed: BlockState, item: TreeNode | null): boolean =>
  !isCounted(typed) || (typed.meta.start === 1 && item?.parent?.blockName !== 'order-list')

/**
 * The number from which the items are counted. Tasks among other items stand in a list of their own, which goes on with
 * that.
 */
function firstNumber(list: ListBlock): number | null {
  const { prev, meta } = list
  const isOneWith = isListBlock(prev) && markerOf(prev) === markerOf(list)
  return isOneWith ? firstNumber(prev) : 'start' in meta ? meta.start : null
}

/**
 * Whether a typed number can begin a list. When the file is read, that is one with the lists right above and below, counted
 * from their first item on: the number has to fit there.
 */
export const keepsNumbers = (block: TreeNode, typed: BlockState): boolean =>
  fitsList(block, 'prev', typed, canFollow) &&
  fitsList(block, 'next', typed, canFollow) &&
  (!isCounted(typed) || typed.meta.start === 1 || (typed.meta.start < FIRST_YEAR && !isBelowNumber(block)))

/** Whether the line above begins with a number that is a word, as the first of several dates. */
function isBelowNumber({ prev }: TreeNode): boolean {
  const above = prev instanceof Block ? prev.getState() : null
  return above?.name === 'paragraph' && /(?:^|\n)\d+\\?[.)] [^\n]*$/.test(above.text)
}

/** The same for the list on one side. The one below counts on, or is pushed on by the new items. */
export function fitsList(
  block: TreeNode,
  side: 'prev' | 'next',
  typed: BlockState,
  follows: typeof isNextNumber,
): boolean {
  const list = listBeside(block, side)
  if (!isCounted(typed) || !list || markerOf(list) !== markdownListMarker(typed)) return true
  if (side === 'prev') return follows(list.lastChild, typed)
  const { start } = typed.meta
  const next = 'start' in list.meta ? list.meta.start : start
  return next >= start && next <= start + typed.children.length
}

/** Empty lines between lists set none of them apart. */
export function listBeside(block: TreeNode, side: 'prev' | 'next'): ListBlock | null {
  let beside = block[side]
  while (beside instanceof Block && isBlankParagraph(beside.getState())) beside = beside[side]
  return isListBlock(beside) ? beside : null
}
