import { type Lexer, Tokenizer, type Tokens } from 'marked'
import { indentationWidth } from '../indentation'
import { type ListMarker, type ListStyle, minSpacesAfterMarker, parseListMarker } from '../listMarker'
import { isBlank } from './blanks'

interface MarkerLine extends ListMarker {
  /** Columns before the marker. */
  readonly indent: number
  /** The marker as written. */
  readonly source: string
  /** Where the item's content begins; its further lines must be indented as far. */
  readonly contentColumn: number
}

const MARKER_LINE = /^( {0,3})(\((?:[\da-z]+|#)\)|(?:[\da-z]+|#)[.)])(?:([ \t]+)(?:([^ \t].*))?)?$/i
const ORDINARY_MARKER = /^( {0,3})(?:[*+-]|\d{1,9}[.)])(?=[ \t]|$)/

/** Reads a line that begins an item with a number in any notation; in a given list it is read in the list's style. */
export function readMarkerLine(line: string, continueStyle?: ListStyle): MarkerLine | null {
  const [, spaces = '', source = '', gap = '', text] = MARKER_LINE.exec(line) ?? []
  const marker = parseListMarker(source, continueStyle)
  const width = indentationWidth(gap, spaces.length + source.length)
  if (!marker || (text !== undefined && width < minSpacesAfterMarker(marker, text))) return null
  const offset = text === undefined || width > 4 ? 1 : width
  return { ...marker, indent: spaces.length, source, contentColumn: spaces.length + source.length + offset }
}

/** Whether a line ends the item above it, whose content stands at `contentColumn`, by beginning another. */
function startsListItem(line: string, contentColumn: number): boolean {
  const indent = ORDINARY_MARKER.exec(line)?.[1]?.length ?? readMarkerLine(line)?.indent
  return indent !== undefined && indent <= Math.max(0, Math.min(3, contentColumn - 1))
}

/** Stands in for the pattern by which the library's list rule finds the next item. */
class ItemStart extends RegExp {
  constructor(private readonly contentColumn: number) {
    super('')
  }

  override test(line: string): boolean {
    return startsListItem(line, this.contentColumn)
  }
}

/** Lets the lists of one lexer end where an item of another notation begins, and go on with "#" for a number. */
export function endListItemsAtFancyMarkers({ tokenizer }: Lexer): void {
  const { rules } = tokenizer
  const { listItemRegex } = rules.other
  const other = {
    ...rules.other,
    nextBulletRegex: (contentColumn: number) => new ItemStart(contentColumn),
    listItemRegex: (marker: string) => listItemRegex(marker.replace('\\d{1,9}', '(?:\\d{1,9}|#)')),
  }
  tokenizer.rules = { ...rules, other }
}

const LONGEST_NUMBER = 9

/** A decimal marker as wide as `marker`, so that all columns stay: 1 for the first value, any other for the rest. */
function decimalTwin({ value, source }: MarkerLine): string {
  const width = source.length - 1
  const digits = Math.min(width, LONGEST_NUMBER)
  const number = value === 1 ? '1'.padStart(digits, '0') : '2'.repeat(digits)
  return ' '.repeat(width - digits) + number + source.slice(-1)
}

/** The list at the start of `src` with decimal markers, as far as it can possibly go. */
function withDecimalMarkers(src: string, { style, delimiter }: ListMarker): string {
  let list = ''
  // The first marker may stand up to three columns from the margin.
  let contentColumn = 4
  let isBelowBlank = false
  for (let start = 0; start < src.length; ) {
    const end = src.indexOf('\n', start) + 1 || src.length
    const line = src.slice(start, end).replace(/\n$/, '')
    const isBlankLine = isBlank(line)
    const isItem = startsListItem(line, contentColumn)
    const item = isItem ? readMarkerLine(line, style) : null
    if (item?.delimiter === delimiter) {
      const markerEnd = start + item.indent + item.source.length
      list += src.slice(start, start + item.indent) + decimalTwin(item) + src.slice(markerEnd, end)
      contentColumn = item.contentColumn
    } else if (isItem || (isBelowBlank && /^[^ \t]/.test(line))) {
      break
    } else {
      list += src.slice(start, end)
    }
    isBelowBlank = isBlankLine
    start = end
  }
  return list
}

/**
 * Reads lists counted with letters, roman numerals or "#", or with parentheses on both sides, as decimal lists of the same
 * layout, so that all that holds for their items holds for these.
 */
export class FancyListTokenizer extends Tokenizer {
  /** Whether the blocks being read are those of an item, where only the first number begins a list. */
  #isInItem = false

  override list(src: string): Tokens.List | undefined {
    const first = /^ {0,3}[\da-z#(]/i.test(src) ? readMarkerLine(/^.*/.exec(src)?.[0].trimEnd() ?? '') : null
    if (!first || (first.style === 'decimal' && first.delimiter !== '()'))
      return this.#inside(true, () => super.list(src))
    if (this.#isInItem && first.value !== 1) return undefined
    const decimal = withDecimalMarkers(src, first)
    // Inside a quote the library finds a line's column by how much of the text is left.
    const text = this.lexer.state.lineColumn ? decimal + src.slice(decimal.length) : decimal
    const list = this.#inside(true, () => super.list(text))
    return list && asWritten(list, src, first)
  }

  override blockquote(src: string): Tokens.Blockquote | undefined {
    return this.#inside(false, () => super.blockquote(src))
  }

  #inside<T>(isInItem: boolean, read: () => T): T {
    const outer = this.#isInItem
    this.#isInItem = isInItem
    try {
      return read()
    } finally {
      this.#isInItem = outer
    }
  }
}

function asWritten(list: Tokens.List, src: string, { value, style, delimiter }: ListMarker): Tokens.List {
  let start = 0
  for (const item of list.items) {
    item.raw = src.slice(start, start + item.raw.length)
    start += item.raw.length
  }
  return Object.assign(list, { raw: src.slice(0, list.raw.length), start: value, style, delimiter })
}
