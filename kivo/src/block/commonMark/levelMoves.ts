import type { AnyListState } from '../../state/blockState'
import type { Block } from '../base/block'
import { emptyCopy, fillWith, followers } from '../base/blockMoves'
import type { ListBlock } from '../base/listBlock'
import { newItem, replaceItem } from './listItemMoves'

// One step out of the item or the quote that holds a paragraph. None of them sets the caret.

/** A paragraph begins the next item, together with what stands below it. The first one stays behind, empty. */
export function startItem(paragraph: Block, item: Block): Block {
  const moved = paragraph.isFirstChild() ? followers(paragraph) : [paragraph, ...followers(paragraph)]
  const next = fillWith(newItem(item, []), moved)
  item.parent?.insertAfter(next, item)
  return next
}

/** The first paragraph of an item ends the list. Later items go on below it in a list of their own, which `restOf` describes. */
export function leaveList(paragraph: Block, item: Block, restOf: (list: ListBlock) => AnyListState): void {
  const others = followers(paragraph).map((block) => block.remove())
  replaceItem(item, paragraph.remove(), restOf)
  for (const block of others.reverse()) paragraph.parent?.insertAfter(block, paragraph)
}

/** A paragraph leaves its quote, which is split around it. */
export function leaveQuote(paragraph: Block, quote: Block): void {
  const outer = quote.parent
  const rest = paragraph.isFirstChild() ? [] : followers(paragraph)
  if (rest.length > 0) outer?.insertAfter(fillWith(emptyCopy(quote), rest), quote)
  if (outer) paragraph.insertInto(outer, paragraph.isFirstChild() ? quote : quote.next)
  if (quote.length() === 0) quote.remove()
}
