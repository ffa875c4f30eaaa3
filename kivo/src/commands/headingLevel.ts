/*
 * Moves the block at the caret one step along the scale from level 1 down to 6 and then paragraph,
 * replacing it inside keepingSelection so that the selection outlives the exchange.
 */
import { isHeadingBlock } from '../block/base/nodeKinds'
import { replaceBlockByLabel } from '../block/transforms/turnInto'
import type { BlockLabel } from '../config/actions'
import { HEADING_LEVELS } from '../config/blockKinds'
import type { Engine } from '../engine'
import { blockAtCaret, leadingText } from './caretBlocks'
import { keepingSelection } from './keepingSelection'

/** Raises or lowers the heading at the caret by one level. Below the sixth comes the paragraph, as level 0. */
export function shiftHeadingLevel(kivo: Engine, direction: 'up' | 'down'): void {
  const block = blockAtCaret(kivo)
  if (!block || (block.blockName !== 'paragraph' && !isHeadingBlock(block))) return
  const before = isHeadingBlock(block) ? block.meta.level : 0
  const level = direction === 'up' ? higher(before) : lower(before)
  // Level 1 going up and a paragraph going down come out unchanged.
  if (level === before) return
  const heading = HEADING_LEVELS.find((each) => each === level)
  const label: BlockLabel = heading ? `atx-heading ${heading}` : 'paragraph'
  keepingSelection(kivo, () => replaceBlockByLabel({ kivo, block, label, text: leadingText(block) }))
}

const higher = (level: number): number => (level === 0 ? 6 : Math.max(1, level - 1))

/**
 * Level 6 gives (6 + 1) % 7 = 0, the paragraph; without the separate case 0 would become 1.
 */
const lower = (level: number): number => (level === 0 ? 0 : (level + 1) % 7)
