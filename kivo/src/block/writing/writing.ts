import type { FormatType } from '../../config/actions'
import type { SourceRange } from '../../inline/token'
import type { AddedCloser } from '../../selection/types'
import type { BlockState } from '../../state/blockState'
import { placeAfter, type TextChange } from '../../utils/textChange'
import type { Block } from '../base/block'
import type { Content } from '../base/content'
import type { ListBlock } from '../base/listBlock'

type Closers = readonly AddedCloser[]

/** A text in which somebody was writing, with what waited to be typed over. */
export interface WrittenText {
  readonly text: string
  readonly place: number
  readonly closers: Closers
}

/** What somebody has typed in a text without a pause. Added closers may stand at its end. */
export interface Typed extends SourceRange {
  /** What stood there. */
  readonly replaced: string
  /** Marks of the old text that were typed over, from the first to the last: where, and what waited to be typed there. */
  readonly typedOver: readonly Pick<WrittenText, 'place' | 'closers'>[]
}

/** What a key or a command has made of a text. */
interface Edits {
  /** The key that is being carried out has begun to change it: this is what it was. */
  begun: WrittenText
  /** Keys have put these pairs around what is selected, from the inside out. */
  surrounded: Closers
  /** Enter has taken it apart, and put the tail below. */
  split: WrittenText & {
    readonly tail: string
    /** The lists around it without blank lines, which a second paragraph in an item needs. */
    readonly tightLists: readonly ListBlock[]
  }
  /** More than a letter has been written, such as a line break, with the caret behind it. Backspace takes back all of it. */
  written: { readonly before: WrittenText; readonly caret: number }
  /** It has become another block, or several. */
  divided: {
    readonly state: BlockState
    /** Where the caret stood in it. */
    readonly place: number
    /** The blocks in its place, with what they held then. */
    readonly parts: ReadonlyMap<Block, string>
    /** Where it stands now. */
    readonly caret: number | undefined
    /** Enter has brought the text here from the middle of a line. */
    readonly isMoved: boolean
  }
  /**
   * The start of its line was deleted with a selection that had begun in another text: this is the text that still has it.
   */
  beheaded: string
  /** This marker was typed before it, and it is an item now. */
  item: string
  /** A command has switched a format at the caret. */
  switched: { readonly type: FormatType; readonly before: WrittenText; readonly caret: number }
  /**
   * A format has lost all that it held, and so its marks, or its first word. In `text` both still stand: a letter that is
   * typed at `caret` now takes the place of this range there.
   */
  emptied: SourceRange & { readonly text: string; readonly closers: Closers; readonly caret: number }
}

/** What somebody is doing in a text. Its places follow each edit of the text. */
interface Writing {
  closers: Closers
  typed: Typed | null
  /** What was being typed until an edit elsewhere. It counts again when that is undone, and the text is this again. */
  left: { readonly typed: Typed; readonly text: string } | null
  /** What the last key or command has made of the text, for the next one that takes it back or goes on with it. */
  last: { readonly edit: Partial<Edits>; readonly left: string } | null
  /** How much of its start begins no block, because its author has taken that back. */
  kept: number | null
  /** From here to its end, its author has written all of it. */
  added: number | null
}

const writings = new WeakMap<Content, Writing>()
/** Texts from which everything has been deleted. */
const emptied = new WeakSet<Content>()

function writingIn(content: Content): Writing {
  const known = writings.get(content)
  if (known) return known
  const writing: Writing = {
    closers: [],
    typed: null,
    left: null,
    last: null,
    kept: null,
    added: null,
  }
  writings.set(content, writing)
  return writing
}

/** A text has changed, which was `before`. How, is worked out only if there is something to follow. */
export function followEdit(content: Content, before: string, edit: () => readonly TextChange[]): void {
  if (!content.text && before) emptied.add(content)
  const writing = writings.get(content)
  if (!writing) return
  const { closers, typed, left, last, kept, added } = writing
  // Pairs around what is selected are those of a key only until anything else happens.
  if (last?.edit.surrounded) writing.last = null
  if (closers.length === 0 && !typed && !left && !kept && added === null) return
  const changes = edit()
  if (added !== null) writing.added = placeAfter(changes, added, true)
  writing.closers = closersAfter(closers, changes)
  writing.typed = typed ? typedAfter(typed, changes) : left?.text === content.text ? left.typed : null
  if (typed && !writing.typed) writing.left = { typed, text: before }
  if (changes.some(({ start }) => start < (writing.kept ?? 0))) writing.kept = null
}

/** What stood in a text from `start` on is the text of another block now. */
export function moveWriting(content: Content, from: Content, start: number): void {
  const writing = writings.get(from)
  if (!writing) return
  const { closers, typed, last } = writing
  const moved = writingIn(content)
  const cut = [{ start: 0, end: start, insert: '' }]
  moved.closers = closersAfter(closers, cut)
  const pairs = last?.edit.surrounded
  if (pairs) remember(content, { surrounded: closersAfter(pairs, cut) })
  if (typed && typed.start >= start)
    moved.typed = { ...typed, start: typed.start - start, end: typed.end - start, typedOver: [] }
  writing.closers = []
}

// The closing marks that the engine has added.

export const closersIn = (content: Content): Closers => writings.get(content)?.closers ?? []

/** Whether both marks belong to a format, and not only the closing one waits. */
export const isOfFormat = ({ kind }: AddedCloser): boolean => kind === 'format' || kind === 'old format'

/** How many characters of a text they are. */
export const lengthAdded = (content: Content): number =>
  closersIn(content).reduce((length, { close }) => length + close.end - close.start, 0)

export function setClosers(content: Content, closers: Closers): void {
  writingIn(content).closers = closers
}

/** The closers that are left after changes. */
export const closersAfter = (closers: Closers, changes: readonly TextChange[]): Closers =>
  closers.flatMap((closer) => {
    const close = markAfter(closer.close, changes)
    return close ? { ...closer, open: closer.open && markAfter(closer.open, changes), close } : []
  })

/** A mark in which something was written is none any more. Of one that was cut, the rest is. */
function markAfter(mark: SourceRange, changes: readonly TextChange[]): SourceRange | null {
  const isParted = changes.some(({ start, end, insert }) => insert && start < mark.end && mark.start < end)
  const [start, end] = [placeAfter(changes, mark.start), placeAfter(changes, mark.end, true)]
  return !isParted && start < end ? { start, end } : null
}

/** What makes a sign of the one before a closer: half of a "**", typed over the other marks of its format. */
export function signBefore(text: string, closer: AddedCloser): TextChange | null {
  const { open, close } = closer
  const place = close.start - 1
  const mark = text.charAt(place)
  const isHalf = isOfFormat(closer) && open?.end === (open?.start ?? 0) + 2 && close.end === place + 2
  // A third one may belong to a format around it.
  return isHalf && text[place + 1] === mark && text[place + 2] !== mark
    ? { start: place, end: place, insert: `\\${mark}` }
    : null
}

/** Makes that a sign, and the marks whole again. The place between them; null where there is none. */
export function keepSign(content: Content): number | null {
  const closers = closersIn(content)
  const half = closers.find((closer) => signBefore(content.text, closer))
  const sign = half && signBefore(content.text, half)
  if (!sign) return null
  const place = sign.start + sign.insert.length
  content.edit(sign)
  setClosers(
    content,
    closersIn(content).map((closer, index) =>
      closers[index] === half ? { ...closer, close: { start: place, end: place + 2 } } : closer,
    ),
  )
  return place
}

// What is being typed.

/** A letter is about to come into the place of a range. It goes on with others if only added closers stand behind it. */
export function beginTyping(content: Content, { start, end }: SourceRange): void {
  const writing = writingIn(content)
  const { typed, closers } = writing
  if (!typed || start < typed.start || typed.end < end || endOfClosers(closers, end) < typed.end)
    writing.typed = { start, end, replaced: content.text.slice(start, end), typedOver: [] }
  writing.left = null
}

/** Where the closers end that stand behind a place. */
function endOfClosers(closers: Closers, place: number): number {
  const next = closers.find(({ close }) => close.start <= place && place < close.end)
  return next ? endOfClosers(closers, next.close.end) : place
}

/** A selected text is about to be replaced, with the marks that keys have put around it: these were the beginning of what is typed. */
export function beginTypingOver(content: Content, selected: SourceRange, around: SourceRange): void {
  const replaced = content.text.slice(selected.start, selected.end)
  writingIn(content).typed = { ...around, replaced, typedOver: [] }
}

/** What is typed next belongs to nothing that was typed before. */
export function endTyping(content: Content): void {
  const writing = writings.get(content)
  if (!writing) return
  writing.typed = writing.left = null
}

/** An edit elsewhere ends what was being typed. */
function typedAfter(typed: Typed, changes: readonly TextChange[]): Typed | null {
  const isInside = changes.every(({ start, end }) => typed.start <= start && end <= typed.end)
  const typedOver = typed.typedOver.filter(({ place }) => changes.every(({ start }) => place < start))
  return isInside ? { ...typed, end: placeAfter(changes, typed.end), typedOver } : null
}

/** The author writes from a place on, behind which there is nothing else. */
export function addFrom(content: Content, place: number): void {
  const writing = writingIn(content)
  writing.added = Math.min(place, writing.added ?? place)
}

/** What the author has written at the end of a text is a part of it like any other from now on. */
export function keepAdded(content: Content): void {
  writingIn(content).added = null
}

/** Whether the author has written all that a text has from a place on. */
export function isAddedFrom(content: Content, start: number): boolean {
  const added = writings.get(content)?.added ?? null
  return added !== null && !content.text.slice(start, added).trim()
}

/** Whether the author has just typed what stands before a place. Closers that the engine has added may follow. */
export function isJustTyped(content: Content, end: number): boolean {
  const { typed, closers } = writingIn(content)
  const isAdded = closers.some(({ close }) => close.start < end && end <= close.end)
  return typed !== null && typed.start < end && !isAdded && typed.end - end <= lengthAdded(content)
}

/** What the author has typed up to a place since the caret came there; null when that is nothing, or ends elsewhere. */
export function typedBefore(content: Content, end: number): Typed | null {
  const typed = writings.get(content)?.typed
  return typed && typed.start < end && typed.end === end ? typed : null
}

/** Whether the author has just typed what stands around a place. */
export function isTypedAround(content: Content, place: number): boolean {
  const typed = writings.get(content)?.typed
  return typed ? typed.start <= place && place < typed.end : false
}

/** Whether the author has deleted or typed over all that stood here, and has written what stands here now. */
export function isTypedAnew(content: Content): boolean {
  const { length } = content.text
  const typed = typedBefore(content, length - lengthAdded(content))
  return typed?.start === 0 && (emptied.has(content) || typed.replaced !== '')
}

/** Whether what is typed in an empty text counts as written anew. */
export function expectAnew(content: Content, isExpected: boolean): void {
  if (isExpected) emptied.add(content)
  else emptied.delete(content)
}

/** A key types over a mark that has waited for that. If it is one of the old text, it is new from now on. */
export function typeOver(content: Content, place: number): void {
  const writing = writingIn(content)
  const { typed, closers } = writing
  if (typed?.end === place)
    writing.typed = { ...typed, end: place + 1, typedOver: [...typed.typedOver, { place, closers }] }
}

/** Takes back a key that has typed over a mark of the old text, which stays. False where the last one was another. */
export function takeMarkBack(content: Content, caret: number): boolean {
  const typed = typedBefore(content, caret)
  const last = typed?.typedOver.at(-1)
  if (!typed || last?.place !== caret - 1) return false
  const { place, closers } = last
  writingIn(content).typed = { ...typed, end: place, typedOver: typed.typedOver.slice(0, -1) }
  content.kivo.editor.closers.set(content, closers)
  content.setCursor(place, place, true)
  return true
}

// What may be taken back.

/** `left` is the text that the edit leaves. */
export function remember(content: Content, edit: Partial<Edits>, left = content.text): void {
  writingIn(content).last = { edit, left }
}

/** The last edit of a text, if it was of this kind and the text is still as that left it. */
export function lastEdit<Kind extends keyof Edits>(content: Content, kind: Kind): Partial<Edits>[Kind] {
  const { edit, left } = writings.get(content)?.last ?? {}
  return edit?.[kind] !== undefined && left === content.text ? edit[kind] : undefined
}

/** The same for an edit that counts only for the next key: it is forgotten now. */
export function takeLastEdit<Kind extends keyof Edits>(content: Content, kind: Kind): Partial<Edits>[Kind] {
  const edit = lastEdit(content, kind)
  const writing = writings.get(content)
  if (writing?.last?.edit[kind] !== undefined) writing.last = null
  return edit
}

// What is to stay text.

/** What stands before the caret begins no block any more. */
export function keepAsText(content: Content): void {
  const typed = content.text.slice(0, content.getCursor()?.end.offset)
  writingIn(content).kept = typed.trimEnd().length || typed.length
}

/** Whether a text is not to become the block that its first characters, up to `end`, begin. */
export function isKeptAsText(content: Content, end = 0): boolean {
  const kept = writings.get(content)?.kept ?? null
  return kept !== null && content.text.slice(0, end).trimEnd().length <= kept
}
