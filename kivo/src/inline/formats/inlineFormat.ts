import type { FormatType } from '../../config/actions'
import { markCharacters } from '../../config/inlineFormats'
import { tokenEvents, tokensToPlainText } from '../projections'
import type { InlineToken, SourceRange } from '../token'
import { type Selected, switchedAtCaret } from './caretFormat'
import type { FormattedText } from './cutFormats'
import { formatsInRange, isOfType, trimmed } from './formatsInRange'
import { MARKERS, marksFor } from './markerPairs'
import { contentOf, formattablePart, isTouching, overlap, widenToTokens } from './tokenRanges'

/** The text with the format switched on or off; null where it can take none. */
export function toggled(source: FormattedText, selected: SourceRange, type: FormatType): Selected | null {
  const { formats, neighbors } = formatsInRange(source, selected)
  if (type === 'clear') return withoutFormats(source.text, selected, neighbors)
  const { start: caret } = selected
  const switched =
    caret === selected.end && type !== 'link' && type !== 'image'
      ? switchedAtCaret(source, caret, type)
      : null
  if (switched) return switched
  const present = formats.filter((token) => isOfType(token, type))
  if (present.length > 0) return withoutFormats(source.text, selected, present)
  const ofType = neighbors.filter((token) => isOfType(token, type))
  return withFormat(source, trimmed(source.text, selected), type, ofType)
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
  const isRead = (part: SourceRange): boolean => {
    if (isSureWhole(text, part, type)) return true
    const { open, text: whole } = withMarkers(text, part, type)
    const marked = source.parse(whole)
    const holdsPart = ({ token }: { readonly token: InlineToken }): boolean =>
      isOfType(token, type) && token.range.start === part.start && token.range.end > part.end
    // Marks in the text of a formula are a part of it.
    if (type === 'inline_math' || type === 'inline_code') return [...tokenEvents(marked)].some(holdsPart)
    // Tags are not seen even where they belong to no format.
    return (
      tokensToPlainText(marked) === seen &&
      (!open.startsWith('<') || [...tokenEvents(marked)].some(holdsPart))
    )
  }
  const readable = isAddressed ? undefined : readablePart(text, widened, isRead)
  // Blanks, a comma by itself or a letter before a digit can often not be marked.
  if (!readable && !isAddressed && widened.start < widened.end) return null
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

const HEADING_MARK = /^(?: {0,3}#{1,6} +)?$/
/** Beside marks an underscore, a backslash and what it escapes can mean something else, as can "[^" at the start of a text. */
const UNSURE_ENDS = /^(?:\[\^|[_\s])|(?:[_\s]|\\.?)$/

/** Whether marks around all of a text are read for sure: then it need not be read again with them. */
const isSureWhole = (text: string, { start, end }: SourceRange, type: FormatType): boolean =>
  (type === 'strong' || type === 'em') &&
  end === text.length &&
  !text.includes('*') &&
  HEADING_MARK.test(text.slice(0, start)) &&
  !UNSURE_ENDS.test(text.slice(start))

/** What a text with its syntax can begin and end with, but for punctuation. */
const SYNTAX = `${MARKERS}${markCharacters()}`
const BEGINNING = new RegExp(String.raw`[\p{L}\p{N}${SYNTAX}<[!\\]|$`, 'u')
const ENDING = new RegExp(String.raw`^.*[\p{L}\p{N}${SYNTAX}>)\]]`, 'su')

/** A range, and what is left of it when punctuation at its ends stays outside: marks between that and a letter mean nothing. */
function* partsToMark(text: string, { start, end }: SourceRange): Generator<SourceRange> {
  yield { start, end }
  const inside = text.slice(start, end)
  const startOf = (pattern: RegExp): number => start + inside.search(pattern)
  const endOf = (pattern: RegExp): number => start + (pattern.exec(inside)?.[0].length ?? 0)
  const [first, last] = [startOf(BEGINNING), endOf(ENDING)]
  yield { start: first, end }
  yield { start, end: last }
  yield { start: first, end: last }
  yield { start: startOf(/[\p{L}\p{N}]|$/u), end: endOf(/^.*[\p{L}\p{N}]/su) }
}

/** The first part of a range that can be marked so that it is read as it should be. */
function readablePart(
  text: string,
  range: SourceRange,
  isRead: (part: SourceRange) => boolean,
): SourceRange | undefined {
  for (const part of partsToMark(text, range)) if (part.start < part.end && isRead(part)) return part
  return undefined
}

function withMarkers(text: string, { start, end }: SourceRange, type: Exclude<FormatType, 'clear'>) {
  const inside = text.slice(start, end)
  const [open, close] = marksFor(type, inside)
  return { open, text: text.slice(0, start) + open + inside + close + text.slice(end) }
}
