import type { Content } from '../block/base/content'
import { Format } from '../block/content/formattedText'
import type { TableBodyCell } from '../block/gfm/table/tableCell'
import type { FormatType } from '../config/actions'
import type { Engine, SelectionEndpoint } from '../engine'
import { toggled } from '../inline/formats/inlineFormat'
import { formattablePart } from '../inline/formats/tokenRanges'
import { drawMany } from '../inline/keepSelection'
import type { SourceRange } from '../inline/token'
import { createTextSelectionState, inOrder } from '../selection/state'
import { cellsIn } from '../selection/tableBlocks'
import type { EditedText } from '../utils/textChange'

type Place = Pick<SelectionEndpoint, 'block' | 'offset'>

interface TextPart extends SourceRange {
  readonly block: Content
}

/** Switches an inline format on or off in what is selected, in each text for itself. */
export function format(kivo: Engine, type: FormatType): void {
  if (!kivo.canMutate) return
  const { selection } = kivo.editor
  const { tableContext } = selection
  const cells = tableContext ? cellsIn(tableContext.table, tableContext.range).flat() : []
  if (cells.length === 1) selection.table.selectText()
  const ends = selection.getTextSelection()
  const [start, end] = ends ? inOrder(ends) : []
  if (start && end && start.block === end.block)
    formatText(start.block, { start: start.offset, end: end.offset }, type)
  // A link has one address, and an image one source.
  else if (type === 'link' || type === 'image') return
  else if (start && end) formatBetween(kivo, start, end, type)
  else formatCells(kivo, cells, type)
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

function formatBetween(kivo: Engine, start: Place, end: Place, type: FormatType): void {
  const selected: TextPart[] = []
  for (let block: Content | null = start.block; block; block = block.nextContentInContext()) {
    const from = block === start.block ? start.offset : 0
    const to = block === end.block ? end.offset : block.text.length
    selected.push({ block, start: from, end: to })
    if (block === end.block) break
  }
  const formatted = formatParts(selected, type)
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

/** The cells stay selected. */
function formatCells({ editor }: Engine, cells: readonly TableBodyCell[], type: FormatType): void {
  const selected = editor.selection.getSelectionState()
  const texts = cells.flatMap(({ firstChild }) => firstChild ?? [])
  formatParts(
    texts.map((block) => ({ block, start: 0, end: block.text.length })),
    type,
  )
  editor.selection.setSelection(selected)
}

function formatParts(parts: readonly TextPart[], type: FormatType): TextPart[] {
  const formatted: TextPart[] = []
  for (const { block, ...selected } of parts) {
    const changed = formattedPart(block, selected, type)
    if (!changed) continue
    block.take(changed)
    formatted.push({ block, start: changed.start, end: changed.end })
  }
  // All texts first: drawing one reads the document, which every edit makes anew.
  drawMany(() => {
    for (const { block } of formatted) block.showText()
  })
  return formatted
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
