import { takeKey } from '../../utils/events'
import type { Format } from './format'

/** Breaks the line in texts that are one line of Markdown: titles of headings and cells of tables. */
export const BREAK_TAG = '<br/>'

/** Puts a line break in the place of the selection, as far as that lies behind `start`. */
export function insertBreakTag(content: Format, event: KeyboardEvent, start = 0): void {
  takeKey(event)
  const cursor = content.getCursor()
  if (!cursor) return
  content.kivo.editor.history.markInputBoundary('insertLineBreak', '\n')
  const { text } = content
  const [from, to] = [cursor.start.offset, cursor.end.offset].map((offset) => Math.max(start, offset))
  const head = text.slice(0, from) + BREAK_TAG
  content.text = head + text.slice(to)
  content.setCursor(head.length, head.length, true)
}
