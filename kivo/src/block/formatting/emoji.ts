import { touchedBy } from '../../inline/formats/tokenRanges'
import { tokenEvents } from '../../inline/projections'
import type { InlineToken, MarkedLeafToken } from '../../inline/token'
import { getCursorReference } from '../../selection/cursorCoords'
import type { Format } from '../content/formattedText'

/** The emoji in whose name the caret stands. */
function emojiAtCaret(content: Format): MarkedLeafToken | null {
  const offset = content.getCursor()?.anchor.offset
  if (offset === undefined) return null
  const holdsCaret = ({ range }: InlineToken): boolean => range.start < offset && offset < range.end
  for (const { token } of tokenEvents(touchedBy(content.parse(), { start: offset, end: offset }), holdsCaret))
    if (token.type === 'emoji' && holdsCaret(token)) return token
  return null
}

/** Shows the picker for the name that is being typed. */
export function offerEmoji(content: Format): void {
  const emoji = emojiAtCaret(content)
  if (!emoji) return
  content.kivo.eventCenter.emit('kivo-emoji-picker', {
    reference: getCursorReference(),
    emojiText: emoji.content,
    block: content,
  })
}

/** Hides the picker once the caret has left the name. */
export function closeEmojiPicker(content: Format): void {
  if (!emojiAtCaret(content)) content.kivo.eventCenter.emit('kivo-emoji-picker', { emojiText: '' })
}

/** Puts the chosen emoji in the place of the name at the caret. */
export function setEmoji(content: Format, name: string): void {
  const emoji = emojiAtCaret(content)
  if (!emoji) return
  const { start, end } = emoji.range
  const written = `:${name}:`
  content.edit({ start, end, insert: written })
  content.setCursor(start + written.length, start + written.length, true)
}
