import { editOp } from 'ot-json1'
import { markCharacters } from '../../config/inlineFormats'
import type { Engine, SelectionEndpoint } from '../../engine'
import type { SourceRange } from '../../inline/token'
import { contentPath, createTextSelectionState, resolveContent } from '../../selection/state'
import type { AddedCloser, AddedClosersState } from '../../selection/types'
import { applyOperation } from '../../state/applyOperation'
import type { BlockState } from '../../state/blockState'
import { textEdit } from '../../state/textEdits'
import { lineBounds } from '../../utils/range'
import { differences, placeAfter, type TextChange } from '../../utils/textChange'
import type { Content } from '../base/content'
import { closersBefore } from './autoPair'
import type { InterruptedText } from './lastEdit'
import { beginTypingOver } from './typingPlace'
import { endsFormat, isSetApart, wholeClosers, withoutUnused } from './unusedClosers'

type Closers = readonly AddedCloser[]

/** A line that was left in the middle of typing, to go on with it later. */
export interface PausedClosers {
  /** What was left of the text. */
  readonly left: string
  readonly text: string
  readonly closers: Closers
  readonly anchor: number
  readonly focus: number
}

/**
 * The closing marks that the engine has added to a line and that its author has not typed, wherever in it they are by now.
 * Only these are typed over, make way for the same character, and go with what they close. The others go when the line is
 * left, and are never stored.
 */
export class AddedClosers {
  /** One text at a time has any. */
  private content: Content | null = null
  private closers: Closers = []
  private stored: { readonly from: readonly BlockState[]; readonly records: readonly BlockState[] } | null =
    null
  /** Keys have put these pairs around what is selected. */
  private around: { readonly content: Content; readonly pairs: Closers } | null = null

  /** The text that a key has just left, as it was before. */
  private interrupted: (InterruptedText & { readonly content: Content; readonly left: string }) | null = null

  constructor(private readonly kivo: Engine) {}

  of(content: Content): Closers {
    return content === this.content ? this.closers : []
  }

  /** How many characters of a text they are. */
  lengthIn(content: Content): number {
    return this.of(content).reduce((length, { close }) => length + close.end - close.start, 0)
  }

  /** These are left in a text after an input. */
  set(content: Content, closers: Closers): void {
    if (content !== this.content) {
      if (closers.length === 0) return
      this.leave()
    }
    this.content = closers.length > 0 ? content : null
    this.closers = closers
    this.stored = null
  }

  add(content: Content, closer: AddedCloser): void {
    this.set(content, [...this.of(content), closer])
  }

  /** A key puts a pair around what is selected in a text, within those of the keys before. */
  surround(content: Content, changes: readonly [opening: TextChange, closing: TextChange]): void {
    const outer = this.around?.content === content ? closersAfter(this.around.pairs, changes) : []
    content.edit(changes)
    const [{ start, insert: opener }, { start: end, insert: closer }] = changes
    const [first, last] = [start + opener.length, end + opener.length]
    const close = { start: last, end: last + closer.length }
    this.around = { content, pairs: [{ open: { start, end: first }, close, isOfCommand: false }, ...outer] }
  }

  /** Something else is about to be written between the pairs: their openers were the beginning of that. */
  replaceSurrounded(): void {
    const { around } = this
    this.around = null
    if (!around) return
    const { content, pairs } = around
    this.set(content, [...pairs, ...this.of(content)])
    const [inner, outer] = [pairs[0], pairs.at(-1)]
    if (inner?.open && outer?.open)
      beginTypingOver(
        content,
        { start: inner.open.end, end: inner.close.start },
        { start: outer.open.start, end: outer.close.end },
      )
  }

  /** The same for a key that writes no character: what it finds is the pairs alone. */
  clearSurrounded(): void {
    const { around } = this
    const [pair] = around?.pairs ?? []
    this.replaceSurrounded()
    if (!around || !pair?.open) return
    const { content } = around
    const { end: start } = pair.open
    content.edit({ start, end: pair.close.start, insert: '' })
    content.setCursor(start, start, true)
  }

  /** A text without the pairs that keys have put around what is selected in it, and where that is then; null without any. */
  withoutSurrounding(content: Content): (SourceRange & { readonly text: string }) | null {
    const { pairs = [] } = this.around?.content === content ? this.around : {}
    const [inner, outer] = [pairs[0], pairs.at(-1)]
    if (!inner?.open || !outer?.open) return null
    const { text } = content
    const { start } = outer.open
    const selected = text.slice(inner.open.end, inner.close.start)
    return {
      text: text.slice(0, start) + selected + text.slice(outer.close.end),
      start,
      end: start + selected.length,
    }
  }

  /**
   * Takes the pairs away that keys have put around what is selected. What this returns puts them around the caret: there they
   * begin what is written in the place of the selected text.
   */
  unwrapSurrounded(): (() => void) | null {
    const { content, pairs = [] } = this.around ?? {}
    const [inner, outer] = [pairs[0], pairs.at(-1)]
    const plain = content && this.withoutSurrounding(content)
    if (!plain || !inner?.open || !outer) return null
    this.around = null
    const { text } = content
    const { start } = plain
    const opening = text.slice(start, inner.open.end)
    const closing = text.slice(inner.close.start, outer.close.end)
    content.edit([
      { start, end: inner.open.end, insert: '' },
      { ...inner.close, end: outer.close.end, insert: '' },
    ])
    content.setCursor(start, plain.end, true)
    return () => {
      const place = content.getCursor()?.start.offset ?? 0
      const caret = place + opening.length
      content.edit({ start: place, end: place, insert: opening + closing })
      content.setCursor(caret, caret, true)
      const moved = pairs.map((pair) => ({
        ...pair,
        open: pair.open && shifted(pair.open, place - start),
        close: shifted(pair.close, caret - inner.close.start),
      }))
      this.set(content, [...moved, ...this.of(content)])
      beginTypingOver(content, { start: caret, end: caret }, { start: place, end: caret + closing.length })
    }
  }

  /** A text has changed. */
  follow(content: Content, changes: readonly TextChange[]): void {
    if (content === this.around?.content) this.around = null
    if (content === this.content) this.set(content, closersAfter(this.closers, changes))
  }

  /** What stood in a text from `start` on is the text of another block now. */
  moveTo(content: Content, from: Content, start: number): void {
    const closers = this.of(from).map((closer) => ({
      ...closer,
      open: closer.open && shifted(closer.open, -start),
      close: shifted(closer.close, -start),
    }))
    this.set(from, [])
    this.set(content, closers)
    if (this.around?.content === from) this.around = { ...this.around, content }
  }

  /** Whether an offset lies within a mark that is not closed by its author yet. */
  isInMark(content: Content, offset: number): boolean {
    return this.besideMark(content, offset) !== offset
  }

  /** For an offset within such a mark, its side towards the text; any other offset stays. */
  private besideMark(content: Content, offset: number): number {
    const isIn = ({ start, end }: SourceRange): boolean => start < offset && offset < end
    for (const { open, close } of wholeClosers(content.text, this.of(content))) {
      if (isIn(close)) return close.start
      if (open && isIn(open)) return open.end
    }
    return offset
  }

  /** Where the marks begin that commands have written right before a place. A blank behind them would undo them. */
  startOfMarks(content: Content, place: number): number {
    const pair = this.of(content).find(({ open, isOfCommand }) => isOfCommand && open?.end === place)
    const start = pair?.open?.start ?? place
    return start < place && markCharacters().includes(content.text.charAt(start))
      ? this.startOfMarks(content, start)
      : place
  }

  /** Where marks end that stand right behind a place and wait there for the rest of their text. */
  endOfMarks(content: Content, place: number): number {
    const pair = this.of(content).find(
      ({ open, close, isOfCommand }) => isOfCommand && close.start === place && open && open.end < place,
    )
    return pair ? this.endOfMarks(content, pair.close.end) : place
  }

  /** All marks around a place that commands have written, and that hold nothing yet; null where there are none. */
  begunAt(content: Content, place: number): SourceRange | null {
    const { open, close } = emptyPairsAt(this.of(content), place).at(-1) ?? {}
    return open && close ? { start: open.start, end: close.end } : null
  }

  /** All marks of commands that hold nothing yet. */
  private get begun(): Closers {
    return this.closers.flatMap(({ close }) => emptyPairsAt(this.closers, close.start))
  }

  /** The caret is about to select text: nothing will be written where it was. */
  dropBegun(): void {
    const { content, begun, kivo } = this
    if (content && begun.length > 0) kivo.editor.transactions.absorb(() => this.drop(content, begun))
  }

  /** For the history: undoing an input brings back what could be typed over before it. */
  get state(): AddedClosersState | null {
    return this.content && { path: contentPath(this.content), closers: this.closers }
  }

  set state(state: AddedClosersState | null) {
    this.content = state && resolveContent(this.kivo, state.path)
    this.closers = this.content && state ? state.closers : []
    this.stored = null
  }

  /**
   * The text is left, or taken apart, at the caret. What stands right before that is accepted by going on behind it; but a
   * command's marks without a text are of no use anywhere.
   */
  leave(): void {
    this.interrupted = null
    const { content, closers } = this
    if (!content) return
    const { text } = content
    const caret = content.getCursor()?.start.offset ?? 0
    const accepted = closersBefore(closers, caret)
    this.closers = closers.filter(
      (closer) => closer.isOfCommand || closer.endsBlock || !accepted.includes(closer),
    )
    this.drop(
      content,
      this.closers.filter(({ endsBlock }) => !endsBlock),
    )
    this.interrupted = { content, left: content.text, text, place: caret, closers }
  }

  /** A text with the caret at `place`, as it was before the key that has left it. */
  beforeKey(content: Content, place: number): InterruptedText {
    const { interrupted } = this
    const isLeft = interrupted?.content === content && interrupted.left === content.text
    return isLeft ? interrupted : { text: content.text, place, closers: this.of(content) }
  }

  /** Leaves the text, perhaps for a while: another view takes the document. */
  pause(): PausedClosers | null {
    const { content, closers } = this
    const cursor = content?.getCursor()
    const typed = content &&
      cursor && {
        text: content.text,
        anchor: cursor.anchor.offset,
        focus: cursor.focus.offset,
        closers,
      }
    this.dropUnused()
    this.leave()
    return typed ? { ...typed, left: content.text } : null
  }

  /** Puts back the marks that wait to be typed over, and the caret before them, if its text is still as it was left. */
  resume({ left, text, anchor, focus, closers }: PausedClosers): void {
    const content = this.kivo.editor.selection.getTextSelection()?.anchor.block
    // A file that was read again has lost the blank behind the last word.
    if (content?.text.trimEnd() !== left.trimEnd()) return
    content.edit(differences(content.text, text))
    content.setCursor(anchor, focus, true)
    this.set(content, closers)
  }

  /** The author saves in the middle of a line: then the page shows what the file holds. */
  dropUnused(): void {
    const { content, closers, kivo } = this
    if (!content) return
    const { stay } = withoutUnused(content, closers)
    const isUnused = ({ close, isOfCommand, endsBlock }: AddedCloser): boolean =>
      !isOfCommand &&
      !endsBlock &&
      !stay.some((marks) => marks.close.start <= close.start && close.end <= marks.close.end)
    kivo.editor.transactions.absorb(() => this.drop(content, closers.filter(isUnused)))
  }

  /** Wherever the caret has gone, the lines that it has left lose what nobody typed there. That is no step of the history. */
  followCaret(): void {
    if (!this.isSurroundedSelected) this.around = null
    const { content, closers, kivo } = this
    if (!content) return
    if (!content.outMostBlock) {
      this.set(content, [])
      return
    }
    // What is typed after a click into a mark must not part it.
    const { start, isCollapsed } = content.getCursor() ?? {}
    if (start && isCollapsed && this.isInMark(content, start.offset)) {
      const place = this.besideMark(content, start.offset)
      content.setCursor(place, place, true)
    }
    const selection = kivo.editor.selection.getTextSelection()
    const ends = selection ? [selection.anchor, selection.focus] : []
    const carets = ends.filter(({ block }) => block === content).map(({ offset }) => offset)
    const isLeft = ({ close, endsBlock }: AddedCloser): boolean => {
      if (endsBlock) return carets.length === 0
      const [start, end] = lineBounds(content.text, close.start)
      return !carets.some((caret) => caret >= start && caret <= end)
    }
    const unused = [...this.passed(content, carets), ...(selection?.isCollapsed === false ? this.begun : [])]
    const left = closers.filter((closer) => isLeft(closer) || unused.includes(closer))
    if (left.length > 0) kivo.editor.transactions.absorb(() => this.drop(content, left))
    if (carets.length === 0) this.set(content, [])
  }

  private get isSurroundedSelected(): boolean {
    const { content, pairs } = this.around ?? {}
    const cursor = content?.getCursor()
    return cursor?.start.offset === pairs?.[0]?.open?.end && cursor?.end.offset === pairs?.[0]?.close.start
  }

  /**
   * Marks behind which the caret has gone though they do not end a format as they stand: with a blank or nothing before them.
   * Those of a command are also left at their start.
   */
  private passed(content: Content, carets: readonly number[]): Closers {
    const { text } = content
    const [first, last] = [Math.min(...carets), Math.max(...carets)]
    // Right behind marks that end a format, or will once a blank follows, typing may still accept them.
    const spaced = `${text.slice(0, first)} ${text.slice(first)}`
    const isWaiting = ({ close }: AddedCloser): boolean =>
      close.end === first && [text, spaced].some((read) => endsFormat(content.syntaxOf(read) ?? [], close))
    const whole = wholeClosers(text, this.closers).filter(
      (closer) =>
        (closer.close.end <= first && !isWaiting(closer)) ||
        (closer.isOfCommand && closer.open && last <= closer.open.start),
    )
    if (whole.length === 0 || withoutUnused(content, whole).text === text) return []
    return this.closers.filter(({ close }) =>
      whole.some((marks) => marks.close.start <= close.start && close.end <= marks.close.end),
    )
  }

  /** The records as they are to be stored: as if the line had been left. */
  withoutClosers(records: readonly BlockState[]): readonly BlockState[] {
    const { content, closers, kivo } = this
    if (!content?.outMostBlock || kivo.editor.transactions.isActive) return records
    if (this.stored?.from !== records) {
      const { text } = withoutUnused(content, closers)
      const whole = { start: 0, end: content.text.length, insert: text }
      const change = editOp(content.path, 'text-unicode', textEdit(content.text, [whole]))
      this.stored = {
        from: records,
        records: text === content.text ? records : applyOperation(records, change),
      }
    }
    return this.stored.records
  }

  private drop(content: Content, closers: Closers): void {
    const { text: before } = content
    const { text, steps, moved } = withoutUnused(content, closers)
    const others = this.closers.filter((closer) => !closers.includes(closer) || isSetApart(before, closer))
    if (text !== before) {
      const cursor = content.getCursor()
      const ends = this.kivo.editor.selection.getTextSelection()
      for (const changes of steps) content.edit(changes)
      if (cursor) content.setCursor(moved(cursor.anchor.offset), moved(cursor.focus.offset), true)
      else content.update()
      // One end of a selection may be here, the other in another block.
      if (!cursor && (ends?.anchor.block === content || ends?.focus.block === content)) {
        const placeOf = ({ block, offset }: SelectionEndpoint) => ({
          block,
          offset: block === content ? moved(offset) : offset,
        })
        this.kivo.editor.selection.setSelection(
          createTextSelectionState(placeOf(ends.anchor), placeOf(ends.focus)),
        )
      }
    }
    this.set(
      content,
      others.map((closer) => ({
        ...closer,
        open: closer.open && { start: moved(closer.open.start), end: moved(closer.open.end) },
        close: { start: moved(closer.close.start), end: moved(closer.close.end) },
      })),
    )
    if (text !== before) content.checkInlineUpdate(before)
  }
}

/** The marks of commands on both sides of a place between which nothing else stands, from the inside out. */
export function emptyPairsAt(closers: Closers, start: number, end = start): Closers {
  const pair = closers.find(
    ({ open, close, isOfCommand }) => isOfCommand && open?.end === start && close.start === end,
  )
  return pair?.open ? [pair, ...emptyPairsAt(closers, pair.open.start, pair.close.end)] : []
}

const shifted = ({ start, end }: SourceRange, by: number): SourceRange => ({
  start: start + by,
  end: end + by,
})

/** The closers that are left after changes. */
const closersAfter = (closers: Closers, changes: readonly TextChange[]): Closers =>
  closers.flatMap((closer) => {
    const close = markAfter(closer.close, changes)
    return close ? { ...closer, open: closer.open && markAfter(closer.open, changes), close } : []
  })

/** Where a mark is after changes. One in which something was written is none any more, but of one that was cut, the rest is. */
function markAfter(mark: SourceRange, changes: readonly TextChange[]): SourceRange | null {
  const isParted = changes.some(({ start, end, insert }) => insert && start < mark.end && mark.start < end)
  const [start, end] = [placeAfter(changes, mark.start), placeAfter(changes, mark.end, true)]
  return !isParted && start < end ? { start, end } : null
}
