import { countBefore } from '@quirelle/primitives'
import type { BlockCursor } from '../../engine'
import { tokenEvents, tokensToPlainText } from '../projections'
import { type ContainerToken, type InlineToken, isFormatToken, type SourceRange } from '../token'

/** Each of these is a text of its own, which a format would destroy. */
const BLOCK_SYNTAX: ReadonlySet<InlineToken['type']> = new Set([
  'hr',
  'code_fence',
  'multiple_math',
  'reference_definition',
])

/** What a caret or a selection covers of its text. */
export const rangeOf = ({ start, end }: BlockCursor): SourceRange => ({
  start: start.offset,
  end: end.offset,
})

export const isTouching = (a: SourceRange, b: SourceRange): boolean => a.start <= b.end && a.end >= b.start

/** Those of a text's tokens that a range touches: there may be tens of thousands. */
export const touchedBy = (
  tokens: readonly InlineToken[],
  { start, end }: SourceRange,
): readonly InlineToken[] =>
  tokens.slice(
    countBefore(tokens, ({ range }) => range.end < start),
    countBefore(tokens, ({ range }) => range.start <= end),
  )

/** Whether readers see the same text, however it is formatted. Blanks at its end are not always part of it. */
export const readsAlike = (tokens: readonly InlineToken[], others: readonly InlineToken[]): boolean =>
  tokensToPlainText(tokens).trimEnd() === tokensToPlainText(others).trimEnd()

/** What stands between the markers of a token; for tokens without markers the whole. */
export function contentOf(token: InlineToken): SourceRange {
  const { start, end } = token.range
  if (isFormatToken(token)) return { start: start + token.marker.length, end: end - token.marker.length }
  switch (token.type) {
    case 'inline_math':
    case 'inline_diff':
      return { start: start + token.marker.length, end: end - token.marker.length }
    case 'inline_code':
      return token.contentRange
    case 'emoji':
      return { start: start + 1, end: end - 1 }
    case 'link':
    case 'reference_link':
      return { start: start + 1, end: start + 1 + token.anchor.length + token.backlash.first.length }
    case 'image':
    case 'reference_image':
      return { start: start + 2, end: start + 2 + token.alt.length + token.backlash.first.length }
    case 'html_tag':
      return { start: start + token.openTag.length, end: end - (token.closeTag?.length ?? 0) }
    case 'text':
    case 'backlash':
    case 'html_escape':
    case 'super_sub_script':
    case 'footnote_identifier':
    case 'auto_link':
    case 'auto_link_extension':
    case 'soft_line_break':
    case 'hard_line_break':
    case 'header':
    case 'tail_header':
    case 'hr':
    case 'code_fence':
    case 'multiple_math':
    case 'reference_definition':
      return { start, end }
  }
}

/** What stands before and behind the content of a token. */
export function markersOf(token: InlineToken): readonly [SourceRange, SourceRange] {
  const { start, end } = contentOf(token)
  return [
    { start: token.range.start, end: start },
    { start: end, end: token.range.end },
  ]
}

/** What is seen of a token while its marks are hidden; null for one without marks, and where a picture is drawn instead. */
export function seenOf(token: InlineToken): SourceRange | null {
  const { start, end } = token.range
  if (isFormatToken(token)) return contentOf(token)
  switch (token.type) {
    case 'inline_code':
    case 'inline_math':
    case 'inline_diff':
      return contentOf(token)
    case 'link':
    case 'reference_link':
    case 'html_tag':
      return token.children.length > 0 ? contentOf(token) : null
    case 'auto_link':
    case 'super_sub_script':
      return { start: start + 1, end: end - 1 }
    case 'footnote_identifier':
      return { start: start + 2, end: end - 1 }
    case 'backlash':
      return { start: end, end: end + 1 }
    case 'emoji':
    case 'image':
    case 'reference_image':
    case 'text':
    case 'html_escape':
    case 'auto_link_extension':
    case 'soft_line_break':
    case 'hard_line_break':
    case 'header':
    case 'tail_header':
    case 'hr':
    case 'code_fence':
    case 'multiple_math':
    case 'reference_definition':
      return null
  }
}

/** The range with the marks of all syntax whose text it holds: without that text they would mean something else. */
export function withMarks(tokens: readonly InlineToken[], range: SourceRange): SourceRange {
  let { start, end } = withWholeMarks(tokens, range)
  const touched = touchedBy(tokens, range)
  for (const { token, exiting } of tokenEvents(touched, (holder) => isTouching(holder.range, range))) {
    const seen = exiting && token.type !== 'backlash' ? seenOf(token) : null
    if (!seen || !holdsAllOf(token, seen, { start, end })) continue
    start = Math.min(start, token.range.start)
    end = Math.max(end, token.range.end)
  }
  return { start, end }
}

/** Whether a range holds what is seen of a token, but for blanks at its ends. */
function holdsAllOf({ raw, range }: InlineToken, seen: SourceRange, held: SourceRange): boolean {
  const both = overlap(seen, held)
  const isBlank = (from: number, to: number): boolean =>
    !raw.slice(from - range.start, to - range.start).trim()
  return (
    both !== null &&
    !isBlank(both.start, both.end) &&
    isBlank(seen.start, both.start) &&
    isBlank(both.end, seen.end)
  )
}

/**
 * A range that holds more than marks, with its ends beside them: a part of a mark would be text. A backslash stays with the
 * character behind it.
 */
export function withWholeMarks(tokens: readonly InlineToken[], range: SourceRange): SourceRange {
  let { start, end } = range
  const touched = touchedBy(tokens, range)
  for (const { token, exiting } of tokenEvents(touched, (holder) => isTouching(holder.range, range))) {
    if (exiting) continue
    const { range: whole, type } = token
    const seen = seenOf(token)
    if (type === 'backlash' || (type === 'hard_line_break' && token.marker === '\\')) {
      if (start === whole.start + 1) start = whole.start
      else if (end === whole.start + 1) end = whole.start
    } else if (seen) {
      if (whole.start < start && start < seen.start) start = seen.start
      if (seen.end < start && start < whole.end) start = whole.end
      if (whole.start < end && end < seen.start) end = whole.start
      if (seen.end < end && end < whole.end) end = seen.end
    }
  }
  return start < end ? { start, end } : range
}

/** A range that is selected takes both marks of a format or neither: both when it holds all of the format's text and more. */
export function withPairedMarks(tokens: readonly InlineToken[], range: SourceRange): SourceRange {
  let { start, end } = range
  for (const { token, exiting } of tokenEvents(tokens, (holder) => isTouching(holder.range, range))) {
    const seen = token.type === 'backlash' ? null : seenOf(token)
    const { range: whole } = token
    if (!seen) continue
    if (exiting) {
      if (start < whole.start && end === seen.end) end = whole.end
      if (end > whole.end && start === seen.start) start = whole.start
    } else {
      if (start === whole.start && end <= seen.end) start = seen.start
      if (end === whole.end && start >= seen.start) end = seen.end
    }
  }
  return { start, end }
}

/** A range that is selected without the marks at its ends of which the text, or the other one, is outside. */
export function withOwnMarks(tokens: readonly InlineToken[], range: SourceRange): SourceRange {
  const touched = touchedBy(tokens, range)
  let { start, end } = range
  for (const { token, exiting } of tokenEvents(touched, (holder) => isTouching(holder.range, range))) {
    const seen = exiting && token.type !== 'backlash' ? seenOf(token) : null
    if (!seen || seen.start === seen.end) continue
    if (start === seen.end) start = token.range.end
    if (end === seen.start) end = token.range.start
  }
  return start < end ? withPairedMarks(touched, { start, end }) : range
}

/** The stretch that cannot be cut: a backslash belongs to what it escapes, but the blanks around a line break are text. */
function unitOf(token: InlineToken): SourceRange {
  const { start, end } = token.range
  if (token.type === 'backlash') return { start, end: end + 1 }
  if (token.type !== 'soft_line_break' && token.type !== 'hard_line_break') return { start, end }
  const lineEnd = start + token.raw.indexOf('\n')
  const isEscaped = token.type === 'hard_line_break' && token.marker === '\\'
  return { start: isEscaped ? start : lineEnd, end: lineEnd + 1 }
}

export function overlap(a: SourceRange, b: SourceRange): SourceRange | null {
  const start = Math.max(a.start, b.start)
  const end = Math.min(a.end, b.end)
  return start < end ? { start, end } : null
}

/** Whether a tag has found its closing one, also right behind it: the caret may stand between them. */
export const isElement = (token: InlineToken): boolean =>
  token.type === 'html_tag' && token.closeTag !== undefined

/** The token of the list that has the range in its own text. */
export function holderOf(tokens: readonly InlineToken[], { start, end }: SourceRange): ContainerToken | null {
  for (const token of tokens) {
    if (!('children' in token) || (token.children.length === 0 && !isElement(token))) continue
    const content = contentOf(token)
    if (content.start <= start && end <= content.end) return token
  }
  return null
}

/** The part of a range that can be formatted: not the marks of a heading. Null in a text that is all syntax. */
export function formattablePart(tokens: readonly InlineToken[], range: SourceRange): SourceRange | null {
  if (tokens.some(({ type }) => BLOCK_SYNTAX.has(type))) return null
  const [first, last] = [tokens[0], tokens.at(-1)]
  // Right behind a "#" run without a blank, marks would make a text of it.
  if (first?.type === 'header' && !first.content) return null
  const start = first?.type === 'header' ? Math.max(range.start, first.range.end) : range.start
  const end = last?.type === 'tail_header' ? Math.min(range.end, endOfTitle(last, start)) : range.end
  return start <= end ? { start, end } : null
}

/** The blanks before closing marks are a title's own while it is written on from `place`, but for the last one. */
function endOfTitle({ raw, range }: InlineToken, place: number): number {
  const blanks = raw.length - raw.trimStart().length
  return Math.max(range.start, Math.min(place, range.start + blanks - 1))
}

/** The range made wide enough to cut no token that it does not lie in. */
export function widenToTokens(tokens: readonly InlineToken[], range: SourceRange): SourceRange {
  let { start, end } = range
  let siblings = tokens
  for (let holder = holderOf(siblings, { start, end }); holder; holder = holderOf(siblings, { start, end }))
    siblings = holder.children
  for (const token of siblings) {
    if (token.type === 'text' || token.type === 'tail_header') continue
    const unit = unitOf(token)
    if (unit.start >= end || unit.end <= start) continue
    // A caret behind the backslash of a line break is at the end of its line.
    if (start === end && token.type === 'hard_line_break') return { start: unit.start, end: unit.start }
    start = Math.min(start, unit.start)
    end = Math.max(end, unit.end)
  }
  return { start, end }
}
