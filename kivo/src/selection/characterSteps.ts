import type { Content } from '../block/base/content'
import { PREVIEW } from '../inline/renderer/preview'
import { resolveEndpoint } from './dom'

/**
 * Moves the caret or, with Shift, the end of the selection by one character. Left to itself, the page would stop once more
 * at a typeset formula, which stands between two characters of its source.
 */
export function stepPastPreviews({ domNode }: Content, event: KeyboardEvent): void {
  const selection = document.getSelection()
  const isPlain = !event.ctrlKey && !event.altKey && !event.metaKey
  if (!selection || !isPlain || domNode.getElementsByClassName(PREVIEW).length === 0) return
  event.preventDefault()
  const place = () => selection.focusNode && resolveEndpoint(selection.focusNode, selection.focusOffset)
  const start = place()
  for (let steps = 0; steps < 2; steps++) {
    selection.modify(
      event.shiftKey ? 'extend' : 'move',
      event.key === 'ArrowLeft' ? 'left' : 'right',
      'character',
    )
    const end = place()
    if (end?.block !== start?.block || end?.offset !== start?.offset) return
  }
}
