import {
  cutText,
  formatsAround,
  placeAcrossMarks,
  textOfEmptied,
  withoutFirstWord,
  withText,
} from '../../inline/formats/cutFormats'
import { joinAtComma, joinTexts } from '../../inline/formats/joinTexts'
import { withPairedMarks } from '../../inline/formats/tokenRanges'
import { wordAcrossMarks, wordBeside } from '../../inline/formats/wordsAcrossMarks'
import { tokenEvents } from '../../inline/projections'
import type { InlineToken, SourceRange } from '../../inline/token'
import { isBreakTag, isImageToken } from '../../inline/token'
import { firstGraphemeLength, lastSignLength } from '../../utils/grapheme'
import { isBlank } from '../../utils/markdown/blanks'
import { lineBounds } from '../../utils/range'
import { changedText, type EditedText, edited, type TextChange } from '../../utils/textChange'
import { Block } from '../base/block'
import { withOwnNumber } from '../commonMark/ownNumber'
import type { Format } from '../content/formattedText'
import { offerEmoji } from '../formatting/emoji'
import { rememberPlace, takeInput, withoutBlankInFormat } from '../formatting/typedFormats'
import { completeTyping } from '../writing/autoPair'
import { caretIn, takeBreakBack } from '../writing/takenBack'
import { closersIn, isJustTyped, takeMarkBack, typedBefore } from '../writing/writing'
import { joinParagraph } from './joinParagraph'

/**
 * Deletes the character before the caret. Words, lines and selections are left to the browser, which knows the system's
 * conventions; at the edge of some syntax it would delete a single character on the wrong side.
 */
export function deleteBackward(content: Format, event: KeyboardEvent): void {
  const caret = caretIn(content)
  if (!caret || hasModifier(event)) return
  event.preventDefault()
  if (takeBreakBack(content, caret) || takeMarkBack(content, caret)) return
  const typed = typedBefore(content, caret)
  // What was typed into an older text, and made such a token of it, goes letter by letter.
  const isOlder = (start: number): boolean => typed !== null && start < typed.start
  const token = wholeToken(content, ({ start, end }) => end === caret && !isOlder(start))
  if (selectImage(content, event, token)) return
  // A mark that has just been typed goes as it came.
  const end = token || isJustTyped(content, caret) ? caret : placeAcrossMarks(content.parse(), caret, true)
  const length = token?.raw.length ?? lastSignLength(content.text.slice(0, end))
  deleteCharacter(content, end - length, end, 'deleteContentBackward')
}

/** Deletes the character after the caret, or joins the next paragraph to this text. */
export function deleteForward(content: Format, event: KeyboardEvent): void {
  const caret = caretIn(content)
  if (caret === undefined) return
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
  const start = token ? caret : placeAcrossMarks(content.parse(), caret, false)
  const length = token?.raw.length ?? firstGraphemeLength(content.text.slice(start))
  deleteCharacter(content, start, start + length, 'deleteContentForward')
}

/**
 * The picture or the line break at a place: a part of its source would be text. A break that two blanks mark is its line feed. Beside
 * an empty line, the blanks that set lines in go with their break.
 */
function wholeToken(content: Format, isThere: (range: SourceRange) => boolean): InlineToken | undefined {
  const isInEmptyLine = isBlank(content.text.slice(...lineBounds(content.text, caretIn(content) ?? 0)))
  for (const { token } of tokenEvents(content.parse())) {
    const isBreak =
      isBreakTag(token) ||
      (token.type === 'hard_line_break' && token.marker === '\\') ||
      (token.type === 'soft_line_break' && isInEmptyLine)
    const isWhole = isBreak || isImageToken(token) || token.type === 'reference_image'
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

const hasModifier = ({ ctrlKey, altKey, metaKey }: KeyboardEvent): boolean => ctrlKey || altKey || metaKey

function deleteCharacter(content: Format, start: number, end: number, inputType: string): void {
  content.kivo.editor.history.markInputBoundary(inputType, null)
  const closers = closersIn(content)
  const isBeforeCloser = closers.some(({ close }) => close.start === end)
  const pair = closers.find(({ open, close }) => open?.start === start && close.start === end)
  const deleted = { start, end: pair?.close.end ?? end }
  const typed = typedBefore(content, deleted.end)
  // The last of what was typed in the place of another text goes as that would have gone, with the marks around it.
  const isLast = typed?.start === start && typed.replaced !== ''
  // Without what was typed last, the text is what it was before: the marks around it were there.
  const isAlone = typed !== null && typed.start <= start && !isLast
  const isPlain = isAlone || (isBeforeCloser && !(pair && isLast))
  const range = isPlain ? { start, end } : content.rangeToCut(deleted)
  const begun = isAlone
    ? null
    : (withoutFirstWord(content, range) ?? (isPlain ? null : joinedAround(content, range)))
  const left =
    begun ??
    withoutBlankInFormat(content, deleted) ??
    completeTyping(
      content,
      { inputType, data: null },
      edited(content, [{ ...range, insert: '' }], range.start),
      content.parse(),
    )
  if (begun || range.end > end) rememberPlace(content, deleted, left)
  // Delete goes on behind a blank that has to stay.
  const stays = left.text === content.text && inputType === 'deleteContentForward'
  const caret = stays ? end : left.start
  takeInput(content, left)
  content.setCursor(caret, caret, true)
  offerEmoji(content)
}

/** Where marks that come to stand together would run into one, or mean nothing, formats change. Null anywhere else. */
function joinedAround(content: Format, { start, end }: SourceRange): EditedText | null {
  const { text } = content
  if (/^[\p{L}\p{N}\s]?$/u.test(text[end] ?? '')) return null
  const [head, tail] = [text.slice(0, start), text.slice(end)]
  const isAlike = text[start - 1] === text[end]
  const joined = isAlike ? joinTexts(content, head, tail) : joinAtComma(content, head, tail)
  return joined && joined.text !== head + tail
    ? { ...joined, steps: [[{ start, end, insert: '' }], ...joined.steps] }
    : null
}

/** What the browser should have left of a text after it deleted a part of it: it knows nothing of marks. */
export function withoutLostMarks(content: Format, shown: EditedText, inputType: string): EditedText {
  const { text } = content
  const tokens = content.parse()
  const deleted = shown.steps[0]?.[0]
  if (!deleted || deleted.insert) return shown
  const isBackward = inputType === 'deleteWordBackward'
  const isWord = isBackward || inputType === 'deleteWordForward'
  const begun = isWord
    ? content.kivo.editor.closers.begunAt(content, isBackward ? deleted.end : deleted.start)
    : null
  if (begun) {
    // Marks that a command has just written there are no word.
    const first = [{ ...begun, insert: '' }]
    const rest = changedText(text, first)
    return withoutRange(content, wordBeside(rest, content.parse(rest), begun.start, isBackward), {
      first,
      isWord,
    })
  }
  const word = isWord
    ? (wordBehindMarks(content, deleted, isBackward) ?? wordAcrossMarks(text, tokens, deleted, isBackward))
    : null
  // Whoever stands beside the marks means the word between them.
  const range = isWord ? withPairedMarks(tokens, word ?? deleted) : deleted
  const left = withoutRange(content, range, { isWord })
  return left.text === shown.text ? shown : left
}

/** The word behind marks that wait for the rest of their text; null where none do. */
function wordBehindMarks(content: Format, { start }: SourceRange, isBackward: boolean): SourceRange | null {
  const end = isBackward ? start : content.kivo.editor.closers.endOfMarks(content, start)
  return end > start ? wordBeside(content.text, content.parse(), end, false) : null
}

/**
 * The text without a part of it, once it has changed as `first` says. A letter that is typed there next has the format that has
 * lost its text, or its first word.
 */
export function withoutRange(
  content: Format,
  range: SourceRange,
  { first = [], isWord = false }: { first?: readonly TextChange[]; isWord?: boolean } = {},
): EditedText {
  const source = withText(content, changedText(content.text, first))
  const tokens = source.parse()
  const left = cutText(source, range)
  const emptied = textOfEmptied(tokens, range)
  // What is selected with its marks goes as a whole, like a picture, and so does a formula.
  const isGone =
    !isWord &&
    (range.end !== emptied?.end ||
      formatsAround(tokens, range.start).some(({ type }) => type === 'inline_math'))
  if (emptied && !isGone) rememberPlace(content, emptied, left, first)
  else if (withoutFirstWord(source, range))
    rememberPlace(content, withPairedMarks(tokens, range), left, first)
  return { ...left, steps: [first, ...left.steps] }
}

function joinNextParagraph(content: Format): void {
  const next = content.nextContentInContext()
  if (next?.blockName !== 'paragraph.content' || !(next.parent instanceof Block)) return
  content.kivo.editor.history.cutoff()
  joinParagraph(content, withOwnNumber(next) ?? next.parent)
}
