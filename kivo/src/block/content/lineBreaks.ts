import type { BlockCursor } from '../../engine'
import { tokenEvents } from '../../inline/projections'
import type { InlineToken, SourceRange } from '../../inline/token'
import { emptyStates } from '../../state/blockState'
import { createBlock } from '../base/blockTypes'
import type { Format } from './format'
import { isTouching, seenOf } from './tokenRanges'

export function splitToParagraph(content: Format, event: KeyboardEvent, head: string, tail: string): void {
  event.preventDefault()
  const { kivo, block } = content
  kivo.editor.history.markInputBoundary('insertParagraph', '\n')
  content.text = head
  const paragraph = createBlock(kivo, { ...emptyStates.paragraph, text: tail })
  block.parent?.insertAfter(paragraph, block)
  content.update()
  paragraph.content?.setCursor(0, 0, true)
}

/** The texts before and behind a selection. Each keeps the formats that it stands in, and no marks without a text. */
export function splitText(content: Format, { start, end }: BlockCursor): { head: string; tail: string } {
  const { text } = content
  const tokens = content.parse()
  let [headEnd, closers] = [start.offset, '']
  for (const { range, seen } of formatsAround(tokens, headEnd))
    if (headEnd === seen.start) headEnd = range.start
    else closers += text.slice(seen.end, range.end)
  let [tailStart, openers] = [end.offset, '']
  for (const { range, seen } of formatsAround(tokens, tailStart))
    if (tailStart === seen.end) tailStart = range.end
    else openers = text.slice(range.start, seen.start) + openers
  return { head: text.slice(0, headEnd) + closers, tail: openers + text.slice(tailStart) }
}

/** The formats whose text an offset stands in or beside, from the inside out. */
function formatsAround(
  tokens: readonly InlineToken[],
  offset: number,
): { readonly range: SourceRange; readonly seen: SourceRange }[] {
  const place = { start: offset, end: offset }
  const formats: { range: SourceRange; seen: SourceRange }[] = []
  for (const { token, exiting } of tokenEvents(tokens, ({ range }) => isTouching(range, place))) {
    const seen = exiting ? seenOf(token) : null
    if (seen && seen.end <= token.range.end && isTouching(seen, place))
      formats.push({ range: token.range, seen })
  }
  return formats
}

/** Puts a line break into the paragraph, in the place of the selection. */
export function insertSoftBreak(content: Format, event: KeyboardEvent): void {
  event.preventDefault()
  const cursor = content.getCursor()
  if (!cursor) return
  content.kivo.editor.history.markInputBoundary('insertLineBreak', '\n')
  const { text } = content
  const start = cursor.start.offset
  content.text = `${text.slice(0, start)}\n${text.slice(cursor.end.offset)}`
  content.setCursor(start + 1, start + 1, true)
}

/** Removes the line break before the caret, with the mark that made it a hard one, when only blanks follow it. */
export function dropSoftBreak(content: Format): boolean {
  const cursor = content.getCursor()
  const before = cursor && /^([\s\S]*)\n[ \t]*$/.exec(content.text.slice(0, cursor.start.offset))?.[1]
  if (!cursor || before === null || before === undefined) return false
  content.kivo.editor.history.markInputBoundary('insertParagraph', '\n')
  const head = withoutHardBreak(before)
  content.text = head + content.text.slice(cursor.end.offset).replace(/^[ \t]*\n/, '')
  content.setCursor(head.length, head.length, true)
  return true
}

/** A line without the blanks, or the single backslash, that would keep its end as a line break. */
function withoutHardBreak(line: string): string {
  const trimmed = line.replace(/[ \t]+$/, '')
  if (trimmed !== line) return trimmed
  const backslashes = /\\*$/.exec(line)?.[0].length ?? 0
  return backslashes % 2 === 1 ? line.slice(0, -1) : line
}
