import type { Content } from '../block/base/content'
import { Format } from '../block/content/format'
import { LangInputContent } from '../block/content/langInputContent'
import type { Engine, SelectionEndpoint } from '../engine'
import { drawMany } from '../inline/keepSelection'
import { resolveTextSelectionEndpoints } from '../selection/state'
import type { SearchMatch } from './documentMatches'

interface Replacement {
  readonly start: number
  readonly end: number
  readonly text: string
}

/** Puts other texts in the place of matches, as one undo step. The caret stays where it was in its text. */
export function replaceMatches(
  kivo: Engine,
  matches: readonly SearchMatch[],
  textFor: (match: SearchMatch) => string,
): void {
  const byBlock = new Map<Content, Replacement[]>()
  for (const match of matches) {
    const { block, start, end } = match
    const text = block instanceof Format ? block.fitText(textFor(match)) : textFor(match)
    const replacements = byBlock.get(block)
    if (replacements) replacements.push({ start, end, text })
    else byBlock.set(block, [{ start, end, text }])
  }
  kivo.transact(() => {
    const state = kivo.editor.selection.getSelectionState()
    const ends = resolveTextSelectionEndpoints(kivo, state)
    const before = new Map([...byBlock.keys()].map((block) => [block, block.text]))
    // All texts first: drawing one reads the document, which every edit makes anew.
    for (const [block, text] of before) setText(block, replaceIn(text, byBlock.get(block) ?? []))
    drawMany(() => {
      for (const block of byBlock.keys()) block.showText()
    })
    if (ends && state?.kind === 'text') {
      const moved = ({ block, offset }: SelectionEndpoint): number =>
        movedOffset(offset, byBlock.get(block) ?? [])
      kivo.editor.selection.setSelection({
        kind: 'text',
        anchor: { ...state.anchor, offset: moved(ends.anchor) },
        focus: { ...state.focus, offset: moved(ends.focus) },
      })
    }
  })
}

/** The language of a code is a property of its block. */
function setText(block: Content, text: string): void {
  if (block instanceof LangInputContent) block.getAnchor().lang = text
  else block.text = text
}

function replaceIn(text: string, replacements: readonly Replacement[]): string {
  let result = ''
  let position = 0
  for (const { start, end, text: replacement } of replacements) {
    result += text.slice(position, start) + replacement
    position = end
  }
  return result + text.slice(position)
}

/** Where an offset lies after the replacements; one inside a match goes behind what took its place. */
function movedOffset(offset: number, replacements: readonly Replacement[]): number {
  let growth = 0
  for (const { start, end, text } of replacements) {
    if (offset <= start) break
    growth += text.length - (Math.min(offset, end) - start)
  }
  return offset + growth
}
