import { CODE_INDENT, indentationWidth } from '../utils/indentation'
import { EMPTY_CELL } from '../utils/markdown/tables'

/** What a line begins with. */
interface Start {
  readonly margin: string
  readonly marker: string
  readonly gap: string
  readonly rest: string
}

/** A line as the engine writes it, and the author's form of it. */
export interface LinePair {
  readonly engine: string
  readonly author: string
}

/** A line that shows its author's layout. */
interface ShownLine extends LinePair {
  /** Whether a blank line stands above it. */
  readonly isApart: boolean
}

/** How many lines on either side of a new one are searched for the author's layout. */
const REACH = 100

const START = /^([ \t>]*)(?:([-+*]|\d{1,9}[.)])([ \t]*\n[ \t>]*|[ \t]+|$))?(.*)$/s

export function startOf(line: string): Start {
  const [, margin = '', marker = '', gap = '', rest = ''] = START.exec(line) ?? []
  return { margin, marker, gap, rest }
}

/** The margin of the lines that belong to an item: below "10. a", that is four blanks. */
export const marginBelow = ({ margin, marker, gap }: Start): string =>
  margin + (gap === '\t' && marker.length < 4 ? gap : ' '.repeat(indentationWidth(marker + gap)))

/**
 * The margin of a line whose item began with `before` and begins with `after` now: when "- a" becomes "10. a", two blanks
 * become four. A line that stands further out than its item holds its place.
 */
export function marginWithItem(margin: string, before: string, after: string): string {
  const [was, is] = [startOf(before), startOf(after)]
  const old = marginBelow(was)
  if (margin.startsWith(old)) return marginBelow(is) + margin.slice(old.length)
  // A tab leads from the marker to what the item holds.
  return margin.startsWith(`${was.margin}\t`) ? is.margin + margin.slice(was.margin.length) : margin
}

/**
 * The margin of what an item holds when its author sets that in by `step`. Undefined where the step does not reach as far as
 * the item's text, or so far that code would begin.
 */
export function marginByStep(item: string, step: string): string | undefined {
  const start = startOf(item)
  const room = indentationWidth(start.margin + step) - indentationWidth(marginBelow(start))
  return room >= 0 && room < CODE_INDENT ? start.margin + step : undefined
}

/** Whether a line is the row of a table, perhaps beside the marker of an item. */
export const isRow = (line: string): boolean => /^[ \t>]*(?:(?:[-+*]|\d{1,9}[.)])[ \t]+)?\|/.test(line)

export const cellsOf = (row: string): string[] => row.split(/(?<!\\)\|/)

/**
 * The cells of a row that the engine has written. Where the author's form of the row has no pipe at an end, the empty cell
 * beyond that pipe is left out.
 */
export const cellsAs = (author: string, row: string): string[] =>
  cellsOf(row).slice(author.startsWith('|') ? 0 : 1, /(?<!\\)\|[ \t]*$/.test(author) ? undefined : -1)

/** A row of these cells, with pipes at its ends where the author's has them. */
export function rowAs(author: string, cells: readonly string[]): string {
  const [first = '', ...others] = cells
  const isLost = !author.startsWith('|') && first.trim() === ''
  const cell = isLost ? (EMPTY_CELL + first.slice(0, 1)).padEnd(first.length) : first
  return [cell, ...others].join('|')
}

/** Whether the text of a cell stands at its right, as numbers do. */
export const isAtRight = (cell: string): boolean => /^ {2,}\S(?:.*\S)? ?$/.test(cell)

/** How an author lays out lines, as the ones near a place show. */
export class AuthorLayout {
  /** `lines` is undefined at lines for which the author has none. */
  constructor(
    private readonly lines: readonly (ShownLine | undefined)[],
    private readonly hasEqualNumbers: boolean,
  ) {}

  /**
   * What the author would begin a line with that the engine sets in by `margin`. `newLevel` gives the margin of a level that
   * no line near it has.
   */
  marginNear(
    index: number,
    { margin, marker }: Start,
    newLevel: () => string | undefined,
  ): string | undefined {
    let [inItem, besideText]: (string | undefined)[] = []
    for (const [engine, author, isApart] of this.startsNear(index)) {
      // A text may go on further out than its item.
      const isOutside = indentationWidth(author.margin) < indentationWidth(engine.margin)
      if (engine.margin === margin && !isOutside) {
        // Some authors set in the lists of an item further than its texts, and both further than the next lines of a text.
        if (engine.marker || (isApart && !marker)) return author.margin
        besideText ??= author.margin
      }
      const isByTabs = marker !== '' && /^\t+$/.test(author.margin)
      if (engine.marker && marginBelow(engine) === margin)
        inItem ??= isByTabs ? `${author.margin}\t` : marginBelow(author)
    }
    return newLevel() ?? besideText ?? inItem
  }

  /** The marker of an item and the blanks behind it, by which its text begins in the same column as its neighbours'. */
  markerNear(index: number, { margin, marker, gap }: Start): string {
    if (!marker || !gap) return marker + gap
    const items = [...this.startsNear(index)].filter(([engine, author]) => engine.marker && author.gap)
    const own = items.filter(([engine]) => engine.margin === margin).map(([, author]) => author)
    // Some authors give all items the same number, so that a new item changes no other line.
    const numbered = /^\d/.test(marker) ? own.find((author) => /^\d/.test(author.marker))?.marker : undefined
    const written =
      (this.hasEqualNumbers && numbered) ||
      marker.padStart(numbered?.startsWith('0') ? numbered.length : 0, '0')
    // Bullets and numbers may have other blanks behind them.
    const near =
      [...own, ...items.map(([, author]) => author)].find(({ marker }) => marker.length === written.length) ??
      own[0] ??
      items[0]?.[1]
    if (!near) return written + gap
    if (near.gap.length === 1 || near.gap.includes('\t')) return written + near.gap
    return written + ' '.repeat(Math.max(1, near.marker.length + near.gap.length - written.length))
  }

  /** A new row with the blanks of one near it, and with its widths if these are also the ones of the next row. */
  rowNear(index: number, row: string): string {
    const rows = [...this.startsNear(index)].filter(([engine]) => isRow(engine.rest))
    const place = rows.findIndex(([engine]) => /[^\s|:-]/.test(engine.rest))
    const [near = '', next = ''] = [rows[place], rows[place === 0 ? 1 : 0]].map((pair) => pair?.[1].rest)
    const [cells, others, widths] = [cellsAs(near, row), cellsOf(near), cellsOf(next)]
    // Without its pipes, a single cell is a line of text to other programs.
    if (cells.length !== others.length || cells.length === 1) return row
    // Behind the last pipe, rows end where their text does.
    const isAligned = others.slice(0, -1).every((other, column) => other.length === widths[column]?.length)
    return rowAs(
      near,
      cells.map((cell, column) => {
        const other = others[column] ?? ''
        // An empty cell does not show what blanks its author leaves around a text.
        const [, start = '', end = ''] =
          /^([ \t]*).*?([ \t]?)$/.exec(other.trim() ? other : other && ' - ') ?? []
        const width = isAligned ? other.length : 0
        return isAligned && isAtRight(other)
          ? ` ${cell.trim()}${end}`.padStart(width)
          : (start + cell.trim() + end).padEnd(width)
      }),
    )
  }

  /** How the lines near a place begin: first those above it, from the nearest on. */
  private *startsNear(index: number): Generator<readonly [engine: Start, author: Start, isApart: boolean]> {
    const above = this.lines.slice(Math.max(0, index - REACH), index + 1).reverse()
    for (const pair of [...above, ...this.lines.slice(index + 1, index + REACH)])
      if (pair) yield [startOf(pair.engine), startOf(pair.author), pair.isApart]
  }
}
