import type { BlockState } from '../../state/blockState'
import { takeKey } from '../../utils/events'
import { differences } from '../../utils/textChange'
import { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import type { Content } from '../base/content'
import { isListBlock } from '../base/listBlock'
import type { Format } from './format'
import { type InterruptedText, lastEdit, remember, takeLastEdit } from './lastEdit'

// Backspace right after a key takes back no more than that key, and nothing less.

/** A line break has been written, with the caret behind it. */
export function rememberBreak(content: Format, before: InterruptedText, caret: number): void {
  remember(content, { break: { before, after: { text: content.text, place: caret } } })
}

/** Takes back the break that has been written before the caret, and all that it changed; false anywhere else. */
export function takeBreakBack(content: Format, caret: number): boolean {
  const { before, after } = lastEdit(content, 'break') ?? {}
  if (!before || after?.text !== content.text || after.place !== caret) return false
  content.kivo.editor.history.markInputBoundary('deleteContentBackward', null)
  restore(content, before)
  content.setCursor(before.place, before.place, true)
  return true
}

function restore(content: Content, { text, closers }: InterruptedText): void {
  content.edit(differences(content.text, text))
  content.kivo.editor.closers.set(content, closers)
}

/** The text has just lost a line break to Enter, which then takes it apart there. */
export function rememberLineBreak(content: Content, text: string, place: number): void {
  remember(content, { lostBreak: { text, place, left: content.text } })
}

/** Remembers what is about to be taken apart at the caret, with `above` for the text that will hold the head. */
export function rememberSplit(content: Content, head: string, tail: string, above = content): void {
  const cursor = content.getCursor()
  const line = takeLastEdit(content, 'lostBreak')
  if (!cursor?.isCollapsed) {
    takeLastEdit(above, 'split')
    return
  }
  const before = content.kivo.editor.closers.beforeKey(content, cursor.end.offset)
  const { text, place, closers } = line?.left === content.text ? { ...line, closers: [] } : before
  const tightLists = content
    .getAncestors()
    .filter(isListBlock)
    .filter(({ meta }) => !meta.loose)
  remember(above, { split: { text, place, closers, head, tail, tightLists } })
}

/** Whether two texts are what Enter made of one. */
export function areHalves(content: Content, below: string): boolean {
  const split = lastEdit(content, 'split')
  return split?.head === content.text && split.tail === below
}

/** Makes such halves one text again, in the block of `joined`, and returns where they meet; null for any others. */
export function rejoin(content: Content, below: string, joined = content): number | null {
  const split = lastEdit(content, 'split')
  if (!split || !areHalves(content, below)) return null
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
  if (kivo.editor.undecidedText.moveLine(from, content)) return
  const { parent, prev, next } = block
  if (/^ {4}/.test(text)) return
  content.checkInlineUpdate()
  if (content.outMostBlock) kivo.editor.undecidedText.waitAsWhole(content)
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
  const parts = new Map(blocks.map((block) => [block, textOf(block)]))
  remember(content, { divided: { state, place, parts, caret: caretIn(content), isMoved } })
}

/** Makes the lines one text again after the key that made blocks of them. True when it did. */
export function joinDividedText(content: Content, event: KeyboardEvent): boolean {
  const divided = takeLastEdit(content, 'divided')
  if (!divided || event.key !== 'Backspace' || event.ctrlKey || event.altKey || event.metaKey) return false
  const { state, place, parts, caret, isMoved } = divided
  const [first, ...others] = parts.keys()
  const isChanged = [...parts].some(([block, text]) => !block.parent || textOf(block) !== text)
  if (!first || isChanged || caret === undefined || caretIn(content) !== caret) return false
  content.kivo.editor.history.cutoff()
  for (const block of others) block.remove()
  const { content: text } = first.replaceWith(createBlock(content.kivo, state))
  text?.setCursor(place, place, true)
  if (isMoved) text?.keydownHandler(event)
  else takeKey(event)
  return true
}

const textOf = (block: Block): string | undefined => block.firstContentInDescendant()?.text

const caretIn = (content: Content): number | undefined => {
  const cursor = content.getCursor()
  return cursor?.isCollapsed ? cursor.end.offset : undefined
}
