import {
  cutText,
  type FormattedText,
  firstPlaceIn,
  lastPlaceIn,
  marksEndingAt,
  textOfEmptied,
  withoutFirstWord,
  withText,
} from '../../inline/formats/cutFormats'
import { joinTexts } from '../../inline/formats/joinTexts'
import { withPairedMarks } from '../../inline/formats/tokenRanges'
import { wordAcrossMarks, wordBeside } from '../../inline/formats/wordsAcrossMarks'
import { tokenEvents } from '../../inline/projections'
import type { InlineToken, SourceRange } from '../../inline/token'
import { isBreakTag, isImageToken } from '../../inline/token'
import type { AddedCloser } from '../../selection/types'
import { firstGraphemeLength, lastGraphemeLength } from '../../utils/grapheme'
import { commonEnd, commonStart } from '../../utils/textDiff'
import { Block } from '../base/block'
import type { Content } from '../base/content'
import { completePair, type TypedText, takeTyped } from './autoPair'
import { joinParagraph } from './blockMoves'
import { offerEmoji } from './emoji'
import type { Format } from './format'
import { takeBreakBack } from './takenBreak'

/**
 * Deletes the character before the caret. Words, lines and selections are left to the browser, which knows the system's
 * conventions; at the edge of some syntax it would delete a single character on the wrong side.
 */
export function deleteBackward(content: Format, event: KeyboardEvent): void {
  const caret = caretAlone(content)
  if (!caret || hasModifier(event)) return
  event.preventDefault()
  if (takeBreakBack(content, caret)) return
  const typed = typedBefore(content, caret)
  // What was typed into an older text, and made such a token of it, goes letter by letter.
  const isOlder = (start: number): boolean => typed !== null && start < typed.start
  const token = wholeToken(content, ({ start, end }) => end === caret && !isOlder(start))
  if (selectImage(content, event, token)) return
  // Half a mark would be left of a format that ends there. One that has just been typed goes as it came.
  const end = token || typed ? caret : lastPlaceIn(content.parse(), caret)
  const length = token?.raw.length ?? lastGraphemeLength(content.text.slice(0, end))
  deleteCharacter(content, end - length, end, 'deleteContentBackward')
}

/** Deletes the character after the caret, or joins the next paragraph to this text. */
export function deleteForward(content: Format, event: KeyboardEvent): void {
  const caret = caretAlone(content)
  if (caret === null) return
  if (caret === content.text.length) {
    event.preventDefault()
    joinNextParagraph(content)
    return
  }
  // With Shift, the key cuts.
  if (hasModifier(event) || event.shiftKey) return
  event.preventDefault()
  const token = wholeToken(content, ({ start }) => start === caret)
  if (selectImage(content, event, token)) return
  const start = token ? caret : firstPlaceIn(content.parse(), caret)
  const length = token?.raw.length ?? firstGraphemeLength(content.text.slice(start))
  deleteCharacter(content, start, start + length, 'deleteContentForward')
}

/** The picture or the line break at a place: a part of its source would be text. */
function wholeToken(content: Format, isThere: (range: SourceRange) => boolean): InlineToken | undefined {
  for (const { token } of tokenEvents(content.parse())) {
    const isWhole = isBreakTag(token) || isImageToken(token) || token.type === 'reference_image'
    if (isWhole && isThere(token.range)) return token
  }
  return undefined
}

/** The first key press selects an image; the next one, which the selection handles itself, deletes it. */
function selectImage(content: Format, event: KeyboardEvent, token: InlineToken | undefined): boolean {
  if (!token || !isImageToken(token)) return false
  event.stopPropagation()
  content.kivo.editor.selection.selectImage({ block: content, token })
  return true
}

function caretAlone(content: Format): number | null {
  const cursor = content.getCursor()
  return cursor?.isCollapsed ? cursor.start.offset : null
}

const hasModifier = ({ ctrlKey, altKey, metaKey }: KeyboardEvent): boolean => ctrlKey || altKey || metaKey

function deleteCharacter(content: Format, start: number, end: number, inputType: string): void {
  const { text: before } = content
  const tokens = content.parse()
  content.kivo.editor.history.markInputBoundary(inputType, null)
  const closers = content.kivo.editor.closers.of(content)
  const isBeforeCloser = closers.some(({ close }) => close.start === end)
  const typed = typedBefore(content, end)
  // Without what was typed last, the text is what it was before: the marks around it were there.
  const isAlone = typed !== null && typed.start <= start
  const range = isBeforeCloser || isAlone ? { start, end } : content.rangeToCut({ start, end })
  // With the key that deletes forwards, the blank behind the word comes next. Behind a star it would begin a list.
  const line = before.slice(before.lastIndexOf('\n', start - 1) + 1, start)
  const takesBlank = inputType === 'deleteContentBackward' || /^ *\*$/.test(line)
  const begun = isAlone
    ? null
    : ((takesBlank ? withoutFirstWord(content, range) : null) ??
      (isBeforeCloser ? null : joinedAround(content, range)))
  const left =
    begun ??
    completePair(
      { text: before, tokens, closers },
      without(before, range),
      { inputType, data: null },
      content.kivo.options,
    )
  if (begun || range.end > end) rememberPlace(content, before, { start, end }, left)
  takeInput(content, { ...left, end: left.start })
  content.setCursor(left.start, left.start, true)
  offerEmoji(content)
}

/** Where the marks of two formats would run together, the formats become one. Null anywhere else. */
function joinedAround(
  content: Format,
  { start, end }: SourceRange,
): Pick<TypedText, 'text' | 'start'> | null {
  const { text: before } = content
  if (before[start - 1] !== before[end] || /^[\p{L}\p{N}\s]?$/u.test(before[end] ?? '')) return null
  const [head, tail] = [before.slice(0, start), before.slice(end)]
  const { text, joint } = joinTexts(content, head, tail)
  return joint < head.length ? { text, start: joint } : null
}

const without = (text: string, { start, end }: SourceRange): TypedText => ({
  text: text.slice(0, start) + text.slice(end),
  start,
  end: start,
})

/** What stood around the place where the author is typing when that began. */
const typingPlaces = new WeakMap<Content, { readonly head: string; readonly tail: string }>()

/** Follows a letter that was typed at a place of `before`, whose added closers may stand between that and the old text. */
export function followTyping(
  content: Content,
  before: string,
  place: number,
  closers: readonly AddedCloser[],
): void {
  const last = typingPlaces.get(content)
  const [head, tail] = [before.slice(0, place), before.slice(place)]
  const isAdded = (_: string, index: number): boolean =>
    closers.some(({ close }) => close.start <= place + index && place + index < close.end)
  const goesOn =
    last &&
    last.head.length <= head.length &&
    last.tail.length <= tail.length &&
    // Searching a long text for its start takes much longer.
    commonStart(head, last.head, last.head.length) === last.head.length &&
    commonEnd(tail, last.tail, last.tail.length) === last.tail.length &&
    tail
      .slice(0, tail.length - last.tail.length)
      .split('')
      .every(isAdded)
  if (!goesOn) typingPlaces.set(content, { head, tail })
}

/** What stood in a text from `start` on is the text of another block now. */
export function moveTyping(content: Content, from: Content, start: number): void {
  const place = typingPlaces.get(from)
  if (place && place.head.length >= start)
    typingPlaces.set(content, { ...place, head: place.head.slice(start) })
}

/** What the author has typed up to a place since the caret came there; null when that is nothing, or ends elsewhere. */
export function typedBefore(content: Content, end: number): SourceRange | null {
  const place = typingPlaces.get(content)
  const { text } = content
  const start = place?.head.length ?? end
  const isThere = start < end && place?.head === text.slice(0, start) && place.tail === text.slice(end)
  return isThere ? { start, end } : null
}

/**
 * Makes what an input has left of a text the text of its block. A format that ends with a blank now waits for its next word: if
 * none comes, its marks go before the blank, which would undo them, like those that the engine has added.
 */
export function takeInput(content: Content, input: TypedText): void {
  const waiting = closerBehindBlank(content, input)
  takeTyped(content, input)
  const { closers } = content.kivo.editor
  if (waiting && !closers.of(content).some(({ close }) => close.end > input.start))
    closers.add(content, waiting)
}

function closerBehindBlank(content: Content, { text, start: caret }: TypedText): AddedCloser | null {
  if (!/\s/.test(text.charAt(caret - 1))) return null
  const { text: before } = content
  const growth = text.length - before.length
  const place = caret - growth
  const marks = marksEndingAt(content.syntaxOf(before) ?? [], place)
  const typed = typedBefore(content, place)
  // Marks that have just been typed may be meant as text.
  if (!marks || (typed && typed.start <= marks.open.start)) return null
  const { open, close } = marks
  // Beside another mark of its kind, it may be a part of a longer one that the author is still writing.
  const isPart = before[open.start - 1] === before[open.start] || before[close.end] === before[close.end - 1]
  if (isPart) return null
  const isLeft = text.slice(open.end, caret).trim() && text.startsWith(before.slice(0, open.end))
  // Both marks belong to the text between them, like those of a command.
  return isLeft && text.endsWith(before.slice(close.start))
    ? { open, close: { start: caret, end: close.end + growth }, isOfCommand: true }
    : null
}

/** Texts in which a format has just lost its last letter, with its marks, or its first word, with its place. */
const placesInFormats = new WeakMap<Content, TypedText & { readonly head: string; readonly tail: string }>()

function rememberPlace(
  content: Content,
  before: string,
  { start, end }: SourceRange,
  left: Pick<TypedText, 'text' | 'start'>,
): void {
  placesInFormats.set(content, {
    text: left.text,
    start: left.start,
    end: left.start,
    head: before.slice(0, start),
    tail: before.slice(end),
  })
}

/** A letter typed in the place of what a format has just lost has that format; null for any other input. */
export function refillFormat(
  content: Content,
  { data }: InputEvent | CompositionEvent,
  shown: TypedText,
): TypedText | null {
  const place = placesInFormats.get(content)
  placesInFormats.delete(content)
  if (
    !data ||
    !/^[\p{L}\p{N}]/u.test(data) ||
    place?.text !== content.text ||
    shown.end !== place.end + data.length
  )
    return null
  const head = place.head + data
  return { text: head + place.tail, start: head.length, end: head.length }
}

/** What the page should have left of a text after it deleted a part of it: it knows nothing of marks. */
export function withoutLostMarks(content: Format, shown: TypedText, inputType: string): TypedText {
  const { text } = content
  const tokens = content.parse()
  const deleted = deletedRange(text, shown)
  if (!deleted) return shown
  const isBackward = inputType === 'deleteWordBackward'
  const isWord = isBackward || inputType === 'deleteWordForward'
  const begun = isWord
    ? content.kivo.editor.closers.begunAt(content, isBackward ? deleted.end : deleted.start)
    : null
  if (begun) {
    // Marks that a command has just written there are no word.
    const source = withText(content, text.slice(0, begun.start) + text.slice(begun.end))
    const left = withoutRange(
      content,
      wordBeside(source.text, source.parse(), begun.start, isBackward),
      source,
    )
    return { ...left, end: left.start }
  }
  const word = isWord ? wordAcrossMarks(text, tokens, deleted, isBackward) : null
  const left = withoutRange(content, word ?? deleted)
  return left.text === shown.text ? shown : { ...left, end: left.start }
}

/** The text without a part of it. A letter that is typed there next has the format that has lost its text, or its first word. */
export function withoutRange(
  content: Format,
  range: SourceRange,
  source: FormattedText = content,
): { readonly text: string; readonly start: number } {
  const { text } = source
  const tokens = source.parse()
  const left = cutText(source, range)
  const emptied = textOfEmptied(tokens, range)
  if (emptied) rememberPlace(content, text, emptied, left)
  else if (withoutFirstWord(source, range)) rememberPlace(content, text, withPairedMarks(tokens, range), left)
  return left
}

/** Where the deleted text stood: between equal letters only the caret tells. Null when the page did more than delete. */
function deletedRange(text: string, shown: TypedText): SourceRange | null {
  const { length } = shown.text
  const last = commonStart(text, shown.text, length)
  const first = length - commonEnd(text, shown.text, length)
  if (first > last) return null
  const start = Math.max(first, Math.min(shown.start, last))
  return { start, end: start + text.length - length }
}

function joinNextParagraph(content: Format): void {
  const next = content.nextContentInContext()
  if (next?.blockName !== 'paragraph.content' || !(next.parent instanceof Block)) return
  content.kivo.editor.history.cutoff()
  joinParagraph(content, next.parent)
}
