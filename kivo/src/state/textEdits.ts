import { type TextOp, type as textType } from 'ot-text-unicode'
import { changedText, type TextChange } from '../utils/textChange'
import { codePointLength } from '../utils/textDiff'

interface TextEdit {
  readonly before: string
  readonly after: string
}

const edits = new WeakMap<TextOp, TextEdit>()

/** The operation that changes a text. */
export function textEdit(
  before: string,
  changes: readonly TextChange[],
  after = changedText(before, changes),
): TextOp {
  const parts: TextOp = []
  let place = 0
  for (const { start, end, insert } of changes) {
    if (start > place) parts.push(codePointLength(before.slice(place, start)))
    if (insert) parts.push(insert)
    if (end > start) parts.push({ d: before.slice(start, end) })
    place = end
  }
  // The library composes no operations in which neighbours could be one.
  const operation = textType.normalize(parts)
  edits.set(operation, { before, after })
  return operation
}

/**
 * Carrying an edit out, the library looks at each character before it and makes a new text. While somebody types, that text
 * is there already.
 */
export function applyTextEdit(text: string, operation: TextOp): string {
  const known = edits.get(operation)
  return known?.before === text ? known.after : textType.apply(text, operation)
}
