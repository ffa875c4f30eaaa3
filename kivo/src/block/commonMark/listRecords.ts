import { type AnyListState, markdownListMarker, type OrderListMeta } from '../../state/blockState'
import { outlineLevel } from '../../utils/listMarker'
import { isListBlock, type ListBlock } from '../base/listBlock'

/** The record of a list with its properties, as they are for new items: without items, and without markers as written. */
export const emptyRecordOf = (list: ListBlock): AnyListState =>
  withNumbers(list.emptyRecord, ({ sourceMarkers: _, ...meta }) => meta)

/** The record of a list that goes on where `list` has its item at `index`. */
export const recordFrom = (list: ListBlock, index: number): AnyListState =>
  withNumbers(emptyRecordOf(list), (meta) => ({ ...meta, start: meta.start + index }))

/**
 * The record of what stands below a line that parts a list at `index`. It counts anew, but for numbers that don't begin with 1: they
 * name their items, as those of decisions do.
 */
export const recordBelow = (list: ListBlock, index: number): AnyListState =>
  'start' in list.meta && list.meta.start !== 1 ? recordFrom(list, index) : emptyRecordOf(list)

/** The record of a list inside an item. It counts anew: in documents with fancy lists from one, in others as `list` does. */
export const nestedRecordOf = (list: ListBlock): AnyListState =>
  list.kivo.options.fancyLists
    ? withNumbers(emptyRecordOf(list), (meta) => ({ ...meta, start: 1 }))
    : emptyRecordOf(list)

/** The record of a new list below an item of `list`. In an outline it is counted as its depth asks. */
export function sublistRecord(list: ListBlock): AnyListState {
  let depth = 1
  let root = list
  for (let above = root.parent?.parent ?? null; isListBlock(above); above = above.parent?.parent ?? null) {
    root = above
    depth++
  }
  const record = nestedRecordOf(list)
  if (!('style' in root.meta) || root.meta.style !== 'upper-roman') return record
  const { style, delimiter } = outlineLevel(depth)
  return withNumbers(record, ({ style: _, ...meta }) => ({
    ...meta,
    delimiter,
    ...(style !== 'decimal' && { style }),
  }))
}

/** Two lists with the same key look the same in Markdown. */
export const markerOf = (list: ListBlock): string => markdownListMarker(emptyRecordOf(list))

/** Changes how a list is numbered, if it is. */
export function withNumbers(
  state: AnyListState,
  change: (meta: OrderListMeta) => OrderListMeta,
): AnyListState {
  if (state.name === 'order-list') return { ...state, meta: change(state.meta) }
  if (state.name === 'task-list' && 'delimiter' in state.meta)
    return { ...state, meta: { ordered: true, ...change(state.meta) } }
  return state
}
