import { Block } from '../block/base/block'
import { moveBlocks } from '../block/base/blockMoves'
import { createBlock } from '../block/base/blockTypes'
import { isAtxHeading } from '../block/base/nodeKinds'
import type { TreeNode } from '../block/base/treeNode'
import { Format } from '../block/content/formattedText'
import { foldsAmong, sectionOf, shownBelow } from '../block/folding'
import { divideAtGaps } from '../block/typed/convertLines'
import type { Engine } from '../engine'
import { emptyStates } from '../state/blockState'
import { blockAtCaret, topBlockAtCaret } from './caretBlocks'

/** Puts a copy of the top-level block at the caret below it. There is no more than one front matter. */
export function duplicate(kivo: Engine): void {
  const block = topBlockAtCaret(kivo)
  if (block) duplicateBlock(block)
}

export function duplicateBlock(block: Block): void {
  const { kivo, parent } = block
  if (!kivo.canMutate || !parent || block.blockName === 'frontmatter') return
  const originals = withSection(block)
  const copies = originals.map((original) => original.clone())
  const below = shownBelow(block)
  for (const copy of copies) parent.insertBefore(copy, below)
  foldsAmong(originals)(copies)
  copies[0]?.lastContentInDescendant()?.setCursor(0, 0, true)
  // In the copy of an empty line that waits for its text, nobody writes.
  const nodes = copies.flatMap((copy) => [...copy.descendants()])
  for (const node of nodes) if (node instanceof Format) divideAtGaps(node)
}

/** Moves a top-level block above or below another one. */
export function moveBlock(block: Block, position: 'up' | 'down', target: TreeNode): void {
  const { parent } = block
  const reference = position === 'up' ? target : shownBelow(target)
  if (!parent || reference === block || reference === shownBelow(block)) return
  const blocks = withSection(block)
  const foldAgain = foldsAmong(blocks)
  moveBlocks(blocks, parent, reference)
  foldAgain(blocks)
}

/** A block with what it hides while it is folded: on the screen they are one. */
const withSection = (block: Block): readonly Block[] => [
  block,
  ...(isAtxHeading(block) ? sectionOf(block) : []).filter((hidden) => hidden instanceof Block),
]

/** Adds a paragraph beside the block at the caret, or with `outMost` beside the top-level block that holds it. */
export function insertParagraph(
  kivo: Engine,
  location: 'before' | 'after' = 'after',
  text = '',
  outMost = false,
): void {
  const block = outMost ? topBlockAtCaret(kivo) : blockAtCaret(kivo)
  if (block) addParagraph(block, location, text)
}

export function addParagraph(block: Block, location: 'before' | 'after' = 'after', text = ''): void {
  const { kivo } = block
  const isAbove = location === 'before'
  // Front matter begins the document.
  if (!kivo.canMutate || !block.parent || (isAbove && block.blockName === 'frontmatter')) return
  const paragraph = createBlock(kivo, { ...emptyStates.paragraph, text })
  block.parent.insertBefore(paragraph, isAbove ? block : block.next)
  paragraph.content?.setCursor(0, 0, true)
}

/** Removes the top-level block at the caret. */
export function deleteParagraph(kivo: Engine): void {
  const block = topBlockAtCaret(kivo)
  if (block) removeBlock(block)
}

/** Removes a top-level block; the caret goes to the text above it, or else below. */
export function removeBlock(block: Block): void {
  const { kivo, parent: page } = block
  if (!kivo.canMutate || !page) return
  if (block.isOnlyChild()) page.insertBefore(createBlock(kivo, emptyStates.paragraph))
  const above = block.prev?.isParent() ? block.prev.lastContentInDescendant() : null
  const below = block.next?.isParent() ? block.next.firstContentInDescendant() : null
  block.remove()
  ;(above ?? below)?.setCursor(0, 0, true)
}
