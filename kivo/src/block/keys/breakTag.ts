/*
 * Takes out the selected text, finds a place for the break tag in what is left, and puts the caret
 * behind the tag. The text is parsed after the removal, since the place must fit the formats that
 * remain.
 */
import { besideFormats, splitText, withText } from '../../inline/formats/cutFormats'
import { isInVerbatim } from '../../inline/formats/markerPairs'
import { BREAK_TAG } from '../../inline/oneLine'
import { takeKey } from '../../utils/events'
import { edited, textChange } from '../../utils/textChange'
import type { Format } from '../content/formattedText'
import { beforeKey } from '../writing/takenBack'
import { remember } from '../writing/writing'

/** Puts a line break in the place of the selection, as far as that lies behind `start`. */
export function insertBreakTag(content: Format, event: KeyboardEvent, start = 0): void {
  takeKey(event)
  const cursor = content.getCursor()
  if (!cursor) return
  content.kivo.editor.history.markInputBoundary('insertLineBreak', '\n')
  const before = beforeKey(content, cursor.end.offset)
  // With start at 2, a selection from 0 to 5 loses only 2 to 5. One that ends before start removes
  // nothing, and the tag goes in at start.
  const left = content.textWithout({
    start: Math.max(start, cursor.start.offset),
    end: Math.max(start, cursor.end.offset),
  })
  const tokens = content.parse(left.text)
  const place = besideFormats(tokens, left.start)
  // In code and in a formula, a tag would be text.
  const { head, tail } = isInVerbatim(tokens, place)
    ? splitText(withText(content, left.text), { start: place, end: place })
    : { head: left.text.slice(0, place), tail: left.text.slice(place) }
  // Counted from head and not from place, as splitText returns a head of its own.
  const caret = head.length + BREAK_TAG.length
  content.take(edited(left, [textChange(left.text, head + BREAK_TAG + tail, caret)], caret))
  content.setCursor(caret, caret, true)
  // After a selection, the text without it is remembered, not the one that still had it.
  const whole = cursor.isCollapsed ? before : { text: left.text, place, closers: [] }
  remember(content, { written: { before: whole, caret } })
}
