import { Block } from '../base/block'
import type { Content } from '../base/content'
import { isListBlock, type ListBlock } from '../base/listBlock'
import { rememberDivided } from './dividedText'
import type { Format } from './format'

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

/** Remembers what is about to be taken apart at the caret, with `above` for the text that will hold the head. */
export function rememberSplit(content: Content, head: string, tail: string, above = content): void {
  const cursor = content.getCursor()
  const line = brokenLines.get(content)
  brokenLines.delete(content)
  if (cursor?.isCollapsed) {
    const whole = line?.left === content.text ? line : { text: content.text, place: cursor.end.offset }
    const tightLists = content
      .getAncestors()
      .filter(isListBlock)
      .filter(({ meta }) => !meta.loose)
    splitTexts.set(above, { text: whole.text, place: whole.place, head, tail, tightLists })
  } else splitTexts.delete(above)
}

/** Whether two texts are what Enter made of one. */
export function areHalves(content: Content, below: string): boolean {
  const split = splitTexts.get(content)
  return split?.head === content.text && split.tail === below
}

/** Makes such halves one text again, in the block of `joined`, and returns where they meet; null for any others. */
export function rejoin(content: Content, below: string, joined = content): number | null {
  const split = splitTexts.get(content)
  if (!split || !areHalves(content, below)) return null
  joined.text = split.text
  for (const list of split.tightLists) if (list.parent) list.changeLoose(false)
  return split.place
}

/**
 * The text has come from the middle of a line to the start of a block. What it begins with is syntax now, as it will be
 * when the saved document is read; only blanks are not saved, and make no code of it. Backspace right after that finds the
 * text as it was: by itself, it would take the syntax away.
 */
export function convertMovedText(content: Format): void {
  const { text, kivo, block } = content
  const { parent, prev, next } = block
  if (/^ {4}/.test(text)) return
  content.checkInlineUpdate()
  const made = kivo.editor.activeContentBlock
  if (!made || made === content || !parent) return
  const blocks: Block[] = []
  for (let node = prev ? prev.next : parent.firstChild; node && node !== next; node = node.next)
    if (node instanceof Block) blocks.push(node)
  rememberDivided(made, blocks, { name: 'paragraph', text }, 0, true)
}
