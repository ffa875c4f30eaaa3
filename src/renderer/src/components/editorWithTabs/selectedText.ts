import { LONGEST_CHECKPOINT_DELAY_MS } from '#common/applicationState/protocol'
import { subscribe } from '../../bus'
import { send } from '../../messages'
import { useEditorStore } from '../../store/editor'
import { getSessionActions } from '../../store/sessionActions'
import { isLinux, together } from '../../util'
import type { RenderedEditor } from './renderedEditor'

/** How long a selection stays as it is before it is offered, in milliseconds: its text can be that of a book. */
const SETTLED = 200

/** From this many characters on, sending a text would be most of what its selection costs. */
const LONG = 50_000

/**
 * Offers a selected text to other programs for their middle click. The page by itself would offer only what it holds of
 * a long selection, with labels of code and pieces of formulas, and nothing that a command has selected.
 */
export class SelectionOffer {
  readonly #selectedText: () => string
  #timer = 0

  constructor(selectedText: () => string) {
    this.#selectedText = selectedText
  }

  /** To be called when the selection has changed. What changes behind another program's window, nobody has selected. */
  renew(): void {
    if (!isLinux || !document.hasFocus()) return
    this.cancel()
    this.#timer = window.setTimeout(() => {
      const text = this.#selectedText()
      if (text) this.#offer(text, text.length > LONG)
    }, SETTLED)
  }

  cancel(): void {
    window.clearTimeout(this.#timer)
  }

  /** The main process holds a text that has just changed after the next checkpoint: only then its place will do. */
  #offer(text: string, waits: boolean): void {
    const { currentFile } = useEditorStore()
    const held =
      text.length > LONG && currentFile ? getSessionActions()?.findHeld(currentFile.id, text) : null
    if (held) send('lv::state::offer-selected-part', held)
    else if (waits)
      this.#timer = window.setTimeout(() => this.#offer(text, false), LONGEST_CHECKPOINT_DELAY_MS)
    else send('lv::clipboard::offer-selected-text', text)
  }
}

/** Other programs get by middle click what a copy of the rendered text would give them. */
export function offerSelectedText(editor: RenderedEditor): () => void {
  const { engine } = editor
  const { clipboard, selection } = engine.editor
  const isTextSelected = () =>
    selection.type === 'table' || selection.getTextSelection()?.isCollapsed === false
  const offer = new SelectionOffer(() =>
    isTextSelected() && !editor.isHidden && clipboard.isAddressed ? clipboard.getClipboardData().text : '',
  )
  /** What was selected when the document was shown must not replace what was selected elsewhere since. */
  let restored: string | null = null
  const selected = () => JSON.stringify(engine.getSelectionState())
  const renew = () => {
    offer.cancel()
    if (restored !== null && restored === selected()) return
    restored = null
    // The caret of somebody who types selects nothing.
    if (isTextSelected()) offer.renew()
  }
  const beginDocument = () => {
    offer.cancel()
    restored = selected()
  }

  beginDocument()
  // At a copy the page offers its own text once more.
  engine.domNode.addEventListener('copy', renew, true)
  return together([
    engine.on('selection-change', renew),
    subscribe('file-changed', beginDocument),
    () => {
      engine.domNode.removeEventListener('copy', renew, true)
      offer.cancel()
    },
  ])
}
