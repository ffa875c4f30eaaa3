import type { Block } from '../block/base/block'
import { CodeBlockContent } from '../block/content/codeBlockContent'
import type { Engine } from '../engine'
import { ExportMarkdown } from '../state/exportMarkdown'
import { getClipBoardHtml, getSanitizeClipboardHtml } from '../utils/markdown/html'
import { inOrder } from './cut'
import { markAsMarkdown } from './markedHtml'
import { placeOf, type Records } from './recordTree'
import { sliceRange } from './sliceRange'
import { type ClipboardData, CopyType } from './types'

/** What is copied, and the Markdown that it is shown by: for a piece of code these are two. */
interface Selected {
  readonly text: string
  readonly markdown: string
}

/** What is selected, in the form that a kind of copy asks for. */
export function copySelection(kivo: Engine, type: CopyType): ClipboardData {
  const { text, markdown } = selected(kivo)
  return text ? clipboardData(kivo, type, text, markdown) : { html: '', text: '' }
}

export function copyBlock(block: Block, type: CopyType): ClipboardData {
  const markdown = toMarkdown(block.kivo, [block.getState()])
  return clipboardData(block.kivo, type, markdown, markdown)
}

function clipboardData(kivo: Engine, type: CopyType, text: string, markdown: string): ClipboardData {
  switch (type) {
    case CopyType.COPY_AS_HTML:
      return { html: '', text: getSanitizeClipboardHtml(markdown, kivo.options) }
    case CopyType.COPY_AS_RICH:
      return { html: markAsMarkdown(getClipBoardHtml(markdown, kivo.options)), text }
    default:
      return { html: '', text }
  }
}

function selected(kivo: Engine): Selected {
  const { selection, transactions } = kivo.editor
  const cells = selection.table.getStateForCopy()
  if (cells) {
    const texts = cells.children.flatMap(({ children }) => children.map(({ text }) => text))
    return same(texts.length === 1 ? (texts[0] ?? '') : toMarkdown(kivo, [cells]))
  }
  const ends = selection.getTextSelection()
  if (!ends) return same('')
  const [start, end] = inOrder(ends)
  if (!ends.isSelectionInSameBlock) {
    kivo.editor.finishOpening()
    return same(toMarkdown(kivo, sliceRange(transactions.candidateState, placeOf(start), placeOf(end))))
  }
  const text = start.block.text.slice(start.offset, end.offset)
  if (!(start.block instanceof CodeBlockContent)) return same(text)
  return { text, markdown: toMarkdown(kivo, [Object.assign({}, start.block.owner.getState(), { text })]) }
}

const same = (text: string): Selected => ({ text, markdown: text })

const toMarkdown = ({ options: { fancyLists } }: Engine, records: Records): string =>
  new ExportMarkdown({ fancyLists }).generate(records)
