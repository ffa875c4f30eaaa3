import type { FormatType } from '../../config/actions'
import { ELEMENTS_IN_MARKDOWN } from '../../config/inlineFormats'
import { tokenEvents } from '../projections'
import { type InlineToken, isFormatToken, type SourceRange } from '../token'
import { colorOfSpan } from './colorFormat'
import type { FormattedText } from './cutFormats'
import { contentOf, isTouching, touchedBy, withOwnMarks } from './tokenRanges'
import type { ReadText } from './unmarkedText'

/** The formats at a selection, outer ones before those inside them. */
export interface FormatsInRange {
  /** Those that hold all of it. */
  readonly formats: readonly InlineToken[]
  /** Those that touch it. */
  readonly neighbors: readonly InlineToken[]
  /** The syntax of the whole text. */
  readonly tokens: readonly InlineToken[]
}

/** Other syntax that commands take for a format. */
const OTHER_FORMATS: ReadonlySet<InlineToken['type']> = new Set([
  'inline_diff',
  'inline_code',
  'link',
  'image',
  'inline_math',
])
const FORMAT_TAGS: ReadonlySet<string> = new Set(['u', 'sub', 'sup', ...ELEMENTS_IN_MARKDOWN])

export const isInlineFormat = (token: InlineToken): boolean =>
  isFormatToken(token) ||
  OTHER_FORMATS.has(token.type) ||
  (token.type === 'html_tag' && token.closeTag !== undefined && FORMAT_TAGS.has(token.tag)) ||
  colorOfSpan(token) !== null

export const isOfType = (token: InlineToken, type: FormatType): boolean =>
  token.type === type || (token.type === 'html_tag' && token.tag === type)

/** Blanks at the ends of a selection do not count, nor do marks whose text is not selected. */
export function formatsInRange(source: FormattedText, selected: SourceRange): FormatsInRange {
  const tokens = source.parse()
  const selection = textSelected({ text: source.text, tokens }, selected)
  const neighbors: InlineToken[] = []
  for (const { token, exiting } of tokenEvents(touchedBy(tokens, selection), ({ range }) =>
    isTouching(range, selection),
  ))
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

/** What a range holds, without the blanks at its ends and the marks that do not belong to it. */
export const textSelected = ({ text, tokens }: ReadText, range: SourceRange): SourceRange =>
  trimmed(text, withOwnMarks(tokens, trimmed(text, range)))

/** The range without the blanks at its ends, unless it holds nothing else. */
function trimmed(text: string, { start, end }: SourceRange): SourceRange {
  const selected = text.slice(start, end)
  if (!selected.trim()) return { start, end }
  return {
    start: start + selected.length - selected.trimStart().length,
    end: end - selected.length + selected.trimEnd().length,
  }
}
