import { BRACKET_HASH } from '../../config/constants'
import type { KivoOptions } from '../../config/options'
import {
  closesMarker,
  isEmptyMarkerPair,
  isInVerbatim,
  isWordCharacter,
  MARKERS,
  runBefore,
} from '../../inline/formats/markerPairs'
import type { InlineToken } from '../../inline/token'
import type { Content } from '../base/content'

/** What an element holds after an input, and the selection in it. */
export interface TypedText {
  readonly text: string
  readonly start: number
  readonly end: number
}

type PairOptions = Pick<KivoOptions, 'autoPairBracket' | 'autoPairMarkdownSyntax' | 'autoPairQuote'>

/** A text before an input. */
interface TextBefore {
  readonly text: string
  /** Its syntax; null in code, where Markdown's markers mean nothing. */
  readonly tokens: readonly InlineToken[] | null
  /** The last input was a marker that brought its closer. */
  readonly isCloserNew?: boolean
}

const OPENING_BRACKETS = '{[('
const CLOSING_BRACKETS = '}])'
const QUOTES = '\'"'

const isBlank = (character = ''): boolean => /^\s*$/.test(character)

/** Texts as the last input left them, if it brought a closer. */
const newCloser = new WeakMap<Content, TypedText>()

/** The closers that have come by themselves and are still to be typed over, and the text that they begin. */
const openClosers = new WeakMap<Content, { readonly closers: string; readonly behind: string }>()

/**
 * Completes what the page made of an input: closing characters come with their openers, are typed over and go with them.
 */
export function completeTyping(
  content: Content,
  event: InputEvent | CompositionEvent,
  shown: TypedText,
  tokens: readonly InlineToken[] | null = null,
): TypedText {
  const { text, kivo } = content
  if (!('inputType' in event) || shown.start !== shown.end || shown.text === text) return shown
  const last = newCloser.get(content)
  const isCloserNew = last?.text === text && last.start === shown.start - 1
  const completed = completePair({ text, tokens, isCloserNew }, shown, event, kivo.options)
  if (completed.text.length > shown.text.length) newCloser.set(content, completed)
  else newCloser.delete(content)
  const added = completed.text.length - shown.text.length
  if (added !== 0) {
    const behind = completed.text.slice(completed.end)
    const closers = openClosersAt(content, text, shown.end - 1)
    openClosers.set(content, {
      closers: behind.slice(0, Math.max(0, added)) + closers.slice(-Math.min(0, added)),
      behind,
    })
  }
  return completed
}

/** The closers right behind a caret that nobody has typed. */
export function openClosersAt(content: Content, text: string, caret: number): string {
  const { closers, behind } = openClosers.get(content) ?? { closers: '', behind: '' }
  const left = text.slice(caret)
  return behind.endsWith(left) ? closers.slice(behind.length - left.length) : ''
}

/** "**" at the start of a text makes it a rule until a letter follows. */
export function keepOpenClosers(from: Content, to: Content): void {
  const closers = openClosers.get(from)
  if (closers) openClosers.set(to, closers)
}

/**
 * At the end of a line, closers that nobody has typed stay with the text that they close. A single marker was none, or
 * an apostrophe: "~/notes", "*.md", "'90s".
 */
export function leaveClosers(content: Content): void {
  const { text } = content
  const cursor = content.getCursor()
  const closers = cursor?.isCollapsed ? openClosersAt(content, text, cursor.end.offset) : ''
  if (!cursor || !closers) return
  const kept = closers.replace(/(.)\1+|[*_~$']/g, (run) => (run.length > 1 ? run : ''))
  const before = text.slice(0, cursor.end.offset)
  // Blanks before closing marks would undo them.
  const end = /^[*_~]/.test(kept) ? before.trimEnd().length : before.length
  const head = before.slice(0, end) + kept + before.slice(end)
  content.text = head + text.slice(cursor.end.offset + closers.length)
  content.setCursor(head.length, head.length, true)
}

export function completePair(
  before: TextBefore,
  typed: TypedText,
  { inputType, data }: Pick<InputEvent, 'inputType' | 'data'>,
  options: PairOptions,
): TypedText {
  if (inputType === 'insertText' && data?.length === 1) return completeInsertion(before, typed, data, options)
  if (before.text.length - typed.text.length !== 1) return typed
  if (inputType === 'deleteContentBackward') return completeDeletion(before, typed, typed.start)
  // The opener stands before the caret, and the closer was deleted.
  const isPair =
    inputType === 'deleteContentForward' &&
    opensPair(before, typed.start - 1) &&
    BRACKET_HASH[before.text[typed.start - 1] ?? ''] === before.text[typed.start]
  return isPair ? withoutCharacters(typed, typed.start - 1, 1) : typed
}

/** After the character at `deleted` has gone, so does its closer when nothing stands between them. */
function completeDeletion(before: TextBefore, typed: TypedText, deleted: number): TypedText {
  const closer = BRACKET_HASH[before.text[deleted] ?? '']
  const isPair = closer !== undefined && typed.text[deleted] === closer && opensPair(before, deleted)
  return isPair ? withoutCharacters(typed, deleted, 1) : typed
}

/** Whether the character at `index` opens a pair that holds nothing yet. */
function opensPair({ text, tokens }: TextBefore, index: number): boolean {
  const character = text[index] ?? ''
  return !MARKERS.includes(character) || (tokens !== null && isEmptyMarkerPair(text, tokens, index + 1))
}

/** What a typed character does besides being inserted. */
type Effect = 'brings its closer' | 'replaces the closer' | 'takes the closers away'

/** A typed character with what stands around it. */
interface TypedCharacter {
  readonly character: string
  /** Where it stands now, and where the caret was before. */
  readonly place: number
  readonly previous: string | undefined
  readonly next: string | undefined
}

function completeInsertion(
  before: TextBefore,
  typed: TypedText,
  character: string,
  options: PairOptions,
): TypedText {
  const { text, start: caret } = typed
  const place = caret - 1
  const at = { character, place, previous: text[place - 1], next: text[caret] }
  switch (effectOf(at, before, options)) {
    case 'brings its closer':
      return withCloser(typed, BRACKET_HASH[character] ?? '')
    case 'replaces the closer':
      return withoutCharacters(typed, caret, 1)
    case 'takes the closers away':
      return withoutCharacters(typed, caret, runBefore(before.text, place))
    default:
      return typed
  }
}

function effectOf(
  at: TypedCharacter,
  { text: textBefore, tokens, isCloserNew }: TextBefore,
  options: PairOptions,
): Effect | null {
  const { character } = at
  if ((OPENING_BRACKETS + CLOSING_BRACKETS).includes(character))
    return options.autoPairBracket ? effectOfBracket(at) : null
  if (QUOTES.includes(character)) return options.autoPairQuote ? effectOfQuote(at) : null
  if (!tokens || !options.autoPairMarkdownSyntax) return null
  if (MARKERS.includes(character)) return effectOfMarker(at, textBefore, tokens)
  return isCloserNew ? effectOfText(at, textBefore, tokens) : null
}

function effectOfBracket({ character, previous, next }: TypedCharacter): Effect | null {
  if (CLOSING_BRACKETS.includes(character)) return next === character ? 'replaces the closer' : null
  return previous !== '\\' && isBlank(next) ? 'brings its closer' : null
}

function effectOfQuote({ character, previous, next }: TypedCharacter): Effect | null {
  if (next === character) return 'replaces the closer'
  const isApostrophe = character === "'" && isWordCharacter(previous)
  return previous !== '\\' && !isApostrophe && isBlank(next) ? 'brings its closer' : null
}

function effectOfMarker(
  { character, place, previous, next }: TypedCharacter,
  textBefore: string,
  tokens: readonly InlineToken[],
): Effect | null {
  const isClosing = closesMarker(textBefore, tokens, place, character)
  if (next !== character) {
    const isInWord = [previous, next].some(isWordCharacter)
    const isOpening = !isClosing && !isInWord && previous !== '\\' && previous !== character
    return isOpening && !isInVerbatim(tokens, place) ? 'brings its closer' : null
  }
  if (!isEmptyMarkerPair(textBefore, tokens, place)) return isClosing ? 'replaces the closer' : null
  if (character === '$') return 'replaces the closer'
  const opensBlock = /(?:^|\n)(?:\*\*|__|~~)$/.test(textBefore.slice(0, place))
  return opensBlock ? 'takes the closers away' : 'brings its closer'
}

/** Typed markers before a blank are a bullet or signs of arithmetic; one before a number, a price or a rough figure. */
function effectOfText(
  { character, place, previous = '' }: TypedCharacter,
  textBefore: string,
  tokens: readonly InlineToken[],
): Effect | null {
  const isFigure = /\d/.test(character) && /[$~]/.test(previous) && runBefore(textBefore, place) === 1
  return (isBlank(character) || isFigure) && isEmptyMarkerPair(textBefore, tokens, place)
    ? 'takes the closers away'
    : null
}

function withCloser({ text, start, end }: TypedText, closer: string): TypedText {
  return { text: text.slice(0, start) + closer + text.slice(start), start, end }
}

function withoutCharacters({ text, start, end }: TypedText, index: number, count: number): TypedText {
  const shift = (offset: number): number => (offset > index ? offset - count : offset)
  return { text: text.slice(0, index) + text.slice(index + count), start: shift(start), end: shift(end) }
}

/** The pair that a key puts around the selected text; null for a key that replaces it. */
export function selectionPairForKey(
  key: string,
  options: PairOptions,
  type: string,
): { readonly open: string; readonly close: string } | null {
  const close = key === '`' ? key : BRACKET_HASH[key]
  if (!close) return null
  const isPair = QUOTES.includes(key)
    ? options.autoPairQuote
    : OPENING_BRACKETS.includes(key)
      ? options.autoPairBracket
      : type === 'format' && options.autoPairMarkdownSyntax
  return isPair ? { open: key, close } : null
}

/** Puts a typed opener and its closer around the selected text; true when it took the key. */
export function wrapSelectionWithAutoPair(content: Content, event: KeyboardEvent): boolean {
  const { key, ctrlKey, metaKey, altKey, defaultPrevented } = event
  if (content.isComposed || defaultPrevented || ctrlKey || metaKey || altKey) return false
  const pair = selectionPairForKey(key, content.kivo.options, content.autoPairType)
  const cursor = pair && content.getCursor()
  if (!cursor || cursor.isCollapsed) return false

  event.preventDefault()
  event.stopPropagation()
  content.kivo.editor.history.markInputBoundary('insertText', key)
  const { text } = content
  const [start, end] = [cursor.start.offset, cursor.end.offset]
  content.text = text.slice(0, start) + pair.open + text.slice(start, end) + pair.close + text.slice(end)
  content.setCursor(cursor.anchor.offset + 1, cursor.focus.offset + 1, true)
  return true
}
