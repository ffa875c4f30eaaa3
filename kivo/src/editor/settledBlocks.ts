import { Block } from '../block/base/block'
import { blocksOf, joinLists, moveBlocks } from '../block/base/blockMoves'
import { createBlock } from '../block/base/blockTypes'
import { isListBlock, type ListBlock } from '../block/base/listBlock'
import { isListItem } from '../block/base/nodeKinds'
import type { Parent } from '../block/base/parent'
import type { TreeNode } from '../block/base/treeNode'
import { HtmlBlock } from '../block/commonMark/htmlBlock/htmlBlock'
import { markerOf } from '../block/commonMark/listRecords'
import { ownNumberOf, withOwnNumber } from '../block/commonMark/ownNumber'
import { Paragraph } from '../block/commonMark/paragraph'
import { Format } from '../block/content/formattedText'
import { Footnote } from '../block/extra/footnote'
import { alertWrittenIn } from '../block/gfm/githubAlertConversion'
import { hasEmptyEnds, isOnEmptyLine } from '../block/keys/emptyEnds'
import { isInGap } from '../block/typed/convertLines'
import { isReadAsWhole } from '../block/typed/leftText'
import { convertToTask } from '../block/typed/taskShortcut'
import { fitsList, isNextNumber } from '../block/typed/typedNumber'
import { isKeptAsText, takeLastEdit } from '../block/writing/writing'
import { keepingSelection } from '../commands/keepingSelection'
import type { KivoOptions } from '../config/options'
import { isBlankParagraph, isFancyList } from '../state/blockBoundaries'
import { type BlockState, childrenOf, emptyStates } from '../state/blockState'
import { recordChanges } from '../state/recordChanges'
import { BlockLexer } from '../utils/markdown/blockLexer'
import { isOpenHtml } from '../utils/markdown/htmlBlocks'

type Records = readonly BlockState[]

/** A block that an edit has touched: it came or changed, or something came or went right above it. */
interface Touched {
  readonly block: Block
  readonly state: BlockState
  /** What it was; undefined for one that has come from elsewhere. */
  readonly before: BlockState | undefined
}

/** From the inside out. */
function touchedBlocks(parent: Parent, before: Records, after: Records): Touched[] {
  const places = new Map<number, BlockState | undefined>()
  for (const { position, before: old, after: state } of recordChanges(before, after)) {
    const isSame = old?.name === state?.name
    const below = state ? position + 1 : position
    if (state) places.set(position, isSame ? old : undefined)
    if (!isSame) places.set(below, after[below])
  }
  return [...places].flatMap(([place, old]) => {
    const [block, state] = [parent.queryBlock([place]), after[place]]
    if (!state || !(block instanceof Block)) return []
    const touched = { block, state, before: old }
    if (!('children' in state)) return [touched]
    return [...touchedBlocks(block, old ? childrenOf(old) : [], state.children), touched]
  })
}

/** At the end of an edit, each rule in turn looks at what that has touched, and at what the rules before it have made of it. */
export function settleBlocks(root: Parent, before: Records, after: () => Records): void {
  let [records, touched] = [before, [] as Touched[]]
  for (const rule of [settleText, settleFootnote, settleLists]) {
    if (after() !== records) [records, touched] = [after(), touchedBlocks(root, before, after())]
    for (const change of touched) if (change.block.outMostBlock) rule(change)
  }
}

/**
 * A text that has changed makes its block the one that this is read as, whoever changed it. One that has come to stand first in
 * an item makes a task of that if it begins with a box.
 */
function settleText({ block: { content }, state, before }: Touched): void {
  if (!content || content.isComposed || !('text' in state)) return
  const text = before && 'text' in before ? before.text : undefined
  if (text === undefined ? hasLostMarks(state, content.kivo.options) : text !== state.text) {
    content.checkInlineUpdate(takeLastEdit(content, 'beheaded') ?? text)
  } else if (state.name === 'paragraph' && !isKeptAsText(content)) convertToTask(content)
}

/** A heading or a rule can come from elsewhere and be written in by the same edit. */
function hasLostMarks({ name, text }: BlockState & { readonly text: string }, options: KivoOptions): boolean {
  const type = name === 'atx-heading' ? 'heading' : name === 'thematic-break' ? 'hr' : null
  return type !== null && new BlockLexer(text, options).tokens()[0]?.type !== type
}

/** Footnotes don't nest: those that have come to stand in another belong below it. */
function settleFootnote({ block }: Touched): void {
  const { kivo, parent } = block
  const around = block instanceof Footnote ? parent?.closestBlock('footnote') : null
  if (!parent || !(around instanceof Footnote) || !around.parent) return
  const notes = blocksOf(parent).filter((child) => child instanceof Footnote)
  if (notes.length === parent.length()) parent.insertBefore(createBlock(kivo, emptyStates.paragraph), block)
  const { parent: holder, next } = around
  keepingSelection(kivo, () => moveBlocks(notes, holder, next))
}

function settleLists({ block, state, before }: Touched): void {
  // What stood between two days of a diary has gone: neither is an item of a list that counts on.
  const isDate = state === before && isListBlock(block) && !fitsList(block, 'prev', state, isNextNumber)
  if (isDate && ownNumberOf(block) && isListBlock(block.prev) && ownNumberOf(block.prev)) {
    const text = block.firstContentInDescendant()
    if (text) keepingSelection(block.kivo, () => withOwnNumber(text))
    return
  }
  // What is written on an empty line parts the lists around it.
  let list: TreeNode | null = isListBlock(block) ? block : block.next
  while (isListBlock(list)) {
    const { next }: TreeNode = list
    settleList(list)
    list = next
  }
}

/**
 * Lists of one kind that have come to stand together are one, as they will be when the saved document is read. To Markdown, so
 * are those with the same marker, such as tasks: their numbers go on.
 */
function settleList(list: ListBlock): void {
  const { prev, kivo } = list
  const { fancyLists } = kivo.options
  const goesOn = isListBlock(prev) && markerOf(prev) === markerOf(list)
  const isSame = goesOn && prev.blockName === list.blockName
  if (isSame && !(fancyLists && 'start' in list.meta)) keepingSelection(kivo, () => joinLists(prev, list))
  else if (goesOn && !isSame && 'start' in prev.meta) list.setStart(prev.meta.start + prev.length())
  // In an item, a fancy list is only read as one if it counts from the start.
  else if (fancyLists && isListItem(list.parent) && isFancyList(list.emptyRecord)) list.setStart(1)
  else if (!goesOn) list.keepShownNumbers()
}

/** What only a whole text tells, such as HTML, is decided when its author has left it. */
export function awaitAuthors(root: Parent, before: Records, after: Records): void {
  const { undecidedText, activeContentBlock: written } = root.kivo.editor
  // Undoing can lead back to an empty line in which somebody was about to write.
  if (written instanceof Format && isInGap(written)) undecidedText.wait(written)
  else if (written instanceof Format && isOnEmptyLine(written)) undecidedText.waitInEmptyLine(written)
  for (const touched of touchedBlocks(root, before, after))
    for (const block of undecidedBlocks(touched))
      if (block instanceof Block && block.content) undecidedText.waitAsWhole(block.content)
}

function* undecidedBlocks({ block, state, before }: Touched): Generator<TreeNode | null> {
  // Behind the box of a task, all is text: what has been pushed from there can be another block.
  const isElsewhere = state !== before || block.parent?.blockName === 'task-list-item'
  if (isElsewhere && (isReadAsWhole(state) || hasEmptyEnds(state))) yield block
  // HTML that lacks its end would take in what has come to stand below it, so there it is text.
  if (!isBlankParagraph(state)) yield openHtmlAbove(block)
  // A quote becomes an alert when the author of its marker has left that.
  const alert = block.isOutMostBlock && !alertWrittenIn(before) ? alertWrittenIn(state) : null
  if (alert) yield block.find(alert.position)
}

function openHtmlAbove({ prev }: TreeNode): TreeNode | null {
  let above = prev
  while (above instanceof Paragraph && isBlankParagraph(above.getState())) above = above.prev
  return above instanceof HtmlBlock && isOpenHtml(above.getState().text) ? above : null
}

/**
 * Whether an edit has made an alert, or taken away HTML that can have been open around others. HTML that comes or changes is
 * decided when its author has left it.
 */
export const mayDecideAlerts = (before: Records, after: Records): boolean =>
  [...recordChanges(before, after)].some(
    ({ before: old, after: state }) =>
      old?.name !== state?.name && (old?.name === 'html-block' || state?.name === 'github-alert'),
  )
