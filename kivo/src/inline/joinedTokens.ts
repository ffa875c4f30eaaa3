import { countBefore } from '@quirelle/primitives'
import { markCharacters } from '../config/inlineFormats'
import { commonEnd, commonStart } from '../utils/textDiff'
import { beginsLikeDefinition, isOpen } from './openTokens'
import { type InlineToken, isFormatToken } from './token'
import { moveTokens } from './typedInTokens'

/** A text with its tokens. */
export interface ReadText {
  readonly text: string
  readonly tokens: InlineToken[]
}

/** No heading, definition or the like starts so. */
const PLAIN_START = /^ ?\*{0,2}(?:[\p{L}\d]|\[[^[\]\\]*\]\()/u
/** What is text because it has found no end, and may find one in what comes behind it. */
const OPENER = new RegExp(`[\\\\\`<[{$^${markCharacters()}]`)

/**
 * The tokens of a text that starts as `head` does and ends as `tail` does, as after a long one was split or two were joined:
 * only what stands between is read. The parts meet behind a format and before a blank, with nothing left open, so that each
 * means by itself what it means in the text. Null when that is not sure. Otherwise the tokens that the text shares with the
 * other two are theirs no longer: `tail` keeps those before them.
 */
export function joinedTokens(
  text: string,
  head: ReadText,
  tail: ReadText,
  read: (part: string) => InlineToken[],
): InlineToken[] | null {
  const kept = countAtStart(head, text)
  const start = head.tokens[kept - 1]?.range.end ?? 0
  const left = countBeforeEnd(tail, text, text.length - start)
  const distance = text.length - tail.text.length
  const end = (tail.tokens[left]?.range.start ?? tail.text.length) + distance
  const isSure =
    end - start < text.length / 2 &&
    PLAIN_START.test(text) &&
    tail.tokens[0]?.type !== 'header' &&
    !(left > 0 && beginsLikeDefinition(tail.text)) &&
    !isOpen(head.tokens, OPENER, kept) &&
    !isOpen(tail.tokens, OPENER, left)
  if (!isSure) return null

  const between = read(text.slice(start, end))
  const lastBetween = between.at(-1)
  const isLastPart = left >= tail.tokens.length
  if (!isLastPart && (isOpen(between, OPENER) || (lastBetween && !isFormatToken(lastBetween)))) return null
  const { tokens } = head
  tokens.length = kept
  const behind = tail.tokens.splice(left)
  moveTokens(between, 0, start)
  moveTokens(behind, 0, distance)
  return tokens.concat(between, behind)
}

/** How many tokens a text has up to the last place where it can be parted, as far as another one starts in the same way. */
function countAtStart({ text, tokens }: ReadText, other: string): number {
  const common = commonStart(text, other, Math.min(text.length, other.length))
  let count = countBefore(tokens, ({ range }) => range.end < common)
  while (count > 0 && !endsPart(text, tokens[count - 1])) count--
  return count
}

/** How many it has up to the first such place, as far as the other one ends in the same way, in `room` characters at most. */
function countBeforeEnd({ text, tokens }: ReadText, other: string, room: number): number {
  const common = text.length - commonEnd(text, other, Math.min(text.length, room))
  let count = countBefore(tokens, ({ range }) => range.start < common) + 1
  while (count < tokens.length && !endsPart(text, tokens[count - 1])) count++
  return count
}

const endsPart = (text: string, token: InlineToken | undefined): boolean =>
  token !== undefined && isFormatToken(token) && text[token.range.end] === ' '
