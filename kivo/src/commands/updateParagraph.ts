import { Block } from '../block/base/block'
import type { BlockName } from '../block/base/blockName'
import { isListBlock } from '../block/base/listBlock'
import { isAtxHeading, isQuote } from '../block/base/nodeKinds'
import type { Parent } from '../block/base/parent'
import { CodeBlockContent } from '../block/content/codeBlockContent'
import { SetextHeadingContent } from '../block/content/setextHeadingContent'
import { canConvertGithubAlert, convertGithubAlert } from '../block/gfm/githubAlertConversion'
import { unwrapCode } from '../block/keys/codeBlockContentKeys'
import { headingLevelOfLabel } from '../block/transforms/labelState'
import { isListName } from '../block/transforms/newList'
import {
  canTurnInto,
  insertBlockBelowByLabel,
  insertFrontMatterAtStart,
  replaceBlockByLabel,
} from '../block/transforms/turnInto'
import { BLOCK_LABELS, type BlockLabel, type ParagraphAction } from '../config/actions'
import type { Engine } from '../engine'
import { createTextSelectionState } from '../selection/state'
import { blockAtCaret, isMoreThanText, leadingText, topBlockAtCaret } from './caretBlocks'
import { convertList, unwrap, wrap } from './containers'
import { shiftHeadingLevel } from './headingLevel'
import { keepingSelection } from './keepingSelection'
import { blockAroundSelection, selectedBlocks } from './selectedBlocks'
import { toggleLooseness } from './toggleLooseness'

/** These are switched off where they are on. */
const TOGGLED: ReadonlySet<BlockName> = new Set(['block-quote', 'code-block', 'thematic-break'])

/** Makes what is selected the block that a word of the menus stands for, or plain text again if it is that already. */
export function updateParagraph(kivo: Engine, type: ParagraphAction): void {
  const top = topBlockAtCaret(kivo)
  if (!kivo.canMutate || !top) return
  switch (type) {
    case 'upgrade heading':
      shiftHeadingLevel(kivo, 'up')
      break
    case 'degrade heading':
      shiftHeadingLevel(kivo, 'down')
      break
    case 'loose-list-item':
      toggleLooseness(kivo)
      break
    case 'reset-to-paragraph':
      resetToParagraph(kivo, top)
      break
    default: {
      const label = BLOCK_LABELS.get(type)
      if (label && !convertAlert(kivo, top, label)) applyLabel(kivo, label)
    }
  }
}

/** Leaves plain text of a block: what a quote or the items of a list hold, or the text of any other. */
export function resetToParagraph(kivo: Engine, block: Block): void {
  if (!kivo.canMutate || block.blockName === 'table' || block.blockName === 'paragraph') return
  const { content } = block
  if (content instanceof SetextHeadingContent) content.dropEmptyLines()
  // Blanks before it would hide from the end of the edit what the saved paragraph is read as.
  const text = block.blockName === 'thematic-break' ? '' : leadingText(block).replace(/^[ \t]+/, '')
  keepingSelection(kivo, () => {
    if (content instanceof CodeBlockContent) unwrapCode(content)
    else if (block.blockName === 'footnote' || isListBlock(block) || isQuote(block)) unwrap(block)
    else replaceBlockByLabel({ kivo, block, label: 'paragraph', text })
  })
}

function applyLabel(kivo: Engine, label: BlockLabel): void {
  if (label === 'frontmatter') {
    insertFrontMatterAtStart(kivo)
    return
  }
  const block = blockAtCaret(kivo)
  if (label === 'paragraph') {
    if (block && !isMoreThanText(block)) resetToParagraph(kivo, block)
    return
  }
  const present = blockAroundSelection(kivo, isMeantBy(label))
  if (isListBlock(present) && isListName(label) && present.blockName !== label)
    keepingSelection(kivo, () => convertList(present, label))
  else if (present) resetToParagraph(kivo, present)
  else if (!wrapSelection(kivo, label) && block && !isMoreThanText(block)) convertOrInsert(kivo, block, label)
}

/** Whether a block around the selection is what the label asks for, or could be made that as a whole. */
function isMeantBy(label: BlockLabel): (block: Parent) => block is Block {
  const level = headingLevelOfLabel(label)
  return (block): block is Block => {
    if (isListName(label)) return isListBlock(block)
    if (level) return isAtxHeading(block) && block.meta.level === level
    return block instanceof Block && block.blockName === label && TOGGLED.has(block.blockName)
  }
}

/** Paragraphs, quotes and alerts at the top level become each other where the document's syntax has alerts. */
function convertAlert(kivo: Engine, top: Block, label: BlockLabel): boolean {
  if (!kivo.options.githubAlerts) return false
  if (!label.startsWith('github-alert ')) {
    if (label !== 'paragraph' && label !== 'block-quote') return false
    if (!canConvertGithubAlert(top, label)) return false
  }
  const selection = kivo.editor.selection.getTextSelection()
  const isAcross = selection?.anchor.block.outMostBlock !== selection?.focus.block.outMostBlock
  if (isAcross && label === 'block-quote' && top.blockName !== 'github-alert') return false
  if (!isAcross) convertGithubAlert(top, label)
  return true
}

/** Puts blocks that are selected together into a list, a quote or code; false for one block, or another label. */
function wrapSelection(kivo: Engine, label: BlockLabel): boolean {
  const blocks = selectedBlocks(kivo)
  const isInTable = blocks.length === 1 && blocks[0]?.blockName === 'table'
  if (blocks.length === 0 || isInTable) return false
  if (!isListName(label) && label !== 'block-quote' && label !== 'code-block') return false
  const wrapper = wrap(blocks, label)
  const first = wrapper?.firstContentInDescendant()
  const last = wrapper?.lastContentInDescendant()
  if (label === 'code-block') first?.setCursor(0, 0, true)
  else if (first && last)
    kivo.editor.selection.setSelection(
      createTextSelectionState({ block: first, offset: 0 }, { block: last, offset: last.text.length }),
    )
  return true
}

/** Text goes along into blocks that can hold it; all others are made below, or in the place of an empty block. */
function convertOrInsert(kivo: Engine, block: Block, label: BlockLabel): void {
  const text = leadingText(block)
  if (!text.trim()) replaceBlockByLabel({ kivo, block, label })
  else if (canTurnInto(block, label))
    keepingSelection(kivo, () => replaceBlockByLabel({ kivo, block, label, text }))
  else insertBlockBelowByLabel({ kivo, block, label })
}
