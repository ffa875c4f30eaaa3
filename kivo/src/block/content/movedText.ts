import { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import type { Content } from '../base/content'
import { isListBlock, type ListBlock } from '../base/listBlock'
import type { Parent } from '../base/parent'
import type { Format } from './format'

/** What a text was before Enter brought it to the start of a block, and where it stood as a paragraph. */
interface MovedText {
  readonly text: string
  readonly parent: Parent
}

/** A text that Enter has taken apart, and what it left of it here and below. */
interface SplitText {
  readonly text: string
  readonly place: number
  readonly head: string
  readonly tail: string
  /** The lists around it without blank lines, which a second paragraph in an item needs. */
  readonly tightLists: readonly ListBlock[]
}

const splitTexts = new WeakMap<Content, SplitText>()

/** Texts that have just lost a line break to Enter, which then takes them apart there. */
const brokenLines = new WeakMap<Content, Pick<SplitText, 'text' | 'place'> & { readonly left: string }>()

export function rememberLineBreak(content: Content, text: string, place: number): void {
  brokenLines.set(content, { text, place, left: content.text })
}

/** Remembers what is about to be taken apart at the caret. */
export function rememberSplit(content: Content, head: string, tail: string): void {
  const cursor = content.getCursor()
  const line = brokenLines.get(content)
  brokenLines.delete(content)
  if (cursor?.isCollapsed) {
    const whole = line?.left === content.text ? line : { text: content.text, place: cursor.end.offset }
    const tightLists = content
      .getAncestors()
      .filter(isListBlock)
      .filter(({ meta }) => !meta.loose)
    splitTexts.set(content, { text: whole.text, place: whole.place, head, tail, tightLists })
  } else splitTexts.delete(content)
}

/** Whether two texts are what Enter made of one. */
export function areHalves(content: Content, below: string): boolean {
  const split = splitTexts.get(content)
  return split?.head === content.text && split.tail === below
}

/** Makes such halves one text again, and returns where they meet; null for any others. */
export function rejoin(content: Content, below: string): number | null {
  const split = splitTexts.get(content)
  if (!split || !areHalves(content, below)) return null
  content.text = split.text
  for (const list of split.tightLists) {
    if (!list.parent || !list.meta.loose) continue
    list.setLoose(false)
    content.transactions.replaceOperation([...list.path, 'meta', 'loose'], true, false)
  }
  return split.place
}

/** Texts of blocks that have just become what they are. */
const movedTexts = new WeakMap<Content, MovedText>()

/**
 * The text has come from the middle of a line to the start of a block. What it begins with is syntax now, as it will be
 * when the saved document is read; only blanks are not saved, and make no code of it.
 */
export function convertMovedText(content: Format): void {
  const { text, kivo, block } = content
  const { parent } = block
  if (/^ {4}/.test(text)) return
  content.checkInlineUpdate()
  const made = kivo.editor.activeContentBlock
  if (made && made !== content && parent && !text.includes('\n')) movedTexts.set(made, { text, parent })
}

/** Backspace right after that Enter finds the text as it was: by itself, it would take the syntax away. True when it did. */
export function joinMovedText(content: Format, event: KeyboardEvent): boolean {
  const moved = movedTexts.get(content)
  movedTexts.delete(content)
  const { key, ctrlKey, altKey, metaKey } = event
  if (!moved || key !== 'Backspace' || ctrlKey || altKey || metaKey) return false
  if (content.getCursor()?.end.offset !== 0) return false
  let { block } = content
  while (block.parent !== moved.parent && block.parent instanceof Block) block = block.parent
  if (block.parent !== moved.parent) return false
  const paragraph = block.replaceWith(createBlock(content.kivo, { name: 'paragraph', text: moved.text }))
  paragraph.content?.setCursor(0, 0, true)
  paragraph.content?.keydownHandler(event)
  return true
}
