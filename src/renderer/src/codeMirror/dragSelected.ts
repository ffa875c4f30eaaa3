import { EditorView } from '@codemirror/view'

/**
 * A press on selected text begins a drag. The page reports that after the first movement, which the editor would take for a new
 * selection if it was a long one: another text would be moved.
 */
export const dragSelected = EditorView.domEventHandlers({
  mousedown(event, { state }) {
    if (event.button !== 0 || event.detail !== 1 || state.selection.main.empty || !isOnSelected(event)) return
    const drag = new AbortController()
    const listening = { capture: true, signal: drag.signal }
    document.addEventListener('mousemove', (move) => move.stopImmediatePropagation(), listening)
    for (const end of ['dragstart', 'mouseup']) document.addEventListener(end, () => drag.abort(), listening)
  },
})

function isOnSelected({ clientX, clientY }: MouseEvent): boolean {
  const selection = document.getSelection()
  const boxes = selection?.rangeCount ? selection.getRangeAt(0).getClientRects() : []
  return Array.from(boxes).some(
    ({ left, right, top, bottom }) =>
      left <= clientX && clientX <= right && top <= clientY && clientY <= bottom,
  )
}
