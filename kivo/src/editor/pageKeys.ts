import type { Engine, ResolvedTextSelection, SelectionEndpoint } from '../engine'
import { getCursorCoords } from '../selection/cursorCoords'
import { placeAtPoint } from '../selection/dom'
import { caretBesideMarks } from '../selection/hiddenMarks'
import { createTextSelectionState } from '../selection/state'
import { SelectionDirection } from '../selection/types'
import { findScrollContainer } from '../utils/dom'
import { isOsx } from '../utils/platform'

/** Of the view's height: a few lines stay in sight. */
const PAGE = 0.875
/** In pixels, less than a line. */
const STEP = 12

let isDrawn = true

/**
 * Scrolls by a page, and takes the caret, or with Shift the end of the selection, along. The browser's own keys go from
 * line to line, and leave the caret behind at the first line that is a picture. On macOS these keys only scroll.
 */
export function moveByPage(kivo: Engine, event: KeyboardEvent, selection: ResolvedTextSelection): boolean {
  const direction = directionOf(event)
  if (!direction) return false
  const { scrollPage } = kivo.editor
  const { anchor, focus } = selection
  const scroller = findScrollContainer(focus.block.domNode)
  if (!scrollPage || scroller === focus.block.domNode) return false
  event.preventDefault()
  event.stopPropagation()
  // A held key can repeat faster than pages are laid out, and the window would stand still until it is let go.
  if (event.repeat && !isDrawn) return true
  isDrawn = false
  requestAnimationFrame(() => {
    isDrawn = true
  })

  const view = scroller.getBoundingClientRect()
  const caret =
    getCursorCoords(selection.direction === SelectionDirection.FORWARD) ??
    focus.block.domNode.getBoundingClientRect()
  const { scrollTop } = scroller
  const distance = direction * PAGE * view.height
  scroller.scrollBy({ top: distance, behavior: 'instant' })
  // At an end of the document the caret goes the rest of the way.
  const y = (caret.top + caret.bottom) / 2 + distance - (scroller.scrollTop - scrollTop)
  scrollPage.showWindowNow()

  const place = placeNear(scrollPage.caretColumn.keep(caret.x), y, view)
  if (!place) return true
  const { block } = place
  const offset = caretBesideMarks(block, place.offset)
  if (event.shiftKey) kivo.editor.selection.setSelection(createTextSelectionState(anchor, { block, offset }))
  else block.setCursor(offset, offset, true)
  return true
}

function directionOf({ type, key, ctrlKey, metaKey, altKey }: KeyboardEvent): 1 | -1 | null {
  if (type !== 'keydown' || isOsx || ctrlKey || metaKey || altKey) return null
  return key === 'PageDown' ? 1 : key === 'PageUp' ? -1 : null
}

/** The place in a text that is seen in the column `x`, as near to the height `y` as there is one. */
function placeNear(x: number, y: number, { top, bottom, height }: DOMRect): SelectionEndpoint | null {
  const start = Math.min(Math.max(y, top + STEP), bottom - STEP)
  for (let distance = 0; distance < height; distance += STEP)
    for (const line of new Set([start + distance, start - distance])) {
      const place = line > top && line < bottom ? placeAtPoint(document, x, line) : null
      const box = place?.block.domNode.getBoundingClientRect()
      if (box && box.top <= line && line <= box.bottom) return place
    }
  return null
}
