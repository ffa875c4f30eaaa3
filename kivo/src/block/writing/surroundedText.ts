import { MARKERS } from '../../inline/formats/markerPairs'
import { withoutBreakMark } from '../../inline/oneLine'
import type { SourceRange } from '../../inline/token'
import type { AddedCloser } from '../../selection/types'
import { type EditedText, edited } from '../../utils/textChange'
import type { Content } from '../base/content'
import { selectionPairForKey } from './autoPair'
import { beginTypingOver, closersAfter, closersIn, lastEdit, remember } from './writing'

// A key such as "(" puts its pair around what is selected, which stays selected. Who writes something else there then has only
// typed the opening mark: the closing one was added.

/**
 * Text without syntax. If that is selected, the blanks at its ends stay outside the marks. With syntax they do not: once
 * the rest is typed over, a format might hold nothing but such a blank.
 */
const PLAIN = /^[^\\`*_~$<>[\]]*$/

interface SurroundedText {
  readonly pairs: readonly AddedCloser[]
  /** What is selected. */
  readonly selected: SourceRange
  /** The same with the pairs. */
  readonly whole: SourceRange
  /** The text without them, with the same part selected. */
  readonly plain: EditedText
}

/** Puts a typed opener and its closer around the selected text; true when it took the key. */
export function wrapSelectionWithAutoPair(content: Content, event: KeyboardEvent): boolean {
  const { key, ctrlKey, metaKey, altKey, defaultPrevented } = event
  if (content.isComposed || defaultPrevented || ctrlKey || metaKey || altKey) return false
  const pair = selectionPairForKey(key, content.kivo.options, content.autoPairType)
  const cursor = pair && content.getCursor()
  if (!cursor || cursor.isCollapsed) return false
  const selected = content.text.slice(cursor.start.offset, cursor.end.offset)
  // Typed over a quotation mark or a bracket, another takes its place.
  if ([key, selected].every((sign) => /^["'()[\]{}]$/.test(sign))) return false
  // Beside a blank, the marks of a format mean nothing. A backslash that breaks the line would make a letter of the closer.
  const word = (MARKERS.includes(key) && PLAIN.test(selected) && selected.trim()) || selected
  const inside = content.autoPairType === 'format' ? withoutBreakMark(word) : word
  if (!inside) return false

  event.preventDefault()
  event.stopPropagation()
  content.kivo.editor.history.markInputBoundary('insertText', key)
  const start = cursor.start.offset + selected.indexOf(word)
  const end = start + inside.length
  const changes = [
    { start, end: start, insert: pair.open },
    { start: end, end, insert: pair.close },
  ]
  const outer = closersAfter(surroundedIn(content)?.pairs ?? [], changes)
  content.edit(changes)
  const moved = (offset: number): number => Math.min(Math.max(start, offset), end) + 1
  content.setCursor(moved(cursor.anchor.offset), moved(cursor.focus.offset), true)
  const [open, close] = [
    { start, end: start + 1 },
    { start: end + 1, end: end + 2 },
  ]
  remember(content, { surrounded: [{ open, close, kind: 'added' }, ...outer] })
  return true
}

function surroundedIn(content: Content): SurroundedText | null {
  const pairs = lastEdit(content, 'surrounded') ?? []
  const [inner, outer] = [pairs[0], pairs.at(-1)]
  if (!inner?.open || !outer?.open) return null
  const cursor = content.getCursor()
  const selected = { start: inner.open.end, end: inner.close.start }
  if (cursor?.start.offset !== selected.start || cursor.end.offset !== selected.end) return null
  const whole = { start: outer.open.start, end: outer.close.end }
  const marks = [
    { start: whole.start, end: selected.start, insert: '' },
    { start: selected.end, end: whole.end, insert: '' },
  ]
  const end = whole.start + selected.end - selected.start
  return { pairs, selected, whole, plain: { ...edited(content, marks, whole.start), end } }
}

/** The text without such pairs; null without any. */
export const withoutSurrounding = (content: Content): EditedText | null =>
  surroundedIn(content)?.plain ?? null

/** Something else is about to be written between the pairs: their openers were the beginning of that. */
export function replaceSurrounded(content: Content | null): SourceRange | null {
  const surrounded = content && surroundedIn(content)
  if (!surrounded) return null
  const { pairs, selected, whole } = surrounded
  content.kivo.editor.closers.set(content, [...pairs, ...closersIn(content)])
  beginTypingOver(content, selected, whole)
  return selected
}

/**
 * Takes the selected text out of such pairs, for a key that writes no character, such as Enter: it finds the pairs alone.
 */
export function clearSurrounded(content: Content): void {
  const selected = replaceSurrounded(content)
  if (!selected) return
  content.edit({ ...selected, insert: '' })
  content.setCursor(selected.start, selected.start, true)
}

/**
 * Takes the pairs away. What this returns puts them around the caret: there they begin what is written in the place of the
 * selected text.
 */
export function unwrapSurrounded(content: Content): (() => void) | null {
  const surrounded = surroundedIn(content)
  if (!surrounded) return null
  const { pairs, selected, whole, plain } = surrounded
  const opening = content.text.slice(whole.start, selected.start)
  const closing = content.text.slice(selected.end, whole.end)
  content.take(plain)
  content.setCursor(plain.start, plain.end, true)
  return () => {
    const start = content.getCursor()?.start.offset ?? 0
    const caret = start + opening.length
    content.edit({ start, end: start, insert: opening + closing })
    content.setCursor(caret, caret, true)
    const moved = pairs.map(
      (_, depth): AddedCloser => ({
        open: { start: caret - depth - 1, end: caret - depth },
        close: { start: caret + depth, end: caret + depth + 1 },
        kind: 'added',
      }),
    )
    content.kivo.editor.closers.set(content, [...moved, ...closersIn(content)])
    beginTypingOver(content, { start: caret, end: caret }, { start, end: caret + closing.length })
  }
}
