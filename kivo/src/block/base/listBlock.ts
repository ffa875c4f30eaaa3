import type { Engine } from '../../engine'
import type { AnyListState } from '../../state/blockState'
import { Block } from './block'
import type { TreeNode } from './treeNode'

/** Bullet, ordered and task lists. A loose list has blank lines between its items. */
export abstract class ListBlock<
  State extends AnyListState = AnyListState,
  Item extends Block = Block,
> extends Block<Item> {
  meta: State['meta']

  constructor(kivo: Engine, tagName: 'ol' | 'ul', className: string, meta: State['meta']) {
    super(kivo, tagName, className)
    this.meta = meta
    this.setLoose(meta.loose)
  }

  setLoose(loose: boolean): void {
    this.meta = { ...this.meta, loose }
    this.domNode.classList.toggle('pk-tight-list', !loose)
  }
}

export function isListBlock(node: TreeNode | null): node is ListBlock {
  return node instanceof ListBlock
}
