import {
  type AnyListItemState,
  type AnyListState,
  type BlockState,
  childrenOf,
  isAnyListState,
  markdownListMarker,
} from '../state/blockState'
import { type Position, type Records, recordAt, replaceAt, withChildren } from './recordTree'

export const isItem = (record: BlockState | undefined): record is AnyListItemState =>
  record?.name === 'list-item' || record?.name === 'task-list-item'

export const beginsWithList = (record: BlockState): record is AnyListItemState =>
  isItem(record) && record.children[0] !== undefined && isAnyListState(record.children[0])

/** Whether two lists read as one when they stand side by side. */
export const isSameList = (a: BlockState, b: BlockState): b is AnyListState =>
  isAnyListState(a) &&
  isAnyListState(b) &&
  a.name === b.name &&
  markdownListMarker(a) === markdownListMarker(b)

/** An item with more blocks at its end. Where two lists meet, the first takes in the items of the second. */
export function withMore(item: AnyListItemState, blocks: Records): AnyListItemState {
  const last = item.children.at(-1)
  const [first, ...others] = blocks
  if (!last || !first || !isAnyListState(last) || !isSameList(last, first))
    return withChildren(item, item.children.concat(blocks))
  const joined = withChildren(last, [...last.children, ...first.children])
  return withChildren(item, [...item.children.slice(0, -1), joined, ...others])
}

/**
 * Takes out a block. An item that would then begin with a list gives its place to the items of that list: it would be seen
 * as a mark without a text.
 */
export function takeOut(records: Records, at: Position): Records {
  const itemAt = at.slice(0, -1)
  const item = recordAt(records, itemAt)
  return at.at(-1) === 0 && isItem(item) && item.children.length > 1
    ? replaceAt(records, itemAt, withoutEmptyMark(withChildren(item, item.children.slice(1))))
    : replaceAt(records, at, [])
}

/** Takes out a text that has joined one above. The rest of its item goes to the item that holds the text now. */
export function takeOutJoined(records: Records, at: Position): Records {
  const itemAt = at.slice(0, -1)
  const item = recordAt(records, itemAt)
  if (at.at(-1) !== 0 || !isItem(item)) return takeOut(records, at)
  const aboveAt = itemAt.with(-1, (itemAt.at(-1) ?? 0) - 1)
  const above = recordAt(records, aboveAt)
  if (!isItem(above)) return takeOut(records, at)
  const left = replaceAt(records, itemAt, [])
  return replaceAt(left, aboveAt, [withMore(above, item.children.slice(1))])
}

/** Lists of one kind that a cut has brought together go on as one; `at` is where the caret is, and then where it goes. */
export function withListsJoined(
  records: Records,
  at: Position,
): { readonly records: Records; readonly at: Position } {
  let joined = records
  let caret = at
  /** The second list stands right below the first. */
  const join = (first: Position): number => {
    const second = first.with(-1, (first.at(-1) ?? 0) + 1)
    const [list, next] = [recordAt(joined, first), recordAt(joined, second)]
    if (!list || !next || !isAnyListState(list) || !isSameList(list, next)) return 0
    const whole = withChildren(list, [...list.children, ...next.children])
    joined = replaceAt(replaceAt(joined, second, []), first, [whole])
    return list.children.length
  }
  for (let depth = at.length - 1; depth > 0; depth--) {
    const here = at.slice(0, depth)
    join(here)
    const above = here.with(-1, (here.at(-1) ?? 0) - 1)
    const itemsAbove = join(above)
    if (itemsAbove > 0) caret = [...above, itemsAbove + (at[depth] ?? 0), ...caret.slice(depth + 1)]
  }
  return { records: joined, at: caret }
}

/** An item, or the items that take its place because it begins with their list. */
export function withoutEmptyMark(item: AnyListItemState): Records {
  const [list, ...others] = item.children
  if (!list || !isAnyListState(list)) return [item]
  const last = list.children.at(-1)
  if (!last || last.name !== item.name) return [item]
  return [...list.children.slice(0, -1), others.length > 0 ? withMore(last, others) : last]
}

/** Blocks without the empty item at an edge, which stands for the line end beside it, where no text is there to need it. */
export function withoutLineEnd(blocks: Records, edge: 0 | -1 = -1): Records {
  const list = blocks.at(edge)
  if (list?.name === 'block-quote') {
    const quoted = withoutLineEnd(list.children, edge)
    return quoted === list.children ? blocks : blocks.with(edge, withChildren(list, quoted))
  }
  if (!list || !isAnyListState(list)) return blocks
  const items = withoutEmptyItem(list.children, edge)
  return items.length > 0 && items !== list.children ? blocks.with(edge, withChildren(list, items)) : blocks
}

/** At the end, it may be that of an inner list, which it can have for itself. */
function withoutEmptyItem(items: Records, edge: 0 | -1): Records {
  const item = items.at(edge)
  const [text, ...others] = item ? childrenOf(item) : []
  if (!item || text?.name !== 'paragraph') return items
  const inner = others.at(-1)
  if (!inner) return text.text ? items : items.toSpliced(edge, 1)
  if (edge === 0 || !isAnyListState(inner)) return items
  const left = withoutEmptyItem(inner.children, edge)
  if (left === inner.children) return items
  const kept = left.length > 0 ? [withChildren(inner, left)] : []
  return items.with(edge, withChildren(item, [text, ...others.slice(0, -1), ...kept]))
}
