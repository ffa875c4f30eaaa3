/*
 * Turns a selection, or one block, into clipboard data for the kind of copy asked for.
 * copySelection takes words marked on the page straight from the DOM; all else goes through
 * selected, which tries table cells, then records across blocks, then a part of one text. That
 * result and the Markdown of copyBlock both end in clipboardData, where the kind decides which
 * forms are filled in. Both ways flush transactions before they read the records or the selection.
 */
import type { Block } from '../block/base/block'
import { CodeBlockContent } from '../block/content/codeBlockContent'
import { ThematicBreakContent } from '../block/content/thematicBreakContent'
import { EXPORT_SANITIZE_CONFIG } from '../config/sanitizeConfig'
import type { Engine, ResolvedTextSelection, SelectionEndpoint } from '../engine'
import { getSanitizeClipboardHtml } from '../export/html'
import { markedText } from '../selection/markedText'
import { inOrder } from '../selection/state'
import { isTableCell } from '../selection/tableBlocks'
import type { TableState } from '../state/blockState'
import { isRightToLeft } from '../utils/dom'
import { isOpenHtml } from '../utils/markdown/htmlBlocks'
import { sanitize } from '../utils/sanitize'
import { markAsMarkdown } from './markedHtml'
import { asMessage, withoutLoneMarks } from './pastedNumbers'
import { edgeText, paragraph, placeOf, type Records, recordAt, replaceAt } from './recordTree'
import { withSelectedCells } from './selectedCells'
import { withSelectedCode } from './selectedCode'
import { selectedRange } from './selectedRange'
import { edgesAround, sliceRange } from './sliceRange'
import { type ClipboardData, CopyType } from './types'

/** What is copied, and the Markdown that it is shown by: these can differ, and few copies need both. */
interface Selected {
  readonly text: string
  readonly markdown: string
  /**
   * Set only for a part of one text other than code, and true only when that part holds no marks
   * of its block.
   */
  readonly isWords?: boolean
  /**
   * The Markdown before its text was made a message; left out for cells, code and copyBlock, where
   * a Markdown copy falls back on the text.
   */
  readonly source?: string
}

/** What is selected, in the form that a kind of copy asks for; a cut takes formats along whose text it takes. */
export function copySelection(kivo: Engine, type: CopyType, isCut = false): ClipboardData {
  const marked = markedText(kivo)
  if (marked && 'range' in marked) return copyOfPage(marked.range, type)
  const copied = selected(kivo, isCut, marked?.ends)
  return copied.text ? clipboardData(kivo, type, copied) : { html: '', text: '' }
}

/** Words as the page shows them. */
function copyOfPage(range: Range, type: CopyType): ClipboardData {
  const text = String(document.getSelection()).trim()
  if (type !== CopyType.COPY_AS_HTML && type !== CopyType.COPY_AS_RICH) return { html: '', text }
  const holder = document.createElement('div')
  holder.append(range.cloneContents())
  const html = sanitize(holder.innerHTML, EXPORT_SANITIZE_CONFIG, false)
  return type === CopyType.COPY_AS_HTML ? { html: '', text: html } : { html, text }
}

export function copyBlock({ kivo, path }: Block, type: CopyType): ClipboardData {
  kivo.editor.transactions.flush()
  const record = recordAt(kivo.editor.jsonState.rawState, placeOf({ path, offset: 0 }).at)
  return clipboardData(kivo, type, same(toMarkdown(kivo, record ? [record] : [])))
}

function clipboardData(
  { domNode, editor, options }: Engine,
  type: CopyType,
  copied: Selected,
): ClipboardData {
  // Collected from the editor and not from the copy, so that a reference whose definition was not
  // selected can still become a link.
  const labels = editor.inlineEngine.collectReferenceDefinitions()
  switch (type) {
    case CopyType.COPY_AS_HTML:
      return { html: '', text: getSanitizeClipboardHtml(copied.markdown, options, labels) }
    case CopyType.COPY_AS_RICH:
      return {
        html: markAsMarkdown(
          getSanitizeClipboardHtml(copied.markdown, options, labels),
          copied.text,
          isRightToLeft(domNode),
        ),
        text: copied.text,
        isWords: copied.isWords,
        source: copied.source,
      }
    case CopyType.COPY_AS_MARKDOWN:
      return { html: '', text: copied.source ?? copied.text, isWords: copied.isWords }
    default:
      return { html: '', text: copied.text, isWords: copied.isWords, source: copied.source }
  }
}

function selected(kivo: Engine, isCut: boolean, marked?: ResolvedTextSelection): Selected {
  const { selection, transactions } = kivo.editor
  // Only of committed blocks it is known who wrote them.
  transactions.flush()
  const ends = marked ?? selection.getTextSelection()
  // A cut does not look for cells between the two ends: such a selection goes on below as a range
  // of text.
  const cells = selection.table.getStateForCopy() ?? (isCut ? null : cellsBetween(ends))
  if (cells) {
    const texts = cells.children.flatMap(({ children }) => children.map(({ text }) => text))
    // One cell gives its bare text, where more give a table in Markdown.
    return same(texts.length === 1 ? (texts[0] ?? '') : toMarkdown(kivo, [cells]))
  }
  if (!ends) return same('')
  const [start, end] = inOrder(ends)
  // An alert selected whole takes this way though its ends share a block, since a part of its text
  // would come without the alert around it.
  if (!ends.isSelectionInSameBlock || isWholeAlert(start, end)) {
    kivo.editor.finishOpening()
    const { records: all, start: from, end: to } = selectedRange(kivo, ends)
    const taken = withSelectedCells(all, from, to)
    const records = isCut ? withSelectedCode(taken, from, to) : taken
    const { before, after } = edgesAround(records, from, to)
    // The uncut top-level records that the range touches: from [1, 0] to [3] these are 1, 2 and 3,
    // as the end of a slice is exclusive.
    const whole = records.slice(from.at[0], (to.at[0] ?? 0) + 1)
    const copied = withoutOpenHtml(sliceRange(records, from, to))
    const markdown = before + kivo.editor.jsonState.copySource(copied, whole) + after
    return { text: asMessage(withoutLoneMarks(markdown)), markdown, source: markdown }
  }
  const range = { start: start.offset, end: end.offset }
  const text = start.block.partOf(isCut ? start.block.rangeToCut(range) : range)
  if (!(start.block instanceof CodeBlockContent)) {
    // A part that starts before firstPlace, or in a rule, holds marks of the block and so is not
    // mere words.
    const hasMarks = start.block instanceof ThematicBreakContent || start.offset < start.block.firstPlace
    return { text: asMessage(text), markdown: text, source: text, isWords: !hasMarks }
  }
  const { owner } = start.block
  return {
    text,
    // A getter, so that the block is written out only for the kinds that need HTML; a spread of
    // this object would run it at once.
    get markdown() {
      return toMarkdown(kivo, [Object.assign({}, owner.getState(), { text })])
    },
  }
}

/** HTML that lacks its end would take in all that is copied with it: there it is text. */
function withoutOpenHtml(records: Records): Records {
  const at = edgeText(records, 'first') ?? []
  const first = recordAt(records, at)
  const isOpen = first?.name === 'html-block' && isOpenHtml(first.text)
  return isOpen ? replaceAt(records, at, [paragraph(first.text)]) : records
}

/** The cells between two in which a selection begins and ends, as a drag selects them; null for all of a table, and for none. */
function cellsBetween(ends: ResolvedTextSelection | null): TableState | null {
  const [first, last] = [ends?.anchor.block.parent, ends?.focus.block.parent]
  if (!isTableCell(first) || !isTableCell(last) || first === last || first.table !== last.table) return null
  const { rowOffset, columnOffset, table } = first
  const cells = table?.getSubTableState(rowOffset, columnOffset, last.rowOffset, last.columnOffset)
  // In a table of 2 by 2, cells (0, 0) to (1, 0) give 2 rows but 1 column and are copied as cells;
  // (0, 0) to (1, 1) match both counts, give null and are copied as blocks.
  const isWhole =
    cells?.children.length === table?.rowCount && cells?.children[0]?.children.length === table?.columnCount
  return cells && !isWhole ? cells : null
}

/** All the text of an alert is the alert, also when it is one paragraph. */
function isWholeAlert({ block, offset }: SelectionEndpoint, end: SelectionEndpoint): boolean {
  // For the text "ab" only 0 to 2 counts; the end has to be above 0, or a caret in an empty alert
  // would pass as 0 to 0.
  const alert = block.outMostBlock
  const isOnlyText = alert?.firstContentInDescendant() === block && alert.lastContentInDescendant() === block
  return (
    alert?.blockName === 'github-alert' &&
    isOnlyText &&
    offset === 0 &&
    end.offset > 0 &&
    end.offset === block.text.length
  )
}

const same = (text: string): Selected => ({ text, markdown: text })

const toMarkdown = ({ editor }: Engine, records: Records): string => editor.jsonState.copySource(records)
