import diff from 'fast-diff'
import { isEqualJson } from '../utils/equalJson'
import { CODE_INDENT, indentationWidth } from '../utils/indentation'
import { EMPTY_CELL } from '../utils/markdown/tables'
import { sharedEnds } from '../utils/sharedEnds'
import { diffText } from '../utils/textDiff'
import {
  AuthorLayout,
  cellsAs,
  cellsOf,
  isRow,
  type LinePair,
  marginBelow,
  marginByStep,
  marginWithItem,
  rowAs,
  startOf,
} from './authorLayout'
import { fencesAround, isBlankLine, itemsAround, type Line, linesOf } from './writtenLines'

// An edit of what the engine would write is made in the lines that the author has written. They keep their layout:
//
//   before      the author has "*   Milk", and the engine would write "* Milk"
//   the edit    makes "* Milk, tea" of that
//   after       the author has "*   Milk, tea"

/** The line that another one was. */
interface Match {
  readonly index: number
  readonly isSame: boolean
}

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

/** Lines in which one that was changed is looked for. */
const MOST_COMPARED = 20

/** Some authors write a marker above its text. The two are one line where the engine has `written` one more of these. */
function withJoinedMarkers(lines: readonly Line[], written: readonly Line[]): readonly Line[] {
  if (!lines.some(isLoneMarker)) return lines
  const missing = new Map<string, number>()
  const count = (text: string, change: number) => missing.set(text, (missing.get(text) ?? 0) + change)
  for (const line of written) count(withoutLayout(line), 1)
  for (const line of lines) count(withoutLayout(line), -1)
  const joined: Line[] = []
  for (const line of lines) {
    const last = joined.at(-1)
    const both = last && { ...last, text: `${last.text}\n${line.text}`, end: line.end }
    const text = both && line.above.length === 0 && isLoneMarker(last) ? withoutLayout(both) : ''
    if (both && (missing.get(text) ?? 0) > 0) {
      joined[joined.length - 1] = both
      count(text, -1)
    } else joined.push(line)
  }
  return joined
}

function isLoneMarker({ text }: Line): boolean {
  const { marker, rest } = startOf(text)
  return marker !== '' && rest === ''
}

/** A marker above its text sets off what else the item holds as one beside it does. */
function withTextBesideMarker(line: string): string {
  const { margin, marker, gap, rest } = startOf(line)
  return gap.includes('\n') ? `${margin}${marker} ${rest}` : line
}

const pairOf = (engine: string | undefined, author: string | undefined): LinePair | undefined =>
  engine === undefined || author === undefined ? undefined : { engine, author: withTextBesideMarker(author) }

/** How wide the columns of a table are depends on all of its rows. */
function withoutPadding(line: string): string {
  if (!isRow(line)) return line
  const narrow = /^[ \t>|:-]+$/.test(line) ? line.replace(/--+/g, '-') : line
  return narrow.replace(/ +(?=\|)/g, ' ')
}

/** A line without what people write in many ways. */
const withoutLayout = ({ text }: Line): string =>
  /^[ \t>|:-]+$/.test(text) ? text.replace(/[^:]+/g, '-') : text.replace(/[ \t\n>|\\]+/g, '')

/** For each line of `after` the one of `before` that it was. Lines in the place of others may be those, changed. */
function matchLines(
  before: readonly string[],
  after: readonly string[],
  pairUp: (removed: readonly string[], added: readonly string[]) => readonly (number | null)[],
): (Match | null)[] {
  const numbers = new Map<string, number>()
  const encode = (line: string): string => {
    const number = numbers.get(line) ?? numbers.size
    numbers.set(line, number)
    // Surrogates are no characters by themselves.
    return String.fromCharCode(number < 0xd000 ? number + 1 : number + 0x1000)
  }
  const changes = diffText(before.map(encode).join(''), after.map(encode).join(''))
  if (areInPlace(before, after, changes))
    return after.map((line, index) => ({ index, isSame: line === before[index] }))
  const matches: (Match | null)[] = []
  let [index, removed] = [0, 0]
  for (const [kind, { length }] of changes) {
    if (kind === diff.INSERT) {
      const added = after.slice(matches.length, matches.length + length)
      const first = index - removed
      for (const place of pairUp(before.slice(first, index), added))
        matches.push(place === null ? null : { index: first + place, isSame: false })
    } else if (kind === diff.EQUAL)
      for (let place = 0; place < length; place++) matches.push({ index: index + place, isSame: true })
    if (kind !== diff.INSERT) index += length
    removed = kind === diff.DELETE ? length : 0
  }
  return matches
}

/** Whether lines have changed where they stand. What they have in common may also be found in others that are equal. */
function areInPlace(
  before: readonly string[],
  after: readonly string[],
  changes: readonly diff.Diff[],
): boolean {
  const inCommon = changes.reduce((sum, [kind, { length }]) => (kind === diff.EQUAL ? sum + length : sum), 0)
  return (
    before.length === after.length && before.filter((line, row) => line === after[row]).length >= inCommon
  )
}

/** As many lines in the place of others are these, however they are written. */
const inOrder = (removed: readonly string[], added: readonly string[]): (number | null)[] =>
  added.map((_, place) => (removed.length === added.length ? place : null))

/** Of more or fewer lines, those that have most in common. */
function byLikeness(removed: readonly string[], added: readonly string[]): (number | null)[] {
  if (removed.length === added.length) return inOrder(removed, added)
  let next = 0
  return added.map((line) => {
    const likenesses = removed.slice(next, next + MOST_COMPARED).map((other) => likenessOf(line, other))
    const best = Math.max(0, ...likenesses)
    if (best === 0) return null
    next += likenesses.indexOf(best) + 1
    return next - 1
  })
}

/**
 * Matches lines of which some were added or removed in one place, while others have changed where they stand. Null when
 * that leaves less than `inCommon` lines the same, or makes one of another that is not like it.
 */
function matchAroundOnePlace(
  before: readonly string[],
  after: readonly string[],
  inCommon: number,
): (Match | null)[] | null {
  const [short, long] = before.length < after.length ? [before, after] : [after, before]
  const shift = long.length - short.length
  if (shift === 0 || inCommon === short.length) return null
  const countSame = (row: number, other: number): number => (short[row] === long[other] ? 1 : 0)
  const likeness = (row: number, other: number): number => {
    const [line = '', text = ''] = [short[row], long[other]]
    return line === text ? line.length : likenessOf(line, text)
  }

  // How many lines are the same with the place above each row, and below the last one.
  let same = short.reduce((sum, _, row) => sum + countSame(row, row + shift), 0)
  const counts = [same]
  for (const row of short.keys()) {
    same += countSame(row, row) - countSame(row, row + shift)
    counts.push(same)
  }
  const most = counts.reduce((a, b) => Math.max(a, b))
  if (most < inCommon) return null

  // Of several such places, the one where the other lines are most alike.
  let [place, best, sum] = [counts.indexOf(most), 0, 0]
  const last = counts.lastIndexOf(most)
  for (let row = place; row < last; row++) {
    sum += likeness(row, row) - likeness(row, row + shift)
    if (counts[row + 1] === most && sum >= best) [place, best] = [row + 1, sum]
  }
  if (short.some((_, row) => likeness(row, row < place ? row : row + shift) === 0)) return null
  return after.map((line, row) => {
    if (long === after && row >= place && row < place + shift) return null
    const index = row < place ? row : row + before.length - after.length
    return { index, isSame: line === before[index] }
  })
}

/** Markers and margins are alike in most lines, and say nothing. */
function likenessOf(added: string, removed: string): number {
  const [line = '', other = ''] = [added, removed].map((text) =>
    startOf(text).rest.replace(/^\[[ x]\] /i, ''),
  )
  // Of lines that were joined, the first one says where they stand.
  if (other && line.startsWith(other)) return line.length + other.length
  const same = diffText(line, other).reduce(
    (sum, [kind, { length }]) => (kind === diff.EQUAL ? sum + length : sum),
    0,
  )
  return 2 * same >= Math.min(line.length, other.length) ? same : 0
}

/**
 * What stays of an author's layout: all, all but the blank lines around what has become another block, the lines only, or
 * those that were not edited.
 */
const KEPT_LAYOUTS = ['all', 'elsewhere', 'lines', 'unedited'] as const
export type KeptLayout = (typeof KEPT_LAYOUTS)[number]

/** A text in lines, of which there are as many in every layout. */
type Draft = (kept: KeptLayout) => readonly string[]

/** The first of the drafts that can be right, in the author's layout: where one edit cannot keep that, the others do. */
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

/** Takes over those of the `wanted` lines with which the text stays right. With all of them it is not. */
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
 * Takes over into an author's text what was edited, line by line. `before` is what the author's text is in the engine's
 * writing, `after` what the edit has made of that.
 */
export class EditedLines {
  private readonly rows: readonly string[]
  private readonly author: readonly Line[]
  private readonly before: readonly Line[]
  private readonly after: readonly Line[]
  /** The author's line for each of those before the edit. */
  private readonly authorOf: readonly (Line | undefined)[]
  private readonly matches: readonly (Match | null)[]
  private readonly layout: AuthorLayout
  private readonly hasEnginesTables: boolean
  private items: Record<'before' | 'after', readonly (number | undefined)[]> | undefined
  private fences: readonly (number | undefined)[] | undefined
  /** The lines from before the edit that are still there, perhaps changed. */
  private kept: ReadonlySet<number> | undefined
  private isTextNew: boolean | undefined

  /** `levelStep` is by how much the author sets in what items hold; empty where their markers decide. */
  constructor(
    author: string,
    before: string,
    after: string,
    private readonly levelStep: string,
  ) {
    this.rows = author.split('\n')
    this.before = linesOf(before)
    this.author = withJoinedMarkers(linesOf(author), this.before)
    this.after = linesOf(after)
    const written = matchLines(this.author.map(withoutLayout), this.before.map(withoutLayout), byLikeness)
    this.authorOf = written.map((match) => (match ? this.author[match.index] : undefined))
    this.layout = new AuthorLayout(
      this.before.map(({ text }, index) => pairOf(text, this.authorOf[index]?.text)),
    )
    this.hasEnginesTables = this.before.every(
      ({ text }, index) => !isRow(text) || text === this.authorOf[index]?.text,
    )
    const [old, now] = [this.before, this.after].map((lines) => lines.map(({ text }) => withoutPadding(text)))
    const matches = matchLines(old ?? [], now ?? [], byLikeness)
    const inCommon = matches.filter((match) => match?.isSame).length
    this.matches = matchAroundOnePlace(old ?? [], now ?? [], inCommon) ?? matches
  }

  /** The text in lines, each with what stands between it and the one above. There are as many in every layout. */
  linesWith(kept: KeptLayout): string[] {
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
      const above = texts.length === 0 ? '' : ['', ...this.above(edited), ''].join('\n')
      const text = this.textOf(edited)
      texts[index] = text
      result.push(above + text)
    }
    return [...result, kept === 'all' ? this.end : '']
  }

  /** Lines at the end that hold no more than the marks of a quote, which the engine leaves out. */
  private get end(): string {
    const last = this.matches.at(-1)?.index
    const own = last === this.before.length - 1 ? this.authorOf[last] : undefined
    const rows = own ? this.rows.slice(own.end) : []
    return rows.every(isBlankLine) ? rows.map((row) => `\n${row}`).join('') : ''
  }

  private textOf({ index, line, own, kept, code, texts }: LineToWrite): string {
    const match = this.matches[index]
    const isKept = match?.isSame && !(kept === 'unedited' && this.hasLostText(index))
    if (isKept && own) return this.withItem(index, match, own, texts)
    if (kept === 'unedited') {
      const item = this.itemAround(index, texts)?.is
      const { margin, marker } = startOf(line.text)
      const level = marker ? this.marginOfLevel(margin, item) : undefined
      if (level !== undefined) return level + line.text.slice(margin.length)
      return item ? marginWithItem(line.text, item.engine, item.author) : line.text
    }
    // Blanks and signs that a line of code begins with are its own, and say nothing of lists.
    if (code && !(own && match && hasSameStart(line.text, this.before[match.index]?.text)))
      return marginWithItem(line.text, code.engine, code.author)
    const margin = this.marginOf(index, line, own, texts)
    return margin + (match && own ? this.changed(line, match, own) : this.added(line, index))
  }

  /** Whether a line that went on with a text from further out stands below another one now, which may be none. */
  private hasLostText(index: number): boolean {
    const place = this.matches[index]?.index ?? 0
    const [engine, author] = [this.before[place], this.authorOf[place]].map((line) =>
      indentationWidth(startOf(line?.text ?? '').margin),
    )
    const isBelowSame = this.matches[index - 1]?.isSame && this.matches[index - 1]?.index === place - 1
    return !isBelowSame && (author ?? 0) < (engine ?? 0)
  }

  /** A line that has not changed, set in as the item is in which it stands now. */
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

  /** The margin of a line that has come from the item `was` to `is`, by the columns that the author gives each level. */
  private marginMoved(margin: string, was: string, is: string): string {
    const below = marginBelow(startOf(was))
    if (below === marginBelow(startOf(is))) return margin
    const level = this.levelStep ? marginByStep(is, this.levelStep) : undefined
    const from = [marginByStep(was, this.levelStep), below].find((start) => start && margin.startsWith(start))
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
    if (own && isSameKind && was.margin === is.margin) return authors.margin
    const item = this.itemAround(index, texts)
    // Up to code, a text may begin further in than the margin.
    const isText = own && !item && !is.marker && is.rest === was.rest && is.margin === ''
    if (isText && indentationWidth(authors.margin) < CODE_INDENT) return authors.margin
    // The item has got another place, or a wider marker.
    if (own && item?.was && marginWithItem(was.margin, item.was.engine, item.is.engine) === is.margin)
      return marginWithItem(authors.margin, item.was.author, item.is.author)
    const place = match?.index ?? this.placeAbove(index)
    const near = this.layout.marginNear(place, is, above.length === 0, () =>
      this.marginOfLevel(is.margin, item?.is),
    )
    return near ?? (item ? marginWithItem(is.margin, item.is.engine, item.is.author) : is.margin)
  }

  /** Where what an item holds begins by the columns that its author gives each level. */
  private marginOfLevel(margin: string, item: LinePair | undefined): string | undefined {
    const isInItem = item && marginBelow(startOf(item.engine)) === margin
    return isInItem && this.levelStep ? marginByStep(item.author, this.levelStep) : undefined
  }

  /** What stands between a line and the one above it. */
  private above({ index, line, own, kept, code, texts }: LineToWrite): readonly string[] {
    const { text, above } = line
    // In code they have blanks, and in a quote its marks.
    const isBlank = above.every((row) => row === '')
    const around = isBlank ? undefined : (code ?? this.itemAround(index, texts)?.is)
    const written = around ? above.map((row) => marginWithItem(row, around.engine, around.author)) : above
    if (kept === 'lines') return written
    const [match, previous] = [this.matches[index], this.matches[index - 1]]
    const before = match ? this.before[match.index] : undefined
    const wasRightAbove = match && previous?.index === match.index - 1
    const isElsewhere =
      kept === 'all' || (wasRightAbove && this.beginsAlike(index - 1) && this.beginsAlike(index))
    // Text needs a blank line where an item needs none.
    const isSameKind = before && isItem(text) === isItem(before.text)
    if (match && own && isSameKind && isElsewhere && isEqualJson(above, before.above)) {
      const previousOwn = wasRightAbove ? this.authorOf[previous.index] : undefined
      return previousOwn ? this.rows.slice(previousOwn.end, own.row) : own.above
    }
    if (code || kept !== 'all' || above.length === 0) return written
    if (!match) return this.aboveItemNear(index, text) ?? above
    return own && (own.above.length > 0 || (this.hasNewText && this.isInList(index))) ? own.above : above
  }

  /** Whether an item holds a text that it did not. That makes a list loose, also without blank lines between its items. */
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

  /** Where only texts in some items have blank lines, the engine sets off the items, too. */
  private aboveItemNear(index: number, text: string): readonly string[] | undefined {
    const { margin, marker } = startOf(text)
    const place = this.placeAbove(index)
    for (let distance = 0; marker && distance < MOST_COMPARED; distance++)
      for (const row of [place - distance, place + distance + 1]) {
        const [line, own] = [this.before[row], this.authorOf[row]]
        const isBeside = line && isItem(line.text) && startOf(line.text).margin === margin
        if (own && isBeside && (line.above.length > 0 || this.hasNewText)) return own.above
      }
    return undefined
  }

  /** Whether a line cannot have become another kind of block, which is set off in another way. */
  private beginsAlike(index: number): boolean {
    const before = this.before[this.matches[index]?.index ?? -1]
    return before?.text.trimStart()[0] === this.after[index]?.text.trimStart()[0]
  }

  /** Without the margin, as `added` is. */
  private changed({ text }: Line, { index }: Match, own: Line): string {
    const before = this.before[index]?.text ?? ''
    const [was, is, authors] = [startOf(before), startOf(text), startOf(own.text)]
    const isSameMarker = was.marker === is.marker && was.gap === is.gap
    // A new column changes every row, and with them the padding of all.
    const isWhole = !isRow(text) || (this.hasEnginesTables && cellsOf(text).length !== cellsOf(before).length)
    if (own.text === before && isSameMarker && isWhole) return is.marker + is.gap + is.rest
    // Nothing sets off the marker of an item that was empty.
    const isKept = isSameMarker && (authors.gap !== '' || !is.rest)
    const near = isKept ? authors.marker + authors.gap : this.layout.markerNear(index, is)
    const marker = is.marker && authors.gap.includes('\n') ? near.trimEnd() + authors.gap : near
    const edit = isRow(text) ? withEditedCells : withEdit
    return marker + edit(authors.rest, was.rest, is.rest)
  }

  private added({ text }: Line, index: number): string {
    const start = startOf(text)
    const place = this.placeAbove(index)
    const rest = isRow(text) ? (this.movedRow(text) ?? this.layout.rowNear(place, start.rest)) : start.rest
    return this.layout.markerNear(place, start) + rest
  }

  /** A row that has only moved, as its author padded it. */
  private movedRow(text: string): string | undefined {
    this.kept ??= new Set(this.matches.flatMap((match) => match?.index ?? []))
    const index = this.before.findIndex((line, place) => line.text === text && !this.kept?.has(place))
    const own = this.authorOf[index]
    return own && startOf(own.text).rest
  }

  /** Where the line above a new one stood. */
  private placeAbove(index: number): number {
    return this.matches.slice(0, index).findLast((match) => match !== null)?.index ?? 0
  }

  /** The first line of the fenced code around another one. */
  private codeAround(index: number, texts: readonly string[]): LinePair | undefined {
    this.fences ??= fencesAround(this.after)
    const first = this.fences[index] ?? -1
    return pairOf(this.after[first]?.text, texts[first])
  }

  private get itemsIn(): Record<'before' | 'after', readonly (number | undefined)[]> {
    this.items ??= { before: itemsAround(this.before), after: itemsAround(this.after) }
    return this.items
  }

  /** The first line of the item around another one, and what it was if that stood in it before. */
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

function hasSameStart(line: string, other = ''): boolean {
  const [{ rest }, { rest: otherRest }] = [startOf(line), startOf(other)]
  return line.slice(0, line.length - rest.length) === other.slice(0, other.length - otherRest.length)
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

/** How far a text goes in which there may be other blanks. */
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

/** An edited row: the blanks at the end of a cell become as many less as its text is longer. */
function withEditedCells(own: string, before: string, after: string): string {
  const [old, is] = [cellsAs(own, before), cellsAs(own, after)]
  const cells = cellsOf(own)
  if (cells.length !== old.length) return withEdit(own, withoutPadding(before), withoutPadding(after))
  if (cells.length !== is.length) return withOtherColumns(own, old, is) ?? after
  return rowAs(
    own,
    cells.map((cell, column) => withEditedText(cell, old[column] ?? '', is[column] ?? '')),
  )
}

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
  const left = room > 1 ? Math.max(1, room + own.length - edited.length) : room
  return cell.slice(0, start) + edited + ' '.repeat(left)
}
