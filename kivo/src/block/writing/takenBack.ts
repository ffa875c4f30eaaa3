import type { BlockState } from '../../state/blockState'
import { takeKey } from '../../utils/events'
import { textChange } from '../../utils/textChange'
import type { Block } from '../base/block'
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
 * Enter has brought the end of a text here. A line that was not decided yet goes on waiting; false when none was. `from` is the text
 * that it was a part of.
 */
export function waitBelow(content: Format, from: Format): boolean {
  const { undecidedText } = content.kivo.editor
  const isUndecided = undecidedText.leaveAsText(from)
  if (isUndecided) undecidedText.wait(content)
  return isUndecided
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
