import type { TreeNode } from '../block/base/treeNode'
import { withNumbers } from '../block/commonMark/listRecords'
import { countsOn, fitsList, isCounted, isNextNumber, listBeside } from '../block/typed/typedNumber'
import {
  type AnyListState,
  type BlockState,
  childrenOf,
  isAnyListState,
  type ListItemState,
  type OrderListState,
} from '../state/blockState'
import { asText } from '../state/textLines'
import { isItem } from './listItems'
import type { PasteData } from './pastedMarkdown'
import { type Position, paragraph, type Records, recordAt, withChildren, withText } from './recordTree'

// In the text of another program, a number may be that of an item, or a word, as in dates. It is an item's only where a list
// shows that very number: a word that is kept can be deleted, but nobody sees one that is gone.

/** What a text brings into an item. */
export function withOwnNumbers(records: Records, at: Position, pasted: Records, data: PasteData): Records {
  if (data.own === 'words') return pasted.map(withWordAtStart)
  const list = recordAt(records, at.slice(0, -2))
  if (!list || !isAnyListState(list) || !isText(data)) return pasted
  const isFirst = at.at(-1) === 0
  const number = isFirst && 'start' in list.meta ? list.meta.start + (at.at(-2) ?? 0) : null
  return pasted.flatMap((block, index): Records => {
    const isList = !isCounted(block) || holdsMore(block) || (block.meta.start === number && countsOn(block))
    if (isList) return [withDatesInside(block)]
    return index === 0 ? withWords(list, block) : block.children.flatMap((item) => withMark(item))
  })
}

/** Whether anything belongs to the lines of a list, as code does to a step. Dates have nothing. */
const holdsMore = ({ children }: OrderListState): boolean => children.some((item) => item.children.length > 1)

/** Whether nothing else says what a number is: this editor does, and so do pages. */
const isText = ({ own, html }: PasteData): boolean => !own && !html

function withWords({ meta }: AnyListState, { children }: OrderListState): Records {
  const items = children.map((item): ListItemState => ({ name: 'list-item', children: withMark(item) }))
  const [first, ...rest] = items
  if (first && rest.length === 0) return first.children
  if ('start' in meta) return [{ name: 'order-list', meta, children: items }]
  return [{ name: 'bullet-list', meta, children: items }]
}

/** Behind other words, the first line goes on with them, and its number is one of them. */
export function withFirstNumber(pasted: Records, data: PasteData): Records {
  const [first, ...others] = pasted
  if (first?.name === 'paragraph' && data.html)
    return [withText(first, withPlainStart(first.text)), ...others]
  const [item, ...items] = first && isCounted(first) ? first.children : []
  if (!item || !isText(data)) return withDates(pasted, data)
  return [
    ...withMark(item, item.meta?.orderMarker),
    ...items.flatMap((next) => withMark(next)),
    ...withDates(others, data),
  ]
}

/** The same outside of lists. In the `place` of a block, the first and the last list go on with those above and below it. */
export function withDates(pasted: Records, data: PasteData, place: TreeNode | null = null): Records {
  if (data.own === 'words' && place?.blockName === 'paragraph') return pasted.map(withWordAtStart)
  if (!isText(data)) return place ? aboveList(pasted, place) : pasted
  return datesIn(pasted, (block, index) => {
    const fitsAbove = !place || index > 0 || fitsList(place, 'prev', block, isNextNumber)
    const fitsBelow = !place || index < pasted.length - 1 || fitsList(place, 'next', block, isNextNumber)
    return fitsAbove && fitsBelow
  })
}

/** Such blocks, where only those lists stay that count on, and of which `fits` says that they can stand where they do. */
function datesIn(blocks: Records, fits: (block: BlockState, index: number) => boolean): Records {
  return blocks.flatMap((block, index): Records => {
    if (isCounted(block) && !(fits(block, index) && countsOn(block)))
      return block.children.flatMap((item) => withMark(item))
    return [withDatesInside(block)]
  })
}

/** A quoted mail or a list holds dates as well. Right behind the marker of an item, no other list begins. */
function withDatesInside(block: BlockState): BlockState {
  const children = childrenOf(block)
  const inside = isAnyListState(block)
    ? children.map(withDatesInside)
    : datesIn(children, (_, index) => index > 0 || !isItem(block))
  const isSame =
    inside.length === children.length && inside.every((child, index) => child === children[index])
  // A block that stays the same record keeps the lines of its author.
  return isSame ? block : withChildren(block, inside)
}

/** A list begins with the same number when others come to stand above it. */
function aboveList(pasted: Records, place: TreeNode): Records {
  const [last, below] = [pasted.at(-1), listBeside(place, 'next')]
  if (!last || !isAnyListState(last) || !below || !('start' in below.meta)) return pasted
  if (fitsList(place, 'next', last, isNextNumber)) return pasted
  const { start } = below.meta
  return pasted.with(
    -1,
    withNumbers(last, ({ sourceMarkers: _, ...meta }) => ({ ...meta, start })),
  )
}

/** At the start of a text, words that could begin a block need a backslash. */
const withWordAtStart = (block: BlockState): BlockState =>
  block.name === 'paragraph' ? withText(block, asText(block.text)) : block

/** A line without that backslash, for the places where no block begins. */
export function withPlainStart(line: string): string {
  const plain = line.replace(/^(\d*)\\(?=[-+#>.)]|\* )/, '$1')
  return asText(plain) === line ? plain : line
}

/** Fenced code, or the start of a line with a backslash before the sign that would make a block of it. */
const START =
  /^[ \t>]*(`{3,}|~{3,})[\s\S]*?^[ \t>]*\1|^([ >]*(?:(?:[-*+]|\d+[.)]) +)*\d*)\\(?=[-+#>.)]|\* )/gm

/** Lines as somebody sends them in a message: their numbers and signs need no backslash there. */
export const asMessage = (markdown: string): string =>
  markdown.replace(START, (found: string, fence?: string, start = '') => (fence ? found : start))

const MARK_ALONE =
  /^[ >]*(?:[-*+]|\d+[.)]) *(?:\[[ x]\] *)?(?=\n)|(?<=\n)[ >]*(?:[-*+]|\d+[.)]) *(?:\[[ x]\] *)?\n?$/g

/** Blocks without the mark of an item of which only a line end was selected, in the first line or the last one. */
export const withoutLoneMarks = (markdown: string): string => markdown.replace(MARK_ALONE, '')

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
