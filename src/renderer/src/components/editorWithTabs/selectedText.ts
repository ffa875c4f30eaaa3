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
 * Other programs get by middle click what a copy would give them. The page by itself would offer only what it holds of
 * a long selection, with labels of code and pieces of formulas.
 */
export function offerSelectedText(editor: RenderedEditor): () => void {
  if (!isLinux) return () => {}
  const { engine } = editor
  const { clipboard, selection } = engine.editor
  /** What was selected when the document was shown must not replace what was selected elsewhere since. */
  let restored: string | null = null
  let timer = 0
  const selected = () => JSON.stringify(engine.getSelectionState())
  const cancel = () => window.clearTimeout(timer)
  const offer = () => {
    const isTextSelected = selection.type === 'table' || selection.getTextSelection()?.isCollapsed === false
    if (!isTextSelected || editor.isHidden || !clipboard.isAddressed) return
    const { text } = clipboard.getClipboardData()
    if (text) offerText(text, text.length > LONG)
  }
  /** The main process holds a text that has just changed after the next checkpoint: only then its place will do. */
  const offerText = (text: string, waits: boolean) => {
    const { currentFile } = useEditorStore()
    const held =
      text.length > LONG && currentFile ? getSessionActions()?.findHeld(currentFile.id, text) : null
    if (held) send('lv::state::offer-selected-part', held)
    else if (waits) timer = window.setTimeout(offerText, LONGEST_CHECKPOINT_DELAY_MS, text, false)
    else send('lv::clipboard::offer-selected-text', text)
  }
  const offerSoon = () => {
    cancel()
    if (restored !== null && restored === selected()) return
    restored = null
    timer = window.setTimeout(offer, SETTLED)
  }
  const beginDocument = () => {
    cancel()
    restored = selected()
  }

  beginDocument()
  // At a copy the page offers its own text once more.
  engine.domNode.addEventListener('copy', offerSoon, true)
  return together([
    engine.on('selection-change', offerSoon),
    subscribe('file-changed', beginDocument),
    () => {
      engine.domNode.removeEventListener('copy', offerSoon, true)
      cancel()
    },
  ])
}
