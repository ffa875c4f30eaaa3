/*
 * Turns the state of a numbered list into an `ol` block and back. `emptyRecord` holds the name and
 * numbering alone, and `getState` puts the states of the items into it.
 */
import type { Engine } from '../../engine'
import type { BlockState, OrderListState } from '../../state/blockState'
import { ListBlock } from '../base/listBlock'
import type { ListItem } from './listItem'

export class OrderList extends ListBlock<OrderListState, ListItem> {
  static readonly blockName = 'order-list'

  static create(kivo: Engine, state: OrderListState): OrderList {
    const list = new OrderList(kivo, state.meta)
    list.loadChildren(state.children)
    return list
  }

  constructor(kivo: Engine, meta: OrderListState['meta']) {
    super(kivo, 'ol', 'pk-order-list', meta)
  }

  override get emptyRecord(): OrderListState {
    // This hands out the list's own `meta` object, so a caller that wants other numbers must build
    // a new one.
    return { name: 'order-list', meta: this.meta, children: [] }
  }

  override getState(): OrderListState {
    return { ...this.emptyRecord, children: this.map((item) => item.getState()) }
  }

  protected override followProperties(state: BlockState): boolean {
    if (state.name !== 'order-list') return false
    // The items in `state.children` are not looked at here.
    this.meta = state.meta
    return true
  }
}
