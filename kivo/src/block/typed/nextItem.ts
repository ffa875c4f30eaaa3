import { emptyStates } from '../../state/blockState'
import { textChange } from '../../utils/textChange'
import type { Block } from '../base/block'
import { isFirstInTask, isListItem } from '../base/nodeKinds'
import type { TreeNode } from '../base/treeNode'
import { newItem } from '../commonMark/listItemMoves'
import type { Format } from '../content/formattedText'
import { offer } from '../writing/offeredLine'
import { rememberDivided } from '../writing/takenBack'
import { expectAnew } from '../writing/writing'
import { marginsOf, placeBelow, QUOTE, WORD } from './lineBelow'
import type { TypedBlock } from './typedBlock'
import { areMarkedAlike, holdersOf, markOf, openBlockOf } from './typedMarks'
import { isNextNumber } from './typedNumber'

/**
 * Shift+Enter goes on with the text of an item, but a marker that is typed in the new line begins the next item where it would
 * in a file. True when it has. `before` is the text without the last letter.
 */
export function beginNextItem(content: Format, typed: TypedBlock, before?: string): boolean {
  if (before === undefined) return false
  const { block, text } = content
  const host = block.getState()
  const item = typed.before && !typed.after ? itemAbove(content, typed) : null
  if (!item || !('text' in host)) return false
  const caret = content.getCursor()?.end.offset ?? text.length
  const next = newItem(item, [{ ...emptyStates.paragraph, text: text.slice(typed.start) }])
  content.edit(textChange(text, typed.before))
  item.parent?.insertAfter(next, item)
  const first = next.firstContentInDescendant()
  if (!first) return true
  first.setCursor(caret - typed.start, caret - typed.start, true)
  // Its box may follow.
  expectAnew(first, isFirstInTask(block))
  const { text: tail } = first
  if (isFirstInTask(block) && tail)
    offer(first, { above: content, gaps: [], marks: '', tail, left: tail, length: 0 })
  rememberDivided(first, [block, next], { ...host, text: before }, caret - (text.length - before.length))
  return true
}

/** Whether the marker of an item's list was typed without blanks, also where that stands in another item. */
const isMarkedAtStart = ({ parent: list }: Block): boolean => list !== null && markOf(list)?.column === 0

/** The item after which a typed one comes, if nothing stands between the two. */
function itemAbove(content: Format, typed: TypedBlock): Block | null {
  const { block } = content
  const item = isListItem(block.parent) ? itemBefore(content, block.parent, typed) : null
  if (!item || !isNextNumber(item, typed.state)) return null
  for (let node: TreeNode | null = block; node && node !== item; node = node.parent)
    if (node.next) return null
  return item
}

/** The item around the text, or the one with which the marker would go on in a file. */
function itemBefore(content: Format, own: Block, { start, mark = '' }: TypedBlock): Block | undefined {
  const { text, kivo } = content
  const marker = text.slice(text.lastIndexOf('\n', start - 1) + 1, start)
  // Who sets in neither of two lines below one another means one list, although in a file they would end the item around it.
  const isAlike = isMarkedAtStart(own) && areMarkedAlike(own, mark, kivo.options)
  if (isAlike && !marker.startsWith(' ')) return own
  const { blocks } = holdersOf(content)
  const open = blocks.map((holder) => openBlockOf(holder, kivo.options))
  const margin = marginsOf(open)[open.findLastIndex((holder) => holder.mark === QUOTE) + 1] ?? ''
  const place = placeBelow(open, [margin + marker + WORD], kivo.options)
  return place?.isNext ? blocks[place.depth] : undefined
}
