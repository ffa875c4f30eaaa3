import { EVENT_KEYS } from '../config/constants'
import type { TextBlock } from '../engine'

export const isKeyboardEvent = (event: Event): event is KeyboardEvent => 'key' in event

const HEADING_MARKER = /^ {0,3}#{1,6}(?:\s+|$)/

/** Where the caret lands when an arrow key moves it into `block`: downwards into a heading, behind its "#" marker. */
export function adjustOffset(offset: number, block: TextBlock, event: Event): number {
  const entersFromAbove = isKeyboardEvent(event) && event.key === EVENT_KEYS.ArrowDown
  if (!entersFromAbove || block.parent?.blockName !== 'atx-heading') return offset
  return block.text.match(HEADING_MARKER)?.[0].length ?? offset
}

/** The half of `rect` that the pointer is in: where a dragged block would go. */
export const verticalPositionInRect = (event: MouseEvent, rect: DOMRect): 'up' | 'down' =>
  event.clientY - rect.top > rect.height / 2 ? 'down' : 'up'
