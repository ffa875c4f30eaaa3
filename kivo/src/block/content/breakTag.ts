import { besideFormats } from '../../inline/formats/cutFormats'
import { BREAK_TAG } from '../../inline/oneLine'
import { takeKey } from '../../utils/events'
import type { Format } from './format'

/** Puts a line break in the place of the selection, as far as that lies behind `start`. */
export function insertBreakTag(content: Format, event: KeyboardEvent, start = 0): void {
  takeKey(event)
  const cursor = content.getCursor()
  if (!cursor) return
  content.kivo.editor.history.markInputBoundary('insertLineBreak', '\n')
  const left = content.textWithout({
    start: Math.max(start, cursor.start.offset),
    end: Math.max(start, cursor.end.offset),
  })
  const place = besideFormats(content.parse(left.text), left.start)
  const head = left.text.slice(0, place) + BREAK_TAG
  content.text = head + left.text.slice(place)
  content.setCursor(head.length, head.length, true)
}
