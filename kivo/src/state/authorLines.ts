import diff from 'fast-diff'
import { isEqualJson } from '../utils/equalJson'
import { CODE_INDENT, indentationWidth } from '../utils/indentation'
import { EMPTY_CELL, isDelimiterRow } from '../utils/markdown/tables'
import { sharedEnds } from '../utils/sharedEnds'
import { diffText } from '../utils/textDiff'
import {
  AuthorLayout,
  cellsAs,
  cellsOf,
  isAtRight,
  isRow,
  type LinePair,
  marginBelow,
  marginByStep,
  marginWithItem,
  rowAs,
  startOf,
} from './authorLayout'
import {
  type Match,
  MOST_COMPARED,
  matchEdited,
  withAuthorsLines,
  withMovedLines,
  withoutPadding,
} from './lineMatches'
import { fencesAround, isBlankLine, itemsAround, type Line, linesOf } from './writtenLines'

// An edit of what the engine would write is made in the lines that the author has written. They keep their layout:
//
//   before      the author has "*   Milk", and the engine would write "* Milk"
//   the edit    makes "* Milk, tea" of that
//   after       the author has "*   Milk, tea"

/** A line after the edit, with what decides how it is written into the author's text. */
interface LineToWrite {
  readonly index: number
  readonly line: Line
  /** The author's line that it was. A new one has none. */
  readonly own: Line | undefined
  readonly kept: KeptLayout
  /** The first line of the fenced code that it is in. */
  readonly code: LinePair | undefined
  /** The lines above it, as they are written. */
  readonly texts: readonly string[]
}

/** How an author writes lists. */
interface ListHabits {
  /**
   * The blanks by which the author sets in what an item holds. Empty where that depends on the marker's width, and undefined
   * where no list shows it.
   */
  readonly levelStep: string | undefined
  readonly hasEqualNumbers: boolean
}

/** The first line of an item. Where its marker stands on a line above the text, the two are joined. */
function withTextBesideMarker(line: string): string {
  const { margin, marker, gap, rest } = startOf(line)
  return gap.includes('\n') ? `${margin}${marker} ${rest}` : line
}

const pairOf = (engine: string | undefined, author: string | undefined): LinePair | undefined =>
  engine === undefined || author === undefined ? undefined : { engine, author: withTextBesideMarker(author) }

/**
 * How much of the author's layout an edited text keeps, from most to least: all of it; all but the blank lines around what
 * has become another kind of block; all but the blank lines; only the lines that were not edited; nothing.
 */
const KEPT_LAYOUTS = ['all', 'elsewhere', 'lines', 'unedited', 'none'] as const
export type KeptLayout = (typeof KEPT_LAYOUTS)[number]

/** Writes an edited text line by line. The number of lines is the same for every layout. */
type Draft = (kept: KeptLayout) => readonly string[]

/**
 * The edited text with as much of the author's layout as it can have and still be right. It starts from the first draft that
 * is right as a whole, and takes over single lines from those that keep more.
 */
export function withMostLayout(
  drafts: readonly Draft[],
  mostAttempts: number,
  isRight: (text: string) => boolean,
): string | null {
  let attempts = 0
  const isRightYet = (lines: readonly string[]) => ++attempts <= mostAttempts && isRight(lines.join(''))
  for (const [index, kept] of KEPT_LAYOUTS.entries())
    for (const draft of drafts) {
      if (attempts >= mostAttempts) return null
      let lines = draft(kept)
      if (!isRightYet(lines)) continue
      for (const more of KEPT_LAYOUTS.slice(0, index).reverse())
        lines = withLinesOf(draft(more), lines, isRightYet)
      return lines.join('')
    }
  return null
}

/** Takes over those of the `wanted` lines with which the text stays right. It is known that it would not with all of them. */
function withLinesOf(
  wanted: readonly string[],
  lines: readonly string[],
  isRight: (lines: readonly string[]) => boolean,
): readonly string[] {
  let result = lines
  const takeSome = (places: readonly number[]): void => {
    const half = Math.floor(places.length / 2)
    for (const some of half > 0 ? [places.slice(0, half), places.slice(half)] : []) {
      const [first = 0, last = 0] = [some[0], some.at(-1)]
      const tried = [...result.slice(0, first), ...wanted.slice(first, last + 1), ...result.slice(last + 1)]
      if (isRight(tried)) result = tried
      else takeSome(some)
    }
  }
  takeSome([...wanted.keys()].filter((place) => wanted[place] !== lines[place]))
  return result
}

/**
 * Carries an edit over into an author's text, line by line. `before` is how the engine writes the author's text, and `after`
 * how it writes the edited one.
 */
export class EditedLines {
  private readonly rows: readonly string[]
  private readonly before: readonly Line[]
  /** How many of these lines are the author's own. Those of the guests follow. */
  private readonly ownCount: number
  private readonly after: readonly Line[]
  /** The author's form of each line in `before`. */
  private readonly authorOf: readonly (Line | undefined)[]
  private readonly matches: readonly (Match | null)[]
  private readonly layout: AuthorLayout
  private readonly hasEnginesTables: boolean
  private items: Record<'before' | 'after', readonly (number | undefined)[]> | undefined
  private fences: readonly (number | undefined)[] | undefined
  private isTextNew: boolean | undefined

  /** `guests` are texts from elsewhere, of which the edit has pasted lines. */
  constructor(
    author: string,
    before: string,
    after: string,
    private readonly habits: ListHabits,
    guests: readonly LinePair[],
  ) {
    const texts = [{ author, engine: before }, ...guests].map(withAuthorsLines)
    this.rows = texts.flatMap(({ rows }) => rows)
    this.before = texts.flatMap(({ lines }) => lines)
    this.authorOf = texts.flatMap(({ authorOf }, index) => {
      const start = texts.slice(0, index).reduce((sum, { rows }) => sum + rows.length, 0)
      return authorOf.map((line) => line && { ...line, row: line.row + start, end: line.end + start })
    })
    this.after = linesOf(after)
    const own = texts[0]?.lines ?? []
    this.ownCount = own.length
    this.layout = new AuthorLayout(
      own.map(({ text, above }, index) => {
        const pair = pairOf(text, this.authorOf[index]?.text)
        return pair && { ...pair, isApart: above.length > 0 }
      }),
      habits.hasEqualNumbers,
    )
    this.hasEnginesTables = own.every(
      ({ text }, index) => !isRow(text) || text === this.authorOf[index]?.text,
    )
    const matches = matchEdited(own, this.after)
    const withGuests = withMovedLines(matches, this.before, this.after, own.length)
    this.matches = withMovedLines(withGuests, this.before, this.after, 0)
  }

  /** The edited text line by line, each with the blank lines above it. */
  linesWith(kept: KeptLayout): string[] {
    if (kept === 'none')
      return [
        ...this.after.map(({ text, above }, index) => (index > 0 ? ['', ...above, text].join('\n') : text)),
        '',
      ]
    const result: string[] = []
    const texts: string[] = []
    for (const [index, line] of this.after.entries()) {
      const match = this.matches[index]
      const own = match ? this.authorOf[match.index] : undefined
      // The author has left out what the engine would write, such as the end of code where the document ends.
      if (match?.isSame && !own && kept !== 'unedited') {
        result.push('')
        continue
      }
      const code = kept === 'unedited' ? undefined : this.codeAround(index, texts)
      const edited = { index, line, own, kept, code, texts }
      const text = this.textOf(edited)
      const above = texts.length === 0 ? '' : ['', ...this.above(edited, text), ''].join('\n')
      texts[index] = text
      result.push(above + text)
    }
    return [...result, kept === 'all' ? this.end : '']
  }

  /** Lines at the end that hold no more than the marks of a quote, which the engine leaves out. */
  private get end(): string {
    const last = this.matches.at(-1)?.index
    const own = last === this.ownCount - 1 ? this.authorOf[last] : undefined
    const rows = own ? this.rows.slice(own.end) : []
    return rows.every(isBlankLine) ? rows.map((row) => `\n${row}`).join('') : ''
  }

  private textOf({ index, line, own, kept, code, texts }: LineToWrite): string {
    const match = this.matches[index]
    const isKept = match?.isSame && !(kept === 'unedited' && this.hasLostText(index))
    // Code that comes to stand beside the marker of its item moves with its fence.
    const isFenceKept = !code || this.beginsAsBefore(this.fences?.[index])
    if (isKept && own && isFenceKept) return this.withItem(index, match, own, texts)
    if (kept === 'unedited') {
      const item = this.itemAround(index, texts)?.is
      const { margin, marker } = startOf(line.text)
      const level = marker ? this.marginOfLevel(margin, item) : undefined
      if (level !== undefined) return level + line.text.slice(margin.length)
      return item ? marginWithItem(line.text, item.engine, item.author) : line.text
    }
    // A line of code may begin like an item, but is none.
    if (code && !(own && isFenceKept && this.beginsAsBefore(index)))
      return marginWithItem(line.text, code.engine, code.author)
    const margin = this.marginOf(index, line, own, texts)
    return margin + (match && own ? this.changed(line, match, own) : this.added(line, index))
  }

  /** Whether a line has the margin and the marker that it had. */
  private beginsAsBefore(index = -1): boolean {
    const before = this.before[this.matches[index]?.index ?? -1]
    return before !== undefined && hasSameStart(this.after[index]?.text ?? '', before.text)
  }

  /**
   * Whether a line that stands further out than its item has lost the text above it. Only as its next line did it belong to
   * the item.
   */
  private hasLostText(index: number): boolean {
    const place = this.matches[index]?.index ?? 0
    const [engine, author] = [this.before[place], this.authorOf[place]].map((line) =>
      indentationWidth(startOf(line?.text ?? '').margin),
    )
    const isBelowSame = this.matches[index - 1]?.isSame && this.matches[index - 1]?.index === place - 1
    return !isBelowSame && (author ?? 0) < (engine ?? 0)
  }

  /** A line that has not changed itself, with the margin that its item gives it now. */
  private withItem(index: number, match: Match, { text }: Line, texts: readonly string[]): string {
    const was = this.authorOf[this.itemsIn.before[match.index] ?? -1]?.text
    const is = texts[this.itemsIn.after[index] ?? -1]
    if (was === undefined || is === undefined || was === is) return text
    const { margin } = startOf(text)
    return (
      this.marginMoved(margin, withTextBesideMarker(was), withTextBesideMarker(is)) +
      text.slice(margin.length)
    )
  }

  /**
   * The margin of a line whose item began with `was` and begins with `is` now, by the columns that the author gives each
   * level.
   */
  private marginMoved(margin: string, was: string, is: string): string {
    const { levelStep = '' } = this.habits
    const below = marginBelow(startOf(was))
    if (below === marginBelow(startOf(is))) return margin
    const level = levelStep ? marginByStep(is, levelStep) : undefined
    const from = [marginByStep(was, levelStep), below].find((start) => start && margin.startsWith(start))
    return level !== undefined && from !== undefined
      ? level + margin.slice(from.length)
      : marginWithItem(margin, was, is)
  }

  private marginOf(
    index: number,
    { text, above }: Line,
    own: Line | undefined,
    texts: readonly string[],
  ): string {
    const is = startOf(text)
    const match = this.matches[index]
    const was = startOf(this.before[match?.index ?? -1]?.text ?? '')
    const authors = startOf(own?.text ?? '')
    // An item that takes in a text stands where it did, not where the text was.
    const isSameKind = (was.marker === '') === (is.marker === '')
    if (own && !match?.isMoved && isSameKind && was.margin === is.margin) return authors.margin
    const item = this.itemAround(index, texts)
    // A text may begin up to three columns further in than the margin: four would make code of it.
    const isText = own && !item && !is.marker && is.rest === was.rest && is.margin === ''
    if (isText && indentationWidth(authors.margin) < CODE_INDENT) return authors.margin
    const moved = match?.isMoved ? this.marginInItem(match, item?.is) : undefined
    // The texts of a quote stand below one another.
    const goesOn = above.every((row) => row.length > marginBelow(startOf(item?.is.engine ?? '')).length)
    // The next line of a text stays below the first one, while items and other blocks stand where those of the list do.
    if (moved !== undefined && goesOn && !is.marker) return moved
    // The item has got another place, or a wider marker.
    const wasAround = match?.isMoved ? undefined : item?.was
    if (
      own &&
      item &&
      wasAround &&
      marginWithItem(was.margin, wasAround.engine, item.is.engine) === is.margin
    )
      return marginWithItem(authors.margin, wasAround.author, item.is.author)
    const below = this.marginBelowLines(index, is.margin, texts)
    if (goesOn && !is.marker) return below
    const place = match && !match.isMoved ? match.index : this.placeAbove(index)
    const isStepKnown = this.habits.levelStep !== undefined
    const newLevel = () => (isStepKnown ? this.marginOfLevel(is.margin, item?.is) : moved)
    return this.layout.marginNear(place, is, newLevel) ?? below
  }

  /** The margin of a line that stands as far in as the nearest line above which allows that, or further. */
  private marginBelowLines(index: number, margin: string, texts: readonly string[]): string {
    const isBelow = ({ text }: Line) => margin.startsWith(marginBelow(startOf(text)))
    const place = this.after.slice(0, index).findLastIndex(isBelow)
    const above = pairOf(this.after[place]?.text, texts[place])
    return above ? marginWithItem(margin, above.engine, above.author) : margin
  }

  /** The margin of a line that has moved together with its item. */
  private marginInItem({ index }: Match, item: LinePair | undefined): string | undefined {
    const [own, was] = [this.authorOf[index], this.authorOf[this.itemsIn.before[index] ?? -1]]
    return own && was && item && marginWithItem(startOf(own.text).margin, was.text, item.author)
  }

  /** The margin of what an item holds, where the author gives each level the same number of columns. */
  private marginOfLevel(margin: string, item: LinePair | undefined): string | undefined {
    const below = marginBelow(startOf(item?.engine ?? ''))
    // Behind it, only the marks of quotes may follow.
    const isInItem = item && margin.startsWith(below) && !isGap(margin[below.length])
    const level =
      isInItem && this.habits.levelStep ? marginByStep(item.author, this.habits.levelStep) : undefined
    return level === undefined ? undefined : level + margin.slice(below.length)
  }

  /** What stands between a line, which is written as `result`, and the one above it. */
  private above({ index, line, own, kept, code, texts }: LineToWrite, result: string): readonly string[] {
    const { text, above } = line
    // In code, blank lines may hold blanks, and in a quote they hold its marks.
    const isBlank = above.every((row) => row === '')
    const around = isBlank ? undefined : (code ?? this.itemAround(index, texts)?.is)
    const quote = code ? '' : startOf(result).margin
    const written = above.map(
      (row) => quoteMarks(quote, row) || (around ? marginWithItem(row, around.engine, around.author) : row),
    )
    if (kept === 'lines') return written
    const [match, previous] = [this.matches[index], this.matches[index - 1]]
    const before = match ? this.before[match.index] : undefined
    const wasRightAbove = match && previous?.index === match.index - 1 && previous.isMoved === match.isMoved
    const isElsewhere =
      (kept === 'all' && !match?.isMoved) ||
      (wasRightAbove && this.beginsAlike(index - 1) && this.beginsAlike(index))
    // Text needs a blank line where an item needs none.
    const isSameKind = before && isItem(text) === isItem(before.text)
    const previousOwn = previous && this.authorOf[previous.index]
    const place = previous && previous.index + 1 < this.ownCount ? previous.index + 1 : -1
    const [below, ownBelow] = [this.before[place], this.authorOf[place]]
    const belowPrevious = previousOwn && ownBelow && this.rows.slice(previousOwn.end, ownBelow.row)
    if (match && own && isSameKind && isElsewhere && isEqualJson(above, before.above)) {
      if (wasRightAbove && previousOwn) return this.rows.slice(previousOwn.end, own.row)
      // What stood between them is gone: of the blank lines on both sides of it, some may be needed.
      const isLonger = belowPrevious && !previous?.isMoved && belowPrevious.length > own.above.length
      return isLonger ? belowPrevious : own.above
    }
    if (code || kept !== 'all' || above.length === 0) return written
    if (own && previousOwn && wasRightAbove && match.isMoved) return this.rows.slice(previousOwn.end, own.row)
    // A line that has come in the place of another is set off as that was.
    if (below && belowPrevious && hasSameKind(text, below.text) && isEqualJson(above, below.above))
      return belowPrevious
    if (!match || match.isMoved) return this.aboveItemNear(index, text) ?? written
    // Of the first line it is not known how its author would set it off.
    const isKnown = match.index > 0 && this.hasNewText && this.isInList(index)
    return own && (own.above.length > 0 || isKnown) ? own.above : written
  }

  /**
   * Whether an item has got another paragraph. The blank line above that makes the list loose, so that its items need none
   * between them.
   */
  private get hasNewText(): boolean {
    this.isTextNew ??= this.after.some(({ text, above }, index) => {
      const before = this.before[this.matches[index]?.index ?? -1]
      return above.length > 0 && !isItem(text) && this.isInList(index) && (!before || isItem(before.text))
    })
    return this.isTextNew
  }

  private isInList(index: number): boolean {
    return isItem(this.after[index]?.text ?? '') || this.itemsIn.after[index] !== undefined
  }

  /**
   * The blank lines that the author leaves above the items near a new one. The engine would write one above each item of a
   * loose list, even if only a paragraph in one of them has it.
   */
  private aboveItemNear(index: number, text: string): readonly string[] | undefined {
    const { margin, marker } = startOf(text)
    const place = this.placeAbove(index)
    // Of what was the first line, nothing is known once it stands below others.
    const first = this.matches[0]?.index === 0 ? 0 : 1
    for (let distance = 0; marker && distance < MOST_COMPARED; distance++)
      for (const row of [place - distance, place + distance + 1]) {
        const [line, own] = [this.before[row], this.authorOf[row]]
        const isBeside = line && isItem(line.text) && startOf(line.text).margin === margin
        if (own && isBeside && (line.above.length > 0 || (row >= first && this.hasNewText))) return own.above
      }
    return undefined
  }

  /** Whether a line begins with the same character as before, and so still begins the same kind of block. */
  private beginsAlike(index: number): boolean {
    const before = this.before[this.matches[index]?.index ?? -1]
    return before?.text.trimStart()[0] === this.after[index]?.text.trimStart()[0]
  }

  /** The author's form of an edited line, without its margin. */
  private changed({ text }: Line, { index }: Match, own: Line): string {
    const before = this.before[index]?.text ?? ''
    const [was, is, authors] = [startOf(before), startOf(text), startOf(own.text)]
    const isSameMarker = was.marker === is.marker && was.gap === is.gap
    // A new column changes every row, and with them the padding of all.
    const isWhole = !isRow(text) || (this.hasEnginesTables && cellsOf(text).length !== cellsOf(before).length)
    if (own.text === before && isSameMarker && isWhole) return is.marker + is.gap + is.rest
    // An item that was empty has no blanks behind its marker that could be kept.
    const isKept = isSameMarker && (authors.gap !== '' || !is.rest)
    const near = isKept ? authors.marker + authors.gap : this.layout.markerNear(index, is)
    const marker = is.marker && authors.gap.includes('\n') ? near.trimEnd() + authors.gap : near
    const edit = isRow(text) ? withEditedCells : withEdit
    return marker + edit(authors.rest, was.rest, is.rest)
  }

  private added({ text }: Line, index: number): string {
    const start = startOf(text)
    const place = this.placeAbove(index)
    const rest = isRow(text) ? this.layout.rowNear(place, start.rest) : start.rest
    return this.layout.markerNear(place, start) + rest
  }

  /** The former place of the nearest line above that has not moved. */
  private placeAbove(index: number): number {
    return this.matches.slice(0, index).findLast((match) => match && !match.isMoved)?.index ?? 0
  }

  /** The fence that opens the code in which a line stands. */
  private codeAround(index: number, texts: readonly string[]): LinePair | undefined {
    this.fences ??= fencesAround(this.after)
    const first = this.fences[index] ?? -1
    return pairOf(this.after[first]?.text, texts[first])
  }

  private get itemsIn(): Record<'before' | 'after', readonly (number | undefined)[]> {
    this.items ??= { before: itemsAround(this.before), after: itemsAround(this.after) }
    return this.items
  }

  /**
   * The first line of the item that a line belongs to, as it `is` and, if the line belonged to this item before, as it `was`.
   */
  private itemAround(
    index: number,
    texts: readonly string[],
  ): { readonly is: LinePair; readonly was: LinePair | undefined } | undefined {
    const place = this.itemsIn.after[index] ?? -1
    const is = pairOf(this.after[place]?.text, texts[place])
    const old = this.matches[place]?.index ?? -1
    const wasAround = this.itemsIn.before[this.matches[index]?.index ?? -1] === old
    return is && { is, was: wasAround ? pairOf(this.before[old]?.text, this.authorOf[old]?.text) : undefined }
  }
}

/** As many marks of quotes as `row` has, with the blanks before them; empty if `margin` has fewer. */
const quoteMarks = (margin: string, row: string): string =>
  new RegExp(`^(?:[^>]*>){${row.split('>').length - 1}}`).exec(margin)?.[0] ?? ''

function hasSameStart(line: string, other: string): boolean {
  const [{ rest }, { rest: otherRest }] = [startOf(line), startOf(other)]
  return line.slice(0, line.length - rest.length) === other.slice(0, other.length - otherRest.length)
}

/** Whether two lines are both items of one level, or both texts of it. */
function hasSameKind(line: string, other: string): boolean {
  const [own, others] = [startOf(line), startOf(other)]
  return own.margin === others.margin && (own.marker === '') === (others.marker === '')
}

const isItem = (line: string): boolean => startOf(line).marker !== ''

const isGap = (character: string | undefined): boolean => character === ' ' || character === '\t'

/** Makes an edit of a line in the author's form of it, which has other blanks. */
function withEdit(own: string, before: string, after: string): string {
  let [result, place] = ['', 0]
  for (const [kind, text] of diffText(before, after)) {
    if (kind === diff.INSERT) result += text
    else {
      // Some rows have no pipe at their start.
      const hasLead = place > 0 || !text.startsWith('|') || own.startsWith('|')
      const end = endOfSame(own, place, hasLead ? text : text.slice(1))
      if (kind === diff.EQUAL) result += own.slice(place, end)
      place = end
    }
  }
  return result + own.slice(place)
}

/** Where `text`, which begins at `start`, ends in `own`, which may have more or fewer blanks. */
function endOfSame(own: string, start: number, text: string): number {
  let place = start
  for (const character of text) {
    if (isGap(character)) {
      if (isGap(own[place])) place++
      continue
    }
    while (isGap(own[place])) place++
    place += character.length
  }
  return Math.min(place, own.length)
}

/** A row with its cells edited. A text that gets longer takes the place of blanks behind it, so that the columns stay. */
function withEditedCells(own: string, before: string, after: string): string {
  const isBelowHeader = isDelimiterRow(before) && isDelimiterRow(after)
  // How many dashes the engine writes there depends on all rows.
  const [old = [], is = []] = [before, after].map((row) =>
    cellsAs(own, isBelowHeader ? row.replace(/-+/g, '---') : row),
  )
  const cells = cellsOf(own)
  if (cells.length !== old.length) return withEdit(own, withoutPadding(before), withoutPadding(after))
  if (cells.length !== is.length) return withOtherColumns(own, old, is) ?? after
  const edit = isBelowHeader ? withAlignment : withEditedText
  return rowAs(
    own,
    cells.map((cell, column) => edit(cell, old[column] ?? '', is[column] ?? '')),
  )
}

const withAlignment = (cell: string, _before: string, after: string): string =>
  cell.replace(/:?(-+):?/, (_, dashes: string) => after.trim().replace(/-+/, dashes))

/** A row that has got or lost columns. Without pipes at its ends, it is written anew. */
function withOtherColumns(
  own: string,
  before: readonly string[],
  after: readonly string[],
): string | undefined {
  const [, ...cells] = cellsOf(own.trimEnd())
  if (!own.startsWith('|') || cells.pop() !== '') return undefined
  const [old = [], is = []] = [before, after].map((row) => row.slice(1, -1).map((cell) => cell.trim()))
  const { start, tail } = sharedEnds(old, is)
  const isPadded = cells.some((cell) => /^[ \t]+[^ \t]/.test(cell))
  const added = is.slice(start, is.length - tail).map((cell) => (isPadded ? ` ${cell} ` : cell))
  return ['', ...cells.slice(0, start), ...added, ...cells.slice(cells.length - tail), ''].join('|')
}

function withEditedText(cell: string, before: string, after: string): string {
  const [own, was, is] = [cell, before, after].map((text) => text.trim())
  if (was === is || own === undefined || was === undefined || is === undefined) return cell
  if (own === EMPTY_CELL && !was) return cell.replace(own, is)
  const edited = own === was ? is : withEdit(own, was, is)
  if (!own) return cell ? `${` ${edited}`.padEnd(cell.length - 1)} ` : edited
  const start = cell.length - cell.trimStart().length
  const room = cell.length - start - own.length
  // The blanks make way, and those before the text where it stands at the right.
  const left = (blanks: number) => (blanks > 1 ? Math.max(1, blanks + own.length - edited.length) : blanks)
  return isAtRight(cell)
    ? ' '.repeat(left(start)) + edited + ' '.repeat(room)
    : cell.slice(0, start) + edited + ' '.repeat(left(room))
}
