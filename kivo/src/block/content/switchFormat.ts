import type { FormatType } from '../../config/actions'
import { leaveFormat, type Selected } from '../../inline/formats/caretFormat'
import { withText } from '../../inline/formats/cutFormats'
import { toggled } from '../../inline/formats/inlineFormat'
import { rangeOf } from '../../inline/formats/tokenRanges'
import type { SourceRange } from '../../inline/token'
import type { AddedCloser } from '../../selection/types'
import { emptyPairsAt } from './addedClosers'
import type { Format } from './format'
import { offerEmptyImage } from './inlineImage'
import { type Edit, lastEdit, remember } from './lastEdit'

/** Switches an inline format on or off where the selection is. At a caret, the same command again takes that back. */
export function switchFormat(content: Format, type: FormatType): void {
  const cursor = content.getCursor()
  if (!cursor) return
  const before = { text: content.text, ...rangeOf(cursor) }
  const takenBack = lastSwitch(content, type, before)
  const isCaret = before.start === before.end
  const { closers } = content.kivo.editor
  const waiting = closers.of(content)
  const taken = isCaret && !takenBack ? leaveWithBegun(content, before, type, waiting) : null
  const after = takenBack?.before ?? taken?.after ?? toggled(content, before, type)
  if (!after) return
  if (isCaret) closers.changeAt(content, Math.min(before.start, after.start), after.text)
  else content.text = after.text
  content.setCursor(after.start, after.end, true)
  if (isCaret) remember(content, { switched: { type, before, after, closers: waiting } })
  if (type === 'image') offerEmptyImage(content)
  if (takenBack) closers.set(content, takenBack.closers)
  else if (taken) closers.set(content, taken.closers)
  else if (type !== 'link' && type !== 'image' && after.start === after.end)
    rememberMarks(content, before, after)
}

/**
 * Leaves a format with the marks of another one, begun in it at the caret, that hold nothing yet: they are meant for what comes
 * next. Null where there are none, or the format is not left.
 */
function leaveWithBegun(
  content: Format,
  { text, start: caret }: Selected,
  type: FormatType,
  waiting: readonly AddedCloser[],
): { readonly after: Selected; readonly closers: readonly AddedCloser[] } | null {
  const begun = emptyPairsAt(waiting, caret)
  const outermost = begun.at(-1)
  if (!outermost?.open || type === 'clear') return null
  const [start, end] = [outermost.open.start, outermost.close.end]
  const without = withText(content, text.slice(0, start) + text.slice(end))
  const left = leaveFormat(without, start, type)
  if (!left) return null
  const moved = (range: SourceRange, by: number): SourceRange => ({
    start: range.start + by,
    end: range.end + by,
  })
  const by = left.start - start
  return {
    after: {
      text: left.text.slice(0, left.start) + text.slice(start, end) + left.text.slice(left.start),
      start: caret + by,
      end: caret + by,
    },
    closers: waiting.flatMap((closer) => {
      const { open, close } = closer
      if (begun.includes(closer)) return { ...closer, open: open && moved(open, by), close: moved(close, by) }
      // Whoever leaves a format has accepted its marks.
      return end <= close.start && close.start < end + by ? [] : closer
    }),
  }
}

/** The last one, while it can be taken back by the same command. */
function lastSwitch(
  content: Format,
  type: FormatType,
  { text, start, end }: Selected,
): Edit<'switched'> | null {
  const last = lastEdit(content, 'switched')
  const isUntouched = last?.after.text === text && last.after.start === start && last.after.end === end
  return isUntouched && last.type === type ? last : null
}

/** Marks on both sides of the caret can be typed over like those that typing has brought. */
function rememberMarks(content: Format, before: Selected, after: Selected): void {
  const place = before.end
  const open = { start: place, end: after.end }
  const close = { start: open.end, end: place + after.text.length - before.text.length }
  if (open.start < open.end && close.start < close.end && after.text.endsWith(before.text.slice(place)))
    content.kivo.editor.closers.add(content, { open, close, isOfCommand: true })
}
