import { markCharacters, PAIRED_MARKS } from '../../config/inlineFormats'
import type { KivoOptions } from '../../config/options'
import { codePointBefore } from '../../inline/characters'
import { closesMarker, isInVerbatim, isWordCharacter, MARKERS } from '../../inline/formats/markerPairs'
import type { InlineToken, SourceRange } from '../../inline/token'
import type { AddedCloser } from '../../selection/types'
import { lineBounds } from '../../utils/range'
import { changedText, type EditedText, edited, placeAfter, type TextChange } from '../../utils/textChange'
import type { Content } from '../base/content'
import { closersAfter, closersIn, isOfFormat } from './writing'

/** A text after an input. */
export interface TypedText extends EditedText {
  /** The closers that still wait to be typed over. When they are missing, those from before the input still wait. */
  readonly closers?: readonly AddedCloser[]
}

type Typing = Required<TypedText>

type Input = Pick<InputEvent, 'inputType' | 'data'>

type PairOptions = Pick<KivoOptions, 'autoPairBracket' | 'autoPairMarkdownSyntax' | 'autoPairQuote'>

/** A text before an input. */
interface TextBefore {
  readonly text: string
  /** Its syntax; null in code, where Markdown's markers mean nothing. */
  readonly tokens: readonly InlineToken[] | null
  readonly closers: readonly AddedCloser[]
}

const BRACKETS: Readonly<Record<string, string>> = { '{': '}', '[': ']', '(': ')' }
const OPENING_BRACKETS = Object.keys(BRACKETS).join('')
const CLOSING_BRACKETS = Object.values(BRACKETS).join('')
const QUOTES = '\'"'

/** What a character brings with it, or puts behind a selected text. */
const closerOf = (character: string): string | undefined =>
  BRACKETS[character] ?? (`${QUOTES}${PAIRED_MARKS}`.includes(character) ? character : undefined)

/** Behind a word, the marks of its format. */
const CLOSING_MARKS = new RegExp(`[${markCharacters()}\`$]+$`)

const isBlank = (character = ''): boolean => /^\s*$/.test(character)

/** An input as the text sees it: a composition counts when it ends, and may only have taken away what was selected. */
export function inputOf(event: InputEvent | CompositionEvent): Input {
  if ('inputType' in event) return event
  const { data } = event
  return { inputType: data ? 'insertCompositionText' : 'deleteCompositionText', data }
}

/**
 * Completes what the browser made of an input: closing characters come with their openers, are typed over and
 * go with them.
 */
export function completeTyping(
  content: Content,
  input: Input,
  shown: TypedText,
  tokens: readonly InlineToken[] | null = null,
): TypedText {
  const { text, kivo } = content
  if (shown.start !== shown.end || shown.text === text) return shown
  const closers = closersIn(content)
  return completePair({ text, tokens, closers }, shown, input, kivo.options)
}

/** Makes what was typed the text of its block. */
export function takeTyped(content: Content, typed: TypedText): void {
  const { text, start, closers } = typed
  const { editor } = content.kivo
  if (text === content.text && closers) {
    // Nothing is seen of it, so that it is no step by itself.
    editor.history.continueStep()
    content.retype(start - 1)
  } else content.take(typed)
  if (closers) editor.closers.set(content, closers)
}

export function completePair(
  before: TextBefore,
  typed: TypedText,
  { inputType, data }: Input,
  options: PairOptions,
): TypedText {
  if (data && inputType.startsWith('insert') && typed.text.startsWith(data, typed.start - data.length))
    return completeInsertion(before, typed, data, inputType === 'insertText' ? options : null)
  if (!inputType.startsWith('delete')) return typed
  return completeDeletion(before, typed, inputType.startsWith('deleteContent'))
}

/**
 * What is left after a deletion. The browser has deleted characters only, but one of two marks with nothing between them
 * takes the other along: Backspace in "()" leaves nothing.
 */
function completeDeletion({ text, closers }: TextBefore, left: TypedText, isByKey: boolean): TypedText {
  const { start } = left
  const deleted = { start, end: start + text.length - left.text.length }
  if (changedText(text, [{ ...deleted, insert: '' }]) !== left.text) return left
  const isCharacter = isByKey && deleted.end - start === 1
  const isAround = ({ open, close }: AddedCloser): boolean =>
    open?.end === close.start && open.start <= start && start < close.end
  const { open, close } = (isCharacter && closers.find(isAround)) || {}
  const others = closers.filter((closer) => !(isCharacter && isOfFormat(closer)))
  const parts = open && close ? [open, close] : withUntypedMarks(others, deleted)
  return parts ? without(typingAt(start, { text, closers }), parts) : left
}

/**
 * The ranges that go when a part of the text is deleted. An opener takes its closer along. A closer of a command stays if
 * its opener does. Null when just that part goes.
 */
function withUntypedMarks(
  closers: readonly AddedCloser[],
  deleted: SourceRange,
): readonly SourceRange[] | null {
  const isDeleted = ({ start, end }: SourceRange): boolean => deleted.start <= start && end <= deleted.end
  const halves = closers
    .filter(({ open, close }) => open && isDeleted(open) !== isDeleted(close))
    .toSorted((a, b) => a.close.start - b.close.start)
  const lone = halves.filter(({ close }) => !isDeleted(close)).map(({ close }) => close)
  const kept = halves.filter((closer) => isOfFormat(closer) && isDeleted(closer.close))
  if (lone.length + kept.length === 0) return null
  const starts = [deleted.start, ...kept.map(({ close }) => close.end)]
  const ends = [...kept.map(({ close }) => close.start), deleted.end]
  return [...starts.map((start, index) => ({ start, end: ends[index] ?? start })), ...lone]
}

/** A typed character with what stands around it. */
interface TypedCharacter {
  readonly character: string
  /** Where the caret was before. */
  readonly place: number
  readonly previous: string
  /** Nothing follows, or a blank. */
  readonly isBeforeBlank: boolean
  /** The added closer that it could stand for. */
  readonly closer: AddedCloser | undefined
}

/** What a typed character does besides being inserted. */
type Effect = 'brings its closer' | 'replaces the closer' | 'takes the closers away'

/** Only a character that comes from a key, which has `options`, can bring a closer or stand for one. */
function completeInsertion(
  before: TextBefore,
  { text, start: caret, steps }: EditedText,
  inserted: string,
  options: PairOptions | null,
): TypedText {
  const { length } = inserted
  const place = caret - length
  // It may have replaced what was selected.
  const replaced = { start: place, end: place + before.text.length + length - text.length }
  const parts = withUntypedMarks(before.closers, replaced)
  if (parts) {
    const rest = without(typingAt(place, before), parts)
    const shown = changed(rest, [{ start: rest.start, end: rest.start, insert: inserted }])
    return completeInsertion({ ...before, ...rest }, shown, inserted, options)
  }
  const left = closersAfter(before.closers, [{ ...replaced, insert: '' }])
  const previous = codePointBefore(before.text, place)
  const [character = ''] = inserted
  // A mark behind a blank ends no format: it begins another one, within that of a command.
  const isWithin = MARKERS.includes(character) && isBlank(previous)
  const passed = closersBefore(left, place)
  const late = passed.findLast(
    ({ close, kind }) => kind === 'accepted' && before.text[close.start] === inserted,
  )
  if (late && replaced.start === replaced.end && isAllClosed(before.text, place, character))
    return typingAt(place, { ...before, closers: left.filter((closer) => closer !== late) })
  // Marks that begin right inside those of a command wait with these: if they go when the line is left, the inner ones may
  // mean nothing.
  const isWithinBegun = left.some(
    (closer) => isOfFormat(closer) && closer.open && closer.open.end === passed[0]?.open?.start,
  )
  const accepted = passed.filter(
    (closer) => !(isOfFormat(closer) && isWithinBegun) && !isUndoneBy(character, closer, before.text),
  )
  const waiting = left.filter(
    (closer) =>
      !accepted.includes(closer) && !(isOfFormat(closer) && isWithin && closer.close.start >= place),
  )
  const closers = closersAfter(waiting, [{ start: place, end: place, insert: inserted }])
  const typed = { text, start: caret, end: caret, steps, closers }
  const closer = nextCloser(typed, character)
  const added = { character, place, previous, isBeforeBlank: isBlank(text[caret]), closer }
  const isKey = options && length === 1
  const effect = isKey ? effectOf(added, before, options) : before.tokens && effectOfText(added, before)
  if (effect === 'brings its closer') return withCloser(typed, closerOf(character) ?? '')
  const begin = effect === 'replaces the closer' ? closer?.open?.start : beginOfCode(added, before)
  const inner = begin === undefined ? [] : begunWithin(closers, begin, caret)
  if (effect === 'replaces the closer' && closer)
    return without(typed, [...replacedBy(typed, closer), ...inner])
  if (effect !== 'takes the closers away') return inner.length > 0 ? without(typed, inner) : typed
  return without(
    typed,
    emptyPairs(before.text, closers, place).map(({ close }) => close),
  )
}

/**
 * The closers of what was begun in a pair, or in code, that ends at the caret: none of them is meant any more, as that of the star
 * in "(*.js)".
 */
const begunWithin = (closers: readonly AddedCloser[], begin: number, caret: number): readonly SourceRange[] =>
  closers
    .filter(({ open, close, kind }) => kind === 'added' && open && open.start > begin && close.start >= caret)
    .map(({ close }) => close)

/** Where the code begins that a typed backtick ends. */
const beginOfCode = (
  { character, place }: TypedCharacter,
  { text, tokens }: TextBefore,
): number | undefined =>
  character === '`' && tokens && closesMarker(text, tokens, place, character)
    ? text.lastIndexOf(character, place - 1)
    : undefined

/**
 * Whether nothing is left to be closed by a character in the line before a place, as with ")" behind "(see)". If End has
 * led past the added one, whoever types it there means just that one, and no second.
 */
function isAllClosed(text: string, place: number, character: string): boolean {
  const count = (sign = character): number =>
    text.slice(lineBounds(text, place)[0], place).split(sign).length - 1
  const opener = OPENING_BRACKETS[CLOSING_BRACKETS.indexOf(character)]
  return opener ? count(opener) <= count() : count() % 2 === 0
}

const LETTER = /[\p{L}\p{N}]/u
const SIGN = /[\p{P}\p{S}]/u

/**
 * Whether the marks of a command are not read with a typed character beside them, as between the sign and the letter in
 * "**Note:**x". They go on waiting then, and what becomes of them is decided when the line is left.
 */
function isUndoneBy(character: string, closer: AddedCloser, text: string): boolean {
  const { open, close } = closer
  const isEnd = LETTER.test(character) && SIGN.test(text.charAt(close.start - 1))
  const isStart = open && LETTER.test(text.charAt(open.start - 1)) && SIGN.test(text.charAt(open.end))
  return isOfFormat(closer) && (isEnd || isStart === true)
}

/**
 * The closers that end at a place, one right before the other, as behind "(a [b])". Whoever goes on there has accepted
 * them.
 */
export function closersBefore(closers: readonly AddedCloser[], place: number): readonly AddedCloser[] {
  const closer = closers.find(({ close }) => close.end === place)
  return closer ? [closer, ...closersBefore(closers, closer.close.start)] : []
}

/** The nearest added closer of a kind; one further down only when nothing else stands before it. */
function nextCloser({ text, start: caret, closers }: Typing, character: string): AddedCloser | undefined {
  const isReached = ({ close }: AddedCloser): boolean => {
    const between = text.slice(caret, close.start)
    return (
      close.start >= caret && text[close.start] === character && (!between.includes('\n') || isBlank(between))
    )
  }
  return closers.toSorted((a, b) => a.close.start - b.close.start).find(isReached)
}

/**
 * What goes when a closer is typed: the added one, with the line that it has for itself. If the typed one begins a line
 * too, it comes to stand where the other stood.
 */
function replacedBy({ text, start: caret }: Typing, { close: { start } }: AddedCloser): SourceRange[] {
  const isAlone = text.slice(caret, start).includes('\n') && /^[^\S\n]*(?:\n|$)/.test(text.slice(start + 1))
  if (!isAlone) return [{ start, end: start + 1 }]
  const line = text.lastIndexOf('\n', caret - 2) + 1
  const indentation = text.slice(line, caret - 1)
  const wanted = text.slice(text.lastIndexOf('\n', start) + 1, start)
  const isIndented = isBlank(indentation) && indentation.startsWith(wanted)
  const surplus = { start: isIndented ? line + wanted.length : caret - 1, end: caret - 1 }
  return [surplus, { start: caret, end: start + 1 }]
}

/** The pairs of the sign before `place` that were typed and hold nothing yet: two in the middle of "****". */
function emptyPairs(text: string, closers: readonly AddedCloser[], place: number): readonly AddedCloser[] {
  const pairs: AddedCloser[] = []
  const pairAt = (end: number): AddedCloser | undefined =>
    closers.find(
      ({ open, kind }) => open?.end === end && kind === 'added' && text[end - 1] === text[place - 1],
    )
  for (let pair = pairAt(place); pair; pair = pairAt(pair.open?.start ?? 0)) pairs.push(pair)
  return pairs
}

function effectOf(typed: TypedCharacter, before: TextBefore, options: PairOptions): Effect | null {
  const { character, place, previous, isBeforeBlank, closer } = typed
  if (previous === '\\') return null
  if (CLOSING_BRACKETS.includes(character)) return closer ? 'replaces the closer' : null
  if (OPENING_BRACKETS.includes(character))
    return options.autoPairBracket && isBeforeBlank ? 'brings its closer' : null
  if (QUOTES.includes(character)) {
    const isBehindWord = isInWord(before.text, place)
    const isNext = closer?.close.start === place + 1
    const isApostrophe = character === "'" && isBehindWord
    if (isNext || (closer && !isApostrophe && !isBlank(previous))) return 'replaces the closer'
    // Behind a word or the end of a sentence it ends a quotation, or stands for inches.
    const isEnd = isBehindWord || (before.tokens !== null && /[.,!?…]/.test(previous))
    return options.autoPairQuote && isBeforeBlank && !isEnd ? 'brings its closer' : null
  }
  if (!before.tokens) return null
  const effect = effectOfText(typed, before)
  return !effect && MARKERS.includes(character)
    ? effectOfMarker(typed, before, before.tokens, options)
    : effect
}

/** Whether a word goes on at `place`, also behind the marks of its format: "**Eva**'s". */
function isInWord(text: string, place: number): boolean {
  const word = text.slice(Math.max(0, place - 20), place).replace(CLOSING_MARKS, '')
  return /[)\]]$/.test(word) || isWordCharacter(codePointBefore(word, word.length))
}

function effectOfMarker(
  { character, place, previous, isBeforeBlank, closer }: TypedCharacter,
  { text, closers }: TextBefore,
  tokens: readonly InlineToken[],
  options: PairOptions,
): Effect | null {
  const isNext = closer?.close.start === place + 1
  const isPairEmpty = isNext && closer.open?.end === place
  const isClosing = isNext || !isBlank(previous)
  if (closer && (isPairEmpty ? character === '$' : isClosing)) return 'replaces the closer'
  // Three of them may begin a rule.
  if (isPairEmpty && text.slice(lineBounds(text, place)[0], place) === character.repeat(2))
    return 'takes the closers away'
  const isOpener =
    isPairEmpty ||
    (previous !== character &&
      !isWordCharacter(previous) &&
      !closesMarker(text, tokens, place, character) &&
      !isInVerbatim(tokens, place))
  const isInFront = !isBeforeBlank && !closers.some(({ close }) => close.start === place)
  const canBringCloser = options.autoPairMarkdownSyntax && closerOf(character) !== undefined
  return canBringCloser && isOpener && !isInFront ? 'brings its closer' : null
}

/**
 * How prices, rough figures, years, paths and short words begin: "$5", "~5", "~$5", "'90s", "~/notes", "*.md", "'n", "'t". Such a
 * sign is closed by none.
 */
const BEGINS_WORD = /^(?:[$~']\d|~[\p{Sc}/]|\*\.|'[nst])$/u

/** A character shows that the signs before it open nothing: a blank behind "*" makes a bullet of it, or a sign of arithmetic. */
function effectOfText({ character, place, previous }: TypedCharacter, before: TextBefore): Effect | null {
  const pairs = emptyPairs(before.text, before.closers, place).length
  const isAlone = MARKERS.includes(previous) && isBlank(character)
  const isText = isAlone || (pairs === 1 && BEGINS_WORD.test(previous + character))
  return pairs > 0 && isText ? 'takes the closers away' : null
}

function withCloser(typing: Typing, closer: string): Typing {
  const { start } = typing
  const { closers, ...typed } = changed(typing, [{ start, end: start, insert: closer }])
  const added: AddedCloser = {
    open: { start: start - 1, end: start },
    close: { start, end: start + 1 },
    kind: 'added',
  }
  return { ...typed, start, end: start, closers: [added, ...closers] }
}

const typingAt = (caret: number, { text, closers }: Omit<TextBefore, 'tokens'>): Typing => ({
  text,
  start: caret,
  end: caret,
  steps: [],
  closers,
})

const changed = (typing: Typing, changes: readonly TextChange[]): Typing => ({
  ...edited(typing, changes, placeAfter(changes, typing.start)),
  closers: closersAfter(typing.closers, changes),
})

const without = (typing: Typing, parts: readonly SourceRange[]): Typing =>
  changed(
    typing,
    parts.toSorted((a, b) => a.start - b.start).map((part) => ({ ...part, insert: '' })),
  )

/** The pair that a key puts around the selected text; null for a key that replaces it. */
export function selectionPairForKey(
  key: string,
  options: PairOptions,
  type: string,
): { readonly open: string; readonly close: string } | null {
  const close = key === '`' ? key : closerOf(key)
  if (!close) return null
  const isPair = QUOTES.includes(key)
    ? options.autoPairQuote
    : OPENING_BRACKETS.includes(key)
      ? options.autoPairBracket
      : type === 'format' && options.autoPairMarkdownSyntax
  return isPair ? { open: key, close } : null
}
