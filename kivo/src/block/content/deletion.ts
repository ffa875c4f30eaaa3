import type { InlineToken } from '../../inline/token'
import { isImageToken } from '../../inline/token'
import { firstGraphemeLength, lastGraphemeLength } from '../../utils/grapheme'
import { Block } from '../base/block'
import { completePair } from './autoPair'
import { followers, isListItem, moveBlocks, removeWithEmptied } from './blockMoves'
import { offerEmoji } from './emoji'
import type { Format } from './format'

/**
 * Deletes the character before the caret. Words, lines and selections are left to the browser, which knows the system's
 * conventions; at the edge of some syntax it would delete a single character on the wrong side.
 */
export function deleteBackward(content: Format, event: KeyboardEvent): void {
  const caret = caretAlone(content)
  if (!caret || hasModifier(event)) return
  event.preventDefault()
  const token = content.parse().find(({ range }) => range.end === caret)
  if (selectImage(content, event, token)) return
  const length =
    token?.type === 'reference_image' ? token.raw.length : lastGraphemeLength(content.text.slice(0, caret))
  deleteCharacter(content, caret - length, caret, 'deleteContentBackward')
}

/** Deletes the character after the caret, or joins the next paragraph to this text. */
export function deleteForward(content: Format, event: KeyboardEvent): void {
  const caret = caretAlone(content)
  if (caret === null) return
  if (caret === content.text.length) {
    event.preventDefault()
    joinNextParagraph(content)
    return
  }
  // With Shift, the key cuts.
  if (hasModifier(event) || event.shiftKey) return
  event.preventDefault()
  const token = content.parse().find(({ range }) => range.start === caret)
  if (selectImage(content, event, token)) return
  const end = caret + firstGraphemeLength(content.text.slice(caret))
  deleteCharacter(content, caret, end, 'deleteContentForward')
}

/** The first key press selects an image; the next one, which the selection handles itself, deletes it. */
function selectImage(content: Format, event: KeyboardEvent, token: InlineToken | undefined): boolean {
  if (!token || !isImageToken(token)) return false
  event.stopPropagation()
  content.kivo.editor.selection.selectImage({ block: content, token })
  return true
}

function caretAlone(content: Format): number | null {
  const cursor = content.getCursor()
  return cursor?.isCollapsed ? cursor.start.offset : null
}

const hasModifier = ({ ctrlKey, altKey, metaKey }: KeyboardEvent): boolean => ctrlKey || altKey || metaKey

function deleteCharacter(content: Format, start: number, end: number, inputType: string): void {
  const { text: before } = content
  const tokens = content.parse()
  content.kivo.editor.history.markInputBoundary(inputType, null)
  const deleted = { text: before.slice(0, start) + before.slice(end), start, end: start }
  const left = completePair(
    { text: before, tokens },
    deleted,
    { inputType, data: null },
    content.kivo.options,
  )
  content.text = left.text
  content.setCursor(left.start, left.start, true)
  offerEmoji(content)
  content.checkInlineUpdate(before)
}

function joinNextParagraph(content: Format): void {
  const next = content.nextContentInContext()
  const anchor = content.getAnchor()
  const paragraph = next?.parent
  if (next?.blockName !== 'paragraph.content' || !(paragraph instanceof Block) || !anchor?.parent) return
  content.kivo.editor.history.cutoff()
  const { text: before } = content
  const joint = content.append(next.text)
  const item = paragraph.parent
  // The rest of an item that loses its text goes along with it.
  if (isListItem(item) && item !== anchor.parent) moveBlocks(followers(paragraph), anchor.parent, anchor.next)
  removeWithEmptied(paragraph)
  content.setCursor(joint, joint, true)
  content.checkInlineUpdate(before)
}
