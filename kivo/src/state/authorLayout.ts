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

/** Lines around a new one that are looked at. */
const REACH = 100

const START = /^([ \t>]*)(?:([-+*]|\d{1,9}[.)])([ \t]*\n[ \t>]*|[ \t]+|$))?(.*)$/s

export function startOf(line: string): Start {
  const [, margin = '', marker = '', gap = '', rest = ''] = START.exec(line) ?? []
  return { margin, marker, gap, rest }
}

/** What a line below an item begins with when it belongs to that. */
export const marginBelow = ({ margin, marker, gap }: Start): string =>
  margin + (gap === '\t' && marker.length < 4 ? gap : ' '.repeat(indentationWidth(marker + gap)))

/** The margin of a line in an item that is written in another way now. Some lines stand further out than their item. */
export function marginWithItem(margin: string, before: string, after: string): string {
  const [was, is] = [startOf(before), startOf(after)]
  const old = marginBelow(was)
  if (margin.startsWith(old)) return marginBelow(is) + margin.slice(old.length)
  // A tab leads from the marker to what the item holds.
  return margin.startsWith(`${was.margin}\t`) ? is.margin + margin.slice(was.margin.length) : margin
}

/**
 * Where an item and the blocks in it begin when its author sets them in by `step`: further than to the text of the item around
 * them, but not as far as code.
 */
export function marginByStep(item: string, step: string): string | undefined {
  const start = startOf(item)
  const room = indentationWidth(start.margin + step) - indentationWidth(marginBelow(start))
  return room >= 0 && room < CODE_INDENT ? start.margin + step : undefined
}

/** Whether a line is the row of a table, perhaps beside the marker of an item. */
export const isRow = (line: string): boolean => /^[ \t>]*(?:(?:[-+*]|\d{1,9}[.)])[ \t]+)?\|/.test(line)

export const cellsOf = (row: string): string[] => row.split(/(?<!\\)\|/)

/** The cells of a row that the engine has written, without those beyond the pipes that the author leaves out at the ends. */
export const cellsAs = (author: string, row: string): string[] =>
  cellsOf(row).slice(author.startsWith('|') ? 0 : 1, /(?<!\\)\|[ \t]*$/.test(author) ? undefined : -1)

/** A row of these cells, with pipes at its ends where the author's has them. */
export function rowAs(author: string, cells: readonly string[]): string {
  const [first = '', ...others] = cells
  const isLost = !author.startsWith('|') && first.trim() === ''
  const cell = isLost ? (EMPTY_CELL + first.slice(0, 1)).padEnd(first.length) : first
  return [cell, ...others].join('|')
}

/** How an author lays out lines, as the ones near a place show. */
export class AuthorLayout {
  /** `lines` lacks those that the author has written in another way. */
  constructor(
    private readonly lines: readonly (LinePair | undefined)[],
    private readonly hasEqualNumbers: boolean,
  ) {}

  /**
   * What a line that the engine sets in by `margin` begins with. `goesOn` when no blank line stands above it. `newLevel` is for
   * one further in than all others.
   */
  marginNear(
    index: number,
    { margin, marker }: Start,
    goesOn: boolean,
    newLevel: () => string | undefined,
  ): string | undefined {
    let [inItem, besideText]: (string | undefined)[] = []
    for (const [engine, author] of this.startsNear(index)) {
      // A text may go on further out than its item.
      const isOutside = indentationWidth(author.margin) < indentationWidth(engine.margin)
      if (engine.margin === margin && (!isOutside || (goesOn && !marker))) {
        if (engine.marker || !marker) return author.margin
        // Some set the lists in an item in further than its text.
        besideText ??= author.margin
      }
      const isByTabs = marker !== '' && /^\t+$/.test(author.margin)
      if (engine.marker && marginBelow(engine) === margin)
        inItem ??= isByTabs ? `${author.margin}\t` : marginBelow(author)
      // A text goes on below its start, perhaps further in, wherever the items of other lists stand.
      if (goesOn && !marker && engine.marker && margin.startsWith(marginBelow(engine))) break
    }
    return besideText ?? (marker || !goesOn ? newLevel() : undefined) ?? inItem
  }

  /** The marker of an item, with the blanks by which its text stands below that of the others. */
  markerNear(index: number, { margin, marker, gap }: Start): string {
    if (!marker || !gap) return marker + gap
    const items = [...this.startsNear(index)].filter(([engine, author]) => engine.marker && author.gap)
    const own = items.filter(([engine]) => engine.margin === margin).map(([, author]) => author)
    // Some number all items alike, so that a new one changes no other.
    const isAlike = this.hasEqualNumbers && /^\d/.test(marker)
    const written = (isAlike && own.find((author) => /^\d/.test(author.marker))?.marker) || marker
    const near = own.find((author) => author.marker.length === written.length) ?? own[0] ?? items[0]?.[1]
    if (!near) return written + gap
    if (near.gap.length === 1 || near.gap.includes('\t')) return written + near.gap
    return written + ' '.repeat(Math.max(1, near.marker.length + near.gap.length - written.length))
  }

  rowNear(index: number, row: string): string {
    const isTextRow = (text: string) => isRow(text) && /[^\s|:-]/.test(text)
    const near = [...this.startsNear(index)].find(([engine]) => isTextRow(engine.rest))?.[1].rest ?? ''
    const [cells, others] = [cellsAs(near, row), cellsOf(near)]
    if (cells.length !== others.length) return row
    return rowAs(
      near,
      cells.map((cell, column) => {
        const other = others[column] ?? ''
        const [, start = '', end = ''] = /^([ \t]*).*?([ \t]?)$/.exec(other.trim() ? other : '') ?? []
        return other && (start + cell.trim() + end).padEnd(other.length)
      }),
    )
  }

  /** First the lines above. */
  private *startsNear(index: number): Generator<readonly [engine: Start, author: Start]> {
    const above = this.lines.slice(Math.max(0, index - REACH), index + 1).reverse()
    for (const pair of [...above, ...this.lines.slice(index + 1, index + REACH)])
      if (pair) yield [startOf(pair.engine), startOf(pair.author)]
  }
}
