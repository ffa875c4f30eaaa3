import type { Doc, JSONOp } from 'ot-json1'
import type { TextOp } from 'ot-text-unicode'
import type { BlockName } from './block/base/blockName'
import type { Content } from './block/base/content'
import type { Parent } from './block/base/parent'
import type { ScrollPage } from './block/scrollPage'
import type { AddedClosers } from './block/writing/addedClosers'
import type { UndecidedText } from './block/writing/undecidedText'
import type { ChangeSource } from './config/constants'
import type { InterfaceText } from './config/locale'
import type { KivoOptions } from './config/options'
import type {
  EngineEvent,
  EngineEvents,
  EngineListener,
  PageEvents,
  PageListener,
} from './event/engineEvents'
import type { HistoryRecord } from './history/history'
import type { PagePosition } from './inline/pagePosition'
import type { ReadingSpan } from './inline/readingSpans'
import type { InlineLabels, InlineToken, SourceRange } from './inline/token'
import type { ImageSelectionContext, TableSelectionContext } from './selection/resolved'
import type { SelectionDirection, SelectionState } from './selection/types'
import type { BlockState, TableState } from './state/blockState'

/**
 * The engine as its own parts see it: each receives the `Engine` first and reaches everything else through it. `Kivo` is
 * the one class behind it. Other classes, such as those of the block tree that all parts work on, are named here as types
 * only: no part has to be loaded before another.
 */

/** Where a value stands in the document: indexes into lists of records, names of a record's fields. */
export type Path = (number | string)[]

export interface Engine {
  readonly options: KivoOptions
  /** The editor's root element; all editable text lies inside. */
  readonly domNode: HTMLElement
  readonly isReadOnly: boolean
  /** False while the document is read-only, except during a document update of the host. */
  readonly canMutate: boolean
  readonly editor: EditorCore
  readonly eventCenter: Events
  readonly ui: FloatingTools
  readonly i18n: { t(key: InterfaceText): string; find(text: string): string }
  hasFocus(): boolean
  isBlockInDocument(block: BlockNode | null | undefined): boolean
  /** Runs `update` with the read-only lock lifted. */
  runDocumentUpdate<T>(update: () => T): T
  /** Runs `command` as one undo step. */
  transact<T>(command: () => T): T
  replaceContent(content: string | readonly BlockState[], recordSelection?: SelectionState | null): boolean
  createTable(size: { rows: number; columns: number }, place: { replace?: boolean; block: BlockNode }): void
}

export interface EditorCore {
  readonly jsonState: DocumentState
  readonly transactions: Transactions
  readonly history: UndoHistory
  readonly inlineEngine: InlineRendering
  readonly selection: SelectionAccess
  readonly closers: AddedClosers
  readonly undecidedText: UndecidedText
  readonly clipboard: { copy(type: 'copyCodeContent', text: string): void }
  readonly searchModule: { renderedHighlights(content: TextBlock): readonly SearchHighlight[] }
  /** The root of the block tree; null before `init`. */
  readonly scrollPage: ScrollPage | null
  readonly textDrag: { readonly isDragging: boolean } | null
  /** Reads what is left of a long document, of which only the start is there right after it was opened. */
  finishOpening(): void
  /** Reads only as much of it as is needed now. */
  continueOpening(needsMore: () => boolean): void
  /** True while a commit or a load brings the tree in line with the document. */
  readonly isUpdating: boolean
  readonly isComposing: boolean
  activeContentBlock: Content | null
  transact<T>(command: () => T, isolated?: boolean, recordSelection?: SelectionState | null): T
  updateContents(operation: JSONOp, selection: SelectionState | null, source: ChangeSource): void
  /** `isTakenBack` says that the step had made a block of typed text. */
  replayContents(operation: JSONOp, selection: SelectionState | null, isTakenBack?: boolean): void
  /** What makes the document the one of `records`, from before a change of the syntax, as that reads now. */
  readAgain(records: readonly BlockState[], selection: SelectionState | null): Rereading
  /** Makes each quote and alert what it is read as, once its marker, or HTML above it, has been written. */
  readAlertsAnew(): void
  /** Shows what is left of merge conflicts as the blocks that it is. */
  readSolvedConflicts(): void
  setContent(content: string | readonly BlockState[], autoFocus?: boolean): void
  focus(): void
  undo(): void
  redo(): void
  /** Set while what was dropped slides to its place: moves it there now. */
  finishDrop: (() => void) | null
}

export interface Rereading {
  readonly operation: JSONOp
  readonly selection: SelectionState | null
}

export interface DocumentState {
  /** The committed records: shared, never written to. */
  readonly rawState: readonly BlockState[]
  readonly revision: number
  getState(): BlockState[]
  preview(operation: JSONOp): readonly BlockState[]
  getMarkdown(): string
  /**
   * The Markdown of some blocks for another place, as their author wrote them: of blocks of this document, or of parts of `whole`
   * ones.
   */
  copySource(blocks: readonly BlockState[], whole?: readonly BlockState[]): string
  /** Says what comes from elsewhere with the next change. Lists that join others then keep their author's lines. */
  noteArrivals(blocks: readonly BlockState[]): void
}

export interface Transactions {
  /** The document with the edits that are not committed yet; the same array while nothing changes. */
  readonly candidateState: readonly BlockState[]
  readonly isActive: boolean
  captureSelection(): void
  insertOperation(path: Path, state: BlockState): void
  removeOperation(path: Path): void
  /** Replaces a whole list of records: for many changes in it, which would each copy the list. */
  replaceRecordsOperation(path: Path, before: readonly BlockState[], after: readonly BlockState[]): void
  replaceOperation(path: Path, before: Doc, after: Doc): void
  editOperation(path: Path, change: TextOp): void
  /** Runs a command whose change is no step of the history: undoing and redoing lead past it. */
  absorb(command: () => void): void
  /** Makes the change under way a step of its own. Undoing it restores what is selected, and could be typed over, by now. */
  isolate(): void
  insertValueOperation(path: Path, value: Doc): void
  /**
   * Makes a block of typed text right after the edit that is open, as a step of the history by itself: undoing it leaves what
   * was typed, and that stays text.
   */
  thenConvert(command: () => void): void
  flush(): void
  cancel(): void
  assertStandalone(): void
}

export interface UndoHistory {
  undo(): void
  redo(): void
  clear(): void
  /** Ends the current undo group; the given selection is restored when the next one is undone. */
  cutoff(selection?: SelectionState | null): void
  /** The id of the step that would be undone next. */
  readonly lastStep: number | undefined
  /** The id of the step that would be redone next. */
  readonly undoneStep: number | undefined
  /** Makes the last step a part of an earlier one. */
  joinLastStep(id: number | undefined): void
  getHistory(): HistoryRecord
  setHistory(history: HistoryRecord): void
  markInputBoundary(inputType: string, data: string | null): void
  /** The last step has made a block of typed text. */
  markConversion(): void
  /** The next change belongs to the last step, however long ago that was. */
  continueStep(): void
}

export interface Events {
  /** Returns what removes the listener again. */
  on<Name extends EngineEvent>(event: Name, listener: EngineListener<Name>): () => void
  off<Name extends EngineEvent>(event: Name, listener: EngineListener<Name>): void
  once<Name extends EngineEvent>(event: Name, listener: EngineListener<Name>): () => void
  emit<Name extends EngineEvent>(event: Name, ...values: EngineEvents[Name]): void
  /**
   * Adds a page listener that ends with the engine; the id detaches it earlier. Listeners on a block's own element need
   * none of this: they go with the element.
   */
  attachDOMEvent<Name extends keyof PageEvents>(
    target: EventTarget,
    event: Name,
    listener: PageListener<Name>,
    capture?: boolean | AddEventListenerOptions,
  ): string
  detachDOMEvent(id: string): void
}

export interface FloatingTools {
  hideAllFloatTools(): void
  /** True when a shown tool took the key. */
  handleContentKeydown(event: KeyboardEvent): boolean
}

/** A caret or a range inside one content block, in UTF-16 units of its text. */
export interface BlockCursor {
  readonly start: { readonly offset: number }
  readonly end: { readonly offset: number }
}

export interface SearchHighlight {
  readonly start: number
  readonly end: number
  readonly active: boolean
}

/** Images that are shown before they are stored. */
export interface ImageUploads {
  /** The alt text under which an image stands in the document meanwhile. */
  startUpload(): string
  endUpload(id: string): void
  /** Shows `preview` for a source until that has been loaded itself. */
  setPreview(source: string, preview: string): void
}

export interface InlineRendering {
  readonly labels: InlineLabels
  readonly images: ImageUploads
  patch(content: TextBlock, cursor?: BlockCursor | null, highlights?: readonly SearchHighlight[]): void
  /** Draws what the window shows of a long text after a jump. */
  showWindow(content: TextBlock): void
  collectReferenceDefinitions(): InlineLabels
  /** The text of a block as it stands in the page, with what the browser has written there by itself. */
  shownTextOf(content: TextBlock): string
  /** The offset into the text of a block that a position in its element stands for. */
  offsetAt(content: TextBlock, position: PagePosition): number
  /** The inline Markdown of a text. It is shared, so never write to it, and good until the text changes. */
  tokensOf(content: TextBlock): readonly InlineToken[]
  /** The same while the element shows that syntax; none in code, and in a text that stands there plain. */
  drawnTokensOf(content: TextBlock): readonly InlineToken[]
  /** Whether the token was drawn with its marks in sight. */
  showsMarksOf(content: TextBlock, token: InlineToken): boolean
  /** What a text shows when it is read, as a search finds it there. */
  readingSpansOf(content: TextBlock): readonly ReadingSpan[]
}

export interface SelectionEndpoint {
  readonly path: Path
  readonly offset: number
  readonly block: Content
}

export interface ResolvedTextSelection {
  readonly anchor: SelectionEndpoint
  readonly focus: SelectionEndpoint
  readonly isCollapsed: boolean
  readonly isSelectionInSameBlock: boolean
  readonly direction: SelectionDirection
}

/** Cells selected as such; nothing happens when there are none. */
export interface SelectedCells {
  isSelected(cell: TableSelectionContext['anchorCell']): boolean
  getStateForCopy(): TableState | null
  /** True when there was anything in the cells. */
  emptySelectedCells(): boolean
  clearSelectedCells(): void
  clear(): void
  enterText(): SourceRange
  selectText(): void
}

export interface SelectionAccess {
  readonly anchor: { readonly offset: number } | null
  readonly focus: { readonly offset: number } | null
  readonly anchorBlock: Content | null
  readonly focusBlock: Content | null
  readonly isSelectionInSameBlock: boolean
  /** Whether the browser has less of the text selection than is selected. */
  readonly isPartial: boolean
  /** The selected image, and the selected cells: then there is no text selection. */
  readonly image: ImageSelectionContext | null
  readonly table: SelectedCells
  readonly tableContext: TableSelectionContext | null
  getSelectionState(): SelectionState | null
  getTextSelection(): ResolvedTextSelection | null
  /** False, and nothing changes, when the state does not fit the document. */
  setSelection(state: SelectionState | null): boolean
  selectImage(image: { block: TextBlock; token: InlineToken }): void
  /** Where the selected image stands in the block's text; null when it is elsewhere. */
  selectedImageIn(block: TextBlock): SourceRange | null
  selectAll(): void
  /** Shows what is selected where the user has scrolled to: the browser does not report all that a jump brings near. */
  followWindow(): void
  clear(): void
  /** Raises "selection-change" for the current selection. */
  notify(change?: { docChanged?: boolean }): void
}

/** What is common to all nodes of the block tree. */
export interface BlockNode {
  readonly blockName: BlockName
  readonly path: Path
  readonly domNode: HTMLElement | null
  readonly parent: BlockNode | null
  readonly prev: BlockNode | null
  readonly next: BlockNode | null
  readonly outMostBlock: BlockNode | null
  isContent(): this is Content
  isParent(): this is Parent
  closestBlock(name: BlockName): BlockNode | null
}

/** A node that holds editable text; the only kind in which the caret stands. */
export interface TextBlock extends BlockNode {
  text: string
  /** The formats around the selection, where the text can have any. */
  getFormatsInRange?(): { readonly formats: readonly InlineToken[] }
  /** An input method is composing in it. */
  readonly isComposed: boolean
  update(cursor?: BlockCursor | null, highlights?: readonly SearchHighlight[]): void
  setCursor(begin: number, end: number, render?: boolean): void
  blurHandler(): void
  focusHandler(): void
}
