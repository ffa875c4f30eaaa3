import { subscribe } from '../../bus'
import { isLinux, together } from '../../util'
import type { RenderedEditor } from './renderedEditor'

/** How long a selection stays as it is before it is offered, in milliseconds: its text can be that of a book. */
const SETTLED = 200

/** After these the page may offer its own text once more, though the selection stays. */
const INPUTS = ['mousedown', 'keydown', 'copy'] as const
const MODIFIERS = new Set(['Alt', 'AltGraph', 'Control', 'Meta', 'Shift'])

/**
 * Other programs get by middle click what a copy would give them. The page by itself would offer only what it holds of
 * a long selection, with labels of code and pieces of formulas.
 */
export function offerSelectedText(editor: RenderedEditor): () => void {
  if (!isLinux) return () => {}
  const { engine } = editor
  const { clipboard, selection } = engine.editor
  /** A selection that comes back with its document must not replace one that was made since. */
  let isOfUser = false
  let timer = 0
  const cancel = () => window.clearTimeout(timer)
  const offer = () => {
    const isTextSelected = selection.type === 'table' || selection.getTextSelection()?.isCollapsed === false
    if (!isTextSelected || editor.isHidden || !clipboard.isAddressed) return
    const { text } = clipboard.getClipboardData()
    if (text) desktopBridge.messages.send('lv::clipboard::offer-selected-text', text)
  }
  const offerSoon = () => {
    cancel()
    if (isOfUser) timer = window.setTimeout(offer, SETTLED)
  }
  const noticeInput = (event: Event) => {
    if (event instanceof KeyboardEvent && MODIFIERS.has(event.key)) return
    isOfUser = true
    offerSoon()
  }

  for (const input of INPUTS) engine.domNode.addEventListener(input, noticeInput, true)
  return together([
    engine.on('selection-change', offerSoon),
    subscribe('file-changed', () => {
      isOfUser = false
      cancel()
    }),
    () => {
      for (const input of INPUTS) engine.domNode.removeEventListener(input, noticeInput, true)
      cancel()
    },
  ])
}
