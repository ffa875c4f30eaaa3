import { emojiOfName } from '../utils/emoji'
import { isLiteralHtml } from './literalHtml'
import { tokenEvents } from './projections'
import { type HtmlTagToken, type InlineToken, isFormatToken } from './token'

/**
 * A piece of text as a reader sees it, and the source that it stands for. Where both are equally long they match character
 * by character; otherwise the piece is one whole.
 */
export interface ReadingSpan {
  readonly text: string
  readonly start: number
  readonly end: number
  /** A picture, a formula or other markup, in which there is no text to find. */
  readonly object?: true
}

/** What a text shows when it is read: the source without its marks, in reading order. */
export function readingSpans(
  tokens: readonly InlineToken[],
  { softNewlineAsSpace = false } = {},
): ReadingSpan[] {
  const spans: ReadingSpan[] = []
  for (const { token, exiting } of tokenEvents(tokens, ({ type }) => type !== 'html_tag'))
    spans.push(...(exiting ? spansAtEnd(token) : spansOf(token, softNewlineAsSpace ? ' ' : '\n')))
  return spans.filter(({ text, object }) => text !== '' || object)
}

/** What a token shows itself, without the tokens that it holds. */
function spansOf(token: InlineToken, softLineBreak: string): ReadingSpan[] {
  const { raw } = token
  const { start, end } = token.range
  /** The source without marks of these lengths at its ends. */
  const inside = (opening: number, closing = opening): ReadingSpan[] => [
    { text: raw.slice(opening, raw.length - closing), start: start + opening, end: end - closing },
  ]
  const instead = (text: string): ReadingSpan[] => [{ text, start, end }]
  const lineFeed = (text: string): ReadingSpan[] => {
    const offset = start + raw.indexOf('\n')
    return [{ text, start: offset, end: offset + 1 }]
  }
  if (isFormatToken(token)) return []
  switch (token.type) {
    case 'text':
      return inside(0, raw.length - token.content.length)
    case 'code_fence':
    case 'hr':
    case 'multiple_math':
    case 'reference_definition':
    case 'auto_link_extension':
      return inside(0)
    case 'inline_code': {
      const { contentRange } = token
      const text = raw.slice(contentRange.start - start, contentRange.end - start).replace(/\n/g, ' ')
      return [{ text, ...contentRange }]
    }
    case 'inline_diff':
      return inside(2)
    case 'super_sub_script':
    case 'auto_link':
      return inside(1)
    case 'footnote_identifier':
      return inside(2, 1)
    case 'html_escape':
      return instead(token.content)
    case 'emoji':
      return instead(emojiOfName(token.content) ?? raw)
    case 'soft_line_break':
      return lineFeed(softLineBreak)
    case 'hard_line_break':
      return lineFeed('\n')
    case 'link':
      return token.children.length > 0 ? [] : inside(0)
    case 'inline_math':
    case 'image':
    case 'reference_image':
      return [{ text: '', start, end, object: true }]
    case 'html_tag':
      return spansOfTag(token)
    case 'reference_link':
    case 'backlash':
    case 'header':
    case 'tail_header':
      return []
  }
}

function spansOfTag(token: HtmlTagToken): ReadingSpan[] {
  const { tag, raw, range, children } = token
  if (tag === 'br') return [{ text: '\n', ...range }]
  const isSource = isLiteralHtml(token) || (children.length === 0 && tag !== 'img' && tag !== 'ruby')
  return isSource ? [{ text: raw, ...range }] : [{ text: '', ...range, object: true }]
}

/** The backslashes that end a formatted text: of each two, the second is read. */
function spansAtEnd(token: InlineToken): ReadingSpan[] {
  if (!isFormatToken(token)) return []
  const { marker, backlash, range } = token
  const start = range.end - marker.length - backlash.length
  return Array.from({ length: backlash.length >> 1 }, (_, index) => {
    const offset = start + 2 * index + 1
    return { text: '\\', start: offset, end: offset + 1 }
  })
}

/** What a reader sees between two offsets of the source; nothing when that holds more than text. */
export function selectedReadingText(spans: readonly ReadingSpan[], start: number, end: number): string {
  const selected = spans.filter((span) => span.start < end && span.end > start)
  if (selected.some(({ object }) => object)) return ''
  return selected
    .map(({ text, start: spanStart, end: spanEnd }) =>
      spanEnd - spanStart === text.length
        ? text.slice(Math.max(0, start - spanStart), end - spanStart)
        : text,
    )
    .join('')
}
