import { type BlockState, emptyStates } from '../../state/blockState'
import { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import { isListItem } from './blockMoves'
import { moveTyping } from './deletion'
import { rememberDivided } from './dividedText'
import type { Format } from './format'
import { convertToTask } from './taskShortcut'
import { typedBlock } from './typedBlock'

/** Turns the block of a text into the one whose syntax the text holds. */
export function convertIfNeeded(content: Format, before?: string): void {
  const { block, text, kivo } = content
  const context = { host: block.getState(), isInListItem: isListItem(block.parent) }
  const typed = typedBlock({ text, before, ...context }, kivo.options)
  if (typed === 'task') convertToTask(content)
  else if (typed === 'paragraph') convertToParagraph(content)
  else if (typed) {
    // Syntax that a paragraph held before is text: that of the task "- [ ] # a", for one.
    const wasText = before !== undefined && context.host.name === 'paragraph'
    if (wasText && typeof typedBlock({ text: before, ...context }, kivo.options) === 'object') return
    const caret = content.getCursor()?.end.offset
    const made = replaceBlock(content, typed.state, typed.start, typed)
    const first = made.content ?? made.firstContentInDescendant()
    const blocks = [typed.before ? made.prev : null, made, typed.after ? made.next : null].filter(isBlock)
    const { host } = context
    // A line directly below a link definition would move away from it.
    const isMore = host.name === 'setext-heading' || (host.name === 'paragraph' && host.meta)
    const isDivided = blocks.length > 1 || typed.state.name === 'setext-heading' || isMore
    if (first && isDivided && before !== undefined && caret !== undefined && 'text' in host)
      rememberDivided(first, blocks, { ...host, text: before }, caret - (text.length - before.length))
    // "- [ ] " typed at once, or put before a text that was a task already.
    if (first?.blockName === 'paragraph.content') convertToTask(first)
  }
}

/** Unless forced, a setext heading stays what it is: its text holds no syntax that could be broken. */
export function convertToParagraph(content: Format, force = false): void {
  const { block } = content
  if (!force && (block.blockName === 'paragraph' || block.blockName === 'setext-heading')) return
  replaceBlock(content, { ...emptyStates.paragraph, text: content.text }, 0)
}

/**
 * Puts a new block in the place of the text's own, between paragraphs for the lines around it. The caret stays at its
 * character; `start` is where the new block's text begins in the old one.
 */
function replaceBlock(
  content: Format,
  state: BlockState,
  start: number,
  { before, after }: { readonly before?: string; readonly after?: string } = {},
): Block {
  const { kivo, block } = content
  const cursor = content.getCursor()
  const paragraph = (text: string): Block => createBlock(kivo, { name: 'paragraph', text })
  if (before) block.parent?.insertBefore(paragraph(before), block)
  const made = block.replaceWith(createBlock(kivo, state))
  if (after) made.parent?.insertAfter(paragraph(after), made)
  const text = made.content ?? made.firstContentInDescendant()
  if (text) {
    kivo.editor.closers.moveTo(text, content, start)
    moveTyping(text, content, start)
  }
  if (cursor) text?.setCursor(cursor.anchor.offset - start, cursor.focus.offset - start, true)
  return made
}

const isBlock = (node: unknown): node is Block => node instanceof Block
