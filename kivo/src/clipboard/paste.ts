import type { Content } from '../block/base/content'
import { showCaret } from '../block/base/showCaret'
import { CodeBlockContent } from '../block/content/codeBlockContent'
import { LangInputContent } from '../block/content/langInputContent'
import { TableCellContent } from '../block/content/tableCellContent'
import type { Engine } from '../engine'
import { contentPath } from '../selection/state'
import { applyEdit } from './applyEdit'
import { cutSelection, inOrder, putText, type TextRange } from './cut'
import { singleHttpUrl } from './pageTitle'
import { addressForLink, addressInText, linkSelection, titleAddress } from './pasteAddress'
import { pasteBlocks } from './pasteBlocks'
import { pasteCells } from './pasteCells'
import { type PasteData, pastedBlocks, pastedMarkdown } from './pastedMarkdown'
import { placeOf } from './recordTree'
import { PasteType } from './types'

/** Puts a text where the caret is, in the place of whatever is selected, as one step of the history. */
export function pasteText(kivo: Engine, data: PasteData): void {
  const isInCode = textForPaste(kivo) instanceof CodeBlockContent
  const markdown = isInCode && data.text ? data.text : pastedMarkdown(data, kivo.options)
  if (!markdown) return
  const address = data.pasteType === PasteType.NORMAL ? singleHttpUrl(markdown) : null
  const range = kivo.transact(() => {
    const place = makeRoom(kivo)
    if (place) insert(place, markdown, address, data)
    return place
  })
  const { activeContentBlock } = kivo.editor
  if (activeContentBlock) showCaret(activeContentBlock)
  if (range && address) void titleAddress(range.block, range.start, address)
}

/** The text in which a paste begins. */
export function textForPaste({ editor: { selection } }: Engine): Content | null {
  const ends = selection.getTextSelection()
  return (
    selection.image?.block ??
    selection.tableContext?.anchorCell.firstChild ??
    (ends && inOrder(ends)[0].block)
  )
}

/** Cuts what is selected beyond one text. */
export function makeRoom(kivo: Engine): TextRange | null {
  const { selection } = kivo.editor
  const { image, tableContext } = selection
  if (image) return { block: image.block, ...image.imageInfo.token.range }
  if (tableContext) selection.table.clearSelectedCells()
  else if (selection.getTextSelection()?.isSelectionInSameBlock === false) cutSelection(kivo)
  const ends = selection.getTextSelection()
  if (!ends) return null
  const [start, end] = inOrder(ends)
  return { block: start.block, start: start.offset, end: end.offset }
}

function insert(range: TextRange, markdown: string, address: string | null, data: PasteData): void {
  const { block, start, end } = range
  const destination = addressForLink(range, markdown)
  if (block instanceof LangInputContent) {
    const [line = ''] = markdown.trimStart().split('\n')
    block.updateLanguage(block.text.slice(0, start) + line + block.text.slice(end))
    block.setCursor(start + line.length, start + line.length, true)
  } else if (block instanceof CodeBlockContent || !markdown.trim()) {
    putText(range, markdown)
  } else if (destination) {
    putText(range, destination)
  } else if (address) {
    putText(range, linkSelection(range, address) ?? addressInText(range, address, data.html !== ''))
  } else {
    insertBlocks(range, markdown, data)
  }
}

function insertBlocks(range: TextRange, markdown: string, data: PasteData): void {
  const { block, start, end } = range
  const { kivo } = block
  kivo.editor.finishOpening()
  const records = kivo.editor.transactions.candidateState
  const { at } = placeOf({ path: contentPath(block), offset: start })
  const isTopLevel = at.length === 1
  const blocks = pastedBlocks(markdown, data, {
    ...kivo.options,
    githubAlerts: kivo.options.githubAlerts && isTopLevel,
    frontMatter: kivo.options.frontMatter && isTopLevel && at[0] === 0 && start === 0,
  })
  const [first] = blocks
  if (!(block instanceof TableCellContent))
    applyEdit(kivo, records, pasteBlocks(records, { at, start, end }, blocks))
  else if (blocks.length === 1 && first?.name === 'table') pasteCells(block, first)
  else putText(range, block.fitText(markdown.trim()))
}
