import { editOp } from 'ot-json1'
import type { Content } from '../block/base/content'
import { transformed } from '../history/history'
import type { SourceRange } from '../inline/token'
import { textEdit } from '../state/textEdits'

/**
 * Puts a text in the place of one that had to wait for something. The selection stays at its characters, wherever the user
 * has gone on, undoing `step` takes the change back too, and what the user has undone can still be redone.
 */
export function replaceLater(
  content: Content,
  { start, end }: SourceRange,
  insert: string,
  step: number | undefined,
): void {
  const { kivo } = content
  const change = { start, end, insert }
  const shift = insert.length - (end - start)
  const moved = (offset: number): number => {
    if (offset <= start) return offset
    return offset < end ? Math.min(offset, end + shift) : offset + shift
  }

  const { path } = content
  const before = content.text
  kivo.editor.transactions.flush()
  const { history } = kivo.editor
  const undone = history.getHistory().stack.redo
  // Marks that the user has still to close stay as they are.
  kivo.editor.transact(() => {
    const cursor = kivo.hasFocus() ? content.getCursor() : null
    content.edit(change)
    if (cursor) content.setCursor(moved(cursor.anchor.offset), moved(cursor.focus.offset), true)
    else content.update()
  }, true)
  history.joinLastStep(step)
  if (undone.length === 0) return
  const redo = transformed(undone, editOp(path, 'text-unicode', textEdit(before, [change])))
  history.setHistory({ stack: { undo: history.getHistory().stack.undo, redo } })
}
