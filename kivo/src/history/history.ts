import { type JSONOp, type JSONOpList, type } from 'ot-json1'
import { ChangeSource } from '../config/constants'
import type { EditorCore, Events, Transactions, UndoHistory } from '../engine'
import { copySelectionState, equalSelections } from '../selection/state'
import type { SelectionState, TextPoint } from '../selection/types'
import { applyOperation, composedTo, leadingTo } from '../state/applyOperation'
import type { BlockState } from '../state/blockState'
import {
  type ChangePayload,
  getPreviousDoc,
  getRecordSelection,
  isHistorySuppressed,
} from '../state/changePayload'
import { invertOn } from '../state/operations'

/** One step back or forth. Entries are never written to, so they are shared and not copied. */
export interface HistoryEntry {
  /** Stays the same while other changes join the step, and while it is undone and redone. */
  readonly id: number
  readonly operation: JSONOp
  /** What to select once the operation is applied. */
  readonly selection: SelectionState | null
  /** No step: it leads to the blocks that the document had under another syntax, which the steps before it apply to. */
  readonly isReading?: true
  /** It takes back what has been made of typed text. */
  readonly isConversion?: true
  /** It replaces the document, as when another program has written that. */
  readonly isRebuild?: true
}

/** Everything that can be undone and redone in a document, for a host that shows several in one editor. */
export interface HistoryRecord {
  readonly stack: {
    /** Oldest first. */
    readonly undo: readonly HistoryEntry[]
    readonly redo: readonly HistoryEntry[]
  }
  /** When the current group of changes began, in milliseconds since the epoch; 0 when none is open. */
  readonly lastRecorded?: number
}

export const DEFAULT_OPTIONS = {
  /** Changes within this many milliseconds of a group's first one join it. */
  delay: 1000,
  maxStack: 100,
  /** Record only what the user changes; undo then leaves all other changes in place. */
  userOnly: false,
}

/** The engine as the history needs it. */
interface HistoryHost {
  readonly canMutate: boolean
  readonly eventCenter: Pick<Events, 'on'>
  readonly editor: Pick<EditorCore, 'replayContents' | 'readAgain'> & {
    readonly jsonState: { readonly rawState: readonly BlockState[] }
    readonly transactions: Pick<Transactions, 'assertStandalone' | 'flush'>
    readonly selection: { getSelectionState(): SelectionState | null }
  }
}

/** Each part of a step is compared with each of a change: more would take seconds. */
const MOST_COMPARED = 50_000

type InputKind = 'insert' | 'delete'

const isEmpty = (operation: JSONOp): boolean => !operation || operation.length === 0

function inputKindOf(inputType: string): InputKind | null {
  if (inputType.startsWith('insert')) return 'insert'
  return inputType.startsWith('delete') ? 'delete' : null
}

export class History implements UndoHistory {
  private readonly undoStack: HistoryEntry[] = []
  private readonly redoStack: HistoryEntry[] = []
  private lastId = 0
  private groupStart = 0
  /** What the document was before the current group of changes, as far as that is known. */
  private groupDocument: readonly BlockState[] | null = null
  private lastInput: InputKind | null = null
  /** Set when the next entry is to restore another selection than the one before its change. */
  private pendingSelection: SelectionState | null = null
  /** The selection right after the last change: when it differs at the next one, the caret was moved in between. */
  private lastSelection: SelectionState | null = null
  private readonly options: typeof DEFAULT_OPTIONS

  constructor(
    private readonly kivo: HistoryHost,
    options: Partial<typeof DEFAULT_OPTIONS> = {},
  ) {
    this.options = { ...DEFAULT_OPTIONS, ...options }
    kivo.eventCenter.on('json-change', (change: ChangePayload) => this.onChange(change))
  }

  canUndo(): boolean {
    return this.undoStack.length > 0
  }

  canRedo(): boolean {
    return this.redoStack.length > 0
  }

  undo(): void {
    this.replay(this.undoStack, this.redoStack)
  }

  redo(): void {
    this.replay(this.redoStack, this.undoStack)
  }

  clear(): void {
    this.setHistory({ stack: { undo: [], redo: [] } })
  }

  cutoff(selection: SelectionState | null = null): void {
    this.groupStart = 0
    this.groupDocument = null
    if (selection) this.pendingSelection = copySelectionState(selection)
  }

  /** Called before typed input is applied: a word, a line and a run of deletions are steps of their own. */
  markInputBoundary(inputType: string, data: string | null): void {
    const kind = inputKindOf(inputType)
    if (!kind) return
    const startsWord = kind === 'insert' && /\s/.test(data ?? '')
    if (startsWord || kind !== this.lastInput) this.cutoff()
    this.lastInput = kind
  }

  /**
   * Records a replacement of the document, before it is applied, as a step that nothing joins. What was undone can still be
   * redone where it changes other blocks only.
   */
  recordRebuild(operation: JSONOp, before: readonly BlockState[], selection: SelectionState | null): void {
    if (isEmpty(operation)) return
    const inverse = invertOn(operation, before)
    if (isEmpty(inverse)) return
    const undone = partsOf(this.redoStack)
    const mayStay =
      !this.redoStack.some(({ isRebuild }) => isRebuild) && undone * partsIn(operation ?? []) < MOST_COMPARED
    const redo = mayStay ? transformed(this.redoStack, operation) : []
    replaceEntries(this.redoStack, partsOf(redo) === undone ? redo : [])
    this.push({ id: ++this.lastId, operation: inverse, selection, isRebuild: true })
    this.cutoff()
  }

  /** Makes a change that the user did not ask for a part of the steps around it. */
  absorb(operation: JSONOp, before: readonly BlockState[]): void {
    const inverse = invertOn(operation, before)
    for (const stack of [this.undoStack, this.redoStack]) {
      const entry = stack.pop()
      if (!entry) continue
      const goal = () => applyOperation(before, entry.operation)
      stack.push({ ...entry, operation: composedTo(goal, inverse, entry.operation) })
    }
  }

  /** The document, which had been `before`, has been read anew under another syntax. */
  recordReading(before: readonly BlockState[]): void {
    for (const stack of [this.undoStack, this.redoStack]) this.pushReading(stack, before)
    this.cutoff()
  }

  /** The id of the step that would be undone next. */
  get lastStep(): number | undefined {
    return this.undoStack.findLast(({ isReading }) => !isReading)?.id
  }

  get undoneStep(): number | undefined {
    return this.redoStack.findLast(({ isReading }) => !isReading)?.id
  }

  /**
   * Makes the last step a part of an earlier one, as if both had been done at once: what had to wait for the host belongs to
   * what the user did, whatever was done since. It stays a step of its own when its block was replaced in between.
   */
  joinLastStep(id: number | undefined): void {
    if (id === this.lastStep || !this.undoStack.some((entry) => entry.id === id)) return
    const earlier = [...this.undoStack]
    let undo = earlier.pop()?.operation ?? null
    let document = this.kivo.editor.jsonState.rawState
    const later: HistoryEntry[] = []
    for (let entry = earlier.pop(); entry; entry = earlier.pop()) {
      const goal = applyOperation(applyOperation(document, undo), entry.operation)
      if (entry.id === id) {
        earlier.push({ ...entry, operation: composedTo(() => goal, undo, entry.operation) })
        break
      }
      const change = invertOn(undo, document)
      const moved = type.tryTransform(change, entry.operation, 'right')
      if (!moved.ok) return
      const earlierChange = moved.result ?? null
      const operation = leadingTo(
        applyOperation(goal, earlierChange),
        type.transform(entry.operation, change, 'left') ?? null,
      )
      undo = invertOn(earlierChange, goal)
      document = applyOperation(document, operation)
      const selection = movedSelection(entry.selection, earlierChange)
      if (!isEmpty(operation)) later.push({ ...entry, operation, selection })
    }
    replaceEntries(this.undoStack, [...earlier, ...later.reverse()])
    this.cutoff()
  }

  getHistory(): HistoryRecord {
    return { stack: { undo: [...this.undoStack], redo: [...this.redoStack] }, lastRecorded: this.groupStart }
  }

  setHistory({ stack, lastRecorded = 0 }: HistoryRecord): void {
    replaceEntries(this.undoStack, stack.undo)
    replaceEntries(this.redoStack, stack.redo)
    this.groupStart = lastRecorded
    this.groupDocument = null
    this.pendingSelection = null
    this.lastSelection = null
  }

  /** The last step has made a block of typed text. */
  markConversion(): void {
    const entry = this.undoStack.pop()
    if (entry) this.undoStack.push({ ...entry, isConversion: true })
  }

  continueStep(): void {
    this.groupStart = Date.now()
  }

  private onChange(change: ChangePayload): void {
    if (isHistorySuppressed(change) || !change.op) return
    if (this.options.userOnly && change.source !== ChangeSource.User) {
      this.groupDocument = null
      for (const stack of [this.undoStack, this.redoStack])
        replaceEntries(stack, transformed(stack, change.op))
    } else {
      this.record(change.op, getPreviousDoc(change), getRecordSelection(change))
    }
  }

  private record(
    operation: JSONOp,
    before: readonly BlockState[],
    selectionBefore: SelectionState | null,
  ): void {
    if (isEmpty(operation)) return
    let selection = this.pendingSelection ?? selectionBefore
    this.pendingSelection = null
    if (!equalSelections(selection, this.lastSelection)) this.cutoff()
    this.lastSelection = this.currentSelection()
    this.redoStack.length = 0

    let inverse = invertOn(operation, before)
    const now = Date.now()
    const group = this.groupStart + this.options.delay > now ? this.undoStack.pop() : undefined
    if (group) {
      const goal = () => this.groupDocument ?? applyOperation(before, group.operation)
      inverse = composedTo(goal, inverse, group.operation)
      selection = group.selection
    } else {
      this.groupStart = now
      this.groupDocument = before
    }
    // Changes that cancel each other out leave nothing to undo.
    if (!isEmpty(inverse)) this.push({ id: group?.id ?? ++this.lastId, operation: inverse, selection })
  }

  private push(entry: HistoryEntry): void {
    this.undoStack.push(entry)
    if (this.undoStack.length > this.options.maxStack) this.undoStack.shift()
  }

  /** Takes the last step of one stack and leaves its inverse on the other. */
  private replay(from: HistoryEntry[], to: HistoryEntry[]): void {
    if (!this.kivo.canMutate) return
    const { editor } = this.kivo
    editor.transactions.assertStandalone()
    editor.transactions.flush()
    while (from.at(-1)?.isReading) this.readNextStep(from)
    const entry = from.at(-1)
    if (!entry) return
    const inverse = invertOn(entry.operation, editor.jsonState.rawState)
    from.pop()
    to.push({ ...entry, operation: inverse, selection: this.currentSelection() })
    this.cutoff()
    editor.replayContents(entry.operation, entry.selection, entry.isConversion && from === this.undoStack)
    this.lastSelection = this.currentSelection()
  }

  /** Turns the next step, from before a change of the syntax, into one that leads to the same text as it reads now. */
  private readNextStep(stack: HistoryEntry[]): void {
    const { editor } = this.kivo
    const reading = stack.pop()
    const step = stack.pop()
    if (!reading || !step) return
    const oldBlocks = applyOperation(editor.jsonState.rawState, reading.operation)
    const before = applyOperation(oldBlocks, step.operation)
    const { operation, selection } = editor.readAgain(before, step.selection)
    this.pushReading(stack, before)
    if (operation) stack.push({ ...step, operation, selection })
  }

  /** Holds the old blocks themselves, by which their source is known. */
  private pushReading(stack: HistoryEntry[], before: readonly BlockState[]): void {
    if (stack.length === 0 || stack.at(-1)?.isReading) return
    const operation = [{ r: true, i: before }]
    stack.push({ id: ++this.lastId, operation, selection: null, isReading: true })
  }

  private currentSelection(): SelectionState | null {
    return this.kivo.editor.selection.getSelectionState()
  }
}

const replaceEntries = (stack: HistoryEntry[], entries: readonly HistoryEntry[]): void => {
  stack.splice(0, stack.length, ...entries)
}

/** How much steps remove, insert and edit. After a change, it is less if they no longer do all that they did. */
const partsOf = (stack: readonly HistoryEntry[]): number =>
  partsIn(stack.map(({ operation }) => operation ?? []))

const partsIn = (operation: JSONOpList): number =>
  operation.reduce<number>((sum, part) => {
    if (typeof part !== 'object') return sum
    return sum + (Array.isArray(part) ? partsIn(part) : Object.keys(part).length)
  }, 0)

/** A text selection as it is after a change. */
function movedSelection(selection: SelectionState | null, change: JSONOp): SelectionState | null {
  if (selection?.kind !== 'text') return selection
  const [anchor, focus] = [selection.anchor, selection.focus].map(({ path, offset }): TextPoint => {
    // Half a character on: a caret behind a text stays behind what is added to it.
    const moved = type.transformPosition([...path, offset + 0.5], change)
    return moved ? { path: moved.slice(0, -1), offset: Math.floor(Number(moved.at(-1))) } : { path, offset }
  })
  return anchor && focus ? { kind: 'text', anchor, focus } : selection
}

/** The entries as they are after a change that the history does not undo. */
export function transformed(stack: readonly HistoryEntry[], change: JSONOp): HistoryEntry[] {
  const entries: HistoryEntry[] = []
  let incoming = change
  for (const entry of stack.toReversed()) {
    const operation = type.transformNoConflict(entry.operation, incoming, 'left')
    incoming = type.transformNoConflict(incoming, entry.operation, 'right')
    // What is selected once the operation is applied.
    const selection = movedSelection(entry.selection, incoming)
    if (!isEmpty(operation)) entries.push({ ...entry, operation, selection })
  }
  return entries.reverse()
}
