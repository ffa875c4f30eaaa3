import type { JSONOp } from 'ot-json1'
import { followRecords } from '../block/base/block'
import type { Content } from '../block/base/content'
import { alertsAsRead, selectionAsRead } from '../block/gfm/githubAlertConversion'
import { registerBlocks } from '../block/registry'
import { ScrollPage, type SpareBlocks } from '../block/scrollPage'
import { completeDatesOnClick } from '../block/typed/typedDate'
import { AddedClosers, type PausedClosers } from '../block/writing/addedClosers'
import { type PausedTexts, UndecidedText } from '../block/writing/undecidedText'
import { keepAsText } from '../block/writing/writing'
import { Clipboard } from '../clipboard/clipboard'
import { ChangeSource } from '../config/constants'
import type { KivoOptions } from '../config/options'
import type { EditorCore, Engine, Rereading } from '../engine'
import { History, type HistoryRecord } from '../history/history'
import { InlineEngine } from '../inline/inlineEngine'
import { Search } from '../search/search'
import { followSelection, roomForCaret } from '../selection/followSelection'
import { keepOutsideFocus } from '../selection/outsideFocus'
import { Selection } from '../selection/selection'
import { showCaret } from '../selection/showCaret'
import { createTextSelectionState, resolveTextSelectionEndpoints } from '../selection/state'
import type { SelectionState, TextPoint } from '../selection/types'
import { isConflict } from '../state/blockBoundaries'
import type { BlockState } from '../state/blockState'
import { createChangePayload } from '../state/changePayload'
import { JSONState, type WrittenBlock } from '../state/jsonState'
import { replacementOf } from '../state/operations'
import { namespace } from '../utils/logger'
import { lastConflictMark } from '../utils/markdown/conflictMarks'
import { attachForeignTextDrop } from './foreignTextDrop'
import { attachImageDrop } from './imageDrop'
import { InputDispatch } from './inputDispatch'
import { attachLinkMouseHandlers } from './linkMouseEvents'
import { MarkdownParts } from './markdownParts'
import { Opening } from './opening'
import { ReferenceUpdates } from './referenceUpdates'
import { isSeenElsewhere } from './seenChange'
import { awaitAuthors, mayDecideAlerts, settleBlocks } from './settledBlocks'
import { TextDrag } from './textDrag'
import { type ApplyOptions, EditTransactions, type Transaction, type TransactionHost } from './transactions'

const log = namespace('editor:')

/** From this many top-level blocks on, it matters how they are taken out. */
const MANY = 1000

/** A document that has left the editor; a long one with the blocks that showed it. */
export class ShelvedDocument {
  constructor(
    readonly records: readonly BlockState[],
    readonly readings: JSONState['readings'],
    private blocks: SpareBlocks = [],
  ) {}

  /** They can be reused once: from then on they follow the edits. */
  takeBlocks(): SpareBlocks {
    const { blocks } = this
    this.blocks = []
    return blocks
  }
}

export type DocumentContent = string | readonly BlockState[] | ShelvedDocument

/** What was being typed, to go on with it later. */
export interface PausedTyping {
  readonly closers: PausedClosers | null
  readonly undecided: PausedTexts
}

/** The engine's working core: the document, the tree that shows it, and everything that brings one in line with the other. */
export class Editor implements EditorCore, TransactionHost {
  readonly transactions = new EditTransactions(this)
  readonly inlineEngine: InlineEngine
  readonly selection: Selection
  readonly searchModule: Search
  readonly clipboard: Clipboard
  readonly history: History
  readonly closers: AddedClosers
  readonly undecidedText: UndecidedText
  scrollPage: ScrollPage | null = null
  textDrag: TextDrag | null = null
  finishDrop: (() => void) | null = null
  isUpdating = false
  /** While a step of the history is taken that is seen where it changes the document, away from the caret. */
  staysInView = false
  private readonly input: InputDispatch
  private readonly references: ReferenceUpdates
  private activeContent: Content | null = null
  private readonly document: JSONState
  private opening: Opening | null = null
  private afterOpening: (() => void)[] = []

  constructor(private readonly kivo: Engine) {
    this.document = new JSONState(kivo, [])
    this.read(kivo.options.json ?? kivo.options.markdown)
    this.inlineEngine = new InlineEngine(kivo)
    this.selection = new Selection(kivo)
    this.searchModule = new Search(kivo)
    this.clipboard = new Clipboard(kivo)
    this.history = new History(kivo)
    this.closers = new AddedClosers(kivo)
    this.undecidedText = new UndecidedText(kivo)
    this.input = new InputDispatch(kivo)
    this.references = new ReferenceUpdates(kivo)
  }

  init({ focus = true } = {}): void {
    registerBlocks()
    this.scrollPage = ScrollPage.create(this.kivo)
    this.build()
    this.input.attach()
    attachLinkMouseHandlers(this.kivo)
    this.textDrag = new TextDrag(this.kivo)
    attachImageDrop(this.kivo, this.clipboard.images)
    attachForeignTextDrop(this.kivo, this.clipboard)
    completeDatesOnClick(this.kivo)
    if (focus) this.focus()
  }

  destroy(): void {
    this.opening?.cancel()
    this.inlineEngine.dispose()
    this.selection.cancel()
    this.transactions.cancel()
    this.searchModule.reset()
  }

  get isComposing(): boolean {
    return this.input.isComposing
  }

  /** The text that holds the caret. */
  get activeContentBlock(): Content | null {
    return this.activeContent
  }

  set activeContentBlock(content: Content | null) {
    const previous = this.activeContent
    if (content === previous) return
    this.activeContent = content
    previous?.blurHandler()
    content?.focusHandler()
  }

  /** The whole document. What is still being opened is read first. */
  get jsonState(): JSONState {
    this.finishOpening()
    return this.document
  }

  /** The document without its blocks, to come back to. */
  get currentDocument(): ShelvedDocument {
    const { rawState, readings } = this.jsonState
    return new ShelvedDocument(rawState, readings)
  }

  /** The records that the tree shows: fewer than the document has, while it is still being opened. */
  get shownState(): readonly BlockState[] {
    return this.opening?.records ?? this.document.rawState
  }

  finishOpening(): void {
    this.opening?.hurry()
  }

  continueOpening(needsMore: () => boolean): void {
    this.opening?.hurry(needsMore)
  }

  get isOpening(): boolean {
    return this.opening !== null
  }

  get committedState(): readonly BlockState[] {
    return this.jsonState.rawState
  }

  /** The committed document as it is to be stored. */
  get storedState(): readonly BlockState[] {
    return this.undecidedText.asLeft(this.closers.withoutClosers(this.committedState))
  }

  preview(operation: JSONOp): readonly BlockState[] {
    return this.jsonState.preview(operation)
  }

  get options(): KivoOptions {
    return this.kivo.options
  }

  getSelectionState(): SelectionState | null {
    return this.selection.getSelectionState()
  }

  /** Runs `command` as one change, or as a part of the one that is open; if it throws, nothing of the change remains. */
  transact<T>(command: () => T, isIsolated = false, recordSelection?: SelectionState | null): T {
    this.transactions.flush()
    const selection = recordSelection === undefined ? this.getSelectionState() : recordSelection
    const result = this.transactions.run(command, isIsolated, selection)
    this.selection.notify()
    return result
  }

  updateContents(operation: JSONOp, selection: SelectionState | null, source: ChangeSource): void {
    this.applyContents(operation, { selection, source })
  }

  /** The block in which somebody writes, if it holds more than is stored of it. */
  get writtenBlock(): WrittenBlock | null {
    const selection = this.getSelectionState()
    if (selection?.kind !== 'text') return null
    const [index, other] = [Number(selection.anchor.path[0]), Number(selection.focus.path[0])]
    const { committedState: records, storedState: stored } = this
    const record = index === other ? records[index] : undefined
    const end = stored.length - records.length + index + 1
    return record ? this.jsonState.writtenBlock(record, stored.slice(index, end)) : null
  }

  /** Replaces the document as one step of the history. The selection stays with its text. */
  replaceContents(
    operation: JSONOp,
    recordSelection: SelectionState | null,
    written: WrittenBlock | null,
  ): void {
    const followed = this.followChange(operation, this.committedState, this.getSelectionState(), written)
    this.applyContents(followed.operation, {
      selection: followed.selection,
      recordSelection,
      source: ChangeSource.Api,
      history: 'separate',
    })
  }

  /** Takes a step of the history back or forth. The focus stays where it was, also outside the editor. */
  replayContents(operation: JSONOp, selection: SelectionState | null, isTakenBack = false): void {
    const { committedState: before } = this
    this.staysInView = isSeenElsewhere(this.kivo, operation, selection)
    try {
      keepOutsideFocus(this.kivo.domNode, () => {
        this.closers.state = null
        this.applyContents(operation, { selection, history: 'ignore' })
        // HTML that was being written is so again.
        if (this.scrollPage) awaitAuthors(this.scrollPage, before, this.committedState)
        if (isTakenBack && this.activeContent) keepAsText(this.activeContent)
        if (this.activeContent && this.kivo.hasFocus() && !this.staysInView) showCaret(this.activeContent)
      })
    } finally {
      this.staysInView = false
    }
  }

  undo(): void {
    this.finishOpening()
    this.finishDrop?.()
    if (!this.isComposing) this.history.undo()
  }

  redo(): void {
    this.finishOpening()
    this.finishDrop?.()
    if (!this.isComposing) this.history.redo()
  }

  /** Puts the history of a document back. It fits no other document: elsewhere the history starts anew. */
  restoreHistory(history: HistoryRecord, document: readonly BlockState[]): void {
    this.whenOpened(() => {
      if (replacementOf(this.document.rawState, document)) this.history.clear()
      else this.history.setHistory(history)
    })
  }

  /** Follows a change of the syntax, which is no step of the history. */
  readAnew(written: WrittenBlock | null): void {
    const before = this.committedState
    const { operation, selection } = this.readAgain(before, this.getSelectionState(), written)
    if (!operation) return
    this.history.recordReading(before)
    this.kivo.runDocumentUpdate(() => this.applyContents(operation, { selection, history: 'ignore' }))
  }

  /** Waits while another conflict has lost the line at its end, by which it would be known. */
  readSolvedConflicts(): void {
    const marks = this.committedState.filter(isConflict).map(({ text }) => lastConflictMark(text))
    const isKnown = marks.every((mark) => mark?.startsWith('>') ?? true)
    if (marks.includes(undefined) && isKnown) this.readAnew(null)
  }

  readAgain(
    records: readonly BlockState[],
    selection: SelectionState | null,
    written: WrittenBlock | null = null,
  ): Rereading {
    const { jsonState } = this
    const operation = jsonState.buildReplaceOp(jsonState.getSource(records), written)
    return operation ? this.followChange(operation, records, selection, written) : { operation, selection }
  }

  /** A change to another version of `before`, with what is selected there. */
  private followChange(
    operation: JSONOp,
    before: readonly BlockState[],
    selection: SelectionState | null,
    written: WrittenBlock | null,
  ): Rereading {
    if (!selection) return { operation, selection }
    const place = written ? this.preview(operation).indexOf(written.record) : -1
    if (selection.kind === 'text' && place >= 0) {
      const moved = ({ path, offset }: TextPoint): TextPoint => ({ path: [place, ...path.slice(1)], offset })
      const { anchor, focus } = selection
      return { operation, selection: { ...selection, anchor: moved(anchor), focus: moved(focus) } }
    }
    const room = roomForCaret(selection, before, this.preview(operation))
    const change =
      room === null ? operation : JSONState.compose(operation, [room, { i: { name: 'paragraph', text: '' } }])
    return { operation: change, selection: followSelection(selection, before, this.preview(change)) }
  }

  /**
   * Ends what is being typed before something changes the text around it, or another view takes the document. The result
   * serves to go on with it.
   */
  endTyping(): PausedTyping | null {
    this.input.acceptComposition()
    const closers = this.transactions.absorb(() => this.closers.pause())
    const undecided = this.undecidedText.pause()
    return closers || undecided.size > 0 ? { closers, undecided } : null
  }

  /** Goes on with what was being typed. */
  resumeTyping({ closers, undecided }: PausedTyping): void {
    this.undecidedText.resume(undecided)
    if (closers) this.transactions.absorb(() => this.closers.resume(closers))
  }

  /** Loads another document: no step of the history, no "json-change". Returns the one before, if it is worth keeping. */
  setContent(content: DocumentContent, autoFocus = false): ShelvedDocument | null {
    this.transactions.assertStandalone()
    const replaced = this.shelve()
    this.transactions.cancel()
    this.textDrag?.cancel(false)
    this.selection.cancel()
    this.input.forgetInput()
    this.update(() => {
      this.selection.clear()
      this.read(content)
      const spare = content instanceof ShelvedDocument ? content.takeBlocks() : undefined
      this.kivo.runDocumentUpdate(() => this.build(spare))
      this.history.clear()
      this.searchModule.reset()
      if (autoFocus) this.focus()
    })
    this.selection.notify({ docChanged: true })
    return replaced
  }

  /** Selects what was selected last. Without that, the caret is at the start of the document. */
  focus(): void {
    const { anchorBlock, focusBlock, anchor, focus } = this.selection
    const state = this.getSelectionState()
    this.kivo.domNode.focus({ preventScroll: true })
    if (state && state.kind !== 'text') this.restoreSelection(state)
    else if (!anchorBlock?.outMostBlock || !focusBlock?.outMostBlock || !anchor || !focus) this.focusStart()
    else if (anchorBlock === focusBlock) anchorBlock.setCursor(anchor.offset, focus.offset, true)
    else
      this.restoreSelection(
        createTextSelectionState(
          { block: anchorBlock, offset: anchor.offset },
          { block: focusBlock, offset: focus.offset },
        ),
      )
  }

  commit({ operation, source, history, shown, selection, recordSelection }: Transaction): void {
    const before = this.committedState
    const isAlone = history === 'isolated' || history === 'conversion'
    if (isAlone) this.history.cutoff(recordSelection)
    try {
      this.update(() => {
        this.jsonState.apply(operation)
        if (history === 'separate') this.history.recordRebuild(operation, before, recordSelection)
        if (history === 'absorbed') this.history.absorb(operation, before)
        if (shown) this.show(shown, this.committedState, selection)
        const isRecorded = history === 'merge' || isAlone
        this.kivo.eventCenter.emit(
          'json-change',
          createChangePayload(operation, source, before, this.committedState, isRecorded, recordSelection),
        )
      })
    } finally {
      if (isAlone) this.history.cutoff()
      if (history === 'conversion') this.history.markConversion()
      this.selection.notify({ docChanged: operation !== null })
    }
  }

  settle(after: () => readonly BlockState[]): void {
    const { scrollPage, committedState: before } = this
    if (!scrollPage || !this.kivo.canMutate) return
    settleBlocks(scrollPage, before, after)
    if (this.options.githubAlerts && (this.references.areChanged || mayDecideAlerts(before, after())))
      this.readAlertsAnew()
    awaitAuthors(scrollPage, before, after())
  }

  /** Makes each quote and alert what it is read as, when its marker or what decides elsewhere has changed. */
  readAlertsAnew(): void {
    if (!this.options.githubAlerts) return
    this.finishOpening()
    const records = this.transactions.candidateState
    const read = alertsAsRead(records)
    const operation = replacementOf(records, read)
    if (operation)
      this.applyContents(operation, { selection: selectionAsRead(this.getSelectionState(), records, read) })
  }

  show(shown: readonly BlockState[], next: readonly BlockState[], selection?: SelectionState | null): void {
    const { scrollPage } = this
    if (!scrollPage) return
    this.kivo.runDocumentUpdate(() => {
      try {
        // Where most blocks go, the few that stay are built anew before the others are taken out one by one.
        if (shown.length > MANY && next.length < shown.length / 2) scrollPage.updateState(next)
        else followRecords(scrollPage, shown, next)
      } catch (error) {
        log.error('The tree could not follow a change and is built anew:', error)
        scrollPage.updateState(next)
      }
    })
    if (selection) this.restoreSelection(selection)
    else if (selection === null) this.selection.clear()
  }

  rollBack(selection: SelectionState | null): void {
    this.rebuild()
    if (selection) this.restoreSelection(selection)
    else this.selection.clear()
  }

  /** Builds the tree anew from the committed document. */
  rebuild(): void {
    this.finishOpening()
    this.kivo.runDocumentUpdate(() => this.build())
  }

  private shelve(): ShelvedDocument | null {
    const { rawState, readings } = this.document
    // With an edit that is not committed, the blocks are ahead of the records.
    const isWhole = !this.opening && !this.isComposing && this.transactions.candidateState === rawState
    const blocks = isWhole && rawState.length > MANY ? this.scrollPage?.spareBlocks() : null
    return blocks ? new ShelvedDocument(rawState, readings, blocks) : null
  }

  /** Takes in a document; of a long one, the first part. */
  private read(content: DocumentContent): void {
    this.opening?.cancel()
    this.opening = null
    this.afterOpening = []
    if (content instanceof ShelvedDocument) {
      this.document.load(content.records, content.readings)
      return
    }
    const parts = typeof content === 'string' ? MarkdownParts.of(content, this.options) : null
    if (!parts) {
      this.document.setContent(content)
      return
    }
    this.opening = new Opening(
      parts,
      (records, remainder) => this.scrollPage?.appendState(records, remainder),
      (records) => this.endOpening(records),
    )
  }

  private endOpening(records: readonly BlockState[]): void {
    this.opening = null
    this.document.load(records)
    // Definitions at the end of the document turn text at its start into links.
    this.references.update()
    for (const task of this.afterOpening.splice(0)) task()
    // Whoever needed the rest of the document may be in the middle of a change.
    queueMicrotask(() => this.kivo.eventCenter.emit('document-opened'))
  }

  /** Runs `task` when the whole document is there, but does not hurry it. */
  private whenOpened(task: () => void): void {
    if (this.opening) this.afterOpening.push(task)
    else task()
  }

  private build(spare?: SpareBlocks): void {
    if (spare) this.scrollPage?.restoreState(this.shownState, spare)
    else this.scrollPage?.updateState(this.shownState, this.opening?.remainder)
    this.references.reset()
  }

  private applyContents(operation: JSONOp, options: ApplyOptions): void {
    if (this.kivo.canMutate) this.transactions.apply(operation, options)
  }

  private update(change: () => void): void {
    const wasUpdating = this.isUpdating
    this.isUpdating = true
    try {
      change()
    } finally {
      this.isUpdating = wasUpdating
    }
  }

  /** Selects again, with the syntax shown around the caret; when the selection is gone, the caret goes to the start. */
  private restoreSelection(selection: SelectionState): void {
    const endpoints = resolveTextSelectionEndpoints(this.kivo, selection)
    const { anchor, focus } = endpoints ?? {}
    if (selection.kind === 'text' && selection.closers) this.closers.state = selection.closers
    if (anchor && anchor.block === focus?.block) anchor.block.setCursor(anchor.offset, focus.offset, true)
    else if (!this.selection.setSelection(selection)) this.focusStart()
  }

  private focusStart(): void {
    const first = this.scrollPage?.firstContentInDescendant()
    first?.setCursor(first.firstPlace, first.firstPlace, true)
  }
}
