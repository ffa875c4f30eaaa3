/*
 * Turns a bullet list into a record and back, with its items as children. The record without items
 * is the base of the full one, so both carry the same `meta`.
 */
import type { Engine } from '../../engine'
import type { BlockState, BulletListState } from '../../state/blockState'
import { ListBlock } from '../base/listBlock'
import type { ListItem } from './listItem'

export class BulletList extends ListBlock<BulletListState, ListItem> {
  static readonly blockName = 'bullet-list'

  static create(kivo: Engine, state: BulletListState): BulletList {
    const list = new BulletList(kivo, state.meta)
    list.loadChildren(state.children)
    return list
  }

  constructor(kivo: Engine, meta: BulletListState['meta']) {
    super(kivo, 'ul', 'pk-bullet-list', meta)
  }

  override get emptyRecord(): BulletListState {
    return { name: 'bullet-list', meta: this.meta, children: [] }
  }

  override getState(): BulletListState {
    return { ...this.emptyRecord, children: this.map((item) => item.getState()) }
  }

  /**
   * Takes over only `meta`; the items are left alone. False means that the state belongs to
   * another kind of block and that nothing was changed.
   */
  protected override followProperties(state: BlockState): boolean {
    if (state.name !== 'bullet-list') return false
    this.meta = state.meta
    return true
  }
}
