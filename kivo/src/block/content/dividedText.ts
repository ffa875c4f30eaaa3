import type { BlockState } from '../../state/blockState'
import { takeKey } from '../../utils/events'
import type { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import type { Content } from '../base/content'

/** A text from before it became one block or more, and what has become of it. */
interface DividedText {
  readonly state: BlockState
  /** Where the caret stood in it. */
  readonly place: number
  /** The blocks in its place, with their texts. */
  readonly parts: ReadonlyMap<Block, string | undefined>
  /** Where it stands now. */
  readonly caret: number | undefined
  /** Enter has brought the text here from the middle of a line. */
  readonly isMoved: boolean
}

const dividedTexts = new WeakMap<Content, DividedText>()

const textOf = (block: Block): string | undefined => block.firstContentInDescendant()?.text

const caretIn = (content: Content): number | undefined => {
  const cursor = content.getCursor()
  return cursor?.isCollapsed ? cursor.end.offset : undefined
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
  dividedTexts.set(content, { state, place, parts, caret: caretIn(content), isMoved })
}

/**
 * Backspace right after the key that made such blocks takes back no more than that key: the lines are one text again. True
 * when it did.
 */
export function joinDividedText(content: Content, event: KeyboardEvent): boolean {
  const divided = dividedTexts.get(content)
  dividedTexts.delete(content)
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
