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
import { textChange } from '../../utils/textChange'
import type { Content } from '../base/content'
import { closersBefore } from './autoPair'
import { endsFormat, isSetApart, wholeClosers, withoutUnused } from './unusedClosers'
import { closersIn, moveWriting, remember, setClosers, takeLastEdit } from './writing'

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
  /** The last text that got any. */
  private holder: Content | null = null
  private stored: { readonly from: readonly BlockState[]; readonly records: readonly BlockState[] } | null =
    null

  constructor(private readonly kivo: Engine) {}

  private get closers(): Closers {
    return this.holder ? closersIn(this.holder) : []
  }

  /** One text at a time has any. */
  private get content(): Content | null {
    return this.closers.length > 0 ? this.holder : null
  }

  /** These are left in a text after an input. */
  set(content: Content, closers: Closers): void {
    const { holder } = this
    if (holder !== content && closers.length > 0) {
      this.leave()
      if (holder) setClosers(holder, [])
      this.holder = content
    }
    setClosers(content, closers)
    this.stored = null
  }

  add(content: Content, closer: AddedCloser): void {
    this.set(content, [...closersIn(content), closer])
  }

  /** What stood in a text from `start` on is the text of another block now. */
  moveTo(content: Content, from: Content, start: number): void {
    moveWriting(content, from, start)
    if (this.holder === from) this.holder = content
  }

  /** Whether an offset lies within a mark that is not closed by its author yet. */
  isInMark(content: Content, offset: number): boolean {
    return this.besideMark(content, offset) !== null
  }

  /** The side towards the text of such a mark around an offset. */
  private besideMark(content: Content, offset: number): number | null {
    const isIn = ({ start, end }: SourceRange): boolean => start < offset && offset < end
    for (const { open, close } of wholeClosers(content.text, closersIn(content))) {
      if (isIn(close)) return close.start
      if (open && isIn(open)) return open.end
    }
    return null
  }

  /** Where the marks begin that commands have written right before a place. A blank behind them would undo them. */
  startOfMarks(content: Content, place: number): number {
    const pair = closersIn(content).find(({ open, isOfCommand }) => isOfCommand && open?.end === place)
    const start = pair?.open?.start ?? place
    return start < place && markCharacters().includes(content.text.charAt(start))
      ? this.startOfMarks(content, start)
      : place
  }

  /** Where marks end that stand right behind a place and wait there for the rest of their text. */
  endOfMarks(content: Content, place: number): number {
    const pair = closersIn(content).find(
      ({ open, close, isOfCommand }) => isOfCommand && close.start === place && open && open.end < place,
    )
    return pair ? this.endOfMarks(content, pair.close.end) : place
  }

  /** All marks around a place that commands have written, and that hold nothing yet; null where there are none. */
  begunAt(content: Content, place: number): SourceRange | null {
    const { open, close } = emptyPairsAt(closersIn(content), place).at(-1) ?? {}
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
    if (this.holder) setClosers(this.holder, [])
    this.holder = state && resolveContent(this.kivo, state.path)
    if (this.holder && state) setClosers(this.holder, state.closers)
    this.stored = null
  }

  /**
   * The text is left, or taken apart, at the caret. What stands right before that is accepted by going on behind it; but a
   * command's marks without a text are of no use anywhere.
   */
  leave(): void {
    const { content, closers } = this
    const { activeContentBlock: active } = this.kivo.editor
    if (active) takeLastEdit(active, 'begun')
    if (!content) return
    const { text } = content
    const caret = content.getCursor()?.start.offset ?? 0
    const accepted = closersBefore(closers, caret)
    setClosers(
      content,
      closers.filter((closer) => closer.isOfCommand || closer.endsBlock || !accepted.includes(closer)),
    )
    this.drop(
      content,
      this.closers.filter(({ endsBlock }) => !endsBlock),
    )
    remember(content, { begun: { text, place: caret, closers } })
  }

  /** Leaves the text, perhaps for a while: another view takes the document. */
  pause(): PausedClosers | null {
    const { content, closers } = this
    const text = content?.text ?? ''
    const cursor = content?.getCursor()
    this.dropUnused()
    this.leave()
    return content && cursor
      ? { left: content.text, text, closers, anchor: cursor.anchor.offset, focus: cursor.focus.offset }
      : null
  }

  /** Puts back the marks that wait to be typed over, and the caret before them, if its text is still as it was left. */
  resume({ left, text, anchor, focus, closers }: PausedClosers): void {
    const content = this.kivo.editor.selection.getTextSelection()?.anchor.block
    // A file that was read again has lost the blank behind the last word.
    if (content?.text.trimEnd() !== left.trimEnd()) return
    content.edit(textChange(content.text, text))
    content.setCursor(anchor, focus, true)
    this.set(content, closers)
  }

  /** The author saves in the middle of a line: then the page shows what the file holds. */
  dropUnused(): void {
    const { content, closers, kivo } = this
    if (!content) return
    const stay = partsOf(withoutUnused(content, closers).stay, closers)
    const unused = closers.filter(
      (closer) => !closer.isOfCommand && !closer.endsBlock && !stay.includes(closer),
    )
    kivo.editor.transactions.absorb(() => this.drop(content, unused))
  }

  /** Wherever the caret has gone, the lines that it has left lose what nobody typed there. That is no step of the history. */
  followCaret(): void {
    const { content, closers, kivo } = this
    if (!content) return
    if (!content.outMostBlock) {
      this.set(content, [])
      return
    }
    // What is typed after a click into a mark must not part it.
    const { start, isCollapsed } = content.getCursor() ?? {}
    const place = start && isCollapsed ? this.besideMark(content, start.offset) : null
    if (place !== null) content.setCursor(place, place, true)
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
    return partsOf(whole, this.closers)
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
    const left = withoutUnused(content, closers)
    const { text, moved } = left
    const { selection, transactions } = this.kivo.editor
    const cursor = content.getCursor()
    const ends = selection.getTextSelection()
    // Undoing brings back those that go.
    if (text !== before) transactions.captureSelection()
    this.set(
      content,
      this.closers.filter((closer) => !closers.includes(closer) || isSetApart(before, closer)),
    )
    if (text === before) return
    content.take(left)
    if (cursor) content.setCursor(moved(cursor.anchor.offset), moved(cursor.focus.offset), true)
    else content.update()
    // One end of a selection may be here, the other in another block.
    if (!cursor && (ends?.anchor.block === content || ends?.focus.block === content)) {
      const placeOf = ({ block, offset }: SelectionEndpoint) => ({
        block,
        offset: block === content ? moved(offset) : offset,
      })
      selection.setSelection(createTextSelectionState(placeOf(ends.anchor), placeOf(ends.focus)))
    }
    content.checkInlineUpdate(before)
  }
}

/** The single closers that stand in these whole ones. */
const partsOf = (whole: Closers, closers: Closers): Closers =>
  closers.filter(({ close }) =>
    whole.some((marks) => marks.close.start <= close.start && close.end <= marks.close.end),
  )

/** The marks of commands on both sides of a place between which nothing else stands, from the inside out. */
export function emptyPairsAt(closers: Closers, start: number, end = start): Closers {
  const pair = closers.find(
    ({ open, close, isOfCommand }) => isOfCommand && open?.end === start && close.start === end,
  )
  return pair?.open ? [pair, ...emptyPairsAt(closers, pair.open.start, pair.close.end)] : []
}
