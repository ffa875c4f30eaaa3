import { atxHeadingBody } from '../block/commonMark/headingLine'
import { withNumbers } from '../block/commonMark/listRecords'
import { isBlankParagraph } from '../state/blockBoundaries'
import {
  type AnyListItemState,
  type AnyListState,
  childrenOf,
  isAnyListState,
  markdownListMarker,
} from '../state/blockState'
import type { Edited } from './cutRange'
import { beginsWithList, isItem, isSameList, withMore } from './listItems'
import { type Host, seat, sew } from './pasteSeam'
import {
  type Position,
  paragraph,
  type Records,
  recordAt,
  replaceAt,
  withChildren,
  withText,
} from './recordTree'

/** A pasted list, and the item at the caret, among whose neighbours it belongs. */
interface ItemPaste {
  readonly list: AnyListState
  readonly item: AnyListItemState
  readonly added: AnyListState
  /** What stands below the pasted list. */
  readonly others: Records
  /** Whether the list has come with the line feed before it, and with the one behind it. */
  readonly isBelowLine: boolean
  readonly isAboveLine: boolean
}

/**
 * Adds the items of a pasted list to those around the caret; null where they are no items there. Within a line, the first goes on
 * with the text before the caret, and the text behind it with the last. What else the item there holds stays with its text.
 */
export function pasteItems(records: Records, at: Position, host: Host, pasted: Records): Edited | null {
  const paste = itemPasteAt(records, at, host, pasted)
  if (!paste) return null
  const { list, item, added, others, isBelowLine, isAboveLine } = paste
  const { record, head, tail } = host
  const isApart = isAboveLine || others.length > 0
  const { blocks, seam } = sew([added, ...others], isApart ? '' : tail)
  const [first, ...items] = childrenOf(blocks[0] ?? added).filter(isItem)
  const [opening, ...inside] = first?.children ?? []
  if (!first || !opening) return null

  const [place = 0, index = 0] = [at.at(-1), at.at(-2)]
  const below = item.children.slice(place + 1)
  const stays = head !== '' && !tail
  // A task that goes on with a text would lose its box, unless it only stands for the end of the line above.
  const canJoin = opening.name === 'paragraph' && (first.name === 'list-item' || !opening.text)
  const joins = head !== '' && !isBelowLine && canJoin
  const line = withText(record, head + (joins ? opening.text : ''))
  const before = withChildren(item, [
    ...item.children.slice(0, place),
    ...(head ? [line] : []),
    ...(stays ? below : []),
  ])
  const placed = joins ? [withMore(before, inside), ...items] : [first, ...items]

  const own = paragraph(tail)
  const text = isApart ? tail && own : blocks[1]
  const behind = withChildren(item, [...(text ? [text] : []), ...(stays ? [] : below)])
  const goesOn = !text && (tail !== '' || beginsWithList(behind))
  const last = placed.at(-1)
  if (goesOn && last) placed.splice(-1, 1, withMore(last, behind.children))

  const siblings: Records = list.children
  const upper = siblings.slice(0, index).concat(joins || before.children.length === 0 ? [] : before)
  const lower = [...(goesOn || behind.children.length === 0 ? [] : [behind]), ...siblings.slice(index + 1)]
  const lists = amongItems(list, upper, withChildren(added, placed), isApart ? blocks.slice(1) : [], lower)
  const end = isAboveLine && tail ? { record: own, offset: 0 } : seam
  const caret = joins && seam.record === opening ? { record: line, offset: head.length + seam.offset } : end
  return seat(replaceAt(records, at.slice(0, -2), lists), caret, at, lists.length)
}

function itemPasteAt(
  records: Records,
  at: Position,
  { record, head, tail }: Host,
  copied: Records,
): ItemPaste | null {
  const [item, list] = [recordAt(records, at.slice(0, -1)), recordAt(records, at.slice(0, -2))]
  if (record.name !== 'paragraph' || !isItem(item) || !list || !isAnyListState(list)) return null
  const isAtStart = !head && at.at(-1) === 0
  const pasted = isAtStart && tail ? withLineEndApart(copied) : copied
  // Empty paragraphs stand for lines that end before the list and behind it.
  const [hasLineAbove, hasLineBelow] = [isBlankParagraph(pasted[0]), isBlankParagraph(pasted.at(-1))]
  const blocks = pasted.slice(hasLineAbove ? 1 : 0, hasLineBelow ? -1 : undefined)
  // Behind the text of another item, that of a task would lose its box.
  const last = blocks.at(-1)
  const isAboveTask =
    item.name === 'task-list-item' && isAtStart && tail !== '' && last !== undefined && isAnyListState(last)
  const isAboveLine = hasLineBelow || isAboveTask
  // Whole lines above the text of an item are one as well, with all that belongs to them.
  const lines =
    isAboveLine && !hasLineAbove && isAtStart && !(blocks[0] && isAnyListState(blocks[0]))
      ? newItem(item, blocks)
      : null
  const [first, ...others] = lines ? [withChildren(list, [lines])] : blocks
  if (!first || !isAnyListState(first)) return null
  const isEmptyTask = item.name === 'task-list-item' && !head && !tail
  // So does an empty item before those of a list of another kind.
  const [start, ...items] = childrenOf(first)
  const isOther = !isSameList(list, first) && head !== '' && items.length > 0
  const beginsEmpty = isOther && start !== undefined && childrenOf(start).every(isBlankParagraph)
  const isBelowLine = hasLineAbove || beginsEmpty
  const added = (isEmptyTask && asTasks(first)) || (beginsEmpty ? withChildren(first, items) : first)
  const isLike =
    isSameList(list, added) || (isBelowLine && markdownListMarker(list) === markdownListMarker(added))
  const place = at.at(-1) ?? 0
  // Between the blocks of an item, a list is one of them.
  const isBetween = !head && place > 0 && (tail !== '' || place < item.children.length - 1)
  return (head && !isLike) || isBetween ? null : { list, item, added, others, isBelowLine, isAboveLine }
}

/** A single line of another program with its end as a paragraph above an empty one. */
function withLineEndApart(pasted: Records): Records {
  const [line, ...others] = pasted
  return line?.name === 'paragraph' && others.length === 0 && line.text.endsWith('\n')
    ? [withText(line, line.text.slice(0, -1)), paragraph()]
    : pasted
}

/** Another item of that kind; null for a task that would have no text beside its box. */
function newItem({ name }: AnyListItemState, [first, ...others]: Records): AnyListItemState | null {
  if (!first) return null
  if (name === 'list-item') return { name, children: [first, ...others] }
  const text = first.name === 'atx-heading' ? paragraph(atxHeadingBody(first.text)) : first
  return text.name === 'paragraph' ? { name, meta: { checked: false }, children: [text, ...others] } : null
}

/** Bullets as what is still to be done; null where one of them has no text that could have a box. */
function asTasks({ name, meta, children }: AnyListState): AnyListState | null {
  if (name !== 'bullet-list' || !children.every((item) => item.children[0]?.name === 'paragraph')) return null
  return {
    name: 'task-list',
    meta,
    children: children.map((item) => ({
      name: 'task-list-item',
      meta: { checked: false },
      children: item.children,
    })),
  }
}

/** A list with another one, and what stands below that, among its items. They are one list where they can be. */
function amongItems(
  list: AnyListState,
  upper: Records,
  added: AnyListState,
  others: Records,
  lower: Records,
): Records {
  const isSame: boolean = isSameList(list, added)
  const hasSameItems = list.children[0]?.name === added.children[0]?.name
  const isOne = isSame || (hasSameItems && upper.length + lower.length > 0)
  // A single item has no blank line between itself and others, so that only then the pasted ones show how they are set off.
  const isNew = list.children.length === 1 && added.children.length > 1
  const loose = list.meta.loose || (isNew && added.meta.loose)
  const partOf = (items: Records, start = 0): Records =>
    items.length > 0 ? [withChildren(partFrom(list, start, loose), items)] : []
  const taken = isOne ? upper.concat(added.children) : upper
  const between = isOne ? others : [partFrom(added, 0, loose), ...others]
  return between.length > 0
    ? [...partOf(taken), ...between, ...partOf(lower, taken.length)]
    : partOf(taken.concat(lower))
}

/** The properties of a list for its items from an index on. */
function partFrom(list: AnyListState, index: number, loose: boolean): AnyListState {
  const record = Object.assign({}, list, { meta: { ...list.meta, loose } })
  return index === 0
    ? record
    : withNumbers(record, ({ sourceMarkers: _, ...meta }) => ({ ...meta, start: meta.start + index }))
}
