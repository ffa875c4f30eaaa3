import { type Doc, editOp, type JSONOp, removeOp, replaceOp, type } from 'ot-json1'
import type { TextOp } from 'ot-text-unicode'
import { ChangeSource } from '../config/constants'
import type { KivoOptions } from '../config/options'
import type { Path, Transactions } from '../engine'
import type { SelectionState } from '../selection/types'
import { applyOperation } from '../state/applyOperation'
import type { BlockState } from '../state/blockState'
import { looseningOperation } from './listLooseness'
import { PendingOperation } from './pendingOperation'

/**
 * What the undo history makes of a change: "merge" lets it join the step before, "isolated" makes it a step of its own, and so
 * does "conversion" for what has been made of typed text, "separate" does so for a replacement of the document, "absorbed"
 * makes it no step, so that undo and redo lead past it, and "ignore" is for the steps of the history itself.
 */
export type HistoryKind = 'merge' | 'isolated' | 'conversion' | 'separate' | 'absorbed' | 'ignore'

/** A finished change on its way into the document. */
export interface Transaction {
  readonly operation: JSONOp
  readonly source: ChangeSource
  readonly history: HistoryKind
  /** The records that the tree shows; null when it shows the result already. */
  readonly shown: readonly BlockState[] | null
  /** Set when the tree has followed; when undefined, the selection is left alone. */
  readonly selection?: SelectionState | null
  /** What undoing the change restores. */
  readonly recordSelection: SelectionState | null
}

export type ApplyOptions = Partial<Pick<Transaction, 'source' | 'history' | 'selection' | 'recordSelection'>>

/** The editor core as transactions need it. */
export interface TransactionHost {
  readonly committedState: readonly BlockState[]
  /** The committed document as far as it is shown: a long one is still being read. */
  readonly shownState: readonly BlockState[]
  readonly options: KivoOptions
  preview(operation: JSONOp): readonly BlockState[]
  getSelectionState(): SelectionState | null
  commit(transaction: Transaction): void
  /** Lets the tree correct what the edit, now at its end, has left. `after` are the records as they are by now. */
  settle(after: () => readonly BlockState[]): void
  /** Brings the tree in line with a change that is still open. */
  show(shown: readonly BlockState[], next: readonly BlockState[], selection?: SelectionState | null): void
  /** Makes the tree show the committed document again, with the selection from before the change. */
  rollBack(selection: SelectionState | null): void
}

/**
 * Every change of the document goes through here. Blocks change the page themselves and queue what they did; at the end
 * of the outermost `run`, or with the next frame when none is open, all of it is committed as one operation. When
 * anything in between throws, nothing of it remains.
 */
export class EditTransactions implements Transactions {
  private readonly pending = new PendingOperation()
  private source: ChangeSource = ChangeSource.Api
  private isIsolated = false
  private isAbsorbed = false
  /** Undefined until the first change of the transaction. */
  private recordSelection: SelectionState | null | undefined
  /** The document with the first part of what is queued, and the part that it lacks; null until somebody asks. */
  private candidate: readonly BlockState[] | null = null
  private readonly missing = new PendingOperation()
  private depth = 0
  private failure: { readonly error: unknown } | null = null
  private frame = 0
  private next: (() => void)[] = []
  private isConversion = false

  constructor(private readonly host: TransactionHost) {}

  get isActive(): boolean {
    return this.depth > 0 || !this.pending.isEmpty
  }

  get candidateState(): readonly BlockState[] {
    return this.pending.isEmpty ? this.host.shownState : this.queuedState
  }

  /** The whole document with what is queued. */
  private get queuedState(): readonly BlockState[] {
    if (this.pending.isEmpty) return this.host.committedState
    if (!this.candidate) this.candidate = this.host.preview(this.pending.compose())
    else if (!this.missing.isEmpty) this.candidate = applyOperation(this.candidate, this.missing.compose())
    this.missing.clear()
    return this.candidate
  }

  /**
   * Runs `command` and commits what it changed, all at the end of the outermost run. An inner failure fails the whole,
   * even when it is caught on the way.
   */
  run<T>(command: () => T, isIsolated = false, recordSelection: SelectionState | null = null): T {
    if (this.depth === 0) {
      this.flush()
      this.recordSelection = recordSelection
    }
    this.isIsolated ||= isIsolated
    this.depth++
    try {
      return command()
    } catch (error) {
      this.failure = { error }
      throw error
    } finally {
      this.leave()
    }
  }

  /** Makes the change under way a step of its own. Undoing it restores what is selected, and could be typed over, by now. */
  isolate(): void {
    this.isIsolated = true
    this.recordSelection = this.host.getSelectionState()
  }

  absorb<T>(command: () => T): T {
    return this.run(() => {
      this.isAbsorbed = true
      return command()
    })
  }

  thenConvert(command: () => void): void {
    if (this.isIsolated || this.isAbsorbed) command()
    else this.next.push(command)
  }

  private convert(commands: readonly (() => void)[]): void {
    for (const command of commands)
      this.run(
        () => {
          this.isConversion = true
          command()
        },
        true,
        this.host.getSelectionState(),
      )
  }

  /**
   * Applies a change given as a whole: inside a run it joins the others and the tree follows at once, otherwise it is a
   * transaction of its own.
   */
  apply(operation: JSONOp, options: ApplyOptions = {}): void {
    const { source = ChangeSource.User, history = 'merge', selection } = options
    if (this.depth > 0 && history === 'merge') {
      const shown = this.queuedState
      this.queue(operation, source)
      this.host.show(shown, this.queuedState, selection)
      return
    }
    this.assertStandalone()
    this.flush()
    const shown = this.host.committedState
    this.host.commit({
      operation: history === 'ignore' ? operation : this.correct(operation, this.host.preview(operation)),
      source,
      history,
      shown,
      selection,
      recordSelection:
        options.recordSelection === undefined ? this.host.getSelectionState() : options.recordSelection,
    })
  }

  queue(operation: JSONOp, source: ChangeSource = ChangeSource.User): void {
    if (!operation) return
    this.captureSelection()
    this.pending.add(operation)
    if (this.candidate) this.missing.add(operation)
    if (source === ChangeSource.User) this.source = source
    if (this.depth === 0) this.frame ||= requestAnimationFrame(() => this.flush())
  }

  insertOperation(path: Path, state: BlockState): void {
    this.queue([...path, { i: state }])
  }

  removeOperation(path: Path): void {
    this.queue(removeOp(path))
  }

  replaceRecordsOperation(path: Path, before: readonly BlockState[], after: readonly BlockState[]): void {
    this.queue([...path, { r: before, i: after }])
  }

  replaceOperation(path: Path, before: Doc, after: Doc): void {
    this.queue(replaceOp(path, before, after))
  }

  editOperation(path: Path, change: TextOp): void {
    this.queue(editOp(path, 'text-unicode', change))
  }

  insertValueOperation(path: Path, value: Doc): void {
    this.queue([...path, { i: value }])
  }

  /** Remembers the selection from before the change, unless it is known already. */
  captureSelection(): void {
    if (this.recordSelection === undefined) this.recordSelection = this.host.getSelectionState()
  }

  /** Commits what is queued. Inside a run that waits for its end. */
  flush(): void {
    if (this.depth > 0) return
    const commands = this.next
    if (this.pending.isEmpty) {
      this.cancel()
      this.convert(commands)
      return
    }
    const { source, recordSelection = null } = this
    const history = this.historyKind
    let transaction: Transaction
    try {
      this.settle()
      const candidate = this.queuedState
      const queued = this.pending.compose()
      // What is about to change at once needs no correction.
      const operation = commands.length > 0 ? queued : this.correct(queued, candidate)
      const shown = operation === queued ? null : candidate
      transaction = { operation, source, history, shown, recordSelection }
    } catch (error) {
      this.cancel()
      this.host.rollBack(recordSelection)
      throw error
    }
    this.cancel()
    this.host.commit(transaction)
    this.convert(commands)
  }

  private get historyKind(): HistoryKind {
    if (this.isAbsorbed) return 'absorbed'
    if (this.isConversion) return 'conversion'
    return this.isIsolated ? 'isolated' : 'merge'
  }

  /** Forgets what is queued; the tree keeps showing it. */
  cancel(): void {
    cancelAnimationFrame(this.frame)
    this.frame = 0
    this.pending.clear()
    this.missing.clear()
    this.candidate = null
    this.source = ChangeSource.Api
    this.isIsolated = false
    this.isAbsorbed = false
    this.recordSelection = undefined
    this.next = []
    this.isConversion = false
  }

  assertStandalone(): void {
    if (this.depth > 0)
      throw new Error('History and document replacement cannot run inside an edit transaction')
  }

  private leave(): void {
    if (--this.depth > 0) return
    const { failure, recordSelection = null } = this
    if (!failure) {
      this.flush()
      return
    }
    this.failure = null
    this.cancel()
    this.host.rollBack(recordSelection)
    throw failure.error
  }

  /** What is corrected joins the edit. */
  private settle(): void {
    this.depth++
    try {
      this.host.settle(() => this.queuedState)
    } finally {
      this.depth--
    }
  }

  /** The operation with what has to change along with it. */
  private correct(operation: JSONOp, result: readonly BlockState[]): JSONOp {
    const loosening = looseningOperation(this.host.committedState, result, this.host.options)
    return loosening ? type.compose(operation, loosening) : operation
  }
}
