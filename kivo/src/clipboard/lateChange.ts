import type { Content } from '../block/base/content'
import type { SourceRange } from '../inline/token'

/**
 * Puts a text in the place of one that had to wait for something. The selection stays at its characters, wherever the user
 * has gone on, and undoing `step` takes the change back too.
 */
export function replaceLater(
  content: Content,
  { start, end }: SourceRange,
  text: string,
  step: number | undefined,
): void {
  const { kivo } = content
  const shift = text.length - (end - start)
  const moved = (offset: number): number => {
    if (offset <= start) return offset
    return offset < end ? Math.min(offset, end + shift) : offset + shift
  }
  kivo.transact(() => {
    const cursor = kivo.hasFocus() ? content.getCursor() : null
    content.text = content.text.slice(0, start) + text + content.text.slice(end)
    if (cursor) content.setCursor(moved(cursor.anchor.offset), moved(cursor.focus.offset), true)
    else content.update()
  })
  kivo.editor.history.joinLastStep(step)
}
