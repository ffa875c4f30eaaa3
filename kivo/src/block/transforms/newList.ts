/*
 * Builds the record of a new list from the bodies of its items and the user's preferences; making
 * a block from it is left to the caller.
 */
import { toBullet } from '../../config/blockKinds'
import type { KivoOptions } from '../../config/options'
import type { AnyListState, BlockState, OrderListMeta } from '../../state/blockState'
import { toListDelimiter } from '../../utils/listMarker'

export type ListName = AnyListState['name']

export type ListOptions = Pick<KivoOptions, 'preferLooseListItem' | 'bulletListMarker' | 'orderListDelimiter'>

/**
 * A new list name has to be added here by hand, as the compiler does not notice its absence.
 */
export const isListName = (name: string): name is ListName =>
  name === 'bullet-list' || name === 'order-list' || name === 'task-list'

/** A list as the user likes new ones, with an item for each of the bodies. Tasks are still to be done. */
export function newList(
  name: ListName,
  bodies: readonly (readonly BlockState[])[],
  options: ListOptions,
  loose = options.preferLooseListItem,
): AnyListState {
  const marker = toBullet(options.bulletListMarker)
  const plainItems = bodies.map((children) => ({ name: 'list-item', children }) as const)
  switch (name) {
    case 'order-list': {
      // Numbering starts at 1 whatever the list replaces. The delimiter setting goes through
      // `toListDelimiter`, so a setting of `:` still gives `1.`.
      const meta: OrderListMeta = { start: 1, loose, delimiter: toListDelimiter(options.orderListDelimiter) }
      return { name, meta, children: plainItems }
    }
    case 'bullet-list':
      return { name, meta: { marker, loose }, children: plainItems }
    case 'task-list': {
      const tasks = bodies.map(
        (children) => ({ name: 'task-list-item', meta: { checked: false }, children }) as const,
      )
      // Tasks share the bullet marker, since their records carry one too.
      return { name, meta: { marker, loose }, children: tasks }
    }
  }
}
