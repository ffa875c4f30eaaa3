import type { SyntaxOptions } from '../../config/syntaxOptions'
import { CODE_INDENT } from '../indentation'
import { trimBlankEnd } from './blanks'
import { BlockLine } from './blockLine'
import { BLOCK_RULES } from './blockRules'
import { conflictsIn } from './conflictMarks'
import { htmlBlockRule } from './htmlBlocks'
import { type NewBlock, newText, OpenBlocks, type OpenText } from './openBlocks'
import { paragraphTokens } from './paragraph'
import { isDelimiterRow } from './tables'
import type { BlockToken, HtmlToken, ParagraphToken } from './tokens'
import { conflict, FORMULA_END, indentedCode, openMarkBehind } from './verbatimBlocks'

/** Keeps a line in the paragraph above it, whatever it begins with. */
const PROTECTION = ' '.repeat(CODE_INDENT)

const marksOf = (rules: typeof BLOCK_RULES) => rules.map(({ mark }) => mark.source).join('|')
const MARK = new RegExp(marksOf(BLOCK_RULES), 'iy')
const FIRST_MARK = new RegExp(`^ {0,3}(?:${marksOf(BLOCK_RULES)})`, 'im')
const PLAIN_RULES = BLOCK_RULES.filter(({ isFancy }) => !isFancy)
const PLAIN_FIRST_MARK = new RegExp(`^ {0,3}(?:${marksOf(PLAIN_RULES)})`, 'im')
const FORMULA_MARK = /^\$\$?$/
/** What ends a box, an element or a template of other programs, or tells something about the block above. */
const CLOSING_MARK = /^(?::{3,}|<\/[a-z][^<>]*>|\{[%{:].*\})[ \t]*$/i

/**
 * Reads the blocks of a text line by line: a line first goes on with the blocks that are open, then may begin others, and
 * what is left of it is text.
 */
export class BlockLexer {
  readonly blocks: OpenBlocks
  /** Texts with merge conflicts, by their first and last rows. */
  private readonly conflicts: ReadonlyMap<number, number>
  private readonly lines: readonly string[]
  private row = 0
  private lastFormulaMark?: number

  constructor(
    private readonly source: string,
    readonly syntax: SyntaxOptions,
    /** What a line is read as instead of the block that it would begin; null where it may begin that. */
    private readonly textFor?: (row: number, block: NewBlock) => string | null,
  ) {
    this.lines = source.replace(/\n$/, '').split('\n')
    this.conflicts = conflictsIn(source, this.lines)
    this.blocks = new OpenBlocks(source, (lines) => paragraphTokens(lines, this.textBlock))
  }

  tokens(): BlockToken[] {
    const { blocks } = this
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
    blocks.depth = 1
    blocks.close()
    for (const [index, charsToEnd] of starts) {
      const token = blocks.tokens[index]
      if (token) token.charsToEnd = charsToEnd
    }
    return blocks.tokens
  }

  lineAt(row: number): BlockLine {
    return new BlockLine(this.lines[row] ?? '', row)
  }

  private readLine(line: BlockLine): void {
    const { blocks } = this
    blocks.depth = blocks.depthOf(line)
    if (blocks.containers[blocks.depth]?.lastRow === this.row) {
      blocks.close()
      return
    }
    const { isBlank } = line
    const { leaf } = blocks
    const isTaken = leaf?.kind === 'verbatim' && blocks.isInside && leaf.takes(line)
    if (!isTaken && isBlank) blocks.close()
    else if (!isTaken) while (!line.isBlank && this.readStart(line));
    blocks.endLine(isBlank)
  }

  /** Reads the block that begins on a line, or its text. True when the block holds others: more may begin behind its mark. */
  private readStart(line: BlockLine): boolean {
    const place = this.blocks.placeOf(line)
    const block = this.blockAt(line)
    const text = block && this.textFor?.(line.row, block)
    const isText = !block || typeof text === 'string'
    if (isText) this.readText(line, place, text)
    else this.blocks.open(block, place)
    return !isText && 'continues' in block
  }

  private blockAt(line: BlockLine): NewBlock | null {
    const { source, content, row } = line
    const conflictEnd = this.conflicts.get(row)
    if (conflictEnd !== undefined) return conflict(line, conflictEnd)
    if (line.indent >= CODE_INDENT) return this.blocks.leaf?.kind === 'text' ? null : indentedCode(line)
    MARK.lastIndex = content
    if (!MARK.test(source)) return null
    for (const { mark, read } of BLOCK_RULES) {
      mark.lastIndex = content
      const found = mark.exec(source)
      const block = found && read(line, this, found[0])
      if (block) return block
    }
    return null
  }

  private readText(line: BlockLine, place: number, written?: string | null): void {
    const { blocks } = this
    const { leaf } = blocks
    const isRow = leaf?.kind === 'table' && blocks.isInside && !this.standsApart(line)
    if (isRow && leaf.takes(line)) return
    const text = leaf?.kind === 'text' && !this.standsApart(line) ? leaf : newText()
    if (text !== leaf) blocks.open(text, place)
    text.lines.push(written ?? this.textLine(line))
    if (typeof written !== 'string') return
    // Each line may be asked about, and two below a word tell as much as thousands.
    readMarks(text)
    if (text.lines.length > 3) text.lines.splice(0, text.lines.length - 2, 'x')
    text.marksRead = text.lines.length
  }

  /**
   * Whether a line means something to other programs that has no part in what stands above it: in a table, or in a text in a list
   * or a quote outside of which the line stands. Any other line goes on with these.
   */
  standsApart({ text, row, indent }: BlockLine): boolean {
    const { leaf, isInside } = this.blocks
    if ((isInside && leaf?.kind !== 'table') || indent >= CODE_INDENT) return false
    // A tag takes in the lines right below it, and an attribute may stand between two items of a list.
    return CLOSING_MARK.test(text) && (text.startsWith(':') || this.lineAt(row + 1).isBlank)
  }

  /** How many lines there are from this one on. */
  rowsFrom({ row }: BlockLine): number {
    return this.lines.length - row
  }

  /** The lines further down that belong to the blocks around the current one. Those beside it are about to end. */
  *linesBelow(): Generator<BlockLine> {
    const around = this.blocks.containers.slice(1, this.blocks.depth)
    for (let row = this.row + 1; row < this.lines.length; row++) {
      const line = this.lineAt(row)
      if (!around.every(({ continues }) => continues(line))) return
      yield line
    }
  }

  /** Whether a line is the mark of a formula that has begun in the text above it. */
  endsFormula({ text, indent }: BlockLine): boolean {
    const above = this.blocks.textAbove
    if (!above || text !== '$$' || indent >= CODE_INDENT || !this.syntax.texMathDollars) return false
    return readMarks(above) === '$$'
  }

  /**
   * Whether a mark on a line of its own begins a formula that ends within its text: others write the mark behind the last line,
   * or number theirs, as in "$$ (1)".
   */
  endsInText({ text }: BlockLine): boolean {
    const end = text === '$' ? /^\$[ \t]+\S/ : FORMULA_END
    let hasEnded = false
    for (const next of this.linesBelow()) {
      if (next.isBlank) break
      if (trimBlankEnd(next.text) === text) return false
      const place = next.text.search(end)
      hasEnded ||= place > 0 || (place === 0 && next.indent < CODE_INDENT)
    }
    return hasEnded
  }

  /** A line of a paragraph with its indentation, which may be all that keeps it from beginning a block. */
  private textLine(line: BlockLine): string {
    const { text } = line
    const indent = ' '.repeat(line.indent)
    const isMark = FORMULA_MARK.test(text) && !this.endsFormula(line)
    if (isMark && this.canBeClosed() && !this.endsInText(line)) return `${indent}\\${text}`
    if (this.blocks.containers.length === 1) return line.rest
    // A line from outside of the blocks around the paragraph may hold marks that would have a meaning inside.
    const isLazy = !this.blocks.isInside && line.indent < CODE_INDENT
    return (isLazy && (isDelimiterRow(text) || /^=+[ \t]*$/.test(text)) ? PROTECTION : indent) + text
  }

  /**
   * Whether the line is a mark that another one, further down, may close once the text is laid out anew. Two in a row are
   * an empty formula that waits to be filled in.
   */
  private canBeClosed(): boolean {
    this.lastFormulaMark ??= this.lines.findLastIndex((line) => /(?:^|[ \t>:])\$\$?[ \t]*$/.test(line))
    const next = this.lineAt(this.row + 1)
    const isNext = this.blocks.depthOf(next) === this.blocks.containers.length && FORMULA_MARK.test(next.text)
    return this.syntax.texMathDollars && this.lastFormulaMark > this.row + Number(isNext)
  }

  /**
   * The block that a text makes where it no longer stands below other lines: a backslash keeps it from beginning one of
   * another kind, and from making one with a line above or below it. Only a tag cannot be kept from it without being lost.
   */
  readonly textBlock = (text: string): ParagraphToken | HtmlToken => {
    const line = /^.*/.exec(text)?.[0] ?? ''
    if (htmlBlockRule(line)?.interruptsParagraph === false) return { type: 'html', raw: text, text }
    const isText = [`${line}\n\n${line}`, `x\n${line}`]
      .flatMap((source) => new BlockLexer(source, this.syntax).tokens())
      .every(({ type }) => type === 'paragraph' || type === 'def')
    return { type: 'paragraph', raw: text, text: isText ? text : text.replace(/^[\da-z]*/i, '$&\\') }
  }
}

/** The mark of a code or a formula that a text leaves open. */
function readMarks(text: OpenText): string {
  text.openMark = openMarkBehind(text.lines.slice(text.marksRead).join('\n'), text.openMark)
  text.marksRead = text.lines.length
  return text.openMark
}

/** Whether a line of a text may begin a block: a quick look that spares the reading of most texts. */
export const mayBeginBlock = (text: string, isFancy = false): boolean =>
  (isFancy ? FIRST_MARK : PLAIN_FIRST_MARK).test(text)
