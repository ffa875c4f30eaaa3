import { type DocumentHistory, Kivo, type KivoOptions, type SelectionState } from 'kivo'
import { emitter, type FileChange } from '../../bus'
import { documentViewChanged, registerRenderedViewState } from '../../services/documentViewState'
import { useEditorStore } from '../../store/editor'
import { caretPlace, holdCaret } from '../../util/caret'
import { whenIdle } from '../../util/idle'

/** How a document was left when another one took its place. It comes back so as long as its text is the same. */
interface LeftDocument {
  readonly markdown: string
  /** Missing while nothing was ever changed. */
  readonly history: DocumentHistory | undefined
  readonly folds: ReturnType<Kivo['getHeadingFoldState']>
  readonly selection: SelectionState | null
  readonly scrollTop: number
  /** How far below the upper edge of the view the caret stood. */
  readonly caretPlace: number | null
}

/**
 * The rendered view: one engine that shows the current document, whichever that is.
 *
 * A key press tells the store only that there was a change. The Markdown is made when somebody asks for the text, by way
 * of "flush-active-editor".
 */
export class RenderedEditor {
  readonly engine: Kivo
  readonly #store = useEditorStore()
  readonly #left = new Map<string, LeftDocument>()
  readonly #stops: (() => void)[]
  #documentId: string | null
  /** The text that the store has of the document. */
  #markdown: string
  /** How the engine writes the text that it was given, once that is known: undoing everything leads back to that text. */
  #given: { readonly markdown: string; readonly written: string } | null = null
  /** The document has changed since the store got its text, */
  #hasNews = false
  /** or since it was shown. */
  #isChanged = false
  #isLoading = false
  #cancelStudy = () => {}

  constructor(element: HTMLElement, options: Partial<KivoOptions>) {
    const { currentFile } = this.#store
    this.#documentId = currentFile?.id ?? null
    this.#markdown = currentFile?.markdown ?? ''
    this.engine = new Kivo(element, { ...options, markdown: this.#markdown })
    this.engine.init({ focus: this.#store.TAKE_OPEN_INTENT(currentFile?.pathname ?? '') !== false })
    this.engine.on('json-change', () => this.#changed())
    this.engine.on('document-opened', () => this.#studyWhenIdle())
    this.engine.on('selection-change', documentViewChanged)
    this.container.addEventListener('scroll', documentViewChanged, { passive: true })
    this.#stops = [
      registerRenderedViewState({
        documentId: () => this.#documentId,
        markdown: () => (this.#hasNews ? null : this.#markdown),
        engine: this.engine,
        container: this.container,
      }),
      emitter.on('flush-active-editor', () => this.flush()),
      emitter.on('file-changed', (change) => this.#follow(change)),
    ]
    this.#studyWhenIdle()
  }

  /** What scrolls. */
  get container(): HTMLElement {
    return this.engine.domNode
  }

  destroy(): void {
    this.#cancelStudy()
    for (const stop of this.#stops) stop()
    this.engine.destroy()
  }

  /** Gives the store the text as it is now. */
  flush(): void {
    this.engine.flush()
    if (!this.#hasNews || this.#documentId === null) return
    this.#hasNews = false
    const written = this.engine.getMarkdown()
    this.#markdown = written === this.#given?.written ? this.#given.markdown : written
    this.#store.LISTEN_FOR_CONTENT_CHANGE({ id: this.#documentId, markdown: this.#markdown })
    this.#store.REFRESH_TOC(this.engine.getTOC())
  }

  #changed(): void {
    this.#isChanged = true
    if (this.#isLoading || this.#documentId === null) return
    this.#hasNews = true
    this.#store.MARK_EDITED(this.#documentId)
  }

  #follow({ id, markdown, cursor, kivoIndexCursor, isReload, reason }: FileChange): void {
    if (markdown === undefined) {
      if (cursor) this.engine.setSelection(cursor)
      return
    }
    if (isReload || reason === 'source-handoff') this.#replace(markdown)
    else this.#show(id ?? null, markdown)
    if (cursor) this.engine.setSelection(cursor)
    else if (reason && kivoIndexCursor) this.engine.setCursorByOffset(kivoIndexCursor, markdown)
    this.#markdown = markdown
    this.#given = null
    this.#hasNews = false
    this.#studyWhenIdle()
    documentViewChanged()
  }

  /** The same document with another text: a step that can be undone. */
  #replace(markdown: string): void {
    const { scrollTop } = this.container
    this.#isLoading = true
    try {
      this.engine.replaceContent(markdown)
    } finally {
      this.#isLoading = false
    }
    this.container.scrollTop = scrollTop
  }

  #show(id: string | null, markdown: string): void {
    this.#leave()
    const takesFocus = document.activeElement === document.body || this.engine.hasFocus()
    const left = this.#left.get(id ?? '')
    const known = left?.markdown === markdown ? left : undefined
    this.#documentId = id
    this.#isChanged = false
    this.engine.setReadOnly(this.#store.currentFile?.readOnly ?? false)
    this.engine.setContent(known?.history?.document ?? markdown, takesFocus)
    if (known?.history) this.engine.setHistory(known.history)
    if (known) this.engine.setHeadingFoldState(known.folds)
    const isSelected = known?.selection && takesFocus && this.engine.setSelection(known.selection)
    this.container.scrollTop = known?.scrollTop ?? 0
    if (isSelected && known.caretPlace !== null) void holdCaret(this.container, known.caretPlace)
    this.#store.UPDATE_TOC([])
  }

  #leave(): void {
    const id = this.#documentId
    if (id !== null) {
      this.#left.set(id, {
        markdown: this.#markdown,
        history: this.#isChanged ? this.engine.getHistory() : this.#left.get(id)?.history,
        folds: this.engine.getHeadingFoldState(),
        selection: this.engine.getSelectionState(),
        scrollTop: this.container.scrollTop,
        caretPlace: caretPlace(this.container),
      })
    }
    for (const other of this.#left.keys()) if (!this.#store.findTab(other)) this.#left.delete(other)
  }

  /** Reads the outline, and writes the text once: after that only what changes is written. */
  #studyWhenIdle(): void {
    this.#cancelStudy()
    this.#cancelStudy = whenIdle(() => {
      this.#store.REFRESH_TOC(this.engine.getTOC())
      if (!this.#hasNews) this.#given = { markdown: this.#markdown, written: this.engine.getMarkdown() }
    })
  }
}
