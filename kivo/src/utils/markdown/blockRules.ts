import { CODE_INDENT } from '../indentation'
import { isBlank, trimBlankEnd, trimBlanks } from './blanks'
import type { BlockLexer } from './blockLexer'
import type { BlockLine } from './blockLine'
import { htmlBlockRule } from './htmlBlocks'
import { continuesList, type ItemMarker, type NumberMarker, readItemMarker } from './itemMarkers'
import type { NewBlock } from './openBlocks'
import { textBelowDefinitions } from './paragraph'
import { alignmentsIn, columnsOf, isDelimiterRow, tableCells } from './tables'
import type { FootnoteToken, HeadingToken, ListItemToken, ListToken, QuoteToken, TableToken } from './tokens'
import { FORMULA_END, fencedCode, htmlBlock, mathBlock, plainBlock } from './verbatimBlocks'

export const FOOTNOTE_INDENT = 4
/** A row gets the cells that it lacks. In a table of many columns, a short text could make millions of them. */
const MOST_FILLED_CELLS = 65_536

/** Reads one kind of block. */
interface BlockRule {
  /** What its first line begins with, behind the blanks. The rule is asked about no other. */
  readonly mark: RegExp
  /** Whether only documents with fancy lists have such a mark. */
  readonly isFancy?: boolean
  /**
   * The block that begins on a line; null if none does, or if it may not interrupt the text above. Of one that holds others,
   * the mark is read.
   */
  readonly read: (line: BlockLine, reader: BlockLexer, mark: string) => NewBlock | null
}

/** The kinds of blocks that begin with a mark. Of several that a line may begin, the first one counts. */
export const BLOCK_RULES: readonly BlockRule[] = [
  { mark: /(?:=+|-+)(?=[ \t]*$)/y, read: underlinedHeading },
  { mark: /(?:(?:-[ \t]*){3,}|(?:\*[ \t]*){3,}|(?:_[ \t]*){3,})$/y, read: thematicBreak },
  { mark: /(?:[-*+]|\d{1,9}[.)])(?=[ \t]|$)/y, read: item },
  { mark: /\(?(?:\d+|[a-z]+|#)[.)](?=[ \t]|$)/iy, isFancy: true, read: item },
  { mark: /#{1,6}(?=[ \t]|$)/y, read: heading },
  { mark: />>>(?=[ \t]*$)/y, read: fencedQuote },
  { mark: />/y, read: quote },
  { mark: /`{3}|~{3}/y, read: (line, { syntax }) => fencedCode(line, syntax.texMathGfm) },
  { mark: /</y, read: html },
  { mark: /\$\$?$/y, read: formula },
  { mark: /\$\$/y, read: formulaOfLines },
  { mark: /\[\^[^\s^[\]]*[^\s^[\]\\]\]:/y, read: footnote },
  { mark: /[-|:][-|: \t]*$/y, read: table },
]

/** The text above an underline, from which definitions are taken first. */
function underlinedHeading(line: BlockLine, reader: BlockLexer, marker: string): NewBlock | null {
  const above = reader.blocks.textAbove?.lines ?? []
  const lines = textBelowDefinitions(above)
  const linesAbove = lines.length
  if (linesAbove === 0) return null
  const source = [...lines, line.indentedText].join('\n')
  const block = linesAbove < above.length ? reader.textBlock(trimBlanks(source)) : undefined
  if (block?.type === 'html') return { kind: 'line', token: block, linesAbove }
  const depth = marker.startsWith('=') ? 1 : 2
  const token = headingToken(block?.text ?? source, depth, reader.rowsFrom(line) + linesAbove, marker)
  return { kind: 'line', token, linesAbove }
}

function heading(line: BlockLine, reader: BlockLexer, mark: string): NewBlock {
  return { kind: 'line', token: headingToken(line.indentedText, mark.length, reader.rowsFrom(line)) }
}

const headingToken = (text: string, depth: number, rowsToEnd: number, marker = ''): HeadingToken => ({
  type: 'heading',
  raw: text,
  text,
  depth,
  headingStyle: marker ? 'setext' : 'atx',
  marker,
  rowsToEnd,
})

function thematicBreak({ indentedText: text }: BlockLine): NewBlock {
  return { kind: 'line', token: { type: 'hr', raw: text, text } }
}

function quote(line: BlockLine, { blocks }: BlockLexer): NewBlock | null {
  const continues = (next: BlockLine) => {
    if (next.indent >= CODE_INDENT || next.source[next.content] !== '>') return false
    next.skipMark(1)
    next.skipBlanks(1)
    return true
  }
  if (!blocks.canNest() || !continues(line)) return null
  return { kind: 'quote', token: { type: 'blockquote', raw: '', tokens: [] }, continues }
}

/** A quote between lines of ">>>". Where there is no such syntax, it is a paragraph with all its blank lines. */
function fencedQuote(line: BlockLine, reader: BlockLexer, fence: string): NewBlock | null {
  const lastRow = line.indent > 0 ? null : closingRow(line, reader, fence)
  if (lastRow === null || !reader.blocks.canNest()) return null
  if (!reader.syntax.multilineBlockquote) return plainBlock(line, lastRow)
  line.skipMark(line.text.length)
  const token: QuoteToken = { type: 'multilineBlockquote', raw: '', tokens: [] }
  return { kind: 'quote', token, lastRow, continues: (next) => next.row < lastRow }
}

/** Some tags begin a block only where neither a text nor a table stands above them. */
function html(line: BlockLine, reader: BlockLexer): NewBlock | null {
  const { leaf, isInside } = reader.blocks
  const isBelowText = leaf?.kind === 'text' || (leaf?.kind === 'table' && isInside)
  if (isBelowText && reader.standsApart(line)) return htmlBlock(line)
  return isBelowText && !htmlBlockRule(line.text)?.interruptsParagraph ? null : htmlBlock(line)
}

function formula(line: BlockLine, reader: BlockLexer, mark: string): NewBlock | null {
  if (!reader.syntax.texMathDollars || reader.endsFormula(line)) return null
  const lastRow = closingRow(line, reader, mark)
  return lastRow === null || reader.endsInText(line) ? null : mathBlock(line, lastRow)
}

/** Others write the marks of a formula beside its first and its last line. It is a block where it has a paragraph for itself. */
function formulaOfLines(line: BlockLine, reader: BlockLexer): NewBlock | null {
  const isWanted = reader.syntax.texMathDollars && reader.blocks.leaf?.kind !== 'text'
  if (!isWanted || line.text.includes('$$', 2)) return null
  for (const next of reader.linesBelow()) {
    const text = trimBlankEnd(next.text)
    const end = text.search(FORMULA_END)
    if (next.isBlank || (end >= 0 && end < text.length - 2)) return null
    if (end >= 0) return reader.lineAt(next.row + 1).isBlank ? mathBlock(line, next.row) : null
  }
  return null
}

/** The row with the mark that closes a fence; null when there is none, or no line above it. */
function closingRow({ row }: BlockLine, reader: BlockLexer, fence: string): number | null {
  const { around } = reader.blocks
  if (around.unclosed?.has(fence)) return null
  const indent = fence === '>>>' ? 0 : CODE_INDENT - 1
  for (const next of reader.linesBelow())
    if (next.row > row + 1 && next.indent <= indent && trimBlankEnd(next.text) === fence) return next.row
  around.unclosed = new Set(around.unclosed).add(fence)
  return null
}

function footnote(line: BlockLine, { blocks, syntax }: BlockLexer, mark: string): NewBlock | null {
  // They don't nest.
  const isInOther = blocks.containers.slice(0, blocks.depth).some(({ kind }) => kind === 'footnote')
  if (!syntax.footnote || isInOther || !blocks.canNest()) return null
  const continues = (next: BlockLine) => {
    if (!next.isBlank && next.indent < FOOTNOTE_INDENT) return false
    next.skipBlanks(FOOTNOTE_INDENT)
    return true
  }
  line.skipMark(mark.length)
  line.skipBlanks()
  const token: FootnoteToken = { type: 'footnote', raw: '', identifier: mark.slice(2, -2), tokens: [] }
  return { kind: 'footnote', token, continues }
}

/** Whether other programs know no such marker: it is also a word or a number of a text. */
const isWord = (marker: ItemMarker): marker is NumberMarker => marker.kind === 'order' && !marker.isPlain

function item(line: BlockLine, { blocks, syntax }: BlockLexer): NewBlock | null {
  const { kind, openList } = blocks.around
  const marker = readItemMarker(line.text, syntax.fancyLists, openList?.marker)
  if (!marker) return null
  const isFirst = marker.kind === 'bullet' || marker.value === 1
  const isNext = openList !== undefined && continuesList(openList.marker, marker)
  if (!isNext && kind === 'item' && isWord(marker) && !isFirst) return null
  // Only a first item that is not empty interrupts a text, and outside of lists none that begins like one.
  const isEmpty = isBlank(line.text.slice(marker.source.length))
  if (blocks.textAbove && (isEmpty || !isFirst || (kind !== 'item' && isWord(marker)))) return null
  if (!blocks.canNest()) return null

  const list = isNext ? openList : { token: listToken(marker), start: blocks.placeOf(line), marker }
  const { indent, row } = line
  line.skipMark(marker.source.length)
  const gap = isEmpty || line.indent > CODE_INDENT ? 1 : line.indent
  line.skipBlanks(gap)
  const width = indent + marker.source.length + gap
  const continues = (next: BlockLine) => {
    if (next.isBlank ? isEmpty && next.row === row + 1 : next.indent < width) return false
    next.skipBlanks(width)
    return true
  }
  return { kind: 'item', token: itemToken(marker), list, continues }
}

const itemToken = ({ kind, source }: ItemMarker): ListItemToken => ({
  type: 'list_item',
  raw: '',
  listItemType: kind,
  task: false,
  checked: false,
  bulletMarkerOrDelimiter: source.slice(-1),
  ...(kind === 'order' && { orderMarker: source }),
  tokens: [],
})

const listToken = (marker: ItemMarker): ListToken => ({
  type: 'list',
  raw: '',
  listType: marker.kind,
  ordered: marker.kind === 'order',
  start: marker.kind === 'order' ? marker.value : '',
  loose: false,
  items: [],
  ...(isWord(marker) && { style: marker.style, delimiter: marker.delimiter }),
})

/** The last line of a text is the header of a table when dashes for as many columns stand below it. */
function table({ text }: BlockLine, { blocks }: BlockLexer): NewBlock | null {
  const lines = blocks.textAbove?.lines ?? []
  const header = lines.at(-1) ?? ''
  const align = alignmentsIn(text)
  if (!align || columnsOf(header) !== align.length) return null
  const textLines = textBelowDefinitions(lines).length
  // Below a text, a header of dashes would itself be read as what stands below a header.
  if (textLines === 0 || (textLines > 1 && isDelimiterRow(header))) return null

  const columns = align.length
  const token: TableToken = { type: 'table', raw: '', align, header: tableCells(header, columns), rows: [] }
  let filledCells = 0
  const takes = ({ text: row }: BlockLine) => {
    filledCells += Math.max(0, columns - columnsOf(row))
    if (filledCells > MOST_FILLED_CELLS) return false
    token.rows.push(tableCells(row, columns))
    return true
  }
  return { kind: 'table', token, takes, linesAbove: 1 }
}
