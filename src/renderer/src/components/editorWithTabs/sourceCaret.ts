/*
 * Computes where a caret or a selection of the Markdown source goes so that it does not stand in
 * syntax. A caret on a blank line is first sent to the nearest line with text and then corrected
 * there, by the same rules as one that began on such a line. Selections pass both ends through
 * this and are then put in order. Nothing here keeps state; lines and columns count from zero.
 */
import type { SourcePosition, SourceSelection } from '#common/applicationState/records'

type GetLine = (line: number) => string | undefined

/**
 * The lookahead wants something behind the marker: '- item' matches with two characters, a bare '-
 * ' does not.
 */
const LIST_MARKER = /^\s*[*+-]\s(?=.)/
const DELIMITER_ROW = /^\s*\|\s*:?-+:?\s*\|[:\-\s|]*\|\s*$/

/**
 * Without its last pipe, a row must still hold a filled cell between two pipes and something after
 * it, so it takes two cells: '| a |' is no row.
 */
const isTableRow = (line: string): boolean => {
  const row = line.trimEnd()
  return row.endsWith('|') && /\|[^|]+\|./.test(row.slice(0, -1))
}

const isUsable = (text: string | undefined): text is string => text !== undefined && /\S/.test(text)

/** The nearest caret on a line that is not blank; the line above comes before the one below. */
function getNearestAvailableCursor(
  { line, ch }: SourcePosition,
  getLine?: GetLine,
  lineCount = 0,
): SourcePosition {
  if (getLine && lineCount > 0) {
    // A line beyond the text is pulled to its first or last line.
    const own = Math.max(0, Math.min(line, lineCount - 1))
    const text = getLine(own)
    if (isUsable(text)) return { line: own, ch: Math.min(ch, text.length) }
    for (let distance = 1; distance < lineCount; distance += 1) {
      const above = own - distance >= 0 ? getLine(own - distance) : undefined
      if (isUsable(above)) return { line: own - distance, ch: above.length }
      if (own + distance < lineCount && isUsable(getLine(own + distance)))
        return { line: own + distance, ch: 0 }
    }
  }
  return { line: Math.max(0, line), ch: 0 }
}

/**
 * Moves a caret of the source to where the rendered document can take it: out of blank lines, fences and the markers of
 * tables and lists.
 */
export function adjustCursor(
  cursor: SourcePosition,
  preline: string | undefined,
  line: string | undefined,
  nextline: string | undefined,
  getLine?: GetLine,
  lineCount = 0,
): SourcePosition {
  // The line found has text, so the second call does not come back here. Below a closing fence,
  // [3, 0] first becomes [2, 3] on the fence and then the end of the code above it.
  if (!isUsable(line)) {
    const found = getNearestAvailableCursor(cursor, getLine, lineCount)
    const text = getLine?.(found.line)
    if (!getLine || !isUsable(text)) return found
    const above = found.line > 0 ? getLine(found.line - 1) : undefined
    return adjustCursor(found, above, text, getLine(found.line + 1), getLine, lineCount)
  }

  let adjusted = cursor
  if (isTableRow(line)) {
    const lastPipe = line.lastIndexOf('|')
    if (DELIMITER_ROW.test(line)) {
      // With nothing below the delimiter row the caret stays where it is.
      if (isUsable(nextline)) adjusted = { line: cursor.line + 1, ch: nextline.indexOf('|') + 1 }
    } else if (cursor.ch <= line.indexOf('|')) {
      adjusted = { line: cursor.line, ch: line.indexOf('|') + 1 }
    } else if (cursor.ch >= lastPipe) {
      adjusted = { line: cursor.line, ch: lastPipe - (line[lastPipe - 1] === ' ' ? 1 : 0) }
    }
  }
  // The line below comes first; a closing fence at the end of the text has none, so the caret goes
  // to the end of the line above.
  if (line.includes('```') || line === '$$') {
    if (isUsable(nextline)) adjusted = { line: cursor.line + 1, ch: 0 }
    else if (isUsable(preline)) adjusted = { line: cursor.line - 1, ch: preline.length }
  }
  const marker = LIST_MARKER.exec(line)?.[0]
  if (marker && cursor.ch < marker.length) adjusted = { line: cursor.line, ch: marker.length }
  return adjusted
}

/** A selection of the source as the rendered document can take it. One that reaches over several lines runs downward. */
export function adjustSelection({ anchor, focus }: SourceSelection, markdown: string): SourceSelection {
  const lines = markdown.split('\n')
  const getLine = (line: number) => lines[line]
  const adjust = (at: SourcePosition) =>
    adjustCursor(at, lines[at.line - 1], lines[at.line], lines[at.line + 1], getLine, lines.length)
  // Order is judged after both ends have moved, as that can change their lines. Within one line
  // the direction stays as it was.
  const [first, second] = [adjust(anchor), adjust(focus)]
  return first.line > second.line ? { anchor: second, focus: first } : { anchor: first, focus: second }
}

export const isSamePosition = (a: SourcePosition, b: SourcePosition): boolean =>
  a.line === b.line && a.ch === b.ch

export const isSameSelection = (a: SourceSelection, b: SourceSelection): boolean =>
  isSamePosition(a.anchor, b.anchor) && isSamePosition(a.focus, b.focus)
