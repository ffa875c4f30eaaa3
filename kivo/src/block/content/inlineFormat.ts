import type { FormatType } from '../../config/actions'
import { FORMAT_MARKER_MAP, FORMAT_TAG_MAP, FORMAT_TYPES } from '../../config/constants'
import type { BlockCursor } from '../../engine'
import { tokenEvents, tokensToPlainText } from '../../inline/projections'
import type { InlineToken, SourceRange } from '../../inline/token'
import { colorOfSpan } from './colorFormat'
import type { Format } from './format'
import { offerEmptyImage } from './inlineImage'
import { MARKERS } from './markerPairs'
import { contentOf, formattablePart, isTouching, overlap, widenToTokens } from './tokenRanges'

/** The formats at a selection, outer ones before those inside them. */
export interface FormatsInRange {
  /** Those that hold all of it. */
  readonly formats: readonly InlineToken[]
  /** Those that touch it. */
  readonly neighbors: readonly InlineToken[]
  /** The syntax of the whole text. */
  readonly tokens: readonly InlineToken[]
}

const FORMAT_MARKERS: ReadonlyMap<string, string> = new Map(Object.entries(FORMAT_MARKER_MAP))
const FORMAT_NAMES: ReadonlySet<string> = new Set(FORMAT_TYPES)

const isInlineFormat = (token: InlineToken): boolean =>
  FORMAT_NAMES.has(token.type) ||
  (token.type === 'html_tag' && token.tag in FORMAT_TAG_MAP) ||
  colorOfSpan(token) !== null

export const isOfType = (token: InlineToken, type: FormatType): boolean =>
  token.type === type || (token.type === 'html_tag' && token.tag === type)

/** Blanks at the ends of a selection do not count. */
export function formatsInRange(source: FormattedText, cursor: BlockCursor | null): FormatsInRange {
  if (!cursor) return { formats: [], neighbors: [], tokens: [] }
  const tokens = source.parse()
  const selection = trimmed(source.text, { start: cursor.start.offset, end: cursor.end.offset })
  const neighbors: InlineToken[] = []
  for (const { token, exiting } of tokenEvents(tokens, ({ range }) => isTouching(range, selection)))
    if (!exiting && isInlineFormat(token) && isTouching(token.range, selection)) neighbors.push(token)
  const { start, end } = withoutMarks(neighbors, selection)
  const formats = neighbors.filter(({ range }) => range.start <= start && range.end >= end)
  return { formats, neighbors, tokens }
}

/** The range without the marks at its ends. `formats` has outer ones before those inside them. */
function withoutMarks(formats: readonly InlineToken[], { start, end }: SourceRange): SourceRange {
  const bare = { start, end }
  for (const token of formats) {
    const content = contentOf(token)
    if (token.range.start === bare.start && content.start <= end) bare.start = content.start
    if (token.range.end === bare.end && content.end >= start) bare.end = content.end
  }
  return bare
}

export function toggleFormat(content: Format, type: FormatType): void {
  const cursor = content.getCursor()
  const selected = cursor && { start: cursor.start.offset, end: cursor.end.offset }
  const changed = selected && toggled(content, selected, type)
  if (!changed) return
  content.text = changed.text
  content.setCursor(changed.start, changed.end, true)
  if (type === 'image') offerEmptyImage(content)
}

/** A text that can be read anew after a change. */
interface FormattedText {
  readonly text: string
  parse(text?: string): readonly InlineToken[]
}

/** The text with the format switched on or off; null where it can take none. */
export function toggled(source: FormattedText, selected: SourceRange, type: FormatType): Selected | null {
  const cursor = { start: { offset: selected.start }, end: { offset: selected.end } }
  const { formats, neighbors } = formatsInRange(source, cursor)
  if (type === 'clear') return withoutFormats(source.text, selected, neighbors)
  const { start: caret } = selected
  const switched =
    caret === selected.end && type !== 'link' && type !== 'image'
      ? (leaveFormat(source, caret, type) ?? switchEmptyMarks(source, caret, type))
      : null
  if (switched) return switched
  const present = formats.filter((token) => isOfType(token, type))
  if (present.length > 0) return withoutFormats(source.text, selected, present)
  const ofType = neighbors.filter((token) => isOfType(token, type))
  return withFormat(source, trimmed(source.text, selected), type, ofType)
}

interface Selected extends SourceRange {
  readonly text: string
}

/** The caret leaves the format that it has written in. Blanks behind the last word go along: marks behind them mean nothing. */
function leaveFormat(source: FormattedText, caret: number, type: FormatType): Selected | null {
  const { text } = source
  const end = text.slice(0, caret).trimEnd().length
  const blanks = text.slice(end, caret)
  const written = text.slice(0, end) + text.slice(caret)
  for (const { token, exiting } of tokenEvents(source.parse(written))) {
    if (exiting || !isOfType(token, type) || !endsAt(token, end)) continue
    // In "***a***" either format may end first.
    const isMarkNext = 'marker' in token && written.startsWith(token.marker, end)
    const behind = isMarkNext ? end + token.marker.length : token.range.end
    const start = behind + blanks.length
    return { text: written.slice(0, behind) + blanks + written.slice(behind), start, end: start }
  }
  return null
}

/** Whether only marks follow between a place and the end of a format, and there is something before it. */
function endsAt(token: InlineToken, place: number): boolean {
  const { start, end } = contentOf(token)
  if (place >= end) return start < end && place < token.range.end
  const last = 'children' in token ? token.children.at(-1) : undefined
  return last !== undefined && last.type !== 'text' && endsAt(last, place)
}

/** Between marks that have nothing between them yet, a format is switched by its own marks. */
function switchEmptyMarks(source: FormattedText, caret: number, type: FormatType): Selected | null {
  const { text } = source
  const [marker, mark] = [FORMAT_MARKERS.get(type), text[caret - 1] ?? '']
  let length = 0
  while (text[caret - 1 - length] === mark && text[caret + length] === mark) length++
  if (!marker || !MARKERS.includes(mark) || length === 0 || isInMarks(source.parse(), caret)) return null
  const isOn = mark === marker[0] && (type === 'em' ? length % 2 === 1 : length >= marker.length)
  const [before, behind] = [text.slice(0, caret), text.slice(caret)]
  const start = isOn ? caret - marker.length : caret + marker.length
  return {
    text: isOn ? before.slice(0, start) + behind.slice(marker.length) : before + marker + marker + behind,
    start,
    end: start,
  }
}

/** Whether a place lies between the marks of formats that have a text, and not between two that have none yet. */
function isInMarks(tokens: readonly InlineToken[], place: number): boolean {
  const isMark = (offset: number): boolean => {
    for (const { token } of tokenEvents(tokens)) {
      const { start, end } = contentOf(token)
      const isInRange = offset >= token.range.start && offset < token.range.end
      if (isInlineFormat(token) && isInRange && (offset < start || offset >= end)) return true
    }
    return false
  }
  return isMark(place - 1) && isMark(place)
}

/** A caret overlaps what it touches. */
const overlaps = (range: SourceRange, selected: SourceRange): boolean =>
  selected.start === selected.end || (range.start < selected.end && range.end > selected.start)

/** Takes the markers of the tokens out of the text; the selection stays on what it held. */
function withoutFormats(text: string, selected: SourceRange, tokens: readonly InlineToken[]): Selected {
  const markers = tokens
    .flatMap((token) => {
      const content = contentOf(token)
      return [
        { start: token.range.start, end: content.start },
        { start: content.end, end: token.range.end },
      ]
    })
    .sort((a, b) => a.start - b.start)
  const moved = (offset: number): number =>
    markers.reduce((place, { start, end }) => place - Math.max(0, Math.min(offset, end) - start), offset)
  let rest = ''
  let position = 0
  for (const { start, end } of markers) {
    rest += text.slice(position, start)
    position = end
  }
  return { text: rest + text.slice(position), start: moved(selected.start), end: moved(selected.end) }
}

/**
 * Formats the selected text. What has the format already gives it up where the selection overlaps it, and joins in where
 * it stands right beside it. Null where the text can take no format.
 */
function withFormat(
  source: FormattedText,
  selected: SourceRange,
  type: Exclude<FormatType, 'clear'>,
  neighbors: readonly InlineToken[],
): Selected | null {
  const isAddressed = type === 'link' || type === 'image'
  const removed = neighbors.filter(({ range }) =>
    isAddressed ? overlaps(range, selected) : isTouching(range, selected),
  )
  const joined = removed.filter(({ range }) => !overlaps(range, selected))
  const joint = {
    start: Math.min(selected.start, ...joined.map(({ range }) => range.start)),
    end: Math.max(selected.end, ...joined.map(({ range }) => range.end)),
  }
  const { text, ...bareJoint } = withoutFormats(source.text, joint, removed)
  const bare = withoutFormats(source.text, selected, removed)
  const tokens = source.parse(text)
  const formattable = formattablePart(tokens, bareJoint)
  if (!formattable) return null

  const widened = widenToTokens(tokens, formattable)
  const seen = tokensToPlainText(tokens)
  const isRead = (part: SourceRange): boolean =>
    tokensToPlainText(source.parse(withMarkers(text, part, type).text)) === seen
  const readable = partsToMark(text, widened).find(isRead)
  // A comma by itself can often not be marked.
  if (!readable && /^(?=.*\S)[^\p{L}\p{N}]+$/su.test(text.slice(widened.start, widened.end))) return null
  const range = readable ?? widened
  const { open, text: formatted } = withMarkers(text, range, type)
  if (isAddressed) {
    // Between the parentheses, where the address goes.
    const address = range.end + open.length + 2
    return { text: formatted, start: address, end: address }
  }
  // A caret in code selects nothing: the next letter would replace the code.
  const caret = Math.max(range.start, Math.min(bare.start, range.end))
  const kept = selected.start === selected.end ? { start: caret, end: caret } : null
  const { start, end } = kept ?? ((joined.length > 0 && overlap(bare, range)) || range)
  return { text: formatted, start: start + open.length, end: end + open.length }
}

/** A range, and what is left of it when punctuation at its ends stays outside: marks between that and a letter mean nothing. */
function partsToMark(text: string, { start, end }: SourceRange): readonly SourceRange[] {
  const inside = text.slice(start, end)
  const first = start + inside.search(/[\p{L}\p{N}*_~`$<[!\\]|$/u)
  const last = start + (/^.*[\p{L}\p{N}*_~`$>)\]]/su.exec(inside)?.[0].length ?? 0)
  return [
    { start, end },
    { start: first, end },
    { start, end: last },
    { start: first, end: last },
  ].filter((part) => part.start < part.end)
}

function withMarkers(text: string, { start, end }: SourceRange, type: Exclude<FormatType, 'clear'>) {
  const inside = text.slice(start, end)
  const [open, close] = markersFor(type, inside)
  return { open, text: text.slice(0, start) + open + inside + close + text.slice(end) }
}

/** The range without the blanks at its ends, unless it holds nothing else. */
function trimmed(text: string, { start, end }: SourceRange): SourceRange {
  const selected = text.slice(start, end)
  if (!selected.trim()) return { start, end }
  return {
    start: start + selected.length - selected.trimStart().length,
    end: end - selected.length + selected.trimEnd().length,
  }
}

function markersFor(type: Exclude<FormatType, 'clear'>, inside: string): readonly [string, string] {
  switch (type) {
    case 'link':
      return ['[', ']()']
    case 'image':
      return ['![', ']()']
    case 'u':
    case 'sub':
    case 'sup':
    case 'mark':
      return [FORMAT_TAG_MAP[type].open, FORMAT_TAG_MAP[type].close]
    case 'inline_code':
      return codeMarkers(inside)
    default:
      return [FORMAT_MARKER_MAP[type], FORMAT_MARKER_MAP[type]]
  }
}

/** A run of backticks that the code does not hold, set off from backticks at its ends. */
function codeMarkers(code: string): readonly [string, string] {
  const runs = new Set(code.match(/`+/g)?.map(({ length }) => length))
  let length = 1
  while (runs.has(length)) length++
  const marker = '`'.repeat(length)
  const isPadded = code.startsWith('`') || code.endsWith('`')
  return isPadded ? [`${marker} `, ` ${marker}`] : [marker, marker]
}
