import type { BlockName } from '../block/base/blockName'
import type { Content } from '../block/base/content'
import { atxHeadingBodyRange } from '../block/commonMark/headingLine'
import type { Engine } from '../engine'
import { marksEndingAt } from '../inline/formats/cutFormats'
import { onOneLine } from '../inline/oneLine'
import type { SourceRange } from '../inline/token'
import { isLegalOffset } from '../selection/state'
import type { TextSelectionState } from '../selection/types'
import { type EditedText, edited } from '../utils/textChange'

/** The texts between which selected text can be dragged. */
const TEXT_BLOCKS = new Set<BlockName>([
  'paragraph.content',
  'atxheading.content',
  'setextheading.content',
  'table.cell.content',
  'codeblock.content',
])

/** Selected text on its way to another place. */
export interface TextDragSource {
  readonly block: Content
  readonly start: number
  readonly end: number
  /** The text of the block when the drag began. */
  readonly original: string
  readonly selection: TextSelectionState
}

export interface TextDropPlace {
  readonly block: Content
  readonly offset: number
}

export const isTextPlace = ({ block, offset }: TextDropPlace): boolean =>
  TEXT_BLOCKS.has(block.blockName) && isLegalOffset(block.text, offset)

/** Whether a text can be dropped at a place. It cannot be moved to where it is, or copied into itself. */
export function canDropText(
  kivo: Engine,
  source: TextDragSource,
  place: TextDropPlace,
  isCopy: boolean,
): boolean {
  const { block, start, end, original } = source
  const { offset } = place
  const isCurrent =
    block.text === original && [block, place.block].every((text) => kivo.isBlockInDocument(text))
  if (kivo.isReadOnly || kivo.editor.isComposing || !isCurrent || !isTextPlace(place)) return false
  if (place.block.blockName === 'atxheading.content') {
    const title = atxHeadingBodyRange(place.block.text)
    if (offset < title.start || offset > title.end) return false
  }
  if (place.block !== block) return true
  return isCopy ? offset <= start || offset >= end : offset < start || offset > end
}

/** Moves or copies a text, as a step of the history of its own, and selects it where it is now. */
export function dropText(kivo: Engine, source: TextDragSource, place: TextDropPlace, isCopy: boolean): void {
  if (!canDropText(kivo, source, place, isCopy)) return
  kivo.editor.transact(() => moveText(source, place, isCopy), true, source.selection)
}

function moveText(source: TextDragSource, place: TextDropPlace, isCopy: boolean): void {
  const { block, start, end, original } = source
  const isOneLine = ['atxheading.content', 'table.cell.content'].includes(place.block.blockName)
  const moved = block.partOf({ start, end })
  // Not `BREAK_TAG`: a drag writes the tag as people do.
  const text = isOneLine ? onOneLine(moved, '<br>') : moved

  if (!isCopy) {
    block.take(textLeft(block, { start, end }))
    block.update()
  }
  const isBehind = !isCopy && place.block === block && place.offset > end
  const offset = isBehind ? place.offset + block.text.length - original.length : place.offset
  const dropped = place.block.textWith({ start: offset, end: offset }, text)
  place.block.take(dropped)
  place.block.setCursor(dropped.start, dropped.end, true)
}

/** A text without a range that goes elsewhere. A blank that is left before closing marks would undo them. */
function textLeft(block: Content, range: SourceRange): EditedText {
  const { text } = block
  const [head, tail] = [text.slice(0, range.start), text.slice(range.end)]
  const left = block.textWithout(range)
  const word = head.trimEnd()
  const marks =
    word === head || left.text !== head + tail ? null : marksEndingAt(block.syntaxOf(text) ?? [], range.end)
  if (!marks || word.length <= marks.open.end) return left
  const { close } = marks
  const insert = text.slice(close.start, close.end) + head.slice(word.length)
  return edited(block, [{ start: word.length, end: close.end, insert }], word.length)
}
