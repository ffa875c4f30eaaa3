import { segmentAt } from '../../utils/words'
import { tokenEvents } from '../projections'
import type { InlineToken, SourceRange } from '../token'
import { contentOf, isElement, seenOf } from './tokenRanges'

/** Takes no room, and belongs to the word or the blank before it. */
const JOINER = '\u2060'
const OBJECT = '\ufffc'

/** Syntax that is seen as one thing. */
const OBJECTS: ReadonlySet<InlineToken['type']> = new Set([
  'emoji',
  'footnote_identifier',
  'html_escape',
  'image',
  'inline_math',
  'reference_image',
])

/**
 * What a key deletes that is meant for the word before the caret, or for the one behind it. The browser takes
 * marks for punctuation and stops at them. Null where it has met none: it knows the system's conventions.
 */
export function wordAcrossMarks(
  text: string,
  tokens: readonly InlineToken[],
  deleted: SourceRange,
  isBackward: boolean,
): SourceRange | null {
  const { start, end } = deleted
  const seen = asSeen(text, tokens, isBackward ? end : start)
  return seen.slice(start, end) === text.slice(start, end)
    ? null
    : wordIn(seen, isBackward ? end : start, isBackward)
}

/** The word before a caret, or the one behind it. */
export const wordBeside = (
  text: string,
  tokens: readonly InlineToken[],
  caret: number,
  isBackward: boolean,
): SourceRange => wordIn(asSeen(text, tokens, caret), caret, isBackward)

const wordIn = (seen: string, caret: number, isBackward: boolean): SourceRange =>
  isBackward ? { start: startOfWord(seen, caret), end: caret } : { start: caret, end: endOfWord(seen, caret) }

/**
 * Where a key leads that goes on by a word, in the format of that word; null where the browser meets no marks
 * on its way.
 */
export function nextWord(
  text: string,
  tokens: readonly InlineToken[],
  caret: number,
  isBackward: boolean,
): number | null {
  const seen = asSeen(text, tokens, caret)
  let place = isBackward ? startOfWord(seen, caret) : endOfWord(seen, caret)
  // Behind the last word, the browser would stop within the marks that end its format.
  if (!isBackward && place === caret && new RegExp(`^${JOINER}+$`).test(seen.slice(caret)))
    place = seen.length
  for (const { token, exiting } of isBackward ? [] : tokenEvents(tokens)) {
    const inside = exiting || OBJECTS.has(token.type) || token.type === 'backlash' ? null : seenOf(token)
    if (inside && token.range.end === place && inside.end > caret) place = inside.end
  }
  const reached = pastSigns(text, place, isBackward)
  const [start, end] = isBackward ? [reached, caret] : [caret, reached]
  if (seen.slice(start, end) === text.slice(start, end)) return null
  // The marks behind a word that begin the next one's format are not part of it.
  for (const { token, exiting } of isBackward ? [] : tokenEvents(tokens)) {
    const inside = exiting && token.range.start > caret ? seenOf(token) : null
    if (inside && token.type !== 'backlash' && inside.start === place) place = token.range.start
  }
  return place
}

/** Where the browser's way to a place ends: from a sign it goes on over all that follow, and takes marks for such. */
function pastSigns(text: string, place: number, isBackward: boolean): number {
  const step = isBackward ? -1 : 1
  const isSignNext = (offset: number): boolean =>
    /[^\p{L}\p{M}\p{N}\s]/u.test(text.charAt(isBackward ? offset - 1 : offset))
  if (!isSignNext(place - step)) return place
  let end = place
  while (isSignNext(end)) end += step
  return end
}

/** The text with joiners in the place of its marks, so that every offset stays. A mark that the caret stands in is text. */
function asSeen(text: string, tokens: readonly InlineToken[], caret: number): string {
  let seen = ''
  const hide = (start: number, end: number, sign = JOINER): void => {
    if (start < end && (caret <= start || caret >= end))
      seen += text.slice(seen.length, start) + sign + JOINER.repeat(end - start - 1)
  }
  for (const { token, exiting } of tokenEvents(tokens)) {
    const { type, range } = token
    const inside = seenOf(token) ?? emptyAt(token, caret)
    if (type === 'backlash') {
      if (!exiting) hide(range.start, range.end + 1, text[range.end])
    } else if (OBJECTS.has(type) || ('children' in token && !inside)) {
      if (!exiting) hide(range.start, range.end, OBJECT)
    } else if (inside) {
      if (exiting) hide(inside.end, range.end)
      else hide(range.start, inside.start)
    }
  }
  return seen + text.slice(seen.length)
}

/** The place between the tags of an element that holds nothing but the caret. */
function emptyAt(token: InlineToken, caret: number): SourceRange | null {
  if (!isElement(token)) return null
  const content = contentOf(token)
  return content.start === caret && content.end === caret ? content : null
}

/** Blanks between the caret and the word go along; a line break is a word of its own, and so is a run of punctuation. */
function startOfWord(seen: string, caret: number): number {
  let end = caret
  while (/[^\S\n]|\u2060/.test(seen.charAt(end - 1))) end -= 1
  if (end === 0) return caret
  const head = seen.slice(0, end)
  const run = /(?:\n|(?=[^\P{P}_])(?<![^\P{P}_]\u2060*)(?:[^\P{P}_]\u2060*)+)$/u.exec(head)
  return run?.index ?? segmentAt(seen, head.length - 1)?.index ?? caret
}

function endOfWord(seen: string, caret: number): number {
  const tail = seen.slice(caret).replace(/^(?:[^\S\n]|\u2060)+/, '')
  if (!tail) return caret
  const start = seen.length - tail.length
  const run = /^(?:\n|(?:[^\P{P}_]\u2060*)+)/u.exec(tail)?.[0]
  if (run) return start + run.length
  const word = segmentAt(seen, start)
  return word ? word.index + word.segment.length : start
}
