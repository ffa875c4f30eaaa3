import { createBlock } from '../block/base/blockTypes'
import type { Content } from '../block/base/content'
import { isAtxHeading } from '../block/base/nodeKinds'
import { atxHeadingBody } from '../block/commonMark/headingLine'
import { CodeBlockContent } from '../block/content/codeBlockContent'
import { Format } from '../block/content/formattedText'
import { HeadingContent } from '../block/content/headingContent'
import { LangInputContent } from '../block/content/langInputContent'
import { TableCellContent } from '../block/content/tableCellContent'
import { sectionOf } from '../block/folding'
import { indentationAt } from '../block/keys/lineBreaks'
import { divideAtGaps } from '../block/typed/convertLines'
import { replaceSurrounded } from '../block/writing/surroundedText'
import { closersIn } from '../block/writing/writing'
import type { KivoOptions } from '../config/options'
import type { Engine, Path } from '../engine'
import { besideFormats, formatsAround } from '../inline/formats/cutFormats'
import { joinTexts } from '../inline/formats/joinTexts'
import { showCaret } from '../selection/showCaret'
import { comparePaths, contentPath, createTextSelectionState, inOrder } from '../selection/state'
import { isBlankParagraph } from '../state/blockBoundaries'
import { type BlockState, childrenOf, emptyStates, isAnyListState } from '../state/blockState'
import { CODE_INDENT, indentationWidth } from '../utils/indentation'
import { trimBlankEnd } from '../utils/markdown/blanks'
import { isReferenceDefinition } from '../utils/markdown/referenceDefinition'
import { lineBounds } from '../utils/range'
import { applyEdit } from './applyEdit'
import { codeInText } from './codeInText'
import { copySelection } from './copy'
import { cutSelection, isBeyondPage, putText, type TextRange, takeAdded } from './cut'
import { isItem } from './listItems'
import { singleHttpUrl } from './pageTitle'
import { addressForLink, addressInText, linkSelection, titleAddresses } from './pasteAddress'
import { pasteAbove, pasteBlocks } from './pasteBlocks'
import { pasteCells } from './pasteCells'
import { withEdges } from './pastedEdges'
import { isFromWordProcessor } from './pastedHtml'
import { bareLinksOf, type PasteData, pastedBlocks, pastedMarkdown } from './pastedMarkdown'
import { withDates, withFirstNumber, withOwnNumbers, withoutLoneMarks, withPlainStart } from './pastedNumbers'
import {
  type Position,
  paragraph,
  placeOf,
  type Records,
  recordAt,
  replaceAt,
  textRecordAt,
  withText,
} from './recordTree'
import { CopyType, PasteType } from './types'

/** Puts a text where the caret is, in the place of whatever is selected, as one step of the history. */
export function pasteText(kivo: Engine, data: PasteData): void {
  const content = textForPaste(kivo)
  const isWord = content !== null && !data.text.includes('\n') && isInVerbatimWord(content)
  const isInCode = content instanceof CodeBlockContent || isWord
  const markdown = isInCode && data.text ? linesOf(data) : pastedMarkdown(data, kivo.options)
  if (!markdown) return
  const address =
    data.pasteType === PasteType.NORMAL && !/^\s|[ \t]$/.test(markdown) ? singleHttpUrl(markdown) : null
  if (!address && keepIfSame(kivo, data)) return
  const isPlainLine = !markdown.includes('\n') && (address !== null || !data.html)
  if (isPlainLine && !address) replaceSurrounded(content)
  // Between marks that its author has still to close, a line goes on as if it were typed.
  const isTyped = isPlainLine && content !== null && closersIn(content).length > 0
  const put = () => {
    leaveNextBlock(kivo)
    if (/^\s*#{1,6}[ \t].*\n\s*\S/.test(markdown)) leaveFoldedTitle(kivo)
    const heading = headingAtCaret(kivo)
    const place = makeRoom(kivo)
    if (!place) return null
    const point = { path: contentPath(place.block), offset: place.start }
    if ((isTyped || isWord) && !address) insertText(place, markdown)
    else if (!heading || !insertAbove(heading, markdown, data)) insert(place, markdown, address, data)
    return point
  }
  const start = isTyped ? kivo.editor.transact(put, true) : kivo.transact(put)
  const { activeContentBlock } = kivo.editor
  if (!start || !activeContentBlock) return
  showCaret(activeContentBlock)
  const addresses = address ? [address] : bareLinksOf(data)
  if (addresses.length > 0)
    void titleAddresses(kivo, textsBetween(start.path, activeContentBlock), start.offset, addresses)
}

/** What code and cells get of a copy: the mark that stands for the end of its last line is no line. */
const linesOf = ({ text, own }: PasteData): string => (own === 'blocks' ? withoutLoneMarks(text) : text)

/**
 * Leaves a passage that is pasted over itself as it is, with the caret behind it: its Markdown does not record how deep in lists
 * and quotes it begins and ends. False for any other text.
 */
function keepIfSame(kivo: Engine, { html, text }: PasteData): boolean {
  const ends = kivo.editor.selection.getTextSelection()
  if (!ends || ends.isCollapsed || html || copySelection(kivo, CopyType.COPY_AS_MARKDOWN).text !== text)
    return false
  const [, { block, offset }] = inOrder(ends)
  block.setCursor(offset, offset, true)
  return true
}

/** Whether a paste goes into code or a formula within a line, where Markdown means nothing. */
function isInVerbatimWord(content: Content): boolean {
  const cursor = content instanceof Format ? content.getCursor() : null
  if (!(content instanceof Format) || !cursor) return false
  return formatsAround(content.parse(), cursor.start.offset).some(
    ({ type, seen }) => /^inline_(?:code|math)$/.test(type) && cursor.end.offset <= seen.end,
  )
}

/** The formatted texts from where a paste began, which may be another block by now, to the one where it ended. */
function textsBetween(start: Path, last: Content): Format[] {
  const [first, end] = [start.slice(0, -1), last.path]
  const blocks = last.kivo.editor.scrollPage?.children.slice(Number(first[0]), Number(end[0]) + 1) ?? []
  return blocks
    .flatMap((block) => [...block.descendants()])
    .filter((node) => node instanceof Format)
    .filter(({ path }) => comparePaths(path, first) >= 0 && comparePaths(path, end) <= 0)
}

/** The text in which a paste begins. */
export function textForPaste({ editor: { selection } }: Engine): Content | null {
  const ends = selection.getTextSelection()
  return (
    selection.image?.block ?? selection.tableContext?.firstCell.firstChild ?? (ends && inOrder(ends)[0].block)
  )
}

/**
 * Whole paragraphs are selected up to the start of the block below them. What is pasted or typed takes their place, and that block
 * is none of it.
 */
export function leaveNextBlock({ editor: { selection } }: Engine): void {
  const ends = selection.getTextSelection()
  if (!ends || ends.isSelectionInSameBlock) return
  const [start, end] = inOrder(ends)
  const { outMostBlock: next } = end.block
  const isWhole = start.offset === 0 && end.offset <= end.block.firstPlace
  if (!isWhole || start.block.parent?.blockName !== 'paragraph' || start.block.outMostBlock === next) return
  let above = end.block.previousContentInContext()
  // The language of code stands before it.
  if (above instanceof LangInputContent) above = above.previousContentInContext()
  if (above && above.outMostBlock !== next)
    selection.setSelection(createTextSelectionState(start, { block: above, offset: above.text.length }))
}

/** A section that comes behind a folded title goes below what that hides. */
function leaveFoldedTitle(kivo: Engine): void {
  const { anchor, isCollapsed } = kivo.editor.selection.getTextSelection() ?? {}
  const heading = anchor?.block.parent ?? null
  if (
    !isCollapsed ||
    !isAtxHeading(heading) ||
    !heading.folded ||
    anchor?.offset !== anchor?.block.text.length
  )
    return
  const below = createBlock(kivo, emptyStates.paragraph)
  heading.parent?.insertAfter(below, sectionOf(heading).at(-1) ?? heading)
  below.content?.setCursor(0, 0, true)
}

/** Cuts what is selected beyond one text. Of selected cells, it empties the first: the others may get nothing. */
export function makeRoom(kivo: Engine): TextRange | null {
  const { selection } = kivo.editor
  const { image, tableContext } = selection
  if (image) return { block: image.block, ...image.imageInfo.token.range }
  const cell = tableContext?.firstCell.firstChild
  if (cell) {
    cell.edit({ start: 0, end: cell.text.length, insert: '' })
    cell.showText()
    return { block: cell, start: 0, end: 0 }
  }
  if (isBeyondPage(kivo)) cutSelection(kivo)
  const ends = selection.getTextSelection()
  if (!ends) return null
  const [{ block, offset: start }, { offset: end }] = inOrder(ends)
  // Before the marks of a heading, an address would undo it.
  const first = ends.isCollapsed ? block.firstPlace : 0
  return { block, start: Math.max(first, start), end: Math.max(first, end) }
}

/** The heading before whose title, or before whose marks, the caret stands. */
function headingAtCaret({ editor }: Engine): HeadingContent | null {
  const ends = editor.selection.getTextSelection()
  if (!ends?.isCollapsed) return null
  const { block, offset } = ends.anchor
  if (!(block instanceof HeadingContent) || !atxHeadingBody(block.text)) return null
  return besideFormats(block.parse(), offset) <= block.firstPlace ? block : null
}

/** Puts blocks above a heading, which stays as it is; false for words, which go into its title. */
function insertAbove(heading: HeadingContent, markdown: string, data: PasteData): boolean {
  const { editor } = heading.kivo
  const body = markdown.trim()
  // The indentation of pasted words makes no code.
  if (!body || /^[ \t]/.test(markdown)) return false
  editor.finishOpening()
  const records = editor.transactions.candidateState
  const { at } = placeOf({ path: contentPath(heading), offset: 0 })
  const blocks = withDates(pastedBlocks(markdown, data, optionsAt(heading.kivo, at, 0)), data)
  // Items come to those around it.
  if (isItem(recordAt(records, at.slice(0, -1))) && blocks.some(isAnyListState)) return false
  const hasOuterBreak = markdown.replace(body, '').includes('\n')
  if (!hasOuterBreak && isForTitle(heading, blocks, data)) return false
  editor.jsonState.noteArrivals(blocks)
  applyEdit(heading.kivo, records, pasteAbove(records, at, blocks, markdown))
  return true
}

/** Whether a paste is nothing but words. Other programs copy those of a heading as a heading. */
function isForTitle({ firstPlace }: HeadingContent, blocks: Records, data: PasteData): boolean {
  const [first, ...others] = blocks
  if (!first || others.length > 0) return false
  if (first.name === 'paragraph') return !first.text.includes('\n') && !isReferenceDefinition(first.text)
  if (first.name === 'atx-heading') return firstPlace > 0 && (data.html !== '' || !atxHeadingBody(first.text))
  return asWords(blocks, data) !== null
}

function insert(range: TextRange, markdown: string, address: string | null, data: PasteData): void {
  const { block, start, end } = range
  const destination = addressForLink(range, markdown)
  if (block instanceof LangInputContent) {
    const [line = ''] = markdown.trimStart().split('\n')
    block.updateLanguage(block.text.slice(0, start) + line + block.text.slice(end))
    block.setCursor(start + line.length, start + line.length, true)
  } else if (block instanceof CodeBlockContent || !markdown.trim()) {
    insertText(range, markdown)
  } else if (destination) {
    putText(range, destination)
  } else if (address) {
    const { text } = block
    putText(range, linkSelection(range, address) ?? addressInText(range, address, data.html !== ''))
    // What was cut before hides the change of a rule from the end of the edit.
    block.checkInlineUpdate(text)
  } else {
    const lines = linesSetIn(range, markdown, data)
    if (lines) insertText(range, lines)
    else insertBlocks(range, markdown, data)
  }
}

function insertText({ block, start, end }: TextRange, added: string): void {
  const data = block.fitText(added)
  takeAdded(block, data, block.textWith({ start, end }, data))
}

/**
 * Lines for a text that is set in as far as code: there they are text, whatever they begin with, and other programs know by their
 * indentation what they belong to. Null anywhere else, and for several paragraphs.
 */
function linesSetIn({ block, start, end }: TextRange, markdown: string, { own }: PasteData): string | null {
  const margin = indentationAt(block.text, start)
  const isAtLineEnd = end === lineBounds(block.text, end)[1]
  const lines = isAtLineEnd ? trimBlankEnd(markdown) : markdown
  if (!markdown.includes('\n') || indentationWidth(margin) < CODE_INDENT || /\n[ \t]*\n/.test(lines))
    return null
  const [indent = ''] = /^[ \t]*/.exec(lines) ?? []
  // Out of a text of this editor, all but the first are set in already.
  const known = own === 'words' ? margin : indent
  return lines.slice(indent.length).replace(new RegExp(`\\n(?:${known})?`, 'g'), `\n${margin}`)
}

function insertBlocks(range: TextRange, pasted: string, data: PasteData): void {
  const { block, start, end } = range
  const { kivo } = block
  kivo.editor.finishOpening()
  const records = kivo.editor.transactions.candidateState
  const path = contentPath(block)
  const { at } = placeOf({ path, offset: start })
  const options = optionsAt(kivo, at, start)
  const isInItem = isItem(recordAt(records, at.slice(0, -1)))
  const markdown = isInItem ? withoutMargin(pasted, start > 0) : pasted
  if (block instanceof TableCellContent) {
    insertInCell(range, markdown, pastedBlocks(markdown, data, options), data)
    return
  }
  // Between the marks of a format and its first word, nothing stands before the caret.
  const { head, tail } = block.textAround({ start, end })
  const around = { head: head.slice(block.firstPlace), tail }
  const isFromPage = data.html && (around.head || around.tail)
  const words = isFromPage && asWords(pastedBlocks(markdown, data, options), data)
  let arrived: Records = []
  const blocks = withEdges(words || markdown, around, (source) => {
    arrived = pastedBlocks(source, data, options)
    if (around.head) return withFirstNumber(arrived, data)
    return isInItem ? withOwnNumbers(records, at, arrived, data) : withDates(arrived, data, block.parent)
  })
  // A title may begin with its number.
  const isLine = !around.head && !markdown.trim().includes('\n')
  const isTitle = block instanceof HeadingContent && isLine && blocks.some(isAnyListState)
  const placed = isTitle ? [paragraph(asWords(blocks, data) ?? markdown.trim())] : blocks
  const fitted = withWholeFormats(range, placed)
  const host =
    fitted.text === block.text
      ? records
      : replaceAt(records, at, [withText(textRecordAt(records, at), fitted.text)])
  kivo.editor.jsonState.noteArrivals(arrived)
  applyEdit(kivo, records, pasteBlocks(host, { at, ...fitted }, fitted.blocks))
  const { activeContentBlock: last, scrollPage } = kivo.editor
  // A line that goes into the text is joined with it already.
  if (fitted.blocks === placed) {
    joinFormats(last, last?.getCursor()?.end.offset ?? 0)
    if (around.head) joinFormats(scrollPage?.queryBlock(path), fitted.start)
  }
  // The text behind the caret may begin with empty lines, which part it from what stands before them now.
  if (last instanceof Format) divideAtGaps(last)
}

/** Whole lines of items from an editor of plain text, where they are set in: among others they are items, and no code. */
function withoutMargin(markdown: string, isInLine: boolean): string {
  const [margin = ''] = /^[ \t]+(?=(?:[-*+]|\d+[.)])[ \t])/.exec(markdown) ?? []
  if (indentationWidth(margin) < CODE_INDENT || !markdown.includes('\n')) return markdown
  return (isInLine ? '\n' : '') + markdown.replace(new RegExp(`^${margin}`, 'gm'), '')
}

/** Cells fill those from the caret on. Everything else becomes a text of the one cell. */
function insertInCell(range: TextRange, markdown: string, blocks: Records, data: PasteData): void {
  const [first, ...others] = blocks
  if (first?.name === 'table' && others.length === 0) {
    pasteCells(range.block, first, data.own !== 'blocks' && !isFromWordProcessor(data.html))
    return
  }
  const text = linesOf({ ...data, text: markdown }).replace(/^\s*\n|(?=\n)(?<=(?:^|\S)[^\S\n]*)\n\s*$/g, '')
  // A cell is one line, in which fences would be read as marks of a word.
  const written = text.replace(
    /^([ >]*)(`{3,}).*\n([\s\S]*?)\n\1\2$/gm,
    // A quote sets no blank behind its sign in an empty line.
    (_, margin: string, _fence, code: string) =>
      codeInText(code.replace(new RegExp(`^(?:${margin}|${margin.trimEnd()}$)`, 'gm'), '')),
  )
  insertText(range, asWords(blocks, data) || written.replace(/^.+/gm, withPlainStart))
}

/** How blocks are read that are pasted at a place: some stand at the top level only, or at the start of the document. */
function optionsAt({ options }: Engine, at: Position, offset: number): KivoOptions {
  const isTopLevel = at.length === 1
  return {
    ...options,
    githubAlerts: options.githubAlerts && isTopLevel,
    frontMatter: options.frontMatter && isTopLevel && at[0] === 0 && offset === 0,
  }
}

/** The elements that browsers copy along with a word or a line in them. */
const COPIED_ALONG: Partial<Record<BlockState['name'], RegExp>> = {
  'code-block': /<pre\b|white-space: pre;/i,
  'block-quote': /<blockquote\b/i,
  'bullet-list': /<li\b/i,
  'order-list': /<li\b/i,
  'task-list': /<li\b/i,
}

/** A line that comes as a block of code, a list or a quote, which would tear another line apart. */
function asWords([block, ...others]: Records, data: PasteData): string | null {
  // Without its element, what is read as the mark of a block is one of the words.
  if (!block || others.length > 0 || !COPIED_ALONG[block.name]?.test(data.html)) return null
  if (block.name === 'code-block')
    return /^[^`\n]*[^`\s][^`\n]*$/.test(block.text) ? `\`${block.text.trim()}\`` : null
  const all = isAnyListState(block) ? block.children.flatMap(childrenOf) : childrenOf(block)
  // With the end of an item, browsers copy the next one, empty.
  const inner = all.filter((record) => !isBlankParagraph(record))
  const [text] = inner
  if (inner.length > 1) return null
  if (text?.name === 'atx-heading') return atxHeadingBody(text.text)
  return text?.name === 'paragraph' ? withPlainStart(text.text) : asWords(inner, data)
}

/** A text and the blocks that are pasted into it, such that every part of the text has the marks that it needs. */
function withWholeFormats({ block, start, end }: TextRange, blocks: Records) {
  const [first, ...others] = blocks
  const selected = block.text.slice(start, end)
  const around = (head: string, tail: string, pasted: Records) => ({
    text: head + selected + tail,
    start: head.length,
    end: head.length + selected.length,
    blocks: pasted,
  })
  const staysInText =
    first?.name === 'paragraph' && others.length === 0 && block.fitText(first.text) === first.text
  if (staysInText) {
    const { text, ...placed } = block.textWith({ start, end }, first.text)
    const pasted = withText(first, text.slice(placed.start, placed.end))
    return around(text.slice(0, placed.start), text.slice(placed.end), [pasted])
  }
  const { head, tail } = block.textAround({ start, end })
  return around(head, tail, blocks)
}

/** Formats that have come to meet at a place of a text become one, as their marks would run together. */
function joinFormats(content: unknown, place: number): void {
  if (!(content instanceof Format)) return
  const { text } = content
  const { steps } = joinTexts(content, text.slice(0, place), text.slice(place))
  for (const changes of steps) content.editBeside(changes)
}
