import type { Engine } from '../engine'
import { findContentDOM, type PagePosition } from '../inline/pagePosition'

/** In pixels: a shorter way is a click of an unsteady hand. */
export const LEAST_DRAG = 4

interface Press {
  readonly x: number
  readonly y: number
  /** Where it has put the caret; known once the pointer moves. */
  caret?: PagePosition
  isDragged?: boolean
}

/**
 * A drag that begins on the pixel beside a hidden mark selects nothing in the browser: the caret just follows the pointer.
 * This gives such a selection its start back. It has to listen before those who read the selection.
 */
export function keepDragFromMarks(kivo: Engine): void {
  const { eventCenter, domNode } = kivo
  let press: Press | null = null

  const extend = (): void => {
    const selection = document.getSelection()
    if (!press?.caret || !press.isDragged || !selection?.isCollapsed || !selection.focusNode) return
    const { node, offset } = press.caret
    const isMoved = selection.focusNode !== node || selection.focusOffset !== offset
    if (isMoved && node.isConnected && kivo.editor.selection.getSelectionState()?.kind === 'text')
      selection.setBaseAndExtent(node, offset, selection.focusNode, selection.focusOffset)
  }

  eventCenter.attachDOMEvent(domNode, 'mousedown', ({ button, target, clientX: x, clientY: y }) => {
    press = button === 0 && target instanceof Node && findContentDOM(target) ? { x, y } : null
  })
  eventCenter.attachDOMEvent(document, 'mousemove', ({ buttons, clientX, clientY }) => {
    if (press && !press.caret) {
      const { isCollapsed, anchorNode: node, anchorOffset: offset = 0 } = document.getSelection() ?? {}
      press = isCollapsed && node ? { ...press, caret: { node, offset } } : null
    }
    if (buttons === 0) press = null
    if (press) press.isDragged ||= Math.hypot(clientX - press.x, clientY - press.y) >= LEAST_DRAG
  })
  eventCenter.attachDOMEvent(document, 'selectionchange', extend)
  eventCenter.attachDOMEvent(document, 'mouseup', () => {
    extend()
    press = null
  })
}
