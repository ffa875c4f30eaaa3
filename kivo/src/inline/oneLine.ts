import { parseInline } from './parseInline'
import { tokenEvents } from './projections'

/** What stands for a line break in text that has to be one line. */
export const BREAK_TAG = '<br/>'

/** A text as a block can hold it that has one line only: `joint` stands in the place of each line break. */
export function onOneLine(text: string, joint: string): string {
  if (!/[\r\n]/.test(text)) return text
  let line = text.replace(/\r\n?/g, '\n')
  // The backslash of a line break goes with it; before a line feed in code it is text.
  const breaks = [...tokenEvents(parseInline(line))].filter(
    ({ token, exiting }) => exiting && token.type === 'hard_line_break' && token.marker === '\\',
  )
  for (const { token } of breaks.reverse())
    line = line.slice(0, token.range.start) + line.slice(token.range.start + 1)
  return line.replaceAll('\n', joint)
}

/** A line that no other follows any more, without the backslash that made its end a line break. */
export function withoutBreakMark(line: string): string {
  const backslashes = /(?<!\\)\\*$/.exec(line)?.[0].length ?? 0
  return backslashes % 2 === 1 ? line.slice(0, -1) : line
}

/** The same for one that blanks may break, too. */
export function withoutHardBreak(line: string): string {
  const trimmed = line.replace(/(?<![ \t])[ \t]+$/, '')
  return trimmed === line ? withoutBreakMark(line) : trimmed
}
