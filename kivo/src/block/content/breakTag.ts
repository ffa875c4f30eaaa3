import { besideFormats, splitText } from '../../inline/formats/cutFormats'
import { isInVerbatim } from '../../inline/formats/markerPairs'
import { BREAK_TAG } from '../../inline/oneLine'
import { takeKey } from '../../utils/events'
import type { Format } from './format'

/** Texts in which such a tag has just divided a format: what they were, and where the caret stands now. */
const dividedFormats = new WeakMap<Format, Record<'before' | 'after', { text: string; place: number }>>()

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
  const tokens = content.parse(left.text)
  const place = besideFormats(tokens, left.start)
  // In code and in a formula, a tag would be text.
  const isDivided = isInVerbatim(tokens, place)
  const { head, tail } = isDivided
    ? splitText(
        { text: left.text, parse: (text = left.text) => content.parse(text) },
        { start: place, end: place },
      )
    : { head: left.text.slice(0, place), tail: left.text.slice(place) }
  const caret = head.length + BREAK_TAG.length
  content.text = head + BREAK_TAG + tail
  content.setCursor(caret, caret, true)
  if (isDivided)
    dividedFormats.set(content, {
      before: { text: left.text, place },
      after: { text: content.text, place: caret },
    })
}

/** Removes the tag that has divided a format at the caret, which is whole again; false anywhere else. */
export function rejoinFormat(content: Format, caret: number): boolean {
  const { before, after } = dividedFormats.get(content) ?? {}
  if (!before || after?.text !== content.text || after.place !== caret) return false
  content.kivo.editor.history.markInputBoundary('deleteContentBackward', null)
  content.text = before.text
  content.setCursor(before.place, before.place, true)
  return true
}
