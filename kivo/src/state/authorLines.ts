import diff from 'fast-diff'
import { indentationWidth } from '../utils/indentation'
import { diffText } from '../utils/textDiff'

/** A line that holds more than the marks of the quotes around it, with those above it that hold no more. */
interface Line {
  readonly text: string
  readonly above: readonly string[]
  /** Its place among all lines. */
  readonly row: number
}

/** What a line begins with. */
interface Start {
  readonly margin: string
  readonly marker: string
  readonly gap: string
  readonly rest: string
}

/** The line that another one was. */
interface Match {
  readonly index: number
  readonly isSame: boolean
}

/** Lines in which one that was changed is looked for. */
const MOST_COMPARED = 20

const START = /^([ \t>]*)(?:([-+*]|\d{1,9}[.)])([ \t]+|$))?(.*)$/s

const isRow = (line: string): boolean => /^[ \t>]*\|/.test(line)

const startOf = (line: string): Start => {
  const [, margin = '', marker = '', gap = '', rest = ''] = START.exec(line) ?? []
  return { margin, marker, gap, rest }
}

function linesOf(text: string): Line[] {
  const lines: Line[] = []
  let above: string[] = []
  for (const [row, line] of text.split('\n').entries()) {
    if (/^[ \t>]*$/.test(line)) above.push(line)
    else {
      lines.push({ text: line, above, row })
      above = []
    }
  }
  return lines
}

/** How wide the columns of a table are depends on all of its rows. */
function withoutPadding(line: string): string {
  if (!isRow(line)) return line
  return /^[ \t>|:-]+$/.test(line) ? line.replace(/--+/g, '-') : line.replace(/ +(?=\|)/g, ' ')
}

/** A line without what people write in many ways. */
const withoutLayout = ({ text }: Line): string =>
  /^[ \t>|:-]+$/.test(text) ? text.replace(/[^:]+/g, '-') : text.replace(/[ \t>|\\]+/g, '')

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
  const matches: (Match | null)[] = []
  let [index, removed] = [0, 0]
  for (const [kind, { length }] of diffText(before.map(encode).join(''), after.map(encode).join(''))) {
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

function likenessOf(a: string, b: string): number {
  const same = diffText(a, b).reduce(
    (sum, [kind, { length }]) => (kind === diff.EQUAL ? sum + length : sum),
    0,
  )
  return 2 * same >= Math.min(a.length, b.length) ? same : 0
}

/**
 * Takes over into an author's text what was edited, line by line. `before` is what the author's text is in the engine's
 * writing, `after` what the edit has made of that.
 */
export function withEditedLines(author: string, before: string, after: string): string {
  return new EditedLines(author, before, after).toString()
}

class EditedLines {
  private readonly rows: readonly string[]
  private readonly author: readonly Line[]
  private readonly before: readonly Line[]
  private readonly after: readonly Line[]
  /** The author's line for each of those before the edit. */
  private readonly authorOf: readonly (Line | undefined)[]
  private readonly matches: readonly (Match | null)[]

  constructor(author: string, before: string, after: string) {
    this.rows = author.split('\n')
    this.author = linesOf(author)
    this.before = linesOf(before)
    this.after = linesOf(after)
    const written = matchLines(this.author.map(withoutLayout), this.before.map(withoutLayout), inOrder)
    this.authorOf = written.map((match) => (match ? this.author[match.index] : undefined))
    const [old, now] = [this.before, this.after].map((lines) => lines.map(({ text }) => withoutPadding(text)))
    this.matches = matchLines(old ?? [], now ?? [], byLikeness)
  }

  toString(): string {
    const result: string[] = []
    for (const [index, line] of this.after.entries()) {
      const match = this.matches[index]
      const own = match ? this.authorOf[match.index] : undefined
      // The author has left out what the engine would write.
      if (match?.isSame && !own) continue
      if (result.length > 0) result.push(...this.above(index, line, own))
      if (match?.isSame && own) result.push(own.text)
      else result.push(match && own ? this.changed(line, match, own) : this.added(line, index))
    }
    return result.join('\n')
  }

  /** What stands between a line and the one above it. */
  private above(index: number, { above }: Line, own: Line | undefined): readonly string[] {
    const [match, previous] = [this.matches[index], this.matches[index - 1]]
    const previousOwn = previous ? this.authorOf[previous.index] : undefined
    if (match && own && previousOwn && previous?.index === match.index - 1) {
      const isUnchanged = above.join('\n') === this.before[match.index]?.above.join('\n')
      if (isUnchanged) return this.rows.slice(previousOwn.row + 1, own.row)
    }
    return above.length > 0 && own && own.above.length > 0 ? own.above : above
  }

  private changed({ text }: Line, { index }: Match, own: Line): string {
    const before = this.before[index]?.text ?? ''
    if (own.text === before && !isRow(text)) return text
    const [was, is, authors] = [before, text, own.text].map(startOf) as [Start, Start, Start]
    const margin = was.margin === is.margin ? authors.margin : this.marginFor(is.margin, index)
    const isSameMarker = was.marker === is.marker && was.gap === is.gap
    const marker = isSameMarker ? authors.marker + authors.gap : is.marker + this.gapFor(is, index)
    const edit = isRow(text) ? withEditedCells : withEdit
    return margin + marker + edit(authors.rest, was.rest, is.rest)
  }

  private added({ text }: Line, index: number): string {
    const start = startOf(text)
    const near = this.matches.slice(0, index).findLast((match) => match !== null)?.index ?? 0
    return this.marginFor(start.margin, near) + start.marker + this.gapFor(start, near) + start.rest
  }

  /** How the author indents what the engine writes behind a margin, as the lines near one show. */
  private marginFor(margin: string, near: number): string {
    const content = (start: Start) => start.margin + ' '.repeat(indentationWidth(start.marker + start.gap))
    let inItem: string | undefined
    for (const [was, own] of this.startsNear(near)) {
      if (was.margin === margin) return own.margin
      if (was.marker && content(was) === margin) inItem ??= content(own)
    }
    return inItem ?? margin
  }

  /** The blanks behind a marker: with these the text stands below that of the other items. */
  private gapFor({ margin, marker, gap }: Start, near: number): string {
    if (!marker || !gap) return gap
    for (const [was, own] of this.startsNear(near))
      if (was.marker && was.margin === margin && own.marker)
        return own.gap.includes('\t')
          ? own.gap
          : ' '.repeat(Math.max(1, own.marker.length + own.gap.length - marker.length))
    return gap
  }

  /** The starts of lines before the edit with those of the author's: first the ones above a place. */
  private *startsNear(near: number): Generator<readonly [Start, Start]> {
    const indexes = [...this.before.keys()]
    for (const index of [...indexes.slice(0, near + 1).reverse(), ...indexes.slice(near + 1)]) {
      const [was, own] = [this.before[index], this.authorOf[index]]
      if (was && own) yield [startOf(was.text), startOf(own.text)]
    }
  }
}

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
  const edited = withEdit(own, withoutPadding(before), withoutPadding(after))
  const [cells, old] = [edited, own].map((row) => row.split(/(?<!\\)\|/))
  if (!cells || cells.length !== old?.length) return edited
  return cells
    .map((cell, column) => {
      const was = old[column] ?? ''
      const [growth, room] = [cell.length - was.length, was.length - was.trimEnd().length - 1]
      if (growth === 0 || room < 1 || !was.trim()) return cell
      return growth > 0 ? cell.slice(0, -Math.min(growth, room)) : cell + ' '.repeat(-growth)
    })
    .join('|')
}
