import { besideFormats } from '../../inline/formats/cutFormats'
import { contentOf, rangeOf } from '../../inline/formats/tokenRanges'
import { tokenEvents } from '../../inline/projections'
import { type InlineToken, isFormatToken } from '../../inline/token'
import { blocksOf, moveBlocks, removeWithEmptied } from '../base/blockMoves'
import { isListBlock } from '../base/listBlock'
import { isListItem } from '../base/nodeKinds'
import { startItem } from '../commonMark/levelMoves'
import { makeSubitem, moveListItems } from '../commonMark/listItemMoves'
import { convertIndentedParagraphs } from '../commonMark/paragraphIndentation'
import type { ParagraphContent } from '../content/paragraphContent'
import { completeTyping, takeTyped } from '../writing/autoPair'
import { insertTab } from './tabEdit'

/** Tab leaves a format at whose end the caret stands, nests a list item, or indents the text; Shift+Tab goes back. */
export function tabInParagraph(content: ParagraphContent, event: KeyboardEvent): void {
  const cursor = content.getCursor()
  if (!cursor) return
  const { anchor, focus, isCollapsed } = cursor
  const keepCursor = (): void => content.setCursor(anchor.offset, focus.offset, true)
  const { block } = content
  const item = block.parent
  // Below the text of an item, an empty line has been made just now: it moves, and not what stands there already.
  const isNewLine = !content.text && !block.isFirstChild() && isListItem(item)

  if (event.shiftKey) {
    if (isNewLine) {
      startItem(block, item)
      keepCursor()
      return
    }
    if (isCollapsed && unnest(content)) {
      keepCursor()
      return
    }
    const isInIndentation = /(?:^|\n)[ \t]*$/.test(content.text.slice(0, focus.offset))
    if (!isCollapsed || isInIndentation) indentText(content, true)
    return
  }

  const jump = isCollapsed ? closingMarkLength(content.parse(), focus.offset) : 0
  if (jump > 0) {
    content.setCursor(focus.offset + jump, focus.offset + jump, true)
    return
  }
  // In front of the first letter, blanks would stand beside the marker and make code of the text.
  if (isListItem(item) && isCollapsed && besideFormats(content.parse(), focus.offset) === 0) {
    // What has come to stand below an empty item goes back to the one above.
    if (!content.text && !isNewLine && block.next && isListItem(item.prev)) {
      moveBlocks(blocksOf(item), item.prev)
      item.remove()
    }
    const isInside = !content.text && !block.isFirstChild()
    if ((isInside && makeSubitem(block)) || moveListItems([item], 'indent')) keepCursor()
    return
  }
  indentText(content, false)
}

/** Takes the item out of its list, when that lies in the item of another one. */
function unnest({ block }: ParagraphContent): boolean {
  const item = block.parent
  const list = item?.parent ?? null
  const owner = list?.parent ?? null
  if (!isListItem(item) || !isListBlock(list) || !isListItem(owner)) return false
  if (list.isFirstChild() && item.isFirstChild()) {
    // There is no text above that the outer item would keep.
    moveBlocks(blocksOf(item), owner, list)
    removeWithEmptied(item)
    return true
  }
  return moveListItems([item], 'outdent')
}

/** What Tab leaves besides formats. */
const LEFT_BY_TAB: ReadonlySet<InlineToken['type']> = new Set([
  'inline_code',
  'inline_math',
  'emoji',
  'link',
  'image',
  'reference_link',
  'reference_image',
  'html_tag',
])

/** The length of the mark behind `offset` that ends a format, or the text of a link; 0 when there is none. */
function closingMarkLength(tokens: readonly InlineToken[], offset: number): number {
  const holdsOffset = ({ range }: InlineToken): boolean => range.start < offset && offset < range.end
  for (const { token, exiting } of tokenEvents(tokens, holdsOffset)) {
    if (exiting || !holdsOffset(token) || !(isFormatToken(token) || LEFT_BY_TAB.has(token.type))) continue
    const { end } = token.range
    const isAddressed = /^(?:reference_)?(?:link|image)$/.test(token.type)
    if (isAddressed && offset === end - 1) return 1
    if (offset === contentOf(token).end) return isAddressed ? 2 : end - offset
  }
  return 0
}

function indentText(content: ParagraphContent, unindent: boolean): void {
  if (!unindent) makeRoomForTab(content)
  insertTab(content, unindent)
  const selection = content.getCursor()
  if (selection) convertIndentedParagraphs([content], selection)
}

/** Within a line, blanks take the place of what is selected. Beside the marks of a format they would undo it. */
function makeRoomForTab(content: ParagraphContent): void {
  const cursor = content.getCursor()
  const range = cursor && rangeOf(cursor)
  if (!range || content.text.slice(range.start, range.end).includes('\n')) return
  const left = completeTyping(content, { inputType: 'deleteByCut', data: null }, content.textWithout(range))
  const place = besideFormats(content.parse(left.text), left.start)
  takeTyped(content, left)
  content.setCursor(place, place)
}
