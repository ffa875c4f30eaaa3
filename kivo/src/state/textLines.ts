import { KIVO_DEFAULT_OPTIONS } from '../config/options'
import { formatListMarker, type ListMarker } from '../utils/listMarker'
import { BlockLexer, mayBeginBlock } from '../utils/markdown/blockLexer'
import { withoutConflict } from '../utils/markdown/conflictMarks'
import { linesOfOpenHtml } from '../utils/markdown/htmlBlocks'
import type { NewBlock } from '../utils/markdown/openBlocks'

/** Where a text stands in a document with fancy lists. */
export interface FancyPlace {
  readonly isInItem: boolean
  /** How the list right above it is numbered. */
  readonly numbersAbove?: ListMarker
}

const FANCY_SYNTAX = { ...KIVO_DEFAULT_OPTIONS, fancyLists: true }
/** Marks in other blocks with which a formula could end. */
const BELOW = ['', '$$', '', '$']

/**
 * The text in a form in which all of its lines are read as text: one that would begin another block gets a backslash. HTML
 * and formulas that end in the text were decided when its author left it, but none may take in what stands below. `place` is
 * known where lists may be fancy.
 */
export function asText(source: string, place?: FancyPlace): string {
  const mayBegin = (text: string) => mayBeginBlock(text, place !== undefined)
  if (!mayBegin(source)) return source
  const lines = withoutConflict(source).split('\n')
  const [openHtml = lines.length] = linesOfOpenHtml(lines)
  /** The lines as they are to be written; null for one that has been joined with the next. */
  const written: (string | null)[] = [...lines]

  readIn(place, lines, (index, { token, lastRow }) => {
    const line = lines[index]
    // Between fences that are no quote, all is one text.
    const isAllText = token.type === 'paragraph' && index === 0 && lastRow === lines.length - 1
    if (line === undefined || isAllText || !mayBegin(line)) return null
    const isHtml = token.type === 'html' && index < openHtml
    const isJoined = index > 0 && written[index - 1] === null
    if (isHtml || isJoined) return line
    if (line.trim() === '$$' && endFormula(written, index)) return line
    written[index] = line.replace(/^[ \t]*(?:\(?[\da-z#]+(?=[.)]))?/i, '$&\\')
    return written[index]
  })
  return written.filter((line) => line !== null).join('\n')
}

/** Reads lines as they stand in a place, above marks that could end a formula. What is indented there begins at a tab stop. */
function readIn(
  place: FancyPlace | undefined,
  lines: readonly string[],
  textFor: (index: number, block: NewBlock) => string | null,
): void {
  const { isInItem = false, numbersAbove } = place ?? {}
  const list = numbersAbove ? [`${formatListMarker(numbersAbove, 'first')}  x`, ''] : []
  const above = isInItem ? ['10.', ...list] : []
  const source = [...above, ...lines, ...BELOW].join(isInItem ? '\n    ' : '\n')
  const syntax = place ? FANCY_SYNTAX : KIVO_DEFAULT_OPTIONS
  new BlockLexer(source, syntax, (row, block) => textFor(row - above.length, block)).tokens()
}

/** Lets a formula that begins with a mark on a line of its own end in the text. False when nothing ends it there. */
function endFormula(written: (string | null)[], index: number): boolean {
  let end = index + 1
  while (end < written.length && !written[end]?.includes('$$')) end++
  // Indented so far, a closing mark with a number behind it would be a line of the formula.
  const line = written[end]?.replace(/^(?: {4}| {0,3}\t)[ \t]*(?=\$\$[ \t]*[^\s$])/, '')
  if (line === undefined) return false
  if (/^ {0,3}\$\$/.test(line)) written[end] = line
  else {
    // Behind a text, a mark ends no formula that is a block of its own, but one within a line. So the two lines are joined.
    written[index + 1] = `${written[index]} ${written[index + 1]}`
    written[index] = null
  }
  return true
}
