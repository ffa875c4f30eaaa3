import {
  type IndexCursor,
  Kivo,
  type KivoOptions,
  keepOutsideFocus,
  type PausedTyping,
  type SelectionState,
} from 'kivo'
import { watch } from 'vue'
import { type FileChange, subscribe } from '../../bus'
import { type DocumentText, documentText } from '../../documentText/textPieces'
import { caretPlace, holdCaret, showCaret } from '../../services/documentView/caret'
import { documentViewChanged, registerRenderedViewState } from '../../services/documentView/documentViewState'
import { keepAtEnd, keepPlace, returnToBlock, topBlockOf } from '../../services/documentView/keepPlace'
import { showPlace } from '../../services/documentView/shownPlace'
import { useEditorStore } from '../../store/editor'
import { pruneSourceHistory, registerDocumentView } from '../../store/editor/documentMode'
import { whenIdle } from '../../util/idle'
import { isDialogInUse } from '../../util/openDialogs'
import { type LeftDocument, LeftDocuments, type ShownText } from './leftDocuments'
import { adjustSelection, isSamePosition, isSameSelection } from './sourceCaret'

/** Where somebody was writing. */
interface Writing {
  readonly selection: SelectionState | null
  /** What was being typed. */
  readonly typing: PausedTyping | null
}

/** How the view stood when the source view took the document. */
interface Hidden extends Writing {
  /** The same selection in the text. */
  readonly cursor: IndexCursor | null
}

/** What another program has replaced, and where the caret went then. */
interface Replaced {
  readonly markdown: string
  readonly selection: SelectionState | null
  readonly left: string
}

/** A place of the source, and what was selected for it: while nobody moves from there, it leads back to the same place. */
interface TakenCursor {
  readonly cursor: IndexCursor
  readonly markdown: string
  readonly selection: string
}

const isSameSyntax = (a: Kivo['syntax'], b: Kivo['syntax']) => JSON.stringify(a) === JSON.stringify(b)

/**
 * The rendered view: one engine that shows the current document, whichever that is.
 *
 * A key press reports to the store only that there was a change. The Markdown is made when somebody asks for the text,
 * by way of "flush-active-editor". While the source view has the document, the engine keeps the text that it had.
 */
export class RenderedEditor {
  readonly engine: Kivo
  readonly #store = useEditorStore()
  readonly #left = new LeftDocuments()
  readonly #stops: (() => void)[]
  #documentId: string | null
  #text: ShownText
  /** What the engine changes now was not edited here. */
  #isLoading = false
  #hidden: Hidden | null = null
  #taken: TakenCursor | null = null
  #replaced: Replaced | null = null
  /** From before the document was only read. */
  #interrupted: Writing | null = null
  /** The steps of all histories that took over what another program had written. */
  readonly #readings = new Set<number | undefined>()
  /** Those of them that are undone. */
  readonly #undoneReadings = new Set<number | undefined>()
  #cancelOutlineRefresh = () => {}

  constructor(element: HTMLElement, options: Partial<KivoOptions>) {
    const { currentFile } = this.#store
    this.#documentId = currentFile?.id ?? null
    const markdown = currentFile?.markdown ?? ''
    this.engine = new Kivo(element, { ...options, markdown })
    this.#text = { markdown, isOutdated: false }
    const isToBeWrittenIn = this.#store.TAKE_OPEN_INTENT(currentFile?.pathname ?? '') !== false
    this.engine.init({ focus: isToBeWrittenIn && !isDialogInUse() })
    this.engine.on('json-change', () => this.#changed())
    this.engine.on('document-opened', () => this.#refreshOutlineWhenIdle())
    this.engine.on('emoji-loaded', () => this.#refreshOutlineWhenIdle())
    this.engine.on('selection-change', documentViewChanged)
    this.container.addEventListener('scroll', documentViewChanged, { passive: true })
    keepAtEnd(this.container)
    registerDocumentView((readOnly) => this.#setReadOnly(readOnly))
    this.#stops = [
      () => registerDocumentView(null),
      registerRenderedViewState({
        documentId: () => this.#documentId,
        markdown: () => (this.#text.isOutdated || this.#hidden ? null : this.#text.markdown),
        engine: this.engine,
        container: this.container,
        makeRoom: (index) => this.#load(() => this.engine.makeRoom(index)),
      }),
      subscribe('flush-active-editor', () => this.flush()),
      this.command('document-saving', () => this.engine.editor.closers.dropUnused()),
      subscribe('file-changed', (change) => this.#follow(change)),
      subscribe('source-takeover', () => this.#hide()),
      watch(
        () => new Set(this.#store.tabIdToIndex.keys()),
        (ids) => this.#prune(ids),
      ),
    ]
    if (currentFile?.kivoIndexCursor) this.#selectSource(currentFile.kivoIndexCursor)
    this.#refreshOutlineWhenIdle()
  }

  /** What scrolls. */
  get container(): HTMLElement {
    return this.engine.domNode
  }

  /** The source view has the document: what the engine holds may be an older text, or another tab's. */
  get isHidden(): boolean {
    return this.#hidden !== null
  }

  /** Like `subscribe`, for what the engine is to do: the listener is not called while the view is hidden. */
  readonly command: typeof subscribe = (name, listener) =>
    subscribe(name, (...values) => this.isHidden || listener(...values))

  destroy(): void {
    this.#cancelOutlineRefresh()
    for (const stop of this.#stops) stop()
    pruneSourceHistory(new Set(this.#store.tabIdToIndex.keys()))
    this.engine.destroy()
  }

  /** Gives the store the text as it is now. */
  flush(): void {
    this.engine.flush()
    const [id, text] = [this.#documentId, this.#text]
    if (!text.isOutdated || this.#hidden || id === null) return
    text.isOutdated = false
    text.markdown = this.#report(id, documentText(this.engine.getSourcePieces()))
    this.#store.REFRESH_TOC(this.engine.getTOC())
  }

  /** Takes the focus, with what was selected last. */
  focus(): void {
    if (this.engine.hasFocus()) return
    const selection = this.engine.getSelectionState()
    this.engine.focus()
    if (selection) this.engine.setSelection(selection)
  }

  /** Whoever selects all of the text right after a click in the tree means the text from then on. */
  takeFocusFromTree(): void {
    if (document.activeElement?.matches('.project-tree')) this.focus()
  }

  /** Has the engine draw the document anew. It may read it anew for that, which is no edit. */
  redraw(change: () => void): void {
    const { syntax } = this.engine
    this.flush()
    this.#left.clearShelf()
    keepOutsideFocus(this.container, () => keepPlace(this.engine, () => this.#load(change)))
    // The blocks are others than before, and what was selected is not in them.
    if (this.#hidden && !isSameSyntax(syntax, this.engine.syntax))
      this.#hidden = { selection: null, typing: null, cursor: null }
    this.#refreshOutlineWhenIdle()
  }

  /** Reads all pictures again: their files have changed, or their addresses mean others. */
  reloadImages(): void {
    this.#left.clearShelf()
    this.engine.invalidateImageCache()
  }

  /** Gives the store a text, and returns it as the store keeps it. */
  #report(id: string, text: DocumentText): string {
    this.#store.LISTEN_FOR_CONTENT_CHANGE({ id, text })
    return this.#store.findTab(id)?.markdown ?? text.markdown
  }

  #changed(): void {
    if (this.#isLoading || this.#documentId === null) return
    this.#text.isOutdated = true
    // The hidden engine may still finish something, such as the upload of an image.
    if (!this.#hidden) this.#store.MARK_EDITED(this.#documentId)
    this.#followReadings()
  }

  /** Undo may have taken back what another program wrote, or redo brought it back. The text can be read when that is over. */
  #followReadings(): void {
    const { undoneStep, lastStep } = this.engine.editor.history
    if (this.#readings.delete(undoneStep)) {
      this.#undoneReadings.add(undoneStep)
      queueMicrotask(this.#store.FALL_BEHIND_FILE)
    } else if (this.#undoneReadings.delete(lastStep)) {
      this.#readings.add(lastStep)
      queueMicrotask(this.#store.CATCH_UP_WITH_FILE)
    }
  }

  /** Typing goes on where it was interrupted to read. */
  #setReadOnly(readOnly: boolean): void {
    const { engine } = this
    // A window that has begun with reading has no caret yet.
    if (!readOnly && !this.#hidden && document.activeElement === document.body) this.focus()
    if (readOnly === engine.isReadOnly) return
    const typing = engine.editor.endTyping()
    const before = this.#interrupted
    this.#interrupted = readOnly && typing ? { selection: engine.getSelectionState(), typing } : null
    engine.setReadOnly(readOnly)
    if (!readOnly && before && !this.#hidden) this.#selectAgain(before)
  }

  #hide(): void {
    const { engine } = this
    const typing = engine.editor.endTyping()
    engine.hideAllFloatTools()
    this.flush()
    const { markdown } = this.#text
    const taken = this.#taken
    const isUnmoved =
      taken?.markdown === markdown && taken.selection === JSON.stringify(engine.getSelectionState())
    const cursor = isUnmoved ? taken.cursor : engine.getCursorOffset(markdown)
    const tab = this.#store.currentFile
    if (tab && cursor) tab.kivoIndexCursor = cursor
    this.#hidden = { selection: engine.getSelectionState(), typing, cursor }
    // An engine with a selection would put it back, and take the focus, whenever it changes by itself.
    engine.setSelection(null)
    this.container.inert = true
  }

  #follow({ id, markdown, cursor, kivoIndexCursor, isReload, reason, shownPlace }: FileChange): void {
    const hidden = this.#hidden
    if (hidden && reason !== 'source-handoff') {
      if (id && markdown !== undefined) this.#expect(id, markdown)
      return
    }
    this.#hidden = null
    this.container.inert = false
    if (hidden && id === this.#documentId && markdown !== undefined) {
      this.#takeBack(markdown, kivoIndexCursor ?? null, hidden)
    } else {
      if (markdown !== undefined && isReload) this.#reload(markdown)
      else if (markdown !== undefined) this.#switchTo(id ?? null, markdown, Boolean(kivoIndexCursor), hidden)
      if (cursor) this.engine.setSelection(cursor)
      else if (kivoIndexCursor) this.#selectSource(kivoIndexCursor)
      // Selecting what is selected already does not bring the focus.
      if (markdown === undefined) this.focus()
    }
    if (shownPlace !== undefined) showPlace(this.engine, shownPlace)
    if (markdown !== undefined) {
      if (this.#store.currentFile) this.#store.currentFile.isReadAnew = false
      this.#refreshOutlineWhenIdle()
    }
    documentViewChanged()
  }

  /** A document that is opened in the source view: what is edited there can be undone here. */
  #expect(id: string, markdown: string): void {
    if (id === this.#documentId || this.#left.get(id)) return
    const { syntax } = this.engine
    const atStart = { selection: null, typing: null, scrollTop: 0, topBlock: null, caretPlace: null }
    this.#left.set(id, { text: { markdown, isOutdated: false }, syntax, folds: [], ...atStart })
  }

  #takeBack(markdown: string, cursor: IndexCursor | null, hidden: Hidden): void {
    const isSame = markdown === this.#text.markdown
    if (!isSame) this.#replace(markdown, hidden.selection)
    const isUnmoved = isSame && (!cursor || (hidden.cursor && isSameSelection(cursor, hidden.cursor)))
    if (isUnmoved && this.#selectAgain(hidden)) this.#forgetSourceCursor()
    else if (cursor) this.#selectSource(cursor)
    if (this.#text.isOutdated) this.#changed()
    if (document.activeElement === document.body) this.focus()
  }

  /** Selects a place of the text and shows it. From then on the engine's own caret counts. */
  #selectSource(cursor: IndexCursor): void {
    this.flush()
    this.#forgetSourceCursor()
    const { engine } = this
    const { markdown } = this.#text
    const { anchor, focus } = cursor
    const isSelected =
      (isSamePosition(anchor, focus) &&
        this.#load(() => engine.setCursorOnBlankLine(focus.line, markdown))) ||
      engine.setCursorByOffset(adjustSelection(cursor, markdown), markdown)
    if (!isSelected) return
    this.#taken = { cursor, markdown, selection: JSON.stringify(engine.getSelectionState()) }
    showCaret(this.container)
  }

  /** Selects what was selected, and goes on with what was being typed there. */
  #selectAgain({ selection, typing }: Writing): boolean {
    const isSelected = this.engine.setSelection(selection)
    if (isSelected && typing) this.#load(() => this.engine.editor.resumeTyping(typing))
    return isSelected
  }

  #forgetSourceCursor(): void {
    if (this.#store.currentFile) this.#store.currentFile.kivoIndexCursor = null
  }

  /** Takes over what another program has written. A text that was only away for a while, as with git, has its caret again. */
  #reload(markdown: string): void {
    this.flush()
    const { engine } = this
    const selected = (): string => JSON.stringify(engine.getSelectionState())
    const [last, before, selection] = [this.#replaced, this.#text.markdown, engine.getSelectionState()]
    const isBack = last?.markdown === markdown && last.left === selected()
    this.#replace(markdown)
    if (isBack) {
      keepOutsideFocus(this.container, () => engine.setSelection(last.selection))
      showCaret(this.container)
    }
    this.#replaced = { markdown: before, selection, left: selected() }
  }

  /**
   * The same document with another text: a step that can be undone, which selects `undoSelection` again. The caret stays with
   * its words, and in its place in the view; if it is out of sight, the view stays with what it shows.
   */
  #replace(markdown: string, undoSelection?: SelectionState | null): void {
    const { container, engine } = this
    const place = caretPlace(container)
    const replace = () => {
      const isStep = this.#load(() => engine.replaceContent(markdown, undoSelection))
      if (isStep && this.#store.currentFile?.isReadAnew) this.#readings.add(engine.editor.history.lastStep)
      Object.assign(this.#text, { markdown, isOutdated: false })
    }
    keepOutsideFocus(container, () => {
      if (place === null || place < 0 || place > container.clientHeight) return keepPlace(engine, replace)
      replace()
      void holdCaret(container, place)
    })
  }

  #load<T>(change: () => T): T {
    this.#isLoading = true
    try {
      return change()
    } finally {
      this.#isLoading = false
    }
  }

  /** What has changed since the document was left here, in the source view or on disk, is one more step of its history. */
  #switchTo(id: string | null, markdown: string, isFromSource: boolean, hidden: Hidden | null): void {
    // A tool may take back what it has begun in the text.
    this.engine.hideAllFloatTools()
    if (!hidden) this.flush()
    // What nobody typed is not in the tab's text, and so it goes without a word to the store.
    const typing = hidden ? hidden.typing : this.#load(() => this.engine.editor.endTyping())
    this.#leave(hidden ? hidden.selection : this.engine.getSelectionState(), typing)
    // What the hidden engine has done by itself is not in the tab's text.
    if (hidden && this.#text.isOutdated) this.#left.delete(this.#documentId)
    const before = this.#left.get(id)?.text.markdown ?? markdown
    this.#show(id, before)
    if (before === markdown) return
    // Whoever wrote the file did not see what was folded.
    if (!isFromSource) this.engine.setHeadingFoldState([])
    this.#replace(markdown)
  }

  #show(id: string | null, markdown: string): void {
    const takesFocus = document.activeElement === document.body || this.engine.hasFocus()
    const left = this.#left.get(id)
    const known = left?.text.markdown === markdown ? left : undefined
    if (!known) this.#left.delete(id)
    const leaving = this.#left.get(this.#documentId)
    const selection = known?.selection ?? null
    const { syntax } = this.engine
    // It comes back as it was, and follows the change of the syntax then.
    const isBehind = known !== undefined && !isSameSyntax(known.syntax, syntax)
    if (isBehind) this.engine.setOptions(known.syntax)
    this.#documentId = id
    this.#interrupted = null
    this.#text = known?.text ?? { markdown, isOutdated: false }
    this.engine.setReadOnly(this.#store.currentFile?.readOnly ?? false)
    const shelved = known && this.#left.takeFromShelf(known)
    const content = shelved ?? known?.history?.document ?? markdown
    const replaced = keepOutsideFocus(this.container, () =>
      this.engine.setContent(content, takesFocus && !selection),
    )
    if (leaving && replaced) this.#left.shelve(leaving, replaced)
    if (known?.history) this.engine.setHistory(known.history)
    if (known) this.engine.setHeadingFoldState(known.folds)
    const isSelected = known !== undefined && this.#select(known, takesFocus)
    this.container.scrollTop = known?.scrollTop ?? 0
    const page = this.engine.editor.scrollPage?.domNode
    if (isSelected && known?.caretPlace != null) void holdCaret(this.container, known.caretPlace, page)
    else if (known?.topBlock) returnToBlock(this.engine, known.topBlock)
    if (isBehind) {
      keepPlace(this.engine, () => this.#load(() => this.engine.setOptions(syntax, true)))
    }
    // A long one is still being read.
    this.#store.UPDATE_TOC(this.engine.editor.isOpening ? null : this.engine.getTOC())
  }

  /** False when the selection does not fit: with the focus, the caret is at the start then. */
  #select(left: LeftDocument, takesFocus: boolean): boolean {
    if (!left.selection) return false
    let isSelected = false
    keepOutsideFocus(this.container, () => {
      isSelected = this.#selectAgain(left)
    })
    if (!takesFocus) return isSelected
    if (this.engine.isReadOnly) return isSelected
    if (isSelected) this.container.focus({ preventScroll: true })
    else this.engine.focus()
    return isSelected
  }

  #leave(selection: SelectionState | null, typing: PausedTyping | null): void {
    const id = this.#documentId
    if (id === null || !this.#store.findTab(id)) return
    const { history } = this.engine.editor
    const wasEdited = history.canUndo() || history.canRedo()
    const caret = caretPlace(this.container)
    const topBlock = topBlockOf(this.engine)
    const isCaretInView = caret !== null && caret >= 0 && caret <= this.container.clientHeight
    this.#left.set(id, {
      text: this.#text,
      history: wasEdited ? this.engine.getHistory() : this.#left.get(id)?.history,
      syntax: this.engine.syntax,
      folds: this.engine.getHeadingFoldState(),
      selection,
      typing,
      scrollTop: this.container.scrollTop,
      topBlock,
      caretPlace: isCaretInView ? caret : null,
    })
  }

  #prune(ids: ReadonlySet<string>): void {
    this.#left.prune(ids)
    pruneSourceHistory(ids)
  }

  /** Reads the outline, and writes the text once: after that only what changes is written. */
  #refreshOutlineWhenIdle(): void {
    this.#cancelOutlineRefresh()
    this.#cancelOutlineRefresh = whenIdle(() => {
      // Asking would read the rest of a long document in one task; "document-opened" leads here again.
      if (this.#hidden || this.engine.editor.isOpening) return
      this.#store.REFRESH_TOC(this.engine.getTOC())
      this.engine.getSourcePieces()
    })
  }
}
