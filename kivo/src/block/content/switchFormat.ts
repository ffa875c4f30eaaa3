import type { FormatType } from '../../config/actions'
import type { Selected } from '../../inline/formats/caretFormat'
import { toggled } from '../../inline/formats/inlineFormat'
import { rangeOf } from '../../inline/formats/tokenRanges'
import type { AddedCloser } from '../../selection/types'
import type { Content } from '../base/content'
import type { Format } from './format'
import { offerEmptyImage } from './inlineImage'

/** What a command has made of a text at its caret. */
interface Switch {
  readonly type: FormatType
  readonly before: Selected
  readonly after: Selected
  /** The marks that waited to be typed over before it. */
  readonly closers: readonly AddedCloser[]
}

const lastSwitches = new WeakMap<Content, Switch>()

/** Switches an inline format on or off where the selection is. At a caret, the same command again takes that back. */
export function switchFormat(content: Format, type: FormatType): void {
  const cursor = content.getCursor()
  if (!cursor) return
  const before = { text: content.text, ...rangeOf(cursor) }
  const takenBack = lastSwitch(content, type, before)
  const after = takenBack?.before ?? toggled(content, before, type)
  if (!after) return
  const isCaret = before.start === before.end
  const { closers } = content.kivo.editor
  const waiting = closers.of(content)
  if (isCaret) closers.changeAt(content, Math.min(before.start, after.start), after.text)
  else content.text = after.text
  content.setCursor(after.start, after.end, true)
  if (isCaret) lastSwitches.set(content, { type, before, after, closers: waiting })
  if (type === 'image') offerEmptyImage(content)
  if (takenBack) closers.set(content, takenBack.closers)
  else if (type !== 'link' && type !== 'image' && after.start === after.end)
    rememberMarks(content, before, after)
}

/** The last one, while it can be taken back by the same command. */
function lastSwitch(content: Format, type: FormatType, { text, start, end }: Selected): Switch | null {
  const last = lastSwitches.get(content)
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
