import diff from 'fast-diff'
import { diffText } from '../utils/textDiff'
import { isRow, type LinePair, startOf } from './authorLayout'
import { type Line, linesOf } from './writtenLines'

/** What a line was before an edit: the line at `index`. */
export interface Match {
  readonly index: number
  readonly isSame: boolean
  /** It has come from another place, or from another text. */
  readonly isMoved?: true
}

/** Among how many lines the former text of a changed one is looked for. */
export const MOST_COMPARED = 20

/** The lines in which the engine writes an author's text, and the author's form of each of them. */
export function withAuthorsLines({ author, engine }: LinePair) {
  const lines = linesOf(engine)
  const own = withJoinedMarkers(linesOf(author), lines)
  const matches = matchLines(own.map(withoutLayout), lines.map(withoutLayout), byLikeness)
  return {
    rows: author.split('\n'),
    lines,
    authorOf: matches.map((match) => (match ? own[match.index] : undefined)),
  }
}

/** An item that only gets another number, because one above it has come or gone, is still the same. */
const withoutNumber = (line: string): string => line.replace(/^([ \t>]*)\d+(?=[.)])/, '$11')

export function matchEdited(before: readonly Line[], after: readonly Line[]): (Match | null)[] {
  const [old = [], now = []] = [before, after].map((lines) => lines.map(({ text }) => withoutPadding(text)))
  const [lines, edited] = [old.map(withoutNumber), now.map(withoutNumber)]
  const found = matchLines(lines, edited, byLikeness)
  const inCommon = found.filter((match) => match?.isSame).length
  const matches = matchAroundOnePlace(lines, edited, inCommon) ?? found
  return matches.map((match, row) => match && { ...match, isSame: old[match.index] === now[row] })
}

/** Matches the lines that have no match yet with those that are left over in `before`, from `first` on: these have moved. */
export function withMovedLines(
  matches: readonly (Match | null)[],
  before: readonly Line[],
  after: readonly Line[],
  first: number,
): (Match | null)[] {
  const kept = new Set(matches.map((match) => match?.index))
  const left = [...before.keys()].filter((index) => index >= first && !kept.has(index))
  const added = [...after.keys()].filter((index) => !matches[index])
  const [old, now] = [left.map((index) => before[index]), added.map((index) => after[index])].map((lines) =>
    lines.map((line) => withoutNumber(withoutPadding(line?.text ?? '').trimStart())),
  )
  const moved = matchLines(old ?? [], now ?? [], (_, lines) => lines.map(() => null))
  const result = [...matches]
  for (const [place, match] of moved.entries()) {
    const [index, row] = [left[match?.index ?? -1], added[place]]
    if (index !== undefined && row !== undefined) result[row] = { index, isSame: false, isMoved: true }
  }
  return result
}

/**
 * Some authors write a marker on a line above its text. The engine writes the two as one line, so they are joined where
 * `written` has such a line that is missing in `lines`.
 */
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

/** The row of a table without what only fills its columns, whose widths depend on all rows. */
export function withoutPadding(line: string): string {
  if (!isRow(line)) return line
  const narrow = /^[ \t>|:-]+$/.test(line) ? line.replace(/--+/g, '-') : line
  return narrow.replace(/ +(?=\|)/g, ' ')
}

/**
 * A line without what the engine and an author may write in different ways, such as blanks and the pipes at the ends of rows.
 */
const withoutLayout = ({ text }: Line): string =>
  /^[ \t>|:-]+$/.test(text) ? text.replace(/[^:]+/g, '-') : text.replace(/[ \t\n>|\\]+/g, '')

/**
 * Finds for each line of `after` the one of `before` that it was. Where lines have come in the place of others, `pairUp`
 * tells which of them are only changed.
 */
function matchLines(
  before: readonly string[],
  after: readonly string[],
  pairUp: (removed: readonly string[], added: readonly string[]) => readonly (number | null)[],
): (Match | null)[] {
  const numbers = new Map<string, number>()
  const encode = (line: string): string => {
    const number = numbers.get(line) ?? numbers.size
    numbers.set(line, number)
    // Each line becomes one character, which a surrogate by itself is not.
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

/**
 * Whether at least as many lines are the same in their old places as the comparison has found. It may have matched a line
 * with an equal one elsewhere.
 */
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

/** Pairs up as many lines in their order, and of more or fewer those that have most in common. */
function byLikeness(removed: readonly string[], added: readonly string[]): (number | null)[] {
  if (removed.length === added.length) return added.map((_, place) => place)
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

/**
 * How many characters two lines have in common, apart from margins and markers, which are alike in most lines; 0 if that is
 * less than half of the shorter one.
 */
function likenessOf(added: string, removed: string): number {
  const [line = '', other = ''] = [added, removed].map((text) =>
    startOf(text).rest.replace(/^\[[ x]\] /i, ''),
  )
  // When lines were joined, the result counts as the first of them.
  if (other && line.startsWith(other)) return line.length + other.length
  const same = diffText(line, other).reduce(
    (sum, [kind, { length }]) => (kind === diff.EQUAL ? sum + length : sum),
    0,
  )
  return 2 * same >= Math.min(line.length, other.length) ? same : 0
}
