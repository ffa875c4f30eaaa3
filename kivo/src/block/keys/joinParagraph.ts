import type { Block } from '../base/block'
import { followers, moveBlocks, removeWithEmptied } from '../base/blockMoves'
import type { Content } from '../base/content'
import { isListItem } from '../base/nodeKinds'
import { moveTick } from '../gfm/taskListItem'

/**
 * Joins a paragraph to a text above it. The rest of an item that loses its text goes to the item above, and so stays on its level
 * when that ends with sub-items.
 */
export function joinParagraph(above: Content, paragraph: Block): void {
  const { parent: item } = paragraph
  const anchor = above.getAnchor()
  const emptied = !above.text && anchor?.isOnlyChild() ? anchor.parent : null
  // The next item keeps what it is, such as a day of a diary.
  if (isListItem(emptied) && emptied.next === item && paragraph.isFirstChild()) {
    emptied.remove()
    paragraph.content?.setCursor(0, 0, true)
    return
  }
  if (!above.text && anchor?.isFirstChild()) moveTick(item, anchor.parent)
  const joint = above.append(paragraph.content?.text ?? '')
  if (isListItem(item) && paragraph.isFirstChild() && anchor?.parent && item !== anchor.parent) {
    const { prev } = item
    const isBelow = isListItem(prev) && prev !== anchor.parent && above.getAncestors().includes(prev)
    if (isBelow) moveBlocks(followers(paragraph), prev)
    else moveBlocks(followers(paragraph), anchor.parent, anchor.next)
  }
  removeWithEmptied(paragraph)
  above.setCursor(joint, joint, true)
}
