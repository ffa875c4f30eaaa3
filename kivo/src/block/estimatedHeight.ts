import type { BlockState } from '../state/blockState'

const LINE = 26
const SPACE_BETWEEN_BLOCKS = 16
const CHARACTERS_PER_LINE = 90
const WRAPS = new Set<BlockState['name']>(['paragraph', 'atx-heading', 'setext-heading', 'table.cell'])

/**
 * The height in pixels that a block will take, near enough to keep the scroll bar steady until the browser has laid the
 * block out and knows better.
 */
export function estimateHeight(state: BlockState): number {
  if (state.name === 'table.row') return Math.max(...state.children.map(estimateHeight))
  if ('children' in state) return state.children.reduce((sum, child) => sum + estimateHeight(child), 0)
  return SPACE_BETWEEN_BLOCKS + LINE * countLines(state)
}

function countLines({ name, text }: Extract<BlockState, { text: string }>): number {
  let lines = 1
  for (let end = text.indexOf('\n'); end >= 0; end = text.indexOf('\n', end + 1)) lines++
  return WRAPS.has(name) ? Math.max(lines, Math.ceil(text.length / CHARACTERS_PER_LINE)) : lines
}
