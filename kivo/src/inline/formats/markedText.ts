import type { FormatType } from '../../config/actions'
import { type MarkPair, markCharacters } from '../../config/inlineFormats'
import { changedText, type EditedText } from '../../utils/textChange'
import { tokenEvents, tokensToPlainText } from '../projections'
import type { InlineToken, SourceRange } from '../token'
import type { FormattedText } from './cutFormats'
import { formatsInRange, isOfType } from './formatsInRange'
import { MARKERS, marksFor } from './markerPairs'
import { contentOf, markersOf, widenToTokens } from './tokenRanges'
import { placeWithout, type ReadText, withoutFormats } from './unmarkedText'

/** A text with marks around a part of it, which stands there now. */
interface Marked extends EditedText {
  /** Where it was without the marks. */
  readonly part: SourceRange
}

export const withMarks = (text: string, part: SourceRange, [open, close]: MarkPair): Marked => {
  const changes = [
    { start: part.start, end: part.start, insert: open },
    { start: part.end, end: part.end, insert: close },
  ]
  const by = open.length
  return {
    text: changedText(text, changes),
    start: part.start + by,
    end: part.end + by,
    part,
    steps: [changes],
  }
}

/** The text with marks around the first part of a range that gets the format by them; null where they would be text. */
export function readablyMarked(
  source: FormattedText,
  before: ReadText,
  range: SourceRange,
  type: Exclude<FormatType, 'clear'>,
): Marked | null {
  const { text, tokens } = before
  const tried = new Set<string>()
  for (const part of partsToMark(text, range)) {
    const key = `${part.start}-${part.end}`
    const { start, end } = tried.size > 0 ? widenToTokens(tokens, part) : part
    if (part.start >= part.end || tried.has(key) || start < part.start || end > part.end) continue
    tried.add(key)
    const [usual, ...others] = marksFor(type, text.slice(part.start, part.end), text)
    // Others help only where the usual marks meet their like.
    const meetsLike = text.includes(usual[0].charAt(0))
    for (const marks of meetsLike ? [usual, ...others] : [usual]) {
      const marked = withMarks(text, part, marks)
      if (isSureWhole(text, part, type) || isRead(source, before, marked, type)) return marked
    }
  }
  return null
}

/** Whether marks give their text the format, so that it can be taken back, and change nothing else. */
export function isRead(
  source: FormattedText,
  before: ReadText,
  marked: Marked,
  type: Exclude<FormatType, 'clear'>,
): boolean {
  const whole = { text: marked.text, parse: () => source.parse(marked.text) }
  const { formats, tokens } = formatsInRange(whole, marked)
  const added = formats.filter((token) => isOfType(token, type))
  if (withoutFormats({ text: marked.text, tokens }, marked, added).text !== before.text) return false
  // Marks in code, a formula or the description of an image are a part of it.
  const isVerbatim = type === 'inline_math' || type === 'inline_code' || type === 'image'
  const needsText = !isVerbatim && type !== 'link'
  if (needsText && !tokensToPlainText(added)) return false
  const { start, end } = marked.part
  const kept = syntaxOf(before.tokens).filter(
    ({ range }) => !isVerbatim || range.start < start || range.end > end,
  )
  return isSameSyntax(kept, syntaxOf(tokens), added)
}

/** What a text holds beside plain text. Bare addresses do not count: between tags they are no links. */
function syntaxOf(tokens: readonly InlineToken[]): readonly InlineToken[] {
  const syntax: InlineToken[] = []
  for (const { token, exiting } of tokenEvents(tokens))
    if (!exiting && token.type !== 'text' && token.type !== 'auto_link_extension') syntax.push(token)
  return syntax
}

/** Whether texts differ by the markers of `added` only, also in what the rest of them means. */
function isSameSyntax(
  before: readonly InlineToken[],
  behind: readonly InlineToken[],
  added: readonly InlineToken[],
): boolean {
  const markers = added.flatMap(markersOf)
  const rest = behind.filter((token) => !added.includes(token))
  return (
    rest.length === before.length &&
    rest.every((token, index) => {
      const other = before[index]
      if (other?.type !== token.type) return false
      const [a, b] = [contentOf(other), contentOf(token)]
      return a.start === placeWithout(markers, b.start) && a.end === placeWithout(markers, b.end)
    })
  )
}

const HEADING_MARK = /^(?: {0,3}#{1,6} +)?$/
/**
 * Beside marks an underscore, a backslash and what it escapes can mean something else, as can "[^" at the start of a text. One
 * that begins with a tag may hold nothing else.
 */
const UNSURE_ENDS = /^(?:\[\^|[<_\s])|(?:[_\s]|\\.?)$/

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
