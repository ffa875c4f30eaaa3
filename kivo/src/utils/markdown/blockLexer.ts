import type { SyntaxOptions } from '../../config/syntaxOptions'
import { CODE_INDENT } from '../indentation'
import { isBlank, trimBlankEnd, trimBlanks } from './blanks'
import { BlockLine } from './blockLine'
import { conflictMarksIn } from './conflictMarks'
import { htmlBlockRule } from './htmlBlocks'
import { continuesList, type ItemMarker, readItemMarker } from './itemMarkers'
import { type Leaf, OpenBlocks } from './openBlocks'
import { paragraphTokens } from './paragraph'
import { definitionsIn } from './referenceDefinition'
import { alignmentsIn, columnsOf, isDelimiterRow, tableCells } from './tables'
import type {
  BlockToken,
  HeadingToken,
  HtmlToken,
  ListItemToken,
  ListToken,
  ParagraphToken,
  TableToken,
} from './tokens'
import {
  fencedCode,
  htmlBlock,
  indentedCode,
  mathBlock,
  openMarkBehind,
  plainBlock,
  type VerbatimBlock,
} from './verbatimBlocks'

const FOOTNOTE_INDENT = 4
/** A row gets the cells that it lacks. In a table of many columns, a short text could make millions of them. */
const MOST_FILLED_CELLS = 65_536
/** Keeps a line in the paragraph above it, whatever it begins with. */
const PROTECTION = ' '.repeat(CODE_INDENT)

const HEADING = /^#{1,6}(?=[ \t]|$)/
const UNDERLINE = /^(=+|-+)[ \t]*$/
const FOOTNOTE = /^\[\^([^\s^[\]]*[^\s^[\]\\])\]:/
const MATH = /^\$\$?$/
const FENCE = /^(?:\$\$?$|>>>(?=[ \t]*$))/

/** Adds a row to a table. False when too many cells are missing: the table ends above it. */
function addRow(table: Extract<Leaf, { kind: 'table' }>, row: string): boolean {
  const columns = table.token.align.length
  table.filledCells += Math.max(0, columns - columnsOf(row))
  if (table.filledCells > MOST_FILLED_CELLS) return false
  table.token.rows.push(tableCells(row, columns))
  return true
}

/** The lines of a paragraph that are left when the link reference definitions at its start are taken away. */
function textBelowDefinitions(lines: readonly string[]): readonly string[] {
  const text = lines.join('\n')
  const definitions = definitionsIn(text).join('')
  return definitions.length === text.length ? [] : lines.slice(definitions.split('\n').length - 1)
}

/**
 * Reads the blocks of a text line by line: a line first goes on with the blocks that are open, then may begin others, and
 * what is left of it is text.
 */
export class BlockLexer {
  private readonly lines: readonly string[]
  private readonly blocks: OpenBlocks
  /** Rows that are text wherever they stand: whoever resolves the conflict looks for them as git wrote them. */
  private readonly conflictMarks: ReadonlySet<number>
  private row = 0
  private lastMathRow?: number

  constructor(
    private readonly source: string,
    private readonly syntax: SyntaxOptions,
  ) {
    this.lines = source.replace(/\n$/, '').split('\n')
    this.conflictMarks = conflictMarksIn(source.includes('<<<<<<<') ? this.lines : [])
    this.blocks = new OpenBlocks(source, (lines) => paragraphTokens(lines, (text) => textBlock(text, syntax)))
  }

  tokens(): BlockToken[] {
    const blocks = this.blocks
    /** What the blocks below blank lines begin with, by their number: a text becomes its own blocks only when it ends. */
    const starts = new Map<number, number>()
    let isBelowBlank = true
    for (; this.row < this.lines.length; this.row++) {
      const line = this.lineAt(this.row)
      const { length } = blocks.tokens
      const { isBlank } = line
      this.readLine(line)
      if (isBelowBlank && blocks.tokens.length > length)
        starts.set(length, this.source.length - blocks.lineStart)
      isBelowBlank = isBlank
      blocks.lineStart += line.source.length + 1
    }
    blocks.close(1)
    for (const [index, charsToEnd] of starts) {
      const token = blocks.tokens[index]
      if (token) token.charsToEnd = charsToEnd
    }
    return blocks.tokens
  }

  private lineAt(row: number): BlockLine {
    return new BlockLine(this.lines[row] ?? '', row)
  }

  private readLine(line: BlockLine): void {
    const blocks = this.blocks
    const outerDepth = blocks.depthOf(line)
    if (blocks.containers[outerDepth]?.lastRow === this.row) {
      blocks.close(outerDepth)
      return
    }
    const { isBlank } = line
    const { leaf } = blocks
    const isTaken = blocks.isInside(outerDepth) && leaf?.kind === 'verbatim' && leaf.takes(line)
    if (!isTaken && isBlank) blocks.close(outerDepth)
    else if (!isTaken) {
      let depth = outerDepth
      const isText = this.conflictMarks.has(line.row)
      while (!isText && this.openContainer(line, depth)) depth++
      if (!line.isBlank && (isText || !this.openLeaf(line, depth))) this.readText(line, depth)
    }
    blocks.endLine(isBlank)
  }

  private openContainer(line: BlockLine, depth: number): boolean {
    if (line.isBlank || line.indent >= CODE_INDENT) return false
    switch (line.source[line.content]) {
      case '>':
        return this.openFencedQuote(line, depth) || this.openQuote(line, depth)
      case '[':
        return this.openFootnote(line, depth)
      default:
        return this.openItem(line, depth)
    }
  }

  private openQuote(line: BlockLine, depth: number): boolean {
    if (!this.blocks.canNest(depth)) return false
    const readMark = (quoted: BlockLine) => {
      quoted.skipMark(1)
      quoted.skipBlanks(1)
    }
    const continues = (next: BlockLine) => {
      if (next.indent >= CODE_INDENT || next.source[next.content] !== '>') return false
      if (this.conflictMarks.has(next.row)) return false
      readMark(next)
      return true
    }
    const token: BlockToken = { type: 'blockquote', raw: '', tokens: [] }
    this.blocks.add(token, depth)
    this.blocks.open({ kind: 'quote', token, continues }, line)
    readMark(line)
    return true
  }

  /** A quote between lines of ">>>". Where there is no such syntax, it is a paragraph with all its blank lines. */
  private openFencedQuote(line: BlockLine, depth: number): boolean {
    const lastRow = this.closingRow(line, depth)
    if (lastRow === null || !this.blocks.canNest(depth)) return false
    if (this.syntax.multilineBlockquote) {
      const token: BlockToken = { type: 'multilineBlockquote', raw: '', tokens: [] }
      this.blocks.add(token, depth)
      this.blocks.open({ kind: 'quote', token, lastRow, continues: (next) => next.row < lastRow }, line)
    } else this.openVerbatim(plainBlock(line, lastRow), this.blocks.placeOf(line), depth)
    line.skipMark(line.text.length)
    return true
  }

  private openFootnote(line: BlockLine, depth: number): boolean {
    const [marker, identifier] = (this.syntax.footnote && FOOTNOTE.exec(line.text)) || []
    if (marker === undefined || identifier === undefined) return false
    // They don't nest.
    if (this.blocks.containers.slice(0, depth).some(({ kind }) => kind === 'footnote')) return false
    if (!this.blocks.canNest(depth)) return false
    const continues = (next: BlockLine) => {
      if (!next.isBlank && next.indent < FOOTNOTE_INDENT) return false
      next.skipBlanks(FOOTNOTE_INDENT)
      return true
    }
    const token: BlockToken = { type: 'footnote', raw: '', identifier, tokens: [] }
    this.blocks.add(token, depth)
    this.blocks.open({ kind: 'footnote', token, continues }, line)
    line.skipMark(marker.length)
    line.skipBlanks()
    return true
  }

  private openItem(line: BlockLine, depth: number): boolean {
    const blocks = this.blocks
    const { kind, openList } = blocks.at(depth)
    const marker = readItemMarker(line.text, this.syntax.fancyLists, openList?.marker)
    if (!marker || isRule(line.text)) return false
    const isNext = openList !== undefined && continuesList(openList.marker, marker)
    const isFirst = marker.kind === 'bullet' || marker.value === 1
    const isPlain = marker.kind === 'bullet' || marker.isPlain
    // In the middle of a text or of another list, a word and a number are rarely meant as the marker of an item.
    if (!isNext && !isPlain && kind === 'item' && !isFirst) return false
    const isEmpty = isBlank(line.text.slice(marker.source.length))
    if (blocks.isInParagraph(depth) && (isEmpty || !isFirst || !(isPlain || kind === 'item'))) return false
    if (!blocks.canNest(depth)) return false

    const token = itemToken(marker)
    const list = isNext ? openList : { token: listToken(marker), start: blocks.placeOf(line), marker }
    blocks.addItem(token, list, depth)
    const continues = (next: BlockLine) => {
      if (next.isBlank ? isEmpty && next.row === line.row + 1 : next.indent < width) return false
      next.skipBlanks(width)
      return true
    }
    blocks.open({ kind: 'item', token, list, continues }, line)

    const { indent } = line
    line.skipMark(marker.source.length)
    const gap = isEmpty || line.indent > CODE_INDENT ? 1 : line.indent
    line.skipBlanks(gap)
    const width = indent + marker.source.length + gap
    return true
  }

  /** The row with the mark that closes a fence; null when there is none, or no line above it. */
  private closingRow(line: BlockLine, depth: number): number | null {
    const fence = FENCE.exec(line.text)?.[0]
    const indent = fence === '>>>' ? 0 : CODE_INDENT - 1
    const container = this.blocks.at(depth)
    if (!fence || line.indent > indent || container.unclosed?.has(fence)) return null
    for (let row = this.row + 1; row < this.lines.length; row++) {
      const next = this.lineAt(row)
      if (!this.goesOn(next, depth)) break
      const isClosing = next.indent <= indent && trimBlankEnd(next.text) === fence
      if (isClosing && row > this.row + 1) return row
    }
    container.unclosed = new Set(container.unclosed).add(fence)
    return null
  }

  /** Whether a line further down belongs to the blocks around a new one. Those beside it are about to end. */
  private goesOn(next: BlockLine, depth: number): boolean {
    return this.blocks.containers.slice(1, depth).every(({ continues }) => continues(next))
  }

  private openLeaf(line: BlockLine, depth: number): boolean {
    const start = this.blocks.placeOf(line)
    const block = this.verbatimBlock(line, depth)
    if (block) {
      this.openVerbatim(block, start, depth)
      return true
    }
    if (line.indent >= CODE_INDENT || !/^[-=#*_]/.test(line.text)) return false
    const token = this.underlinedHeading(line, depth) ?? lineBlock(line, this.lines.length - this.row)
    if (token) this.blocks.add(token, depth)
    return token !== null
  }

  /** Whether a line is the mark of a formula that has begun in the text above it. */
  private endsFormula({ text, indent }: BlockLine, depth: number): boolean {
    const { leaf } = this.blocks
    const isBelowText = leaf?.kind === 'paragraph' && this.blocks.isInside(depth)
    const isMark = text === '$$' && indent < CODE_INDENT && this.syntax.texMathDollars
    if (!isMark || !isBelowText) return false
    leaf.openMark = openMarkBehind(leaf.lines.slice(leaf.marksRead).join('\n'), leaf.openMark)
    leaf.marksRead = leaf.lines.length
    return leaf.openMark === '$$'
  }

  /** Whether a mark on a line of its own begins a formula that ends within its text, as others number theirs: "$$ (1)". */
  private endsInText({ text }: BlockLine, depth: number): boolean {
    const end = text === '$' ? /^\$[ \t]+\S/ : /^\$\$[ \t]*\S/
    let hasEnded = false
    for (let row = this.row + 1; row < this.lines.length; row++) {
      const next = this.lineAt(row)
      if (!this.goesOn(next, depth) || next.isBlank) break
      if (trimBlankEnd(next.text) === text) return false
      hasEnded ||= next.indent < CODE_INDENT && end.test(next.text)
    }
    return hasEnded
  }

  private openVerbatim(block: VerbatimBlock, start: number, depth: number): void {
    this.blocks.add(block.token, depth)
    this.blocks.leaf = { kind: 'verbatim', start, ...block }
  }

  private verbatimBlock(line: BlockLine, depth: number): VerbatimBlock | null {
    const below = this.blocks.leaf?.kind
    if (line.indent >= CODE_INDENT) return below === 'paragraph' ? null : indentedCode(line)
    switch (line.source[line.content]) {
      case '`':
      case '~':
        return fencedCode(line, this.syntax.texMathGfm)
      case '<':
        return htmlBlock(line, below === 'paragraph' || (below === 'table' && this.blocks.isInside(depth)))
      case '$': {
        const lastRow = this.syntax.texMathDollars ? this.closingRow(line, depth) : null
        if (lastRow === null || this.endsFormula(line, depth) || this.endsInText(line, depth)) return null
        return mathBlock(line, lastRow)
      }
      default:
        return null
    }
  }

  /** The text above an underline, from which definitions are taken first. */
  private underlinedHeading(line: BlockLine, depth: number): HeadingToken | HtmlToken | null {
    const marker = UNDERLINE.exec(line.text)?.[1]
    const { leaf } = this.blocks
    if (!marker || leaf?.kind !== 'paragraph' || !this.blocks.isInside(depth)) return null
    const lines = textBelowDefinitions(leaf.lines)
    if (lines.length === 0) return null
    leaf.lines.length -= lines.length
    const source = [...lines, line.indentedText].join('\n')
    const block = leaf.lines.length > 0 ? textBlock(trimBlanks(source), this.syntax) : null
    const rowsToEnd = this.lines.length - this.row + lines.length
    return block?.type === 'html'
      ? block
      : headingToken(block?.text ?? source, marker.startsWith('=') ? 1 : 2, rowsToEnd, marker)
  }

  private readText(line: BlockLine, depth: number): void {
    const blocks = this.blocks
    const { leaf } = blocks
    const isRow = leaf?.kind === 'table' && blocks.isInside(depth) && !this.conflictMarks.has(line.row)
    if (leaf?.kind === 'paragraph') {
      if (!this.beginTable(line, leaf.lines, depth)) leaf.lines.push(this.textLine(line, depth))
    } else if (!isRow || !addRow(leaf, line.text)) {
      const token: BlockToken = { type: 'paragraph', raw: '', text: '' }
      blocks.add(token, depth)
      blocks.leaf = {
        kind: 'paragraph',
        start: blocks.placeOf(line),
        token,
        lines: [this.textLine(line, depth)],
        openMark: '',
        marksRead: 0,
      }
    }
  }

  /** The last line of a text is the header of a table when dashes for as many columns stand below it. */
  private beginTable(line: BlockLine, lines: string[], depth: number): boolean {
    const header = lines.at(-1) ?? ''
    const isBelow = line.indent < CODE_INDENT && this.blocks.isInside(depth)
    const align = isBelow && alignmentsIn(line.text)
    if (!align || columnsOf(header) !== align.length) return false
    const textLines = textBelowDefinitions(lines).length
    // Below a text, a header of dashes would itself be read as what stands below a header.
    if (textLines === 0 || (textLines > 1 && isDelimiterRow(header))) return false
    lines.pop()
    const token: TableToken = {
      type: 'table',
      raw: '',
      align,
      header: tableCells(header, align.length),
      rows: [],
    }
    this.blocks.add(token, depth)
    this.blocks.leaf = {
      kind: 'table',
      start: this.blocks.lineStart - header.length - 1,
      token,
      filledCells: 0,
    }
    return true
  }

  /** A line of a paragraph with its indentation, which may be all that keeps it from beginning a block. */
  private textLine(line: BlockLine, depth: number): string {
    const { text } = line
    const indent = ' '.repeat(line.indent)
    if (
      !this.endsFormula(line, depth) &&
      MATH.test(text) &&
      this.canBeClosed() &&
      !this.endsInText(line, depth)
    )
      return `${indent}\\${text}`
    if (this.blocks.containers.length === 1 || this.conflictMarks.has(line.row)) return line.rest
    // A line from outside of the blocks around the paragraph may hold marks that would have a meaning inside.
    const isLazy = !this.blocks.isInside(depth) && line.indent < CODE_INDENT
    return (isLazy && (UNDERLINE.test(text) || alignmentsIn(text)) ? PROTECTION : indent) + text
  }

  /**
   * Whether the line is a mark that another one, further down, may close once the text is laid out anew. Two in a row are
   * an empty formula that waits to be filled in.
   */
  private canBeClosed(): boolean {
    this.lastMathRow ??= this.lines.findLastIndex((line) => /(?:^|[ \t>:])\$\$?[ \t]*$/.test(line))
    const next = this.lineAt(this.row + 1)
    const isNext = this.blocks.depthOf(next) === this.blocks.containers.length && MATH.test(next.text)
    return this.syntax.texMathDollars && this.lastMathRow > this.row + Number(isNext)
  }
}

/**
 * The block that a text makes where it no longer stands below other lines: a backslash keeps it from beginning one of
 * another kind, and from making one with a line above or below it. Only a tag cannot be kept from it without being lost.
 */
export function textBlock(text: string, syntax: SyntaxOptions): ParagraphToken | HtmlToken {
  const line = /^.*/.exec(text)?.[0] ?? ''
  if (htmlBlockRule(line)?.interruptsParagraph === false) return { type: 'html', raw: text, text }
  const tokens = [`${line}\n\n${line}`, `x\n${line}`].flatMap((source) =>
    new BlockLexer(source, syntax).tokens(),
  )
  const isText = tokens.every(({ type }) => type === 'paragraph' || type === 'def')
  return { type: 'paragraph', raw: text, text: isText ? text : text.replace(/^[\da-z]*/i, '$&\\') }
}

const isRule = (text: string): boolean => /^[ \t]*([-_*])(?:[ \t]*\1){2,}[ \t]*$/.test(text)

/** A block that is one line. */
function lineBlock(line: BlockLine, rowsToEnd: number): BlockToken | null {
  const text = line.indentedText
  const marker = HEADING.exec(line.text)?.[0]
  if (marker !== undefined) return headingToken(text, marker.length, rowsToEnd)
  return isRule(line.text) ? { type: 'hr', raw: text, text } : null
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

function itemToken({ kind, source }: ItemMarker): ListItemToken {
  const isNumber = kind === 'number'
  return {
    type: 'list_item',
    raw: '',
    listItemType: isNumber ? 'order' : 'bullet',
    task: false,
    checked: false,
    bulletMarkerOrDelimiter: source.slice(-1),
    ...(isNumber && { orderMarker: source }),
    tokens: [],
  }
}

function listToken(marker: ItemMarker): ListToken {
  const isNumber = marker.kind === 'number'
  return {
    type: 'list',
    raw: '',
    listType: isNumber ? 'order' : 'bullet',
    ordered: isNumber,
    start: isNumber ? marker.value : '',
    loose: false,
    items: [],
    ...(isNumber && !marker.isPlain && { style: marker.style, delimiter: marker.delimiter }),
  }
}
