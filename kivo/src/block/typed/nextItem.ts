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

/** Whether a marker has begun the list of this item that was typed, without blanks, in a line of the text around it. */
function isBegunInLine({ parent: list }: Block): boolean {
  const { column, indent } = (list && markOf(list)) ?? {}
  return column === null && indent === 0
}

/** The item after which a typed one comes in a file, if nothing stands between the two. */
function itemAbove(content: Format, { start, state, mark = '' }: TypedBlock): Block | null {
  const { text, block, kivo } = content
  const own = block.parent
  if (!isListItem(own)) return null
  // Such lines make one list, although nobody has set them in below the text of the item around it.
  if (isBegunInLine(own) && areMarkedAlike(own, mark, kivo.options) && isNextNumber(own, state)) return own
  const { blocks } = holdersOf(content)
  const open = blocks.map((holder) => openBlockOf(holder, kivo.options))
  const margin = marginsOf(open)[open.findLastIndex(({ mark }) => mark === QUOTE) + 1] ?? ''
  const marker = text.slice(text.lastIndexOf('\n', start - 1) + 1, start)
  const place = placeBelow(open, [margin + marker + WORD], kivo.options)
  const item = place?.isNext ? blocks[place.depth] : undefined
  if (!item || !isNextNumber(item, state)) return null
  for (let node: TreeNode | null = block; node && node !== item; node = node.parent)
    if (node.next) return null
  return item
}
