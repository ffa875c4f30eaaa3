import { indentationWidth } from '../utils/indentation'
import { marginBelow, startOf } from './authorLayout'

/**
 * A line that is not blank, with the blank lines above it. A line is blank, too, if it holds nothing but the marks of quotes.
 */
export interface Line {
  readonly text: string
  readonly above: readonly string[]
  /** Its index among all lines of the text. */
  readonly row: number
  /** The index of the line behind it. */
  readonly end: number
}

/** Whether a line of a quote, or outside of any, is blank. */
export const isBlankLine = (line: string): boolean => /^[ \t>]*$/.test(line)

export function linesOf(text: string): Line[] {
  const lines: Line[] = []
  let above: string[] = []
  const rows = text.split('\n')
  // At the end of a text, the mark of a quote by itself is an empty quote.
  const last = rows.findLastIndex((line) => line.trim() !== '')
  for (const [row, line] of rows.entries()) {
    if (isBlankLine(line) && row !== last) above.push(line)
    else {
      lines.push({ text: line, above, row, end: row + 1 })
      above = []
    }
  }
  return lines
}

/** For each line, the index of the first line of the item that it belongs to. */
export function itemsAround(lines: readonly Line[]): (number | undefined)[] {
  const open: { readonly index: number; readonly below: string }[] = []
  return lines.map(({ text }, index) => {
    const start = startOf(text)
    while (!reaches(start.margin, open.at(-1)?.below ?? '')) open.pop()
    const item = open.at(-1)?.index
    if (start.marker) open.push({ index, below: marginBelow(start) })
    return item
  })
}

/** Whether a line with this margin stands as far in as one with `other`, and in the same quotes. */
function reaches(margin: string, other: string): boolean {
  if (margin.startsWith(other)) return true
  const [quotes, own] = [other.split('>').length, margin.split('>')]
  return own.length >= quotes && indentationWidth(own.slice(0, quotes).join('>')) >= indentationWidth(other)
}

/** For each line, the index of the fence that opens the code in which it stands, or which it closes. */
export function fencesAround(lines: readonly Line[]): (number | undefined)[] {
  let open: { readonly index: number; readonly marks: string } | undefined
  return lines.map(({ text }, index) => {
    const { rest } = startOf(text)
    const marks = /^(?:`{3,}|~{3,})/.exec(rest)?.[0]
    if (!open) {
      if (marks) open = { index, marks }
      return undefined
    }
    const first = open.index
    if (marks?.startsWith(open.marks) && marks === rest.trimEnd()) open = undefined
    return first
  })
}
