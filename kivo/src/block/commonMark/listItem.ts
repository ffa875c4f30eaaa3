import type { Engine } from '../../engine'
import type { BlockState, ListItemState } from '../../state/blockState'
import { Block } from '../base/block'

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

  override getState(): ListItemState {
    const children = this.map((child) => child.getState())
    return { name: 'list-item', ...(this.meta && { meta: this.meta }), children }
  }

  protected override followProperties(state: BlockState): boolean {
    if (state.name !== 'list-item') return false
    this.meta = state.meta
    return true
  }
}
