import type { Path } from '../../engine'
import { type BlockState, childrenOf } from '../../state/blockState'
import { Block } from './block'
import { createBlock } from './blockTypes'
import type { ListBlock } from './listBlock'
import type { Parent } from './parent'
import type { TreeNode } from './treeNode'

/** From this many blocks on, copying their list for each of them causes a noticeable pause. */
const MANY = 50

export const blocksOf = (holder: Parent): Block[] => holder.children.filter((child) => child instanceof Block)

/** The siblings behind a block, in order. */
export const followers = (block: TreeNode): Block[] =>
  block.parent ? blocksOf(block.parent).slice(block.parent.offset(block) + 1) : []

/** Moves blocks, in their order, before `reference` in `parent` or to its end. */
export function moveBlocks(
  blocks: readonly Block[],
  parent: Parent,
  reference: TreeNode | null = null,
): void {
  if (blocks.length >= MANY && areNeighboursIn(parent, blocks)) moveNeighbours(blocks, parent, reference)
  else for (const block of blocks) block.insertInto(parent, reference)
}

function areNeighboursIn(parent: Parent, blocks: readonly Block[]): boolean {
  const start = blocks[0] ? parent.offset(blocks[0]) : -1
  return start >= 0 && blocks.every((block, index) => parent.find(start + index) === block)
}

/** Moves neighbours to another place among their siblings, with one change. */
function moveNeighbours(blocks: readonly Block[], parent: Parent, reference: TreeNode | null): void {
  const [first] = blocks
  if (!first?.kivo.canMutate || (reference instanceof Block && blocks.includes(reference))) return
  const { transactions } = first
  transactions.captureSelection()
  const path = parent.childrenPath
  const records = recordsAt(transactions.candidateState, path)
  const start = parent.offset(first)
  const moved = records.slice(start, start + blocks.length)
  const others = records.toSpliced(start, blocks.length)
  parent.detachAll(start, blocks.length)
  const place = reference ? parent.offset(reference) : others.length
  transactions.replaceRecordsOperation(path, records, [
    ...others.slice(0, place),
    ...moved,
    ...others.slice(place),
  ])
  parent.insertAll(blocks, moved, reference)
}

/** Fills a block that is in no tree yet with neighbours that leave theirs, so that it can be put in place as a whole. */
export function fillWith<Holder extends Block>(holder: Holder, neighbours: readonly Block[]): Holder {
  replaceNeighbours(neighbours, [])
  holder.append(...neighbours)
  return holder
}

/** Puts blocks that are in no tree in the place of neighbours: with one change, if there are many. */
export function replaceNeighbours(neighbours: readonly Block[], successors: readonly Block[]): void {
  const [first] = neighbours
  const parent = first?.parent
  if (!parent || !first.kivo.canMutate) return
  if (neighbours.length + successors.length < MANY) {
    for (const block of successors) parent.insertBefore(block, first)
    for (const block of neighbours) block.remove()
    return
  }
  const { transactions } = first
  transactions.captureSelection()
  const path = parent.childrenPath
  const records = recordsAt(transactions.candidateState, path)
  const [start, end] = [parent.offset(first), parent.offset(first) + neighbours.length]
  const added = successors.map((block) => block.getState())
  transactions.replaceRecordsOperation(path, records, [
    ...records.slice(0, start),
    ...added,
    ...records.slice(end),
  ])
  parent.insertAll(successors, added, first)
  parent.detachAll(start + successors.length, neighbours.length)
}

/** The records in the list at a path, such as that of an item's children. */
export const recordsAt = (document: readonly BlockState[], path: Path): readonly BlockState[] =>
  path.reduce<readonly BlockState[]>((records, key) => {
    const record = typeof key === 'number' ? records[key] : undefined
    return record ? childrenOf(record) : records
  }, document)

/** A block of the same kind and with the same properties that holds nothing yet. */
export function emptyCopy(block: Block): Block {
  const state = block.getState()
  return createBlock(block.kivo, 'children' in state ? { ...state, children: [] } : state)
}

/** Removes a block, and whatever around it held nothing else. */
export function removeWithEmptied(block: Block): void {
  let emptied = block
  for (let { parent } = block; parent instanceof Block && parent.length() === 1; { parent } = parent)
    emptied = parent
  emptied.remove()
}

/** Moves the items of a list, which may be many, to the end of the one above it. */
export function joinLists(list: ListBlock, next: ListBlock): void {
  const { transactions, childrenPath } = list
  // A single item has no blank line between itself and others.
  const isLoose =
    list.length() === 1 ? next.meta.loose : list.meta.loose || (next.length() > 1 && next.meta.loose)
  const records = recordsAt(transactions.candidateState, childrenPath)
  const added = recordsAt(transactions.candidateState, next.childrenPath)
  const items = blocksOf(next)
  next.remove()
  next.detachAll(0, next.length())
  list.append(...items)
  transactions.replaceRecordsOperation(childrenPath, records, [...records, ...added])
  list.changeLoose(isLoose)
}
