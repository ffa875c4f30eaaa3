import type { Content } from '../block/base/content'
import { Format } from '../block/content/formattedText'
import { LangInputContent } from '../block/content/langInputContent'
import type { Engine, SelectionEndpoint } from '../engine'
import { withoutEmptyFormats } from '../inline/formats/cutParts'
import { drawMany } from '../inline/keepSelection'
import { resolveTextSelectionEndpoints } from '../selection/state'
import { asText } from '../state/textLines'
import { changedText, placeAfter, type TextChange, textChange } from '../utils/textChange'
import type { SearchMatch } from './documentMatches'

/** Puts other texts in the place of matches, as one undo step. The caret stays where it was in its text. */
export function replaceMatches(
  kivo: Engine,
  matches: readonly SearchMatch[],
  textFor: (match: SearchMatch) => string,
): void {
  const matched = new Map<Content, TextChange[]>()
  for (const match of matches) {
    const { block, start, end } = match
    const insert = block instanceof Format ? block.fitText(textFor(match)) : textFor(match)
    const replacements = matched.get(block)
    if (replacements) replacements.push({ start, end, insert })
    else matched.set(block, [{ start, end, insert }])
  }
  const byBlock = new Map<Content, readonly TextChange[]>()
  for (const [block, changes] of matched)
    byBlock.set(block, block instanceof Format ? withoutEmptyFormats(block, changes) : changes)
  kivo.transact(() => {
    const state = kivo.editor.selection.getSelectionState()
    const ends = resolveTextSelectionEndpoints(kivo, state)
    // All texts first: drawing one reads the document, which every edit makes anew.
    for (const [block, replacements] of byBlock) {
      const { text } = block
      // The language of a code is a property of its block.
      if (block instanceof LangInputContent) block.getAnchor().lang = changedText(text, replacements)
      else block.edit(replacements)
      // What is left of a sentence begins no block. Without its backslash, a mark is meant to.
      const isCut =
        block.parent?.blockName === 'paragraph' &&
        replacements.every(
          ({ start, end, insert }) => !insert && /[\p{L}\p{N}]/u.test(text.slice(start, end)),
        )
      const left = isCut ? asText(block.text) : block.text
      if (left !== block.text) block.edit(textChange(block.text, left))
    }
    drawMany(() => {
      for (const block of byBlock.keys()) block.showText()
    })
    if (ends && state?.kind === 'text') {
      const moved = ({ block, offset }: SelectionEndpoint): number =>
        placeAfter(byBlock.get(block) ?? [], offset, true)
      kivo.editor.selection.setSelection({
        kind: 'text',
        anchor: { ...state.anchor, offset: moved(ends.anchor) },
        focus: { ...state.focus, offset: moved(ends.focus) },
      })
    }
  })
  // What a text with the caret has become would wait until that leaves the line, but nobody is writing there.
  const { transactions, undecidedText } = kivo.editor
  transactions.absorb(() => {
    for (const block of byBlock.keys()) undecidedText.decide(block)
  })
}
