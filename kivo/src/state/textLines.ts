import { continuesList, type ListMarker } from '../utils/listMarker'
import { isConflictMark } from '../utils/markdown/conflictMarks'
import { htmlBlockRule, linesOfOpenHtml } from '../utils/markdown/htmlBlocks'
import { readItemMarker } from '../utils/markdown/itemMarkers'
import { lexBlock } from '../utils/markdown/lexBlock'
import { isFormulaOpen, openMarkBehind } from '../utils/markdown/verbatimBlocks'

/**
 * What a line begins with, or consists of, that could be read as a block or as a part of one: the marks of headings, quotes,
 * items, fences and formulas, and lines of nothing but marks.
 */
const MARK =
  / {0,3}(?:(?:#{1,6}|[-+*]|\d{1,9}[.)])(?=\s|$)|>|`{3}|~{3}|(?:\${1,2}[ \t]*|[-*_=|:][-*_=|: \t]*)(?:\n|$))/
const FIRST_MARK = new RegExp(`^${MARK.source}`)
/** In a long text, the breaks are found at once. */
const LATER_MARK = new RegExp(`\\n${MARK.source}`)
/**
 * What stands before the mark of a formula on a line of its own, which would take in all down to the next one, also in other
 * blocks.
 */
const BEFORE_FORMULA_MARK = /(?:^|\n) {0,3}(?=\${1,2}[ \t]*(?:\n[^$]*)?$)/
/**
 * The mark of a formula on a line of its own, where the next one ends another line. To a block that is no end: alone, the mark
 * would take in the blocks below.
 */
const MARK_ABOVE_FORMULA = /(?<![^\n]) {0,3}\$\$[ \t]*\n(?=[^$]*[^\s$][ \t]*\$\$)/g
/** What stands before a single mark on a line of its own that no line below it in the text ends. */
const BEFORE_SINGLE_MARK = /(?<![^\n]) {0,3}(?=\$[ \t]*\n(?:[^$\n]+\n)*[ \t]*[^\s$][^$\n]*\$(?!\$))/g
/** What stands before the end of a formula that has text behind it: so far in, it would be a line of the formula. */
const BEFORE_NUMBERED_END = /\n(?: {4}| {0,3}\t)[ \t]*(?=\$\$[ \t]*[^\s$])/g
/** Where HTML may begin. */
const TAG = /(?:^|\n) {0,3}</
/** A line that may begin an item of a fancy list, as "a." and "(1)" do. */
const FANCY_ITEM = /(?<![^\n]) {0,3}\(?(?:[a-z]+|\d+|#)[.)](?![^ \t\n])[^\n]*/gi
const hasMark = (text: string): boolean => FIRST_MARK.test(text) || LATER_MARK.test(text)

/** A line of text wherever it stands. */
const PLAIN = 'x'

/** Where a text stands in a document with fancy lists. */
export interface FancyPlace {
  readonly isInItem: boolean
  /** How the list right above it is numbered. */
  readonly numbersAbove?: ListMarker
}

/**
 * The text as its lines are read as text. One that would begin a block, or make a heading or a table of the line above it,
 * gets a backslash, and so does one that could take in the blocks below as HTML or as a formula. The marks of a merge conflict
 * stay as git wrote them: as a set, they are read as text. `place` is known where lists may be fancy.
 */
export function asText(source: string, place?: FancyPlace): string {
  const text = asPlainText(source)
  return place
    ? text.replace(FANCY_ITEM, (line, start: number) => asFancyText(line, start === 0, place))
    : text
}

/** A line of a text, with a backslash in what would be read as the marker of a fancy list there. */
function asFancyText(line: string, isFirst: boolean, { isInItem, numbersAbove }: FancyPlace): string {
  const marker = readItemMarker(line.trimStart(), true)
  if (marker?.kind !== 'number' || marker.isPlain) return line
  // In an item, a list begins with its first number, but also right below a text.
  const isFirstNumber = isInItem && marker.value === 1
  const isRead = isFirst
    ? !isInItem || isFirstNumber || (numbersAbove && continuesList(numbersAbove, marker, marker.source))
    : isFirstNumber && line.trim() !== marker.source
  return isRead ? line.replace(/[.)]/, '\\$&') : line
}

function asPlainText(source: string): string {
  const marked = TAG.test(source) ? withoutOpenHtml(source) : source
  if (!hasMark(marked)) return marked
  const joined = replaceUnmarked(marked, MARK_ABOVE_FORMULA, (mark) => mark.replace('\n', ' '))
  const unopened = replaceUnmarked(joined, BEFORE_SINGLE_MARK, (before) => `${before}\\`)
  // A formula within the text may end there.
  const text = unopened
    .replace(BEFORE_FORMULA_MARK, (before, place: number) =>
      isFormulaOpen(unopened.slice(0, place)) ? before : `${before}\\`,
    )
    .replace(BEFORE_NUMBERED_END, '\n')
  if (isText(text)) return text
  const written: string[] = []
  for (const line of text.split('\n')) {
    const above = written.at(-1)
    const isSecond = written.length === 1
    const context =
      above === undefined ? [] : [...(isSecond ? [] : [PLAIN]), isConflictMark(above) ? PLAIN : above]
    const isPlain = !FIRST_MARK.test(line) || isConflictMark(line) || isText([...context, line].join('\n'))
    written.push(isPlain ? line : line.replace(/^[ \t]*\d*/, '$&\\'))
  }
  return written.join('\n')
}

/** Replaces what a pattern finds, but not within a code or a formula. */
function replaceUnmarked(text: string, pattern: RegExp, replace: (found: string) => string): string {
  let open = ''
  let read = 0
  return text.replace(pattern, (found, place: number) => {
    open = openMarkBehind(text.slice(read, place), open)
    read = place
    return open ? found : replace(found)
  })
}

/** From a line on that begins HTML without an end, all is text: other HTML below it, too. */
function withoutOpenHtml(text: string): string {
  const lines = text.split('\n')
  const [first = lines.length] = linesOfOpenHtml(lines)
  const asPlain = (line: string): string => {
    const isHtml = htmlBlockRule(line.replace(/^ {0,3}/, ''))?.interruptsParagraph
    return isHtml ? line.replace('<', '\\<') : line
  }
  return [...lines.slice(0, first), ...lines.slice(first).map(asPlain)].join('\n')
}

/** Whether a text is read as one paragraph, perhaps below the definitions of links. */
const isText = (text: string): boolean =>
  lexBlock(text, { frontMatter: false }).every(
    ({ type }, index, { length }) => type === 'def' || (type === 'paragraph' && index === length - 1),
  )
