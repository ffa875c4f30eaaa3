import { type TextOp, type as textType } from 'ot-text-unicode'
import { diffText, diffToTextOp } from '../utils/textDiff'

interface TextEdit {
  readonly before: string
  readonly after: string
}

const edits = new WeakMap<TextOp, TextEdit>()

/** The operation that turns one text into another. */
export function textEdit(before: string, after: string): TextOp {
  const operation = diffToTextOp(diffText(before, after))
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
