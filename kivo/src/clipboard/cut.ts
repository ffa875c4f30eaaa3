import type { Content } from '../block/base/content'
import { Format } from '../block/content/format'
import type { Engine, ResolvedTextSelection } from '../engine'
import type { SourceRange } from '../inline/token'
import { inOrder } from '../selection/state'
import { applyEdit } from './applyEdit'
import { cutCells } from './cutCells'
import { cutRange } from './cutRange'
import { placeOf } from './recordTree'

/** A part of one text. */
export interface TextRange extends SourceRange {
  readonly block: Content
}

/** Takes away what is selected, of whatever kind, and leaves the caret there. */
export function cutSelection(kivo: Engine): void {
  const { image, tableContext } = kivo.editor.selection
  const ends = kivo.editor.selection.getTextSelection()
  if (image) {
    typeText({ block: image.block, ...image.imageInfo.token.range }, '')
  } else if (tableContext) {
    cutCells(kivo, tableContext)
  } else if (ends?.isSelectionInSameBlock) {
    const [{ block, offset: start }, { offset: end }] = inOrder(ends)
    if (!ends.isCollapsed) typeText({ block, ...block.rangeToCut({ start, end }) }, '')
  } else if (ends) {
    cutAcrossBlocks(kivo, ends)
  }
}

function cutAcrossBlocks(kivo: Engine, ends: ResolvedTextSelection): void {
  const [start, end] = inOrder(ends)
  kivo.editor.finishOpening()
  const records = kivo.editor.transactions.candidateState
  applyEdit(kivo, records, cutRange(records, placeOf(start), placeOf(end)))
  convertToTyped(kivo.editor.activeContentBlock)
}

/** Puts a text in the place of another, and the caret behind it. */
export function putText({ block, start, end }: TextRange, text: string): void {
  block.text = block.text.slice(0, start) + text + block.text.slice(end)
  block.setCursor(start + text.length, start + text.length, true)
}

/** The same for text that is typed or deleted: the block becomes what it reads as now. */
export function typeText(range: TextRange, text: string): void {
  putText(range, range.block.fitText(text))
  convertToTyped(range.block)
}

const convertToTyped = (block: Content | null): void => {
  if (block instanceof Format) block.checkInlineUpdate()
}
