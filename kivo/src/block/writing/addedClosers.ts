import { editOp } from 'ot-json1'
import { markCharacters } from '../../config/inlineFormats'
import type { Engine, SelectionEndpoint } from '../../engine'
import { MARKERS } from '../../inline/formats/markerPairs'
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
import { endsFormat, withoutUnused } from './unusedClosers'
import { closersIn, isOfFormat, moveWriting, remember, setClosers, takeLastEdit } from './writing'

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

/** By these keys the caret steps over a closer that stands in its way. By any other one, or the mouse, it leaves the pair. */
const STEPS: ReadonlySet<string> = new Set(['ArrowLeft', 'ArrowRight', 'End', 'Tab'])

/**
 * The closing marks that the engine has added to a text and that its author has not typed, wherever in it they are by now.
 * Only these are typed over, make way for the same character, and go with what they close. They stay if the caret steps over
 * them from inside, go when it leaves their pair in any other way, and are not stored before.
 */
export class AddedClosers {
  /** The last text that got any. */
  private holder: Content | null = null
  private stored: { readonly from: readonly BlockState[]; readonly records: readonly BlockState[] } | null =
    null
  private isStepping = false

  constructor(private readonly kivo: Engine) {
    const { eventCenter, domNode } = kivo
    const follow = (key = ''): void => {
      this.isStepping = STEPS.has(key)
    }
    eventCenter.attachDOMEvent(domNode, 'keydown', ({ key }: KeyboardEvent) => follow(key), true)
    eventCenter.attachDOMEvent(domNode, 'mousedown', () => follow(), true)
  }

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
    const { text } = content
    const isDoubled = MARKERS.includes(text.charAt(offset)) && text[offset - 1] === text[offset]
    const isWaiting = (side: 'start' | 'end'): boolean =>
      closersIn(content).some(({ close }) => close[side] === offset)
    return this.besideMark(content, offset) !== null || (isDoubled && isWaiting('end') && isWaiting('start'))
  }

  /**
   * Where the caret goes from an offset within a mark, as between the two stars of "**": to the end of the mark that is
   * beside the text of its format. Null when the offset is in no mark.
   */
  private besideMark(content: Content, offset: number): number | null {
    const isIn = ({ start, end }: SourceRange): boolean => start < offset && offset < end
    for (const { open, close } of closersIn(content).filter(isOfFormat)) {
      if (isIn(close)) return close.start
      if (open && isIn(open)) return open.end
    }
    return null
  }

  /** Where the marks begin that commands have written right before a place. A blank behind them would undo them. */
  startOfMarks(content: Content, place: number): number {
    const pair = closersIn(content).find((closer) => isOfFormat(closer) && closer.open?.end === place)
    const start = pair?.open?.start ?? place
    return start < place && markCharacters().includes(content.text.charAt(start))
      ? this.startOfMarks(content, start)
      : place
  }

  /** Where marks end that stand right behind a place and wait there for the rest of their text. */
  endOfMarks(content: Content, place: number): number {
    const pair = closersIn(content).find(
      (closer) =>
        isOfFormat(closer) && closer.close.start === place && closer.open && closer.open.end < place,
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

  /** The text is left, or taken apart, at the caret. */
  leave(): void {
    const { content, closers } = this
    const { activeContentBlock: active } = this.kivo.editor
    if (active) takeLastEdit(active, 'begun')
    if (!content) return
    const { text } = content
    const caret = content.getCursor()?.start.offset ?? 0
    this.drop(
      content,
      closers.filter(({ kind }) => kind !== 'last line' && kind !== 'accepted'),
    )
    remember(content, { begun: { text, place: caret, closers } })
  }

  /** Leaves the text, perhaps for a while: another view takes the document. */
  pause(): PausedClosers | null {
    const { content, closers } = this
    const text = content?.text ?? ''
    const cursor = content?.getCursor()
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
    const unused = closers.filter(({ kind }) => kind === 'added')
    kivo.editor.transactions.absorb(() => this.drop(content, unused))
  }

  /** Wherever the caret has gone, the lines that it has left lose what nobody typed there. That is no step of the history. */
  followCaret(): void {
    const { content, kivo } = this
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
    const [first, last] = [Math.min(...carets), Math.max(...carets)]
    const passed = this.isStepping
      ? closersBefore(this.closers, first).filter(({ kind }) => kind === 'added')
      : []
    if (passed.length > 0) kivo.editor.transactions.absorb(() => this.accept(content, passed))
    const reached = closersBefore(this.closers, last).filter(({ kind }) => kind === 'accepted')
    const isLeft = (closer: AddedCloser): boolean => {
      const { open, close, kind } = closer
      if (kind === 'last line') return carets.length === 0
      if (isOfFormat(closer)) return !carets.some((caret) => isInLine(content, close, caret))
      const isInside = (open?.end ?? 0) <= first && last <= close.start
      return carets.length < ends.length || !(isInside || reached.includes(closer))
    }
    const unused = [...this.unread(content, carets), ...(selection?.isCollapsed === false ? this.begun : [])]
    const left = this.closers.filter((closer) => isLeft(closer) || unused.includes(closer))
    if (left.length > 0) kivo.editor.transactions.absorb(() => this.drop(content, left))
    if (carets.length === 0) this.set(content, [])
  }

  /** These closers are the author's from now on, as if they had been typed. They may still be. */
  accept(content: Content, accepted = closersIn(content).filter(({ kind }) => kind === 'added')): void {
    const closers = closersIn(content).map(
      (closer): AddedCloser => (accepted.includes(closer) ? { ...closer, kind: 'accepted' } : closer),
    )
    this.set(content, closers)
    for (const { close } of accepted) content.retype(close.start)
  }

  /**
   * Marks of a command that are not read, with a blank or nothing before the closing ones, and from which the caret has
   * gone away: behind these, or before the opening ones.
   */
  private unread(content: Content, carets: readonly number[]): Closers {
    const { text } = content
    const [first, last] = [Math.min(...carets), Math.max(...carets)]
    // Right behind marks that end a format, or will once a blank follows, typing may still accept them.
    const spaced = `${text.slice(0, first)} ${text.slice(first)}`
    const isWaiting = ({ close }: AddedCloser): boolean =>
      close.end === first && [text, spaced].some((read) => endsFormat(content.syntaxOf(read) ?? [], close))
    const passed = this.closers
      .filter(isOfFormat)
      .filter(
        (closer) =>
          (closer.close.end <= first && !isWaiting(closer)) || (closer.open && last <= closer.open.start),
      )
    return passed.length > 0 && withoutUnused(content, passed).text !== text ? passed : []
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
      this.closers.filter((closer) => !closers.includes(closer)),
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

function isInLine({ text }: Content, { start }: SourceRange, place: number): boolean {
  const [first, last] = lineBounds(text, start)
  return first <= place && place <= last
}

/** The marks of commands on both sides of a place between which nothing else stands, from the inside out. */
export function emptyPairsAt(closers: Closers, start: number, end = start): Closers {
  const pair = closers.find(
    (closer) => isOfFormat(closer) && closer.open?.end === start && closer.close.start === end,
  )
  return pair?.open ? [pair, ...emptyPairsAt(closers, pair.open.start, pair.close.end)] : []
}
