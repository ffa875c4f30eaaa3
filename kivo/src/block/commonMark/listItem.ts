/*
 * Builds an `li` block for a plain list item from its state and reads that state back. The item's
 * content is in its child blocks, so `meta` is all it keeps itself.
 */
import type { Engine } from '../../engine'
import type { BlockState, ListItemState } from '../../state/blockState'
import { Block } from '../base/block'

/** From this many blocks on, the browser lays out only those near the window. */
const LONG_ITEM = 200

export class ListItem extends Block<Block> {
  static readonly blockName = 'list-item'

  static create(kivo: Engine, state: ListItemState): ListItem {
    const item = new ListItem(kivo, state.meta)
    item.loadChildren(state.children)
    return item
  }

  constructor(
    kivo: Engine,
    private meta?: ListItemState['meta'],
  ) {
    super(kivo, 'li', 'pk-list-item')
  }

  protected override get isLong(): boolean {
    return this.length() >= LONG_ITEM
  }

  override getState(): ListItemState {
    const children = this.map((child) => child.getState())
    // Without `meta` the key is left out, not set to undefined.
    return { name: 'list-item', ...(this.meta && { meta: this.meta }), children }
  }

  protected override followProperties(state: BlockState): boolean {
    // False for any other kind of state, before anything has changed.
    if (state.name !== 'list-item') return false
    this.meta = state.meta
    return true
  }
}
