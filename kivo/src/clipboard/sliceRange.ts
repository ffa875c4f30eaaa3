import { atxHeadingBodyRange } from '../block/commonMark/headingLine'
import { withNumbers } from '../block/commonMark/listRecords'
import { isBlankParagraph } from '../state/blockBoundaries'
import { type AnyListState, type BlockState, childrenOf, isAnyListState } from '../state/blockState'
import { beginsWithList, withoutEmptyMark } from './listItems'
import {
  edgeText,
  isSamePosition,
  type Place,
  paragraph,
  type Records,
  recordAt,
  type TextRecord,
  textRecordAt,
  withChildren,
  withText,
} from './recordTree'

/**
 * What lies between two texts, as a document of its own. Blocks that are selected in part keep their kind and whatever is
 * around them, so lists stay lists and quotes stay quotes; only a table is never torn apart.
 */
export function sliceRange(records: Records, start: Place, end: Place): Records {
  const above = lineEndAbove(records, end)
  const isInBlock = above?.at[0] === start.at[0] && end.at[0] !== start.at[0]
  if (above && (isInBlock || withinItem(records, start, above))) return sliceRange(records, start, above)
  const slice = sliceList(records, start, end)
  const [block] = slice
  if (!block || start.at[0] !== end.at[0] || records.includes(block)) return slice
  const inItem = withinItem(records, start, end)
  if (inItem) return sliceList(inItem.records, inItem.start, inItem.end)
  // The items of an inner list keep its marks, without what is around them.
  const depth = depthOfList(records, start, end)
  if (depth > 0) {
    const { records: items, start: first, end: last } = within(records, start, end, depth)
    return sliceList(items, first, last)
  }
  // Some paragraphs of an alert are no alert.
  return block.name === 'github-alert' ? block.children : slice
}

/** The end of the text above, for the start of a text; null for the first one, and for any other place. */
function lineEndAbove(records: Records, { at, offset }: Place): Place | null {
  const depth = offset === 0 ? at.findLastIndex((index) => index > 0) : -1
  if (depth < 0) return null
  const above = at.slice(0, depth + 1).with(-1, (at[depth] ?? 0) - 1)
  const block = recordAt(records, above)
  const last = block && edgeText([block], 'last')
  if (!last) return null
  const place = [...above, ...last.slice(1)]
  return { at: place, offset: textRecordAt(records, place).text.length }
}

/** A range with the records in which its ends have their places. */
interface PlacedRange {
  readonly records: Records
  readonly start: Place
  readonly end: Place
}

/** How deep the innermost list is in which a range begins and ends; -1 outside of lists. */
const depthOfList = (records: Records, start: Place, end: Place): number =>
  start.at.findLastIndex((_, last) => {
    const at = start.at.slice(0, last + 1)
    const list = recordAt(records, at)
    return list && isAnyListState(list) && isSamePosition(at, end.at.slice(0, last + 1))
  })

/** A range as it lies in one of the blocks around it. */
function within(records: Records, start: Place, end: Place, depth: number): PlacedRange {
  const around = recordAt(records, start.at.slice(0, depth))
  const inner = (place: Place): Place => ({ ...place, at: place.at.slice(depth) })
  return { records: around ? childrenOf(around) : [], start: inner(start), end: inner(end) }
}

/** A range below the first line of an item, whose mark is not selected then; null for any other. */
function withinItem(records: Records, start: Place, end: Place): PlacedRange | null {
  const list = depthOfList(records, start, end)
  const depth = list + 2
  if (list < 0 || !isSamePosition(start.at.slice(0, depth), end.at.slice(0, depth))) return null
  const range = within(records, start, end, depth)
  const [first, second] = range.records
  const isAtLineEnd = first?.name === 'paragraph' && first.text.length === start.offset
  return start.at[depth] || (isAtLineEnd && second && !isAnyListState(second)) ? range : null
}

/** Every copy ends with a line feed. Behind this one, more shows that the end of a line within a text was selected. */
const LINE_END = ' '

/**
 * What Markdown drops at the edges of a selection: the blanks with which it begins within a paragraph, and the blank lines
 * where it begins at the end of one, or ends at the start of a block, also of an empty one.
 */
export function edgesAround(records: Records, start: Place, end: Place): { before: string; after: string } {
  if (start.at[0] === end.at[0]) {
    const above = lineEndAbove(records, end)
    // The lines of an item that were selected with their end.
    if (above && withinItem(records, start, above)) return { before: '', after: '\n' }
    const block = recordAt(records, start.at.slice(0, 1))
    const isQuote = block?.name === 'block-quote' || block?.name === 'github-alert'
    const range = isQuote ? within(records, start, end, 1) : withinItem(records, start, end)
    return range ? edgesAround(range.records, range.start, range.end) : { before: '', after: '' }
  }
  const [first, last] = [records[start.at[0] ?? 0], records[end.at[0] ?? 0]]
  const head = sliceList(first ? [first] : [], { ...start, at: start.at.with(0, 0) }, null)
  const tail = sliceList(last ? [last] : [], null, { ...end, at: end.at.with(0, 0) })
  const text = head[0]?.name === 'paragraph' ? head[0].text : ''
  const isAtEnd = head.length === 0 || /^\s+$/.test(text)
  // More blanks would make code of the text.
  const [blanks = ''] = /^(?:\n| {0,3})/.exec(text) ?? []
  const below = tail.at(-1)
  const endsLine = below?.name === 'paragraph' && below.text.endsWith('\n')
  const after = tail.every(isBlankParagraph) ? '\n' : endsLine ? LINE_END : ''
  return { before: isAtEnd ? '\n\n' : blanks, after }
}

/** Where nothing is cut off, the records are the same objects as before. */
function sliceList(records: Records, start: Place | null, end: Place | null): Records {
  const [first, last] = [start?.at[0] ?? 0, end?.at[0] ?? records.length - 1]
  return records.slice(first, last + 1).flatMap((record, index) => {
    const from = start && index === 0 ? inside(start) : null
    const to = end && first + index === last ? inside(end) : null
    if (record.name === 'table') return isBeside(record, from, to) ? [] : record
    if (!from && !to) return record
    return 'text' in record ? sliceText(record, from, to) : sliceContainer(record, from, to)
  })
}

/** Whether a selection only reaches the first or the last place in a table. */
function isBeside(table: BlockState, start: Place | null, end: Place | null): boolean {
  const cells = childrenOf(table)
  if (end) return !start && end.offset === 0 && isSamePosition(end.at, edgeText(cells, 'first') ?? [])
  const last = edgeText(cells, 'last') ?? []
  return (
    start !== null && isSamePosition(start.at, last) && start.offset === textRecordAt(cells, last).text.length
  )
}

function sliceContainer(record: Records[number], start: Place | null, end: Place | null): Records {
  const [before, after] = [childrenOf(record), sliceList(childrenOf(record), start, end)]
  if (after.length === before.length && after.every((child, index) => child === before[index]))
    return [record]
  if (after.length === 0) return []
  // Its name stays with the rest of a note: of two notes with one name, only the first is read.
  if (record.name === 'footnote' && start) return after
  if (!isAnyListState(record)) return [withChildren(record, after)]
  const [first, ...others] = after
  const left = countedFrom(record, start?.at[0] ?? 0)
  const listOf = (items: Records) => withChildren(left, withEdgeItems(before, items, start, end))
  if (!start || !first || before.includes(first) || !beginsWithList(first)) return [listOf(after)]
  // Nothing is selected of the mark above an inner list: its items come without it, and join later ones of their kind.
  const [list, ...below] = first.children
  // When a selection begins at the end of an item's text, that line end is selected, too.
  const withLineEnd = (items: Records): Records => {
    const [item] = items
    return item && start.at.length === 2 ? [emptied(item), ...items] : items
  }
  if (list && first.children.some((block) => isAnyListState(block) && block.name !== record.name))
    return [
      withChildren(list, withLineEnd(childrenOf(list))),
      ...below,
      ...(others.length > 0 ? [withChildren(record, others)] : []),
    ]
  return [listOf(withLineEnd([...withoutEmptyMark(first), ...others]))]
}

/** People refer to the items of a list that goes on with another one by their numbers. Those from 1 on are counted anew. */
function countedFrom(list: AnyListState, index: number): AnyListState {
  if (!('start' in list.meta) || list.meta.start === 1 || index === 0) return list
  return withNumbers(list, ({ sourceMarkers: _, ...meta }) => ({ ...meta, start: meta.start + index }))
}

/** An item of which only a line's start or end is selected stays, empty: it keeps what is pasted apart from its text. */
function withEdgeItems(items: Records, sliced: Records, start: Place | null, end: Place | null): Records {
  const edgeItem = (place: Place | null, from: Place | null, to: Place | null): Records => {
    const item = place && items[place.at[0] ?? 0]
    const isLeftOut = item && sliceContainer(item, from && inside(from), to && inside(to)).length === 0
    return isLeftOut ? [emptied(item)] : []
  }
  return [...edgeItem(start, start, null), ...sliced, ...edgeItem(end, null, end)]
}

const emptied = (item: Records[number]): Records[number] => withChildren(item, [paragraph()])

const inside = (place: Place): Place => ({ ...place, at: place.at.slice(1) })

function sliceText(record: TextRecord, start: Place | null, end: Place | null): Records {
  if (start?.isLanguage || end?.isLanguage) return isBlankParagraph(record) ? [] : [record]
  const { text } = record
  const [from, to] = [start?.offset ?? 0, end?.offset ?? text.length]
  if (record.name === 'thematic-break') return from < text.length && to > 0 ? [record] : []
  if (record.name === 'atx-heading') {
    const title = atxHeadingBodyRange(text)
    if (to <= title.start && to < text.length) return []
    // From the first letter on it is the heading; its marks are out of sight.
    if (from > title.start) {
      const part = text.slice(from, Math.min(to, title.end))
      return part ? [{ name: 'paragraph', text: part }] : []
    }
    return [to < text.length ? withText(record, text.slice(0, to)) : record]
  }
  if (from === 0 && to === text.length) return [record]
  return from < to ? [withText(record, text.slice(from, to))] : []
}
