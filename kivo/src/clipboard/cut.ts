import type { Content } from '../block/base/content'
import { Format } from '../block/content/formattedText'
import { takeInput } from '../block/formatting/typedFormats'
import { withoutRange } from '../block/keys/deletion'
import { completeTyping, takeTyped } from '../block/writing/autoPair'
import { replaceSurrounded, unwrapSurrounded, withoutSurrounding } from '../block/writing/surroundedText'
import { remember } from '../block/writing/writing'
import type { Engine, ResolvedTextSelection } from '../engine'
import { cutsFormats } from '../inline/formats/cutFormats'
import type { SourceRange } from '../inline/token'
import { inOrder } from '../selection/state'
import { isBlankParagraph } from '../state/blockBoundaries'
import { type EditedText, edited } from '../utils/textChange'
import { applyEdit } from './applyEdit'
import { cutCells } from './cutCells'
import { cutRange, type Edited } from './cutRange'
import { withListsJoined } from './listItems'
import { paragraph, recordAt, replaceAt } from './recordTree'
import { selectedRange } from './selectedRange'

/** A part of one text. */
export interface TextRange extends SourceRange {
  readonly block: Content
}

/** Takes away what is selected, of whatever kind, and leaves the caret there. It may be about to be moved. */
export function cutSelection(kivo: Engine, isMoved = false): void {
  const { image, tableContext } = kivo.editor.selection
  const ends = kivo.editor.selection.getTextSelection()
  if (image) {
    cutInText(image.block, image.imageInfo.token.range)
  } else if (tableContext) {
    cutCells(kivo, tableContext)
  } else if (ends?.isSelectionInSameBlock) {
    const [{ block, offset: start }, { offset: end }] = inOrder(ends)
    if (start < end) cutInText(block, { start, end })
  } else if (ends) {
    cutAcrossBlocks(kivo, ends, isMoved)
  }
}

function cutInText(block: Content, range: SourceRange): void {
  const surround = cutsFormatsIn(block, range) ? unwrapSurrounded(block) : null
  if (surround) {
    // The marks of the formats that are cut stay with their text, before what takes the place of the selected one.
    cutSelection(block.kivo)
    surround()
    return
  }
  replaceSurrounded(block)
  const rest = block instanceof Format ? withoutRange(block, range) : block.textWithout(range)
  const left = completeTyping(block, { inputType: 'deleteByCut', data: null }, rest)
  takeInput(block, left)
  block.setCursor(left.start, left.start, true)
}

function cutAcrossBlocks(kivo: Engine, ends: ResolvedTextSelection, isMoved: boolean): void {
  kivo.editor.finishOpening()
  const [, { block: last }] = inOrder(ends)
  const { records, start, end } = selectedRange(kivo, ends)
  const left = cutRange(records, start, end)
  const cut = isMoved ? withoutEmptyNote(left) : left
  const joined = withListsJoined(cut.records, cut.caret.at)
  applyEdit(kivo, kivo.editor.transactions.candidateState, {
    records: joined.records,
    caret: { ...cut.caret, at: joined.at },
  })
  const { activeContentBlock: block } = kivo.editor
  if (!(block instanceof Format)) return
  const offset = block.getCursor()?.start.offset ?? 0
  joinAtCaret(block, offset)
  // A word may take the place of what stood before the rest.
  if (last.blockName === 'paragraph.content')
    remember(block, { beheaded: block.text.slice(0, offset) + last.text })
}

/** The first note with a label is the one that counts: an empty one would hide that which has been moved. */
function withoutEmptyNote({ records, caret }: Edited): Edited {
  const at = caret.at.slice(0, -1)
  const note = recordAt(records, at)
  if (note?.name !== 'footnote' || !note.children.every(isBlankParagraph)) return { records, caret }
  return { records: replaceAt(records, at, [paragraph()]), caret: { ...caret, at } }
}

/** The text behind the caret has come from another block. */
function joinAtCaret(block: Format, offset: number): void {
  const tail = block.text.slice(offset)
  if (offset <= block.firstPlace || !tail) return
  block.edit({ start: offset, end: block.text.length, insert: '' })
  const joint = block.append(tail)
  block.setCursor(joint, joint, true)
}

/** In characters. The browser takes out the formats of a longer part one by one, which can take seconds. */
const LONG = 5000

/** Whether the browser itself cannot replace what is selected: it knows neither blocks nor formats. */
export function isBeyondPage({ editor: { selection } }: Engine): boolean {
  const ends = selection.getTextSelection()
  if (selection.image || ends?.isSelectionInSameBlock === false) return true
  if (!ends || ends.isCollapsed) return false
  const [{ block, offset: start }, { offset: end }] = inOrder(ends)
  return block instanceof Format && (end - start > LONG || cutsFormatsIn(block, { start, end }))
}

/** The marks that a key has just put around the range can hide those of the formats. */
function cutsFormatsIn(block: Content, range: SourceRange): boolean {
  const plain = withoutSurrounding(block)
  return block instanceof Format && cutsFormats(block.parse(plain?.text), plain ?? range)
}

/** Puts a text in the place of another, and the caret behind it. */
export function putText({ block, start, end }: TextRange, added: string): void {
  takeAdded(block, added, edited(block, [{ start, end, insert: added }], start + added.length))
}

/** Makes a text that something was added to, up to `end`, that of its block, with the caret there. */
export function takeAdded(block: Content, data: string, added: EditedText): void {
  const input = { inputType: 'insertFromPaste', data }
  const typed = completeTyping(block, input, { ...added, start: added.end })
  takeTyped(block, typed)
  block.setCursor(typed.start, typed.end, true)
}

/** The same for text that is typed, in the form that the block can hold. */
export const typeText = (range: TextRange, text: string): void => putText(range, range.block.fitText(text))
