import type { Content } from '../block/base/content'
import { Format } from '../block/content/formattedText'
import type { FormatType } from '../config/actions'
import type { Engine, SelectionEndpoint } from '../engine'
import { toggled } from '../inline/formats/inlineFormat'
import { formattablePart } from '../inline/formats/tokenRanges'
import { drawMany } from '../inline/keepSelection'
import type { SourceRange } from '../inline/token'
import { createTextSelectionState, inOrder } from '../selection/state'
import type { EditedText } from '../utils/textChange'

type Place = Pick<SelectionEndpoint, 'block' | 'offset'>

/** Switches an inline format on or off in what is selected, in each text for itself. */
export function format(kivo: Engine, type: FormatType): void {
  const selection = kivo.canMutate ? kivo.editor.selection.getTextSelection() : null
  if (!selection) return
  const [start, end] = inOrder(selection)
  if (selection.isSelectionInSameBlock)
    formatText(start.block, { start: start.offset, end: end.offset }, type)
  // A link has one address, and an image one source.
  else if (type !== 'link' && type !== 'image') formatTexts(kivo, start, end, type)
}

function formatText(content: Content, selected: SourceRange, type: FormatType): void {
  if (!isFormattable(content)) return
  const isCaret = selected.start === selected.end
  // Marks that have no text yet can be read as a rule or a fence, and are still switched.
  const range = formattablePart(content.parse(), selected) ?? (isCaret ? selected : null)
  if (!range || (range.start === range.end && !isCaret)) return
  content.setCursor(range.start, range.end)
  content.format(type)
}

function formatTexts(kivo: Engine, start: Place, end: Place, type: FormatType): void {
  const formatted: { readonly block: Content; readonly start: number; readonly end: number }[] = []
  for (let block: Content | null = start.block; block; block = block.nextContentInContext()) {
    const selected = {
      start: block === start.block ? start.offset : 0,
      end: block === end.block ? end.offset : block.text.length,
    }
    const changed = formattedPart(block, selected, type)
    if (changed) {
      block.take(changed)
      formatted.push({ block, start: changed.start, end: changed.end })
    }
    if (block === end.block) break
  }
  // All texts first: drawing one reads the document, which every edit makes anew.
  drawMany(() => {
    for (const { block } of formatted) block.showText()
  })
  const [first] = formatted
  const last = formatted.at(-1)
  if (first && last)
    kivo.editor.selection.setSelection(
      createTextSelectionState(
        { block: first.block, offset: first.start },
        { block: last.block, offset: last.end },
      ),
    )
}

/** The text with a part of it formatted; null where none of that can be. */
function formattedPart(content: Content, selected: SourceRange, type: FormatType): EditedText | null {
  if (!isFormattable(content)) return null
  const range = formattablePart(content.parse(), selected)
  return range && range.start < range.end ? toggled(content, range, type) : null
}

/** A rule with format marks in it would no longer be a rule. */
export const isFormattable = (content: Content): content is Format =>
  content instanceof Format && content.blockName !== 'thematicbreak.content'
