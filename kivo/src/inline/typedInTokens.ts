import { countBefore } from '@quirelle/primitives'
import { commonEnd, commonStart } from '../utils/textDiff'
import { trimmedEnd } from './characters'
import { beginsLikeDefinition, isClosedTag, isOpen } from './openTokens'
import { type InlineToken, isFormatToken, type LinkToken, type SourceRange, type TextToken } from './token'

/** What stands in the place of `range` in a changed text, up to `end`. */
interface Change {
  readonly before: string
  readonly text: string
  readonly range: SourceRange
  readonly end: number
}

/** Characters that mean nothing by themselves: beyond ASCII, there is no mark. */
const PLAIN = /^[A-Za-z\d,. \u{80}-\u{d7ff}\u{e000}-\u{10ffff}]*$/u
/** With marks of formats, for which only the characters right beside them count. */
const PLAIN_WORD = /^[\w,.;!?'"()*-]*$/
/** Whether one opens something can be decided by any word behind it, as long as it stands in a text. */
const OPENER = /[[<{]/
/** A word up to a character before which any other word would do: it begins a link or a tag, or ends the text of a link. */
const WORD = /^[!-~]*?(?=[[\]<]|[^!-~]|$)/
/** The tokens that begin so. */
const INDIFFERENT: ReadonlySet<InlineToken['type'] | undefined> = new Set(['link', 'html_tag'])
/** A format that is read in the same way behind any character, unless its marks can end one that has begun before. */
const STARRED = /^(\*{1,2})[a-z\d](?:[^*]*[a-z\d])?\1$/i
/** In a link, only formats end with its text: one of these may go on behind it. */
const LEAVING = /[^\s\w,.;!?'"()*-]/
/** What a link's text may begin with so that one word more or less makes a footnote's mark of it, or a change. */
const OTHER_THAN_LINK = /^[\^+-]/
/** A bare address goes on to the next blank. */
const ADDRESSES = ['www.', '://']
/** A longer word is not looked at. */
const LONGEST_WORD = 100

/**
 * The tokens of a text that was typed in, when what was typed surely means nothing but itself; else null, and the text has
 * to be read anew. In a text of 1 MB that takes a tenth of a second. `tokens` are those of `before`: they are changed, not
 * copied, and belong to the new text from now on.
 */
export function typedInTokens(
  tokens: InlineToken[],
  before: string,
  text: string,
  read: (part: string) => InlineToken[],
): InlineToken[] | null {
  const shorter = Math.min(before.length, text.length)
  const start = commonStart(before, text, shorter)
  const kept = commonEnd(before, text, shorter - start)
  const change = {
    before,
    text,
    range: { start, end: before.length - kept },
    end: text.length - kept,
  }
  if (!isPlain(change) || tokens[0]?.type === 'header' || beginsLikeDefinition(text)) return null
  const isSure = !OPENER.test(text.slice(0, start)) || isClosedUpTo(tokens, indexAt(tokens, change))
  const hasNoStars = (): boolean => !isOpen(tokens, /\*/, indexAt(tokens, change) + 1)
  return isSure ? (changeIn(tokens, change, hasNoStars) ?? linkReadAgain(tokens, change, read)) : null
}

/** So many tokens of a text are known to leave nothing open. While the user types, only those beside the caret are to be read. */
const closed = new WeakMap<readonly InlineToken[], number>()

/** Whether nothing that begins in the tokens up to one can end behind it. That one is about to change. */
function isClosedUpTo(tokens: readonly InlineToken[], index: number): boolean {
  const known = Math.min(closed.get(tokens) ?? 0, index)
  if (isOpen(tokens, OPENER, index + 1, known)) return false
  closed.set(tokens, index)
  return true
}

/** Whether the change makes words of other words. Names, addresses and the like consist of ASCII characters. */
function isPlain({ before, text, range: { start, end }, end: newEnd }: Change): boolean {
  const [head, tail] = [text.slice(0, start), text.slice(newEnd)]
  const [wordStart = ''] = /(?<![!-~])[!-~]*$/.exec(head.slice(-LONGEST_WORD)) ?? []
  const [wordEnd = ''] = WORD.exec(tail.slice(0, LONGEST_WORD)) ?? []
  const [removed, added] = [before.slice(start, end), text.slice(start, newEnd)]
  return (
    PLAIN.test(removed) &&
    PLAIN.test(added) &&
    PLAIN_WORD.test(wordStart) &&
    PLAIN_WORD.test(wordEnd) &&
    wordStart.length + wordEnd.length < LONGEST_WORD &&
    ![removed, added].some((part) => (wordStart + part + wordEnd).includes('www.')) &&
    // The mark behind such a colon may close a label.
    !tail.startsWith('：*') &&
    !(/\s/.test(removed + added) && endsScript(tail)) &&
    // How many blanks stand before a line break decides what it is.
    !/^[ \t]+\n/.test(tail) &&
    /\S/.test(head) &&
    !ADDRESSES.some((sign) => head.includes(sign) && !/\s/.test(head.slice(head.lastIndexOf(sign))))
  )
}

/** Whether the first word of a text may be the end of a superscript or subscript, which holds no blanks. */
const endsScript = (text: string): boolean => /^[\^~\\]/.test(/[\s^~\\]/.exec(text)?.[0] ?? '')

const indexAt = (tokens: readonly InlineToken[], { range }: Change): number =>
  countBefore(tokens, (token) => token.range.end < range.end)

/** Null when the change is not within one text, or beside a mark that it bears on. `isClosed` tells whether no format is open. */
function changeIn(
  tokens: InlineToken[],
  change: Change,
  isClosed: () => boolean = () => false,
): InlineToken[] | null {
  const { text, range, end } = change
  const index = indexAt(tokens, change)
  const token = tokens[index]
  if (!token || token.range.start > range.start) return null
  const distance = end - range.end
  const changed = { start: token.range.start, end: token.range.end + distance }
  const raw = text.slice(changed.start, changed.end)
  let typed: InlineToken
  if (token.type === 'text') {
    const next = tokens[index + 1]
    const isBeforeAny =
      token.range.end === range.end &&
      (INDIFFERENT.has(next?.type) ||
        (STARRED.test(next?.raw ?? '') && tokens[index + 2]?.raw[0] !== '*' && isClosed()))
    if (!isAmidText(token, isBeforeAny, change)) return null
    const content = changed.end === text.length ? raw.slice(0, trimmedEnd(raw)) : raw
    typed = { ...token, raw, range: changed, content }
  } else {
    if (token.type !== 'link' && !isFormatToken(token) && !isClosedTag(token)) return null
    if (token.type === 'link' && !isSurelyLink(token)) return null
    const children = changeIn(token.children, change)
    if (!children) return null
    typed = { ...token, raw, range: changed, children }
    if (typed.type === 'link') typed.anchor = raw.slice(1, 1 + typed.anchor.length + distance)
    if (isClosedTag(typed)) typed.content = raw.slice(typed.openTag.length, -typed.closeTag.length)
  }
  moveTokens(tokens, index + 1, distance)
  tokens[index] = typed
  return tokens
}

const isSurelyLink = ({ anchor }: LinkToken): boolean => !OTHER_THAN_LINK.test(anchor)

/** For a change to the marks in a link, which bear on nothing outside of it. */
function linkReadAgain(
  tokens: InlineToken[],
  change: Change,
  read: (part: string) => InlineToken[],
): InlineToken[] | null {
  const { text, range, end } = change
  const index = indexAt(tokens, change)
  const link = tokens[index]
  if (link?.type !== 'link' || !isSurelyLink(link)) return null
  if (link.range.start >= range.start || range.end >= link.range.end) return null
  const distance = end - range.end
  const again = read(text.slice(link.range.start, link.range.end + distance))
  const [token] = again
  if (again.length !== 1 || token?.type !== 'link' || isOpen(token.children, LEAVING)) return null
  moveTokens(again, 0, link.range.start)
  moveTokens(tokens, index + 1, distance)
  tokens[index] = token
  return tokens
}

/** Whether the characters beside the change see the same kind of character there as before. */
function isAmidText(
  { range: whole }: TextToken,
  isBeforeAny: boolean,
  { before, text, range, end }: Change,
): boolean {
  const hasSame = (place: number, newPlace: number): boolean =>
    /^(?:[a-z\d]{2}| {2})$/i.test(before.charAt(place) + text.charAt(newPlace))
  const isPlainAt = (place: number): boolean =>
    whole.start <= place && place < whole.end && PLAIN.test(before.charAt(place))
  return (
    (isPlainAt(range.start - 1) || hasSame(range.start, range.start)) &&
    (isPlainAt(range.end) || range.end === before.length || isBeforeAny || hasSame(range.end - 1, end - 1))
  )
}

/** Moves the tokens from one on, with all that they hold. */
export function moveTokens(tokens: readonly InlineToken[], first: number, distance: number): void {
  const waiting: InlineToken[] = []
  for (let index = first; index < tokens.length; index++)
    for (let token = tokens[index]; token; token = waiting.pop()) {
      token.range.start += distance
      token.range.end += distance
      if (token.type === 'inline_code') {
        token.contentRange.start += distance
        token.contentRange.end += distance
      }
      if ('children' in token) for (const child of token.children) waiting.push(child)
    }
}
