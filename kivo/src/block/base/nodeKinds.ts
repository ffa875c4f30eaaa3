import type { AtxHeading } from '../commonMark/atxHeading'
import type { SetextHeading } from '../commonMark/setextHeading'
import type { Block } from './block'
import type { TreeNode } from './treeNode'

// By name, because the classes import the pieces that ask this.

export const isListItem = (node: TreeNode | null): node is Block =>
  node?.blockName === 'list-item' || node?.blockName === 'task-list-item'

export const isQuote = (node: TreeNode | null): node is Block =>
  node?.blockName === 'block-quote' || node?.blockName === 'github-alert'

/** Behind the box of a task, a line is text. */
export const isFirstInTask = (block: Block): boolean =>
  block.parent?.blockName === 'task-list-item' && block.isFirstChild()

export const isHeadingBlock = (node: TreeNode): node is AtxHeading | SetextHeading =>
  node.blockName === 'atx-heading' || node.blockName === 'setext-heading'

export const isAtxHeading = (node: TreeNode | null): node is AtxHeading => node?.blockName === 'atx-heading'

export const isSetextHeading = (node: TreeNode | null): node is SetextHeading =>
  node?.blockName === 'setext-heading'
