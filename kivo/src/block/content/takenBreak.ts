import type { Format } from './format'

interface Writing {
  readonly text: string
  readonly place: number
}

/** Texts in which a line break has just been written: what they were, and where the caret stands now. */
const breaks = new WeakMap<Format, { readonly before: Writing; readonly after: Writing }>()

/** A break may have taken a format apart, or a backslash for its own. */
export function rememberBreak(content: Format, before: Writing, caret: number): void {
  breaks.set(content, { before, after: { text: content.text, place: caret } })
}

/** Takes back the break that has been written before the caret, and all that it changed; false anywhere else. */
export function takeBreakBack(content: Format, caret: number): boolean {
  const { before, after } = breaks.get(content) ?? {}
  if (!before || after?.text !== content.text || after.place !== caret) return false
  content.kivo.editor.history.markInputBoundary('deleteContentBackward', null)
  content.text = before.text
  content.setCursor(before.place, before.place, true)
  return true
}
