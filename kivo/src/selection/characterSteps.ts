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

/**
 * Moves the caret or, with Shift, the end of the selection to the end of its line. The page would put it behind the source of
 * the line break, where a letter begins the next line. True when it took the key.
 */
export function stepToLineEnd(content: Content, event: KeyboardEvent): boolean {
  const { key, shiftKey, ctrlKey, altKey, metaKey } = event
  const selection = document.getSelection()
  const isPlain = key === 'End' && !ctrlKey && !altKey && !metaKey
  if (!isPlain || !selection || content.domNode.getElementsByTagName('br').length === 0) return false
  event.preventDefault()
  selection.modify(shiftKey ? 'extend' : 'move', 'forward', 'lineboundary')
  const { focusNode: node, focusOffset } = selection
  const cursor = content.getCursor()
  const isBehindSource =
    node instanceof Text && focusOffset === node.length && node.parentElement?.nextSibling?.nodeName === 'BR'
  if (!cursor || !isBehindSource) return true
  const end = content.offsetAt({ node, offset: 0 })
  content.setCursor(shiftKey ? cursor.anchor.offset : end, end, true)
  return true
}
