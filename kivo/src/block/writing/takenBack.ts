import type { BlockState } from '../../state/blockState'
import { takeKey } from '../../utils/events'
import { textChange } from '../../utils/textChange'
import { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import type { Content } from '../base/content'
import { isListBlock } from '../base/listBlock'
import type { Format } from '../content/formattedText'
import { closersIn, lastEdit, remember, takeLastEdit, type WrittenText } from './writing'

// Backspace right after a key takes back no more than that key, and nothing less.

/** The text before the key that is being carried out, with the caret at `place`. */
export const beforeKey = (content: Content, place: number): WrittenText =>
  takeLastEdit(content, 'begun') ?? { text: content.text, place, closers: closersIn(content) }

/** Takes back the break, or whatever else a key has written before the caret, and all that it changed; false anywhere else. */
export function takeBreakBack(content: Format, caret: number): boolean {
  const last = lastEdit(content, 'written')
  if (last?.caret !== caret) return false
  content.kivo.editor.history.markInputBoundary('deleteContentBackward', null)
  takeBack(content, last.before)
  return true
}

/** Makes a text what it was, with the caret there. */
export function takeBack(content: Content, before: WrittenText): void {
  restore(content, before)
  content.setCursor(before.place, before.place, true)
}

function restore(content: Content, { text, closers }: WrittenText): void {
  content.edit(textChange(content.text, text))
  content.kivo.editor.closers.set(content, closers)
}

/** Remembers what is about to be taken apart at the caret, with `above` for the text that will hold the head. */
export function rememberSplit(content: Content, head: string, tail: string, above = content): void {
  const cursor = content.getCursor()
  if (!cursor?.isCollapsed) {
    takeLastEdit(above, 'split')
    return
  }
  const before = beforeKey(content, cursor.end.offset)
  const tightLists = content
    .getAncestors()
    .filter(isListBlock)
    .filter(({ meta }) => !meta.loose)
  remember(above, { split: { ...before, tail, tightLists } }, head)
}

/** Makes what Enter took apart one text again, in the block of `joined`, and returns where it was; null for other texts. */
export function rejoin(content: Content, below: string, joined = content): number | null {
  const split = lastEdit(content, 'split')
  if (split?.tail !== below) return null
  restore(joined, split)
  for (const list of split.tightLists) if (list.parent) list.changeLoose(false)
  return split.place
}

/**
 * The text has come from the middle of a line to the start of a block. What it begins with is syntax now, as it will be
 * when the saved document is read; only blanks are not saved, and make no code of it. Backspace right after that finds the
 * text as it was: by itself, it would take the syntax away. `from` is the text that it was a part of.
 */
export function convertMovedText(content: Format, from: Format): void {
  const { text, kivo, block } = content
  const { undecidedText } = kivo.editor
  if (undecidedText.leaveAsText(from)) {
    // The line was not decided yet before the break, and goes on waiting behind it.
    undecidedText.wait(content)
    return
  }
  const { parent, prev, next } = block
  // Where all of it has moved, it is the text that it was.
  if (/^ {4}/.test(text) || !from.text.trim()) return
  content.checkInlineUpdate()
  const made = kivo.editor.activeContentBlock
  if (!made || made === content || !parent) return
  const blocks: Block[] = []
  for (let node = prev ? prev.next : parent.firstChild; node && node !== next; node = node.next)
    if (node instanceof Block) blocks.push(node)
  rememberDivided(made, blocks, { name: 'paragraph', text }, 0, true)
}

/** Remembers the record of a text that stands in these blocks now, with the caret in `content`. */
export function rememberDivided(
  content: Content,
  blocks: readonly Block[],
  state: BlockState,
  place: number,
  isMoved = false,
): void {
  const parts = new Map(blocks.map((block) => [block, heldIn(block)]))
  remember(content, { divided: { state, place, parts, caret: caretIn(content), isMoved } })
}

/** Makes the lines one text again after the key that made blocks of them. True when it did. */
export function joinDividedText(content: Content, event: KeyboardEvent): boolean {
  const { isMoved } = lastEdit(content, 'divided') ?? {}
  const isBackspace = event.key === 'Backspace' && !event.ctrlKey && !event.altKey && !event.metaKey
  if (!isBackspace) takeLastEdit(content, 'divided')
  const text = isBackspace ? joinDivided(content) : null
  if (!text) return false
  if (isMoved) text.keydownHandler(event)
  else takeKey(event)
  return true
}

/** The text that some blocks were before they were made, with the caret where it was; null when they have changed. */
export function joinDivided(content: Content): Content | null {
  const { state, place, parts, caret } = takeLastEdit(content, 'divided') ?? {}
  const [first, ...others] = parts?.keys() ?? []
  const isChanged = [...(parts ?? [])].some(([block, held]) => !block.parent || heldIn(block) !== held)
  if (!state || !first || isChanged || caret === undefined || caretIn(content) !== caret) return null
  content.kivo.editor.history.cutoff()
  for (const block of others) block.remove()
  const text = first.replaceWith(createBlock(content.kivo, state)).content
  text?.setCursor(place ?? 0, place ?? 0, true)
  return text
}

/**
 * What a block holds, to see later whether that has changed. A list may have more items by then, though its first text is
 * the same.
 */
const heldIn = (block: Block): string => `${block.length()} ${block.firstContentInDescendant()?.text}`

/** Where the caret is in a text; undefined when it is elsewhere, or something is selected. */
export const caretIn = (content: Content): number | undefined => {
  const cursor = content.getCursor()
  return cursor?.isCollapsed ? cursor.end.offset : undefined
}
