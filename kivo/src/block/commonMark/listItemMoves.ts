import type { Engine } from '../../engine'
import { isUnwritten } from '../../state/blockBoundaries'
import type { AnyListState, BlockState } from '../../state/blockState'
import type { Block } from '../base/block'
import { blocksOf, fillWith, followers, moveBlocks } from '../base/blockMoves'
import { createBlock } from '../base/blockTypes'
import { isListBlock, type ListBlock } from '../base/listBlock'
import { isListItem } from '../base/nodeKinds'
import type { TreeNode } from '../base/treeNode'
import { TaskListItem } from '../gfm/taskListItem'
import { markerOf, nestedRecordOf, recordFrom, sublistRecord } from './listRecords'

export const newItem = ({ kivo, blockName }: Block, children: readonly BlockState[]): Block =>
  createBlock(
    kivo,
    blockName === 'task-list-item'
      ? { name: 'task-list-item', meta: { checked: false }, children }
      : { name: 'list-item', children },
  )

/** Moves neighbouring items of a list one level in or out; false where there is no such level. */
export function moveListItems(items: readonly Block[], direction: 'indent' | 'outdent'): boolean {
  const [first] = items
  const last = items.at(-1)
  if (!first || !last || !isListBlock(first.parent)) return false
  return direction === 'indent' ? indent(items, first, first.parent) : outdent(items, last, first.parent)
}

/** Makes a paragraph below the text of an item a sub-item: of the list right below or above it, or of a new one. */
export function makeSubitem(paragraph: Block): boolean {
  const { parent: item, next, prev, kivo } = paragraph
  if (!isListItem(item) || !isListBlock(item.parent)) return false
  const list = isListBlock(next) ? next : prev
  if (isListBlock(list) && isListItem(list.firstChild)) {
    const place = list === next ? list.firstChild : null
    list.insertBefore(fillWith(newItem(list.firstChild, []), [paragraph]), place)
  } else {
    const made = fillWith(newItem(item, []), [paragraph])
    item.insertBefore(listOf(kivo, [made], sublistRecord(item.parent)), next)
  }
  return true
}

/** The items go under the one before them, into the list that ends it or into a new one. */
function indent(items: readonly Block[], first: Block, list: ListBlock): boolean {
  const previous = first.prev
  if (!isListItem(previous)) return false
  const target = previous.lastChild
  if (isListBlock(target) && joinList(items, list, target, isBlankItem(first))) return true
  const sublist = listOf(list.kivo, items, sublistRecord(list))
  if (isListBlock(target) && markerOf(target) === markerOf(sublist)) sublist.setLoose(target.meta.loose)
  previous.insertBefore(sublist)
  return true
}

/** The items go behind the one that holds their list, and take along whatever followed them there. */
function outdent(items: readonly Block[], last: Block, list: ListBlock): boolean {
  const owner = list.parent
  if (!isListItem(owner) || !isListBlock(owner.parent)) return false
  const isBlank = isBlankItem(last)
  const tail = followers(last)
  if (tail.length > 0) {
    const nested = last.lastChild
    if (isListBlock(nested) && nested.blockName === list.blockName && markerOf(nested) === markerOf(list))
      moveBlocks(tail, nested)
    else last.insertBefore(listOf(list.kivo, tail, nestedRecordOf(list)))
  }
  moveBlocks(followers(list), last)
  if (!joinList(items, list, owner.parent, isBlank, owner.next)) splitAround(items, list, owner, owner.parent)
  if (list.length() === 0) list.remove()
  return true
}

/**
 * Puts items into a list. False for tasks among plain items, and the reverse, which cannot share one; but an item that was
 * blank before it took others along becomes what these are.
 */
function joinList(
  items: readonly Block[],
  list: ListBlock,
  target: ListBlock,
  isBlank: boolean,
  reference: TreeNode | null = null,
): boolean {
  const [item] = items
  const { firstChild: other } = target
  if (isTaskList(list) === isTaskList(target)) moveBlocks(items, target, reference)
  else if (item && isListItem(other) && items.length === 1 && isBlank) {
    target.insertBefore(fillWith(newItem(other, []), blocksOf(item)), reference)
    item.remove()
  } else return false
  return true
}

/** Not even a tick stands in it. */
const isBlankItem = (item: Block): boolean =>
  blocksOf(item).every((block) => isUnwritten(block.getState())) &&
  !(item instanceof TaskListItem && item.checked)

/** Puts items that cannot join the outer list between its parts. */
function splitAround(items: readonly Block[], list: ListBlock, owner: Block, outer: ListBlock): void {
  const rest = followers(owner)
  const following = outer.next
  const isContinued =
    isListBlock(following) &&
    following.blockName === list.blockName &&
    'marker' in list.meta &&
    markerOf(following) === markerOf(list)
  if (rest.length === 0 && isContinued) {
    moveBlocks(items, following, following.firstChild)
    return
  }
  const [first] = items
  const lifted = listOf(list.kivo, items, recordFrom(list, first ? list.offset(first) : 0))
  if (markerOf(lifted) === markerOf(outer)) lifted.setLoose(outer.meta.loose)
  outer.parent?.insertAfter(lifted, outer)
  if (rest.length > 0)
    outer.parent?.insertAfter(listOf(list.kivo, rest, recordFrom(outer, outer.offset(owner) + 1)), lifted)
}

/**
 * Puts a block in the place of a list item. What follows the item goes on below the block in a list of its own, which
 * `restOf` describes.
 */
export function replaceItem(item: Block, block: Block, restOf: (list: ListBlock) => AnyListState): void {
  const list = item.parent
  if (!isListBlock(list)) return
  if (item.isOnlyChild()) {
    list.replaceWith(block)
    return
  }
  if (item.isFirstChild()) {
    list.parent?.insertBefore(block, list)
  } else {
    const rest = followers(item)
    if (rest.length > 0) list.parent?.insertAfter(listOf(list.kivo, rest, restOf(list)), list)
    list.parent?.insertAfter(block, list)
  }
  item.remove()
}

/** A list, in no tree yet, that takes over items of another. */
function listOf(kivo: Engine, items: readonly Block[], record: AnyListState): ListBlock {
  const list = createBlock(kivo, record)
  if (!isListBlock(list)) throw new Error(`${record.name} is no list`)
  return fillWith(list, items)
}

const isTaskList = ({ blockName }: TreeNode): boolean => blockName === 'task-list'
