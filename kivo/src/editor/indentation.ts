import type { Block } from '../block/base/block'
import { followers } from '../block/base/blockMoves'
import type { Content } from '../block/base/content'
import { isListItem } from '../block/base/nodeKinds'
import { selectBetween } from '../block/base/selectBetween'
import type { TreeNode } from '../block/base/treeNode'
import { moveListItems } from '../block/commonMark/listItemMoves'
import {
  convertIndentedParagraphs,
  restoreIndentedParagraphs,
} from '../block/commonMark/paragraphIndentation'
import { indentLines, insertTab, isIndentShortcut, isTabKey } from '../block/keys/tabEdit'
import type { Engine, ResolvedTextSelection, SelectionEndpoint } from '../engine'
import { inOrder } from '../selection/state'
import { isKeyboardEvent } from '../utils/events'

/** Keys that indent or outdent: each press is an undo step of its own. */
export const isIndentationKey = (event: Event): boolean =>
  isKeyboardEvent(event) && (isTabKey(event) || isIndentShortcut(event))

const isUnindentation = (event: KeyboardEvent): boolean =>
  isTabKey(event) ? event.shiftKey : isIndentShortcut(event) && event.key === '['

/** Indents what the selection covers; false when the key is left to the text that holds the caret. */
export function handleIndentation(
  kivo: Engine,
  event: KeyboardEvent,
  selection: ResolvedTextSelection,
): boolean {
  const isShortcut = isIndentShortcut(event)
  const unindent = isUnindentation(event)
  if (unindent && restoreIndentedParagraphs(selection)) {
    event.preventDefault()
    const restored = kivo.editor.selection.getTextSelection()
    if (restored) indentSelection(restored, true)
    return true
  }
  if (!isShortcut && !(isTabKey(event) && isBeyondOneText(selection))) return false
  event.preventDefault()
  const { anchor, focus, isSelectionInSameBlock } = selection
  if (isSelectionInSameBlock && anchor.block.blockName === 'codeblock.content')
    insertTab(anchor.block, unindent, true)
  else if (!isShortcut || [anchor, focus].every(({ block }) => isParagraphText(block)))
    indentSelection(selection, unindent)
  return true
}

/** Whether Tab concerns more than the text that holds the selection: several texts, or the item that one belongs to. */
function isBeyondOneText({ anchor, isCollapsed, isSelectionInSameBlock }: ResolvedTextSelection): boolean {
  const isInItem = isParagraphText(anchor.block) && isListItem(anchor.block.parent?.parent ?? null)
  return !isSelectionInSameBlock || (!isCollapsed && isInItem)
}

const isParagraphText = ({ blockName }: Content): boolean => blockName === 'paragraph.content'

function indentSelection(selection: ResolvedTextSelection, unindent: boolean): void {
  const { anchor, focus, isCollapsed } = selection
  const [start, end] = inOrder(selection)
  const first = itemOf(start.block)
  let last = itemOf(end.block)
  // A selection that ends before an item's text does not mean the item.
  const isBeforeText =
    !isCollapsed && end.offset === 0 && (!last || last.firstContentInDescendant() === end.block)
  if (first && isBeforeText) {
    const previous = end.block.previousContentInContext()
    last = previous && itemOf(previous)
  }
  if (first && last) {
    const groups = itemsBetween(first, last)
    const canMove = unindent ? canBeMovedOut : canBeMovedIn
    if (!groups.every(canMove)) return
    for (const items of groups) moveListItems(items, unindent ? 'outdent' : 'indent')
    selectBetween(anchor, focus)
  } else if (!first && !last) {
    indentParagraphs(selection, start, end, unindent)
  }
}

/** The nearest list item around a block or a text. */
function itemOf({ parent }: TreeNode): Block | null {
  return parent === null || isListItem(parent) ? parent : itemOf(parent)
}

/**
 * The items from one to another, but for those that move along within others: neighbours in the innermost list, then those
 * in the list around it, and so on. Empty when no list holds both.
 */
function itemsBetween(first: Block, last: Block): (readonly Block[])[] {
  const ends = new Set<Block>()
  for (let item: Block | null = last; item; item = itemOf(item)) ends.add(item)
  const groups: (readonly Block[])[] = []
  for (let item: Block | null = first; item; item = itemOf(item)) {
    const items = item === first ? [first, ...followers(first)] : followers(item)
    const end = items.findIndex((each) => ends.has(each))
    if (end >= 0) return [...groups, items.slice(0, end + 1)]
    if (items.length > 0) groups.push(items)
  }
  return []
}

/** They keep their places towards each other only if all of them can move. */
const canBeMovedIn = ([first]: readonly Block[]): boolean => isListItem(first?.prev ?? null)
const canBeMovedOut = ([first]: readonly Block[]): boolean => isListItem(first?.parent?.parent ?? null)

/** Indents each line that the selection touches; nothing happens when it holds anything but neighbouring paragraphs. */
function indentParagraphs(
  { anchor, focus }: ResolvedTextSelection,
  start: SelectionEndpoint,
  end: SelectionEndpoint,
  unindent: boolean,
): void {
  const contents = paragraphsBetween(start.block, end.block)
  if (!contents) return
  const points = new Map<SelectionEndpoint, number>()
  for (const content of contents) {
    const from = content === start.block ? start.offset : 0
    const to = content === end.block ? end.offset : content.text.length
    if (content === end.block && content !== start.block && to === 0) continue
    const moved = indentLines(content, from, to, unindent)
    content.update()
    if (content === start.block) points.set(start, moved.anchor)
    if (content === end.block) points.set(end, moved.focus)
  }
  const [newAnchor, newFocus] = [anchor, focus].map((point) => ({
    block: point.block,
    offset: points.get(point) ?? point.offset,
  }))
  if (!newAnchor || !newFocus) return
  selectBetween(newAnchor, newFocus)
  convertIndentedParagraphs(contents, { anchor: newAnchor, focus: newFocus })
}

function paragraphsBetween(first: Content, last: Content): Content[] | null {
  const holder = first.parent?.parent
  const contents: Content[] = []
  for (let content: Content | null = first; content; content = content.nextContentInContext()) {
    if (!isParagraphText(content) || content.parent?.parent !== holder) return null
    contents.push(content)
    if (content === last) return contents
  }
  return null
}
