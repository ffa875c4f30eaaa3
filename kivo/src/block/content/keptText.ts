import type { Content } from '../base/content'

/** What texts begin with that could begin a block, but whose authors have taken that back. */
const kept = new WeakMap<Content, string>()

/** What stands before the caret begins no block any more. */
export function keepAsText(content: Content): void {
  const typed = content.text.slice(0, content.getCursor()?.end.offset)
  kept.set(content, typed.trimEnd() || typed)
}

/** Whether a text is not to become the block that its first characters, up to `end`, begin. */
export function isKeptAsText(content: Content, end = 0): boolean {
  const { text } = content
  const start = kept.get(content)
  if (start === undefined) return false
  if (text.startsWith(start)) return text.slice(0, end).trimEnd().length <= start.length
  kept.delete(content)
  return false
}
