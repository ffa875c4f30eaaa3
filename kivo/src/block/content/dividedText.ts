import type { BlockState } from '../../state/blockState'
import { takeKey } from '../../utils/events'
import type { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import type { Content } from '../base/content'

/** A text from before a typed sign made a block of one of its lines, and what has become of it. */
interface DividedText {
  readonly state: BlockState
  /** Where the sign was typed. */
  readonly place: number
  /** The blocks in its place, with their texts. */
  readonly parts: ReadonlyMap<Block, string | undefined>
}

const dividedTexts = new WeakMap<Content, DividedText>()

const textOf = (block: Block): string | undefined => block.firstContentInDescendant()?.text

/** Remembers the record of a text that stands in these blocks now, with the caret in `content`. */
export function rememberDivided(
  content: Content,
  blocks: readonly Block[],
  state: BlockState,
  place: number,
): void {
  dividedTexts.set(content, { state, place, parts: new Map(blocks.map((block) => [block, textOf(block)])) })
}

/** Backspace right after that sign takes back no more than the sign: the lines are one text again. True when it did. */
export function joinDividedText(content: Content, event: KeyboardEvent): boolean {
  const divided = dividedTexts.get(content)
  dividedTexts.delete(content)
  if (!divided || event.key !== 'Backspace' || event.ctrlKey || event.altKey || event.metaKey) return false
  const [first, ...others] = divided.parts.keys()
  const isChanged = [...divided.parts].some(([block, text]) => !block.parent || textOf(block) !== text)
  if (!first || isChanged || !content.getCursor()?.isCollapsed) return false
  takeKey(event)
  content.kivo.editor.history.cutoff()
  for (const block of others) block.remove()
  const { content: text } = first.replaceWith(createBlock(content.kivo, divided.state))
  text?.setCursor(divided.place, divided.place, true)
  return true
}
