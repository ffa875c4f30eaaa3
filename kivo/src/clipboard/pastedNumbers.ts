import type { TreeNode } from '../block/base/treeNode'
import { fitsList, isCounted, isNextNumber } from '../block/typed/typedNumber'
import {
  type AnyListState,
  type BlockState,
  isAnyListState,
  type ListItemState,
  type OrderListState,
} from '../state/blockState'
import type { PasteData } from './pastedMarkdown'
import { type Position, paragraph, type Records, recordAt, withChildren, withText } from './recordTree'

/**
 * Numbers that no item can have at a place are words of a text that is pasted there, as in dates. Only the number of the item is
 * one, and several that count from 1 among counted items.
 */
export function withOwnNumbers(records: Records, at: Position, pasted: Records, data: PasteData): Records {
  if (data.own === 'words') return pasted.map(withWordAtStart)
  const list = recordAt(records, at.slice(0, -2))
  if (!list || !isAnyListState(list) || !isText(data)) return pasted
  const number = 'start' in list.meta ? list.meta.start + (at.at(-2) ?? 0) : null
  return pasted.flatMap((block): Records => {
    if (!isCounted(block)) return [block]
    const { start } = block.meta
    const isCountedAnew = number !== null && start === 1 && block.children.length > 1
    const fits = start === number || isCountedAnew
    return fits && runsOf(block, data).length === 1 ? [block] : withWords(list, block)
  })
}

/** Whether it comes from another program, and not as a list. */
const isText = ({ own, html }: PasteData): boolean => !own && !/<li\b/i.test(html)

function withWords({ meta }: AnyListState, { children }: OrderListState): Records {
  const items = children.map((item): ListItemState => ({ name: 'list-item', children: withMark(item) }))
  const [first, ...rest] = items
  if (first && rest.length === 0) return first.children
  if ('start' in meta) return [{ name: 'order-list', meta, children: items }]
  return [{ name: 'bullet-list', meta, children: items }]
}

/** Behind other words, a single item goes on with them, and its number is one of them. */
export function withFirstNumber(pasted: Records, data: PasteData): Records {
  const [first, ...others] = pasted
  const [item, ...items] = first && isCounted(first) ? first.children : []
  if (!item || items.length > 0 || !isText(data)) return withDates(pasted, data)
  return [...withMark(item, item.meta?.orderMarker), ...withDates(others, data)]
}

/**
 * Outside of lists, numbers that do not follow one another are words, unless they are counted from 1. In the `place` of a block,
 * the first and the last list go on with those above and below it.
 */
export function withDates(pasted: Records, data: PasteData, place: TreeNode | null = null): Records {
  if (data.own === 'words' && place?.blockName === 'paragraph') return pasted.map(withWordAtStart)
  if (data.own) return pasted
  return pasted.flatMap((block, index): Records => {
    if (!isCounted(block)) return [block]
    const runs = runsOf(block, data)
    const fitsAbove = !place || index > 0 || fitsList(place, 'prev', block, isNextNumber)
    const fitsBelow = !place || index < pasted.length - 1 || fitsList(place, 'next', block, isNextNumber)
    // A page says itself where a list goes on.
    const isMeant = block.meta.start === 1 || !data.html || !isText(data)
    if (isMeant && fitsAbove && fitsBelow && runs.length === 1) return [block]
    return runs.flatMap((children): Records => {
      const isWord = children.length === 1 && isText(data)
      if (numberOf(children[0]) !== 1 || isWord) return children.flatMap((item) => withMark(item))
      const sourceMarkers = children.flatMap(({ meta }) => meta?.orderMarker ?? [])
      // Blank lines part it from the others.
      return [{ ...block, meta: { ...block.meta, start: 1, loose: false, sourceMarkers }, children }]
    })
  })
}

const withWordAtStart = (block: BlockState): BlockState =>
  block.name === 'paragraph' ? withText(block, block.text.replace(/^\d+(?=[.)] )/, '$&\\')) : block

/** The items of a list, parted where their numbers do not follow one another. */
function runsOf({ children }: OrderListState, { html }: PasteData): ListItemState[][] {
  const runs: ListItemState[][] = []
  for (const item of children) {
    const run = runs.at(-1)
    const [number, next] = [numberOf(item), numberOf(run?.at(-1)) + 1]
    // Writers of Markdown may give 1 to all items.
    const isSame = number === 1 && next === 2 && !html
    if (run && (number === next || isSame)) run.push(item)
    else runs.push([item])
  }
  return runs
}

const numberOf = (item?: ListItemState): number => Number(/\d+/.exec(item?.meta?.orderMarker ?? '')?.[0])

/** The blocks of an item whose mark is a word. So are those right behind it, as in "12. 11. 2026" and "12. - 14. Mai". */
function withMark(
  { meta, children }: ListItemState,
  mark = meta?.orderMarker.replace(/(?=\D$)/, '\\'),
): Records {
  const [first, ...others] = children
  if (first?.name === 'paragraph') return [withText(first, `${mark} ${first.text}`), ...others]
  const [item, ...items] = first?.name === 'order-list' || first?.name === 'bullet-list' ? first.children : []
  if (!first || !item) return [paragraph(mark), ...children]
  const next = first.name === 'bullet-list' ? first.meta.marker : item.meta?.orderMarker
  return [
    ...withMark(item, `${mark} ${next}`),
    ...(items.length > 0 ? [withChildren(first, items)] : []),
    ...others,
  ]
}
