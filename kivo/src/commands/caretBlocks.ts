import { Block } from '../block/base/block'
import type { BlockName } from '../block/base/blockName'
import type { Content } from '../block/base/content'
import { isAtxHeading } from '../block/base/nodeKinds'
import { titleAsText } from '../block/commonMark/headingLine'
import type { Engine } from '../engine'

/** Blocks that are more than their text: they are not made into others in place. */
const WHOLE_BLOCKS: ReadonlySet<BlockName> = new Set([
  'table',
  'code-block',
  'html-block',
  'math-block',
  'diagram',
  'frontmatter',
])

export const isMoreThanText = ({ blockName }: Block): boolean => WHOLE_BLOCKS.has(blockName)

/** The text that a command is meant for: that of the caret or of the selected cells, also while a menu has the focus. */
export function textAtCaret({ editor: { activeContentBlock, selection } }: Engine): Content | null {
  return (
    activeContentBlock ??
    selection.getTextSelection()?.anchor.block ??
    selection.tableContext?.anchorCell.firstChild ??
    null
  )
}

export function topBlockAtCaret(kivo: Engine): Block | null {
  const top = textAtCaret(kivo)?.outMostBlock
  return top instanceof Block ? top : null
}

/** The paragraph, heading or other block at the caret whose text that is; for a cell, the table. */
export function blockAtCaret(kivo: Engine): Block | null {
  const content = textAtCaret(kivo)
  if (!content?.outMostBlock) return null
  const owner = content.closestBlock('table') ?? content.getAncestors().find((node) => node instanceof Block)
  return owner instanceof Block ? owner : null
}

/** The first text of a block, of a heading without its marks. */
export function leadingText(block: Block): string {
  const text = block.firstContentInDescendant()?.text ?? ''
  return isAtxHeading(block) ? titleAsText(text) : text
}
