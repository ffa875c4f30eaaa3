import { tokenEvents } from '../projections'
import type { InlineToken, SourceRange } from '../token'
import { contentOf } from './tokenRanges'

/** Whether an offset lies between the characters of a mark: what is typed there would undo it. */
export function partsMark(tokens: readonly InlineToken[], offset: number): boolean {
  const isInside = ({ start, end }: SourceRange): boolean => start < offset && offset < end
  for (const { token, exiting } of tokenEvents(tokens, ({ range }) => isInside(range)))
    if (!exiting && marksOf(token).some(isInside)) return true
  return false
}

/** The marks of a token that stand or fall as a whole. An address or an attribute is a text to write in. */
function marksOf(token: InlineToken): readonly SourceRange[] {
  const { start, end } = token.range
  const content = contentOf(token)
  const opener = { start, end: content.start }
  switch (token.type) {
    case 'backlash':
      return [{ start, end: end + 1 }]
    case 'hard_line_break':
      return token.marker === '\\' ? [{ start, end: start + 2 }] : []
    case 'inline_code': {
      // The blanks at the ends of code are no marks.
      const { length } = token.marker
      return [
        { start, end: start + length },
        { start: end - length, end },
      ]
    }
    case 'footnote_identifier':
      return [{ start, end: start + 2 }]
    case 'link':
    case 'reference_link':
    case 'image':
    case 'reference_image':
      return [opener, { start: content.end, end: Math.min(content.end + 2, end) }]
    case 'html_tag': {
      if (token.closeTag === undefined) return []
      const name = /^<[^\s>]+(?:\s+|>)/.exec(token.openTag)?.[0] ?? ''
      return [
        { start, end: start + name.length },
        { start: content.end, end },
      ]
    }
    default:
      return [opener, { start: content.end, end }]
  }
}
