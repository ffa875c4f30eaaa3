/*
 * Turns a parsed list into the record kept for it, and chooses the record's name and meta by the
 * kind of list. What the items hold is not read here: `childrenOf` is called once for each item,
 * in order, and its blocks become the item's children as they are.
 */
import { toBullet } from '../config/blockKinds'
import { toListDelimiter } from '../utils/listMarker'
import type { ListItemToken, ListToken } from '../utils/markdown/tokens'
import type {
  AnyListState,
  BlockState,
  BulletListMeta,
  ListItemState,
  OrderListMeta,
  TaskListItemState,
} from './blockState'

type ReadChildren = (item: ListItemToken) => BlockState[]

/** The record of a list whose items are all of one kind. */
export function listTokenToState(list: ListToken, childrenOf: ReadChildren): AnyListState {
  const { listType, ordered, items } = list
  // Comes before the test for numbers, as tasks may be numbered too: `ordered` in the meta then
  // tells such a list from one with bullets.
  if (listType === 'task') {
    const meta = ordered ? ({ ordered: true, ...orderListMeta(list) } as const) : bulletListMeta(list)
    return { name: 'task-list', meta, children: items.map((item) => taskListItemState(item, childrenOf)) }
  }
  const children = items.map((item) => listItemState(item, childrenOf))
  return listType === 'order'
    ? { name: 'order-list', meta: orderListMeta(list), children }
    : { name: 'bullet-list', meta: bulletListMeta(list), children }
}

/**
 * An item without a marker gets no `meta` key at all, rather than an undefined one.
 */
const listItemState = (item: ListItemToken, childrenOf: ReadChildren): ListItemState => ({
  name: 'list-item',
  ...(item.orderMarker !== undefined && { meta: { orderMarker: item.orderMarker } }),
  children: childrenOf(item),
})

const taskListItemState = (item: ListItemToken, childrenOf: ReadChildren): TaskListItemState => ({
  name: 'task-list-item',
  meta: {
    checked: item.checked === true,
    ...(item.orderMarker !== undefined && { orderMarker: item.orderMarker }),
  },
  children: childrenOf(item),
})

const bulletListMeta = ({ loose, items }: ListToken): BulletListMeta => ({
  marker: toBullet(items[0]?.bulletMarkerOrDelimiter),
  loose,
})

function orderListMeta({ start, loose, style, delimiter, items }: ListToken): OrderListMeta {
  // Items without a marker vanish in `flatMap`, so one such item makes the lengths differ and no
  // markers are kept: a shorter array would not match the items by index.
  const markers = items.flatMap((item) => item.orderMarker ?? [])
  return {
    start: typeof start === 'number' ? start : 1,
    loose,
    delimiter: delimiter ?? toListDelimiter(items[0]?.bulletMarkerOrDelimiter),
    ...(style && style !== 'decimal' && { style }),
    ...(markers.length === items.length && { sourceMarkers: markers }),
  }
}
