import {
  type AnyListState,
  isAnyListState,
  type ListItemState,
  type OrderListState,
} from '../state/blockState'
import { type Position, type Records, recordAt, withText } from './recordTree'

/**
 * Numbers that no item can have at a place are words of what is pasted there, as in dates. Among bullets and tasks, a list begins with
 * 1. Among counted items, a text of another program may begin with the number of its item, or hold several that count on.
 */
export function withOwnNumbers(records: Records, at: Position, pasted: Records, isText: boolean): Records {
  const list = recordAt(records, at.slice(0, -2))
  if (!list || !isAnyListState(list) || ('start' in list.meta && !isText)) return pasted
  const number = 'start' in list.meta ? list.meta.start + (at.at(-2) ?? 0) : null
  return pasted.flatMap((block): Records => {
    const isList = block.name !== 'order-list' || block.meta.style || block.meta.start === 1
    return isList || (number !== null && countsOn(block, number)) ? [block] : withWords(list, block)
  })
}

function withWords({ meta }: AnyListState, { children }: OrderListState): Records {
  const items = children.map((item): ListItemState => {
    const [text, ...others] = item.children
    const number = item.meta?.orderMarker.replace(/(?=\D$)/, '\\')
    const isWord = text?.name === 'paragraph' && number
    return {
      name: 'list-item',
      children: isWord ? [withText(text, `${number} ${text.text}`), ...others] : item.children,
    }
  })
  const [first, ...rest] = items
  if (first && rest.length === 0) return first.children
  if ('start' in meta) return [{ name: 'order-list', meta, children: items }]
  return [{ name: 'bullet-list', meta, children: items }]
}

/** Whether the numbers of several items follow one another. A single one has to be that of its place. */
function countsOn({ children }: OrderListState, place: number): boolean {
  const numbers = children.map(({ meta }) => Number.parseInt(meta?.orderMarker ?? '', 10))
  const first = numbers.length > 1 ? (numbers[0] ?? 0) : place
  return numbers.every((number, index) => number === first + index)
}
