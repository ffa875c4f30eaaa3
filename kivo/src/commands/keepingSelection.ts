import type { Content } from '../block/base/content'
import { isAtxHeading } from '../block/base/nodeKinds'
import { atxHeadingBodyRange } from '../block/commonMark/headingLine'
import type { Engine, SelectionEndpoint } from '../engine'
import { createTextSelectionState } from '../selection/state'
import { placeAfter, textChange } from '../utils/textChange'

/**
 * Runs a command that turns blocks into others; the selection stays at the same characters. A text that is gone has its
 * successor in the one where the command left the caret.
 */
export function keepingSelection(kivo: Engine, command: () => void): void {
  const selection = kivo.editor.selection.getTextSelection()
  const ends = selection && [selection.anchor, selection.focus].map(remember)
  command()
  const successor = kivo.editor.activeContentBlock
  const [anchor, focus] = ends?.map((end) => end.find(successor)) ?? []
  if (!anchor || !focus) return
  if (anchor.block === focus.block) anchor.block.setCursor(anchor.offset, focus.offset, true)
  else kivo.editor.selection.setSelection(createTextSelectionState(anchor, focus))
}

type Place = Pick<SelectionEndpoint, 'block' | 'offset'>

function remember({ block, offset }: SelectionEndpoint): { find(successor: Content | null): Place | null } {
  const { text } = block
  const body = bodyOf(block)
  const inBody = Math.min(Math.max(0, offset - body.start), body.end - body.start)
  const title = text.slice(body.start, body.end)
  return {
    find: (successor) => {
      if (block.outMostBlock) return { block, offset: placeAfter([textChange(text, block.text)], offset) }
      if (!successor) return null
      const { start, end } = bodyOf(successor)
      const change = textChange(title, successor.text.slice(start, end))
      return { block: successor, offset: Math.min(start + placeAfter([change], inBody, true), end) }
    },
  }
}

/** The text of a heading without its marks, and all of any other. */
function bodyOf({ text, parent }: Content): { readonly start: number; readonly end: number } {
  return isAtxHeading(parent) ? atxHeadingBodyRange(text) : { start: 0, end: text.length }
}
