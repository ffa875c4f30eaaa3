import type { Block } from '../block/base/block'
import { blocksOf } from '../block/base/blockMoves'
import { isListItem, isQuote } from '../block/base/nodeKinds'
import type { Parent } from '../block/base/parent'
import type { Engine, SelectionEndpoint } from '../engine'
import { inOrder } from '../selection/state'
import { textAtCaret } from './caretBlocks'

const holdsAnyBlock = (node: Parent): boolean =>
  node.isScrollPage || isQuote(node) || isListItem(node) || node.blockName === 'footnote'

/** The blocks around the whole selection, from the inside out. */
function ancestorsOfSelection(kivo: Engine): Parent[] {
  const ancestors = textAtCaret(kivo)?.getAncestors() ?? []
  const selection = kivo.editor.selection.getTextSelection()
  if (!selection || selection.isSelectionInSameBlock) return ancestors
  const around = new Set(selection.focus.block.getAncestors())
  return ancestors.filter((node) => around.has(node))
}

/** The nearest block of a kind that holds the whole selection. */
export function blockAroundSelection<B extends Block = Block>(
  kivo: Engine,
  isMeant: (block: Parent) => block is B,
): B | null {
  return ancestorsOfSelection(kivo).find(isMeant) ?? null
}

/**
 * The neighbouring blocks that a selection across several texts covers, whole; none for any other selection. It may end before the
 * first letter of a block, which is then not seen to be selected.
 */
export function selectedBlocks(kivo: Engine): Block[] {
  const selection = kivo.editor.selection.getTextSelection()
  const holder = ancestorsOfSelection(kivo).find(holdsAnyBlock)
  if (!selection || selection.isSelectionInSameBlock || !holder) return []
  const [from, to] = inOrder(selection)
  const childWith = ({ block }: SelectionEndpoint) =>
    block.getAncestors().find(({ parent }) => parent === holder)
  const [first, last] = [childWith(from), childWith(to)]
  const isBeforeLast = to.offset === 0 && last !== first && last?.firstContentInDescendant() === to.block
  // Front matter begins the document and goes nowhere else.
  return blocksOf(holder)
    .slice(first ? holder.offset(first) : 0, (last ? holder.offset(last) : 0) + Number(!isBeforeLast))
    .filter(({ blockName }) => blockName !== 'frontmatter')
}
