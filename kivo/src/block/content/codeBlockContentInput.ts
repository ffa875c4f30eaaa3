import { offsetAt } from '../../inline/pagePosition'
import { lastSignLength } from '../../utils/grapheme'
import { toLines } from '../../utils/range'
import { edited } from '../../utils/textChange'
import type { ContentCursor } from '../base/content'
import { completePair, type TypedText } from '../writing/autoPair'
import { closersIn } from '../writing/writing'
import type { CodeBlockContent } from './codeBlockContent'

/** The text that an input will result in; null for an input that only the browser can carry out. */
export function readInput(
  content: CodeBlockContent,
  event: InputEvent,
  cursor: ContentCursor,
): TypedText | null {
  const given = event.inputType.startsWith('delete')
    ? ''
    : (event.data ?? event.dataTransfer?.getData('text/plain'))
  if (given === undefined) return null
  const inserted = toLines(given)
  const { text, kivo } = content
  const [start, end] = replacedRange(content, event, cursor)
  const typed = edited(content, [{ start, end, insert: inserted }], start + inserted.length)
  return completePair({ text, tokens: null, closers: closersIn(content) }, typed, event, kivo.options)
}

/** Whether the input is a letter in a line that has others: the browser inserts that fastest itself. */
export function isLeftToPage(
  { inputType, data }: InputEvent,
  { isCollapsed, start: { offset } }: ContentCursor,
  text: string,
  typed: TypedText,
): boolean {
  const length = data?.length ?? 0
  const isCompleted = typed.text.length !== text.length + length || typed.start !== offset + length
  const isInLine = /[^\n]/.test(text.slice(Math.max(0, offset - 1), offset + 1))
  // From a selection, the caret can come to a source that was not shown yet. There the browser would write elsewhere.
  const isInLetters = document.getSelection()?.focusNode instanceof Text
  const isLetter = inputType === 'insertText' && !/[\r\n]/.test(data ?? '')
  return isLetter && isCollapsed && isInLine && isInLetters && !isCompleted && !hasTab(text, offset)
}

/** Whether there is a tab in the line at a place. The browser would divide such a line there. */
function hasTab(text: string, offset: number): boolean {
  const start = offset > 0 ? text.lastIndexOf('\n', offset - 1) + 1 : 0
  const end = text.indexOf('\n', offset)
  return text.slice(start, end < 0 ? undefined : end).includes('\t')
}

function replacedRange(
  content: CodeBlockContent,
  event: InputEvent,
  { start: { offset: start }, end: { offset: end }, isCollapsed }: ContentCursor,
): [start: number, end: number] {
  const { text, domNode } = content
  const isDeletion = event.inputType.startsWith('delete')
  // The browser may have less of a selection than is selected.
  if (event.inputType === 'insertText') return [isCollapsed ? start : content.startIn({ start, end }), end]
  if (isDeletion && !isCollapsed) return [start, end]
  if (event.inputType === 'deleteContentBackward' && isCollapsed) {
    // The browser would take an accent off its letter.
    const line = start > 1 ? text.lastIndexOf('\n', start - 2) + 1 : 0
    return [start - lastSignLength(text.slice(line, start)), start]
  }
  const [range] = event.getTargetRanges()
  if (!range) return [start, end]
  const { startContainer, startOffset, endContainer, endOffset } = range
  return [
    offsetAt(domNode, { node: startContainer, offset: startOffset }),
    offsetAt(domNode, { node: endContainer, offset: endOffset }),
  ]
}
