import { useEditorStore } from '../../store/editor'
import {
  captureDocumentView,
  isDocumentViewReady,
  restoreDocumentView,
} from '../documentView/documentViewState'

const INPUT_EVENTS = ['pointerdown', 'keydown', 'beforeinput', 'wheel']

/** Brings documents back to where they were left, and keeps what the session stores of that up to date. */
export class DocumentViews {
  readonly #editor = useEditorStore()
  /** Documents that came with a stored view and have not been shown yet. */
  readonly #waiting = new Set<string>()

  /** The document is to be shown as it was stored. */
  expect(documentId: string): void {
    this.#waiting.add(documentId)
  }

  /** Puts the stored view of the current document back. The user's own input wins over it. */
  async restore(): Promise<void> {
    const tab = this.#editor.currentFile
    if (!tab || !this.#waiting.has(tab.id)) return
    const { id, text } = tab
    if (!isDocumentViewReady(id, text.markdown, tab.trimTrailingNewline)) return
    this.#waiting.delete(id)
    if (!tab.viewState) return
    const input = new AbortController()
    const { signal } = input
    for (const name of INPUT_EVENTS)
      document.addEventListener(name, () => input.abort(), { capture: true, passive: true, signal })
    const isCurrent = () => !signal.aborted && this.#editor.currentFile?.id === id && tab.text === text
    try {
      const collapsedKeys = await restoreDocumentView(id, text, tab.viewState, isCurrent)
      if (isCurrent()) tab.tocCollapsedKeys = collapsedKeys
    } finally {
      input.abort()
    }
  }

  /** Reads the view of the current document. */
  async capture(): Promise<void> {
    const tab = this.#editor.currentFile
    if (!tab || this.#waiting.has(tab.id)) return
    const { id, text } = tab
    if (!isDocumentViewReady(id, text.markdown, tab.trimTrailingNewline)) return
    const view = await captureDocumentView(tab)
    if (this.#editor.findTab(id) && tab.text === text) tab.viewState = view
  }
}
