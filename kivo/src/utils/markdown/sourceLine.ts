import { indentationWidth, removeIndent } from '../indentation'
import { isBlank } from './blanks'
import { beginsBlock, PROTECTION } from './paragraph'

/** A line as the document has it, without the markers and the indentation of the blocks around it. */
export interface SourceLine {
  readonly text: string
  /** Where on its line `text` begins; a tab's width depends on it. */
  readonly column: number
}

const ITEM_MARKER = /^[ \t]*(?:[*+-]|\(?[\da-z#]+[.)])/i
const QUOTE_MARKER = /^ {0,3}>/
const FOOTNOTE_MARKER = /^ {0,3}\[\^[^\]]*\]:[ \t]*/
const LEADING_BLANKS = /^[ \t]*/
const CODE_INDENT = 4
const FOOTNOTE_INDENT = 4

const leadingBlanks = (text: string) => LEADING_BLANKS.exec(text)?.[0] ?? ''

/** `line` with up to `columns` columns of indentation removed. */
const dedent = ({ text, column }: SourceLine, columns: number): SourceLine => ({
  text: removeIndent(text, columns, column),
  column: column + columns,
})

/** `line` from the end of `marker` on, which may take some of the blanks that follow it. */
function afterMarker({ text, column }: SourceLine, marker: string, blanks: number): SourceLine {
  const end = column + indentationWidth(marker, column)
  return dedent({ text: text.slice(marker.length), column: end }, blanks)
}

export const fromFirstText = (lines: readonly SourceLine[]) =>
  lines.slice(lines.findIndex((line) => !isBlank(line.text)))

export function itemContent([first, ...others]: readonly SourceLine[]): SourceLine[] {
  const marker = first && ITEM_MARKER.exec(first.text)?.[0]
  if (!first || !marker) return []
  const width = indentationWidth(marker, first.column)
  const rest = first.text.slice(marker.length)
  const blanks = leadingBlanks(rest)
  const gap = indentationWidth(blanks, first.column + width)
  const usedGap = gap > CODE_INDENT || blanks.length === rest.length ? 1 : gap
  return [afterMarker(first, marker, usedGap), ...others.map((line) => dedent(line, width + usedGap))]
}

export function quoteContent(line: SourceLine): SourceLine {
  const marker = QUOTE_MARKER.exec(line.text)?.[0]
  return marker ? afterMarker(line, marker, 1) : line
}

export function footnoteContent([first, ...others]: readonly SourceLine[]): SourceLine[] {
  const marker = first && FOOTNOTE_MARKER.exec(first.text)?.[0]
  if (!first || !marker) return []
  return fromFirstText([
    afterMarker(first, marker, 0),
    ...others.map((line) => dedent(line, FOOTNOTE_INDENT)),
  ])
}

export function codeContent(isIndented: boolean, lines: readonly SourceLine[]): SourceLine[] {
  if (isIndented) return lines.map((line) => dedent(line, CODE_INDENT))
  const [fence, ...code] = lines
  const indent = fence ? indentationWidth(leadingBlanks(fence.text), fence.column) : 0
  return code.map((line) => dedent(line, indent))
}

/** The line with spaces before its text: as wide as in the document, wherever the line is written later. */
export const withSpaces = (line: SourceLine): SourceLine => {
  const blanks = leadingBlanks(line.text)
  const text = ' '.repeat(indentationWidth(blanks, line.column)) + line.text.slice(blanks.length)
  return { ...line, text }
}

/** Lines that go on with a text, indented as far as it takes to keep them from beginning a block instead. */
export const textLines = (lines: readonly SourceLine[]): SourceLine[] =>
  lines.map(withSpaces).map((line) => {
    const content = line.text.trimStart()
    const isSafe = !content || line.text.startsWith(PROTECTION) || !beginsBlock(content)
    return isSafe ? line : { ...line, text: PROTECTION + content }
  })
