import { type EditedText, edited, type TextChange } from '../../utils/textChange'
import { codePointAfter, codePointBefore } from '../characters'
import { type InlineToken, isFormatToken, type SourceRange } from '../token'
import type { FormattedText } from './cutFormats'
import { markersOf, seenOf } from './tokenRanges'

/** A place at which a text meets another one, with the syntax that ends or begins there. */
interface Edge {
  readonly text: string
  readonly place: number
  readonly token: InlineToken | undefined
}

/** Where one text ends and the next begins when they meet, and the marks of both that "*" has to replace. */
interface Joint {
  readonly end: number
  readonly start: number
  readonly starred: readonly [SourceRange[], SourceRange[]]
}

/**
 * Formats of a kind that meet become one, as their marks would run together; and one whose marks would mean nothing within
 * a word gets others.
 */
export function jointOf(head: Edge, tail: Edge): Joint {
  let [end, start] = [head.place, tail.place]
  let [last, first] = [head.token, tail.token]
  while (last?.range.end === end && first?.range.start === start) {
    const [before, behind] = [seenOf(last), seenOf(first)]
    if (!before || !behind || head.text.slice(before.end, end) !== tail.text.slice(start, behind.start)) break
    ;[end, start] = [before.end, behind.start]
    last = 'children' in last ? last.children.at(-1) : undefined
    first = 'children' in first ? first.children[0] : undefined
  }
  const isInWord = isWord(codePointBefore(head.text, end)) !== isWord(codePointAfter(tail.text, start))
  const isAsTheyWere = end === head.place
  return {
    end,
    start,
    starred: isInWord && isAsTheyWere ? [underscoresOf(last), underscoresOf(first)] : [[], []],
  }
}

const isWord = (character: string): boolean => /[\p{L}\p{N}]/u.test(character)

/** The marks around a token that are written with "_". */
function underscoresOf(token: InlineToken | undefined): SourceRange[] {
  return token && isFormatToken(token) && token.marker.startsWith('_') ? [...markersOf(token)] : []
}

/** Two texts as one, with the caret where they meet, and what has become of them as they stood side by side. */
export function joinTexts(source: FormattedText, head: string, tail: string): EditedText {
  const { end, start, starred } = jointOf(
    { text: head, place: head.length, token: source.parse(head).at(-1) },
    { text: tail, place: 0, token: source.parse(tail)[0] },
  )
  const { length } = head
  const stars = (marks: readonly SourceRange[], by = 0): readonly TextChange[] =>
    marks.map((mark) => ({
      start: mark.start + by,
      end: mark.end + by,
      insert: '*'.repeat(mark.end - mark.start),
    }))
  const joined = { start: end, end: length + start, insert: '' }
  return edited({ text: head + tail }, [...stars(starred[0]), joined, ...stars(starred[1], length)], end)
}
