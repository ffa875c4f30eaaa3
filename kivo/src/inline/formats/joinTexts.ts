import { type InlineToken, isFormatToken } from '../token'
import type { FormattedText } from './cutFormats'
import { contentOf, seenOf } from './tokenRanges'

/**
 * Two texts as one, and where they meet. Formats of a kind that meet there become one, as their marks would run together;
 * and one whose marks would mean nothing within a word gets others.
 */
export function joinTexts(
  source: FormattedText,
  head: string,
  tail: string,
): { readonly text: string; readonly joint: number } {
  let [end, start] = [head.length, 0]
  let [last, first] = [source.parse(head).at(-1), source.parse(tail)[0]]
  while (last?.range.end === end && first?.range.start === start) {
    const [before, behind] = [seenOf(last), seenOf(first)]
    if (!before || !behind || head.slice(before.end, end) !== tail.slice(start, behind.start)) break
    ;[end, start] = [before.end, behind.start]
    last = 'children' in last ? last.children.at(-1) : undefined
    first = 'children' in first ? first.children[0] : undefined
  }
  if (end < head.length) return { text: head.slice(0, end) + tail.slice(start), joint: end }
  const isInWord = /[\p{L}\p{N}]$/u.test(head) !== /^[\p{L}\p{N}]/u.test(tail)
  const text = isInWord ? withStars(head, last) + withStars(tail, first) : head + tail
  return { text, joint: head.length }
}

/** The text with "*" in the place of "_" around a token. */
function withStars(text: string, token: InlineToken | undefined): string {
  if (!token || !isFormatToken(token) || !token.marker.startsWith('_')) return text
  const { range, marker } = token
  const { start, end } = contentOf(token)
  const mark = '*'.repeat(marker.length)
  return text.slice(0, range.start) + mark + text.slice(start, end) + mark + text.slice(range.end)
}
