import { countBefore } from '@quirelle/primitives'
import { commonEnd, commonStart, isHighSurrogate } from '../utils/textDiff'
import { tokenEvents } from './projections'
import { type InlineToken, isBreakTag, isImageToken, type SourceRange, type TextToken } from './token'

/** A part of a long text. */
export interface Stretch extends SourceRange {
  readonly tokens: readonly InlineToken[]
}

/** What a token costs the browser beside its characters, in characters. */
const TOKEN_COST = 50
/** A formula is drawn with dozens of elements. */
const FORMULA_COST = 1000
/** From this cost on, a text is long. */
const LONG = 30_000
/** A part that costs this much ends with its line. */
const FULL = 6000
/** One without a line break ends at a blank, also when it has so many characters. */
const UNBROKEN = 8000
const LONGEST = 4000
/** So far around a place a better one is looked for. */
const NEAR = 1500
/** A format that holds so many others would take the browser seconds: its source is shown in its place. */
const OVERFULL = 1000
/** So is that of a table cell with so many, since a cell cannot be divided. */
const OVERFULL_CELL = 2000
/** From Thai to Khmer, and what Chinese, Japanese and Korean are written in. */
const WITHOUT_BLANKS = /[\u0e00-\u109f\u1780-\u17ff\u2e80-\ud7ff\uf900-\ufaff\uff00-\uffef]/

/** Parts that the text had before a change, by the places where they start now. */
type KnownParts = ReadonlyMap<number, { readonly stretch: Stretch }>

/** Divides a long text. Its parts end where they ended before, so that a change concerns the part in which it was made. */
export function divideText(
  text: string,
  tokens: readonly InlineToken[],
  known: KnownParts,
): readonly Stretch[] {
  if (known.size === 0 && text.length + TOKEN_COST * tokens.length < LONG)
    return [{ start: 0, end: text.length, tokens }]
  const division = new Division(text, known)
  for (let index = 0; index < tokens.length; ) {
    const kept = division.keep(tokens, index)
    const token = tokens[index]
    if (!kept && token) division.add(shownAs(token))
    index += kept || 1
  }
  return division.finish()
}

export function shownInCell(tokens: readonly InlineToken[], text: string): readonly InlineToken[] {
  return holdsMore(tokens, OVERFULL_CELL)
    ? [sourceOf({ raw: text, range: { start: 0, end: text.length } })]
    : tokens
}

/** The part between two places that are not within a token other than text. */
export function partBetween(tokens: readonly InlineToken[], start: number, end: number): Stretch {
  const first = countBefore(tokens, ({ range }) => range.end <= start)
  const behind = countBefore(tokens, ({ range }) => range.start < end)
  const cut = (token: InlineToken): InlineToken =>
    token.type === 'text'
      ? partOf(token, Math.max(start, token.range.start), Math.min(token.range.end, end))
      : token
  return { start, end, tokens: tokens.slice(first, behind).map(shownAs).map(cut) }
}

/** Whether a part may end at a place between two words of it. Ending anywhere else, it would be divided anew at the next key. */
export function canEndAt({ tokens }: Stretch, place: number, text: string): boolean {
  const index = countBefore(tokens, ({ range }) => range.end < place)
  const token = tokens[index]
  if (!token || token.type === 'text') return token !== undefined
  if (token.range.end !== place) return false
  return (endsLine(token, tokens[index - 1]) && text[place] !== '\n') || isEndless(text, place)
}

/** Tells where a place is after a text has changed; null for one that is gone. */
export function followPlaces(before: string, after: string): (place: number) => number | null {
  const shorter = Math.min(before.length, after.length)
  const start = commonStart(before, after, shorter)
  const end = before.length - commonEnd(before, after, shorter - start)
  const distance = after.length - before.length
  return (place) => (place <= start ? place : place >= end ? place + distance : null)
}

class Division {
  private readonly stretches: Stretch[] = []
  private tokens: InlineToken[] = []
  private start = 0
  private cost = 0
  private nextSeam = 0
  private readonly seams: readonly number[]

  constructor(
    private readonly text: string,
    private readonly known: KnownParts,
  ) {
    this.seams = [...known.keys()].filter((start) => start > 0)
  }

  /** Known parts may grow before they are divided again. */
  private get patience(): number {
    return this.known.has(this.start) ? 2 : 1
  }

  /** Takes over a known part if it has the same tokens still, of which it returns the number. */
  keep(tokens: readonly InlineToken[], index: number): number {
    const { start, text, known } = this
    const part = this.tokens.length === 0 ? known.get(start)?.stretch : undefined
    const end = part ? start + part.end - part.start : start
    if (!part || !(known.has(end) || end === text.length)) return 0
    // At each key nearly all tokens of the text are compared.
    for (let place = 0; place < part.tokens.length; place++)
      if (part.tokens[place] !== tokens[index + place]) return 0
    this.stretches.push({ start, end, tokens: part.tokens })
    this.start = end
    return part.tokens.length
  }

  add(token: InlineToken): void {
    if (token.type === 'text') {
      this.addText(token)
      return
    }
    const last = this.tokens.at(-1)
    const { end } = token.range
    this.take(token)
    if (endsLine(token, last) && this.text[end] !== '\n') this.endAt(end, FULL)
    else if (this.mayEndAt(end, UNBROKEN) && isEndless(this.text, end)) this.end(end)
  }

  finish(): readonly Stretch[] {
    if (this.tokens.length > 0) this.end(this.text.length)
    return this.stretches
  }

  /** A text can be divided at each of its blanks. */
  private addText(token: TextToken): void {
    const { range } = token
    let { start } = range
    for (let seam = this.seamIn(start, range.end); seam !== null; seam = this.seamIn(start, range.end)) {
      this.take(partOf(token, start, seam))
      this.end(seam)
      start = seam
    }
    if (start < range.end) this.take(partOf(token, start, range.end))
  }

  /** The next place to end the part in a text, if there is one. */
  private seamIn(start: number, end: number): number | null {
    const { text } = this
    const room = Math.min(UNBROKEN * this.patience - this.cost, LONGEST * this.patience - start + this.start)
    const latest = start + Math.max(0, room)
    for (let seam = this.seamFrom(start + 1); seam <= Math.min(end, latest); seam = this.seamFrom(seam + 1))
      if (isBetweenWords(text, seam)) return seam
    if (latest >= end) return null
    // A part that ends with a token is known again by its tokens.
    return end - start < NEAR && isBetweenWords(text, end) ? end : seamNear(text, start, latest, end)
  }

  private take(token: InlineToken): void {
    this.tokens.push(token)
    this.cost += token.raw.length + (token.type === 'inline_math' ? FORMULA_COST : TOKEN_COST)
  }

  private endAt(place: number, limit: number): void {
    if (this.mayEndAt(place, limit)) this.end(place)
  }

  private mayEndAt(place: number, limit: number): boolean {
    return this.seamFrom(place) === place || this.cost >= this.patience * limit
  }

  /** The next known end at or behind a place, which is never before the last one asked for. */
  private seamFrom(place: number): number {
    while ((this.seams[this.nextSeam] ?? Infinity) < place) this.nextSeam++
    return this.seams[this.nextSeam] ?? Infinity
  }

  private end(place: number): void {
    this.stretches.push({ start: this.start, end: place, tokens: this.tokens })
    this.tokens = []
    this.start = place
    this.cost = 0
  }
}

/**
 * Whether a part can end with a token. Behind the tag of a line break, a line feed is a line of its own, and behind a picture
 * it is the place for the caret.
 */
const endsLine = (token: InlineToken, last: InlineToken | undefined): boolean =>
  isBreakTag(token) ||
  ((token.type === 'hard_line_break' || token.type === 'soft_line_break') &&
    !(last && (isBreakTag(last) || isImageToken(last))))

function shownAs(token: InlineToken): InlineToken {
  const isOverfull =
    token.raw.length >= OVERFULL && 'children' in token && holdsMore(token.children, OVERFULL)
  return isOverfull ? sourceOf(token) : token
}

function holdsMore(tokens: readonly InlineToken[], most: number): boolean {
  let count = 0
  for (const { exiting } of tokenEvents(tokens)) {
    if (!exiting) count++
    if (count > most) return true
  }
  return false
}

const sourceOf = ({ raw, range }: Pick<InlineToken, 'raw' | 'range'>): TextToken => ({
  type: 'text',
  raw,
  content: raw,
  range,
})

function partOf(token: TextToken, start: number, end: number): TextToken {
  const { raw, range, content } = token
  if (start === range.start && end === range.end) return token
  const [from, to] = [start - range.start, end - range.start]
  return { ...token, raw: raw.slice(from, to), range: { start, end }, content: content.slice(from, to) }
}

/** Behind a blank, beside a character of a script that has none between its words, or anywhere in a text without them. */
export const isBetweenWords = (text: string, place: number): boolean =>
  /\s/.test(text.charAt(place - 1)) ||
  WITHOUT_BLANKS.test(text.slice(place - 1, place + 1)) ||
  isEndless(text, place)

/** Whether the word around a place is so long that it may be divided anywhere. */
const isEndless = (text: string, place: number): boolean =>
  !/\s/.test(text.slice(Math.max(0, place - NEAR), place + NEAR))

/** Where to end a part: behind a sentence before `latest`, else behind a word, else in one that goes on and on. */
function seamNear(text: string, start: number, latest: number, end: number): number | null {
  const earliest = Math.max(start, latest - NEAR)
  const before = text.slice(earliest, latest)
  const [head] = /^[\s\S]*[.!?…]["'”’)]*\s/.exec(before) ?? /^[\s\S]*[\s。！？、，]/.exec(before) ?? []
  if (head) return earliest + head.length
  const behind = text.slice(latest, Math.min(end, latest + NEAR))
  const [rest] = /^[^\s。！？、，]*[\s。！？、，]/.exec(behind) ?? []
  if (rest) return latest + rest.length
  if (behind.length < NEAR) return null
  return isHighSurrogate(text.charCodeAt(latest - 1)) ? latest + 1 : latest
}
