import { type EditedText, edited, type TextChange } from '../../utils/textChange'
import { codePointAfter, codePointBefore } from '../characters'
import { tokenEvents } from '../projections'
import { type InlineToken, isFormatToken, type SourceRange } from '../token'
import type { FormattedText } from './cutFormats'
import { contentOf, markersOf, seenOf } from './tokenRanges'

/** A place at which a text meets another one, with the syntax that ends or begins there. */
interface Edge {
  readonly text: string
  readonly place: number
  readonly token: InlineToken | undefined
}

/** Where one text ends and the next begins when they meet, what comes between, and the marks of both that "*" has to replace. */
interface Joint {
  readonly end: number
  readonly start: number
  readonly between: string
  readonly starred: readonly [SourceRange[], SourceRange[]]
}

/**
 * Formats of a kind that meet become one, as their marks would run together; and one whose marks would mean nothing within
 * a word gets others. Two formulas or pieces of code would say something else as one: a `separator` keeps them apart. Those that
 * a format has parted need none when it is taken away.
 */
export function jointOf(head: Edge, tail: Edge, separator = ''): Joint {
  let [end, start] = [head.place, tail.place]
  let [last, first] = [head.token, tail.token]
  while (last?.range.end === end && first?.range.start === start) {
    if (separator && last.type === first.type && /^inline_(?:code|math)$/.test(last.type))
      return { end, start, between: separator, starred: [[], []] }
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
    between: '',
    starred: isInWord && isAsTheyWere ? [underscoresOf(last), underscoresOf(first)] : [[], []],
  }
}

/** Signs that belong to the words beside them, and are no marks of a format, a link or the like. */
const AT_START = /^(?:(?![*_~=`$<>[\]\\&])[\p{P}\p{S}])+\s*/u
const AT_END = /\s*(?:(?![*_~=`$<>[\]\\&])[\p{P}\p{S}])+$/u
/** The end of a sentence has lost its words: a letter is likely to come right before it. */
const LEFT_ALONE = /^[,.;:!?)](?:\s+|$)/

const isWord = (character: string): boolean => /[\p{L}\p{N}]/u.test(character)

/** The marks around a token that are written with "_". */
function underscoresOf(token: InlineToken | undefined): SourceRange[] {
  return token && isFormatToken(token) && token.marker.startsWith('_') ? [...markersOf(token)] : []
}

/** What keeps the emphasis beside a place when a letter is typed there. */
export function starsBeside(tokens: readonly InlineToken[], place: number, typed: string): TextChange[] {
  const beside = tokens.filter(({ range }) => range.start === place || range.end === place)
  return isWord(typed) ? beside.flatMap((token) => withStars(underscoresOf(token))) : []
}

const withStars = (marks: readonly SourceRange[], by = 0): TextChange[] =>
  marks.map(({ start, end }) => ({ start: start + by, end: end + by, insert: '*'.repeat(end - start) }))

/**
 * Right beside a word, marks with a comma or the like between them and their own text mean nothing: `sign` goes outside. Null where
 * nothing has to.
 */
function withoutSign(text: string, token: InlineToken | undefined, sign: RegExp): TextChange | null {
  const isBefore = sign !== AT_END
  let [inner, marks] = [token, 0]
  for (; inner && isFormatToken(inner); inner = isBefore ? inner.children[0] : inner.children.at(-1))
    marks += contentOf(inner).start - inner.range.start
  const [comma = ''] = sign.exec(inner?.type === 'text' ? inner.raw : '') ?? []
  if (!token || !comma || marks === 0) return null
  const { start, end } = token.range
  if (end - start === comma.length + 2 * marks) return { start, end, insert: comma }
  return isBefore
    ? { start, end: start + marks + comma.length, insert: comma + text.slice(start, start + marks) }
    : { start: end - marks - comma.length, end, insert: text.slice(end - marks, end) + comma }
}

/** Behind an exclamation mark, a link would be an image. */
const meetInImage = (source: FormattedText, head: string, tail: string): boolean =>
  head.endsWith('!') &&
  tail.startsWith('[') &&
  [...tokenEvents(source.parse(head + tail))].some(
    ({ token: { type, range } }) =>
      (type === 'image' || type === 'reference_image') && range.start === head.length - 1,
  )

/** Two texts as one where such a comma would be at its edge or a link become an image, with the caret where they meet. */
export function joinAtComma(source: FormattedText, head: string, tail: string): EditedText | null {
  const { length } = head
  const text = head + tail
  if (meetInImage(source, head, tail))
    return edited({ text }, [{ start: length - 1, end: length - 1, insert: '\\' }], length + 1)
  // Another format may end or begin between the two.
  const above = head.replace(/[*_~=]+$/, '')
  const below = tail.replace(/^[*_~=]+/, '')
  const sign = isWord(codePointBefore(above, above.length)) ? AT_START : LEFT_ALONE
  const behind = withoutSign(tail, source.parse(tail)[0], sign)
  if (behind) return edited({ text }, [{ ...behind, start: length, end: length + behind.end }], length)
  const before = isWord(codePointAfter(below, 0)) && withoutSign(head, source.parse(head).at(-1), AT_END)
  return before ? edited({ text }, [before], before.start + before.insert.length) : null
}

/** Two texts as one, with the caret where they meet, and what has become of them as they stood side by side. */
export function joinTexts(source: FormattedText, head: string, tail: string): EditedText {
  const atComma = joinAtComma(source, head, tail)
  if (atComma) return atComma
  const { end, start, between, starred } = jointOf(
    { text: head, place: head.length, token: source.parse(head).at(-1) },
    { text: tail, place: 0, token: source.parse(tail)[0] },
    ' ',
  )
  const { length } = head
  const joined = { start: end, end: length + start, insert: between }
  return edited(
    { text: head + tail },
    [...withStars(starred[0]), joined, ...withStars(starred[1], length)],
    end,
  )
}
