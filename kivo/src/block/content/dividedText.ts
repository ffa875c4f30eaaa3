import { takeKey } from '../../utils/events'
import type { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import type { Content } from '../base/content'

/** A paragraph before a typed sign made a block of one of its lines, and where the sign was typed. */
interface UndividedText {
  readonly text: string
  readonly place: number
}

/** What has become of such a paragraph, with the text of each of its blocks. */
interface DividedText extends UndividedText {
  readonly parts: ReadonlyMap<Block, string | undefined>
}

const dividedTexts = new WeakMap<Content, DividedText>()

const textOf = (block: Block): string | undefined => block.firstContentInDescendant()?.text

/** Remembers what a paragraph was that stands in several blocks now, with the caret in `content`. */
export function rememberDivided(content: Content, blocks: readonly Block[], whole: UndividedText): void {
  dividedTexts.set(content, { ...whole, parts: new Map(blocks.map((block) => [block, textOf(block)])) })
}

/** Backspace right after that sign takes back no more than the sign: the lines are one paragraph again. True when it did. */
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
  const paragraph = first.replaceWith(createBlock(content.kivo, { name: 'paragraph', text: divided.text }))
  paragraph.content?.setCursor(divided.place, divided.place, true)
  return true
}
