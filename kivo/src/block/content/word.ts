import type { Content } from '../base/content'

const BEFORE = /[\p{L}\p{M}\p{N}]$/u
const BEHIND = /^[\p{L}\p{M}\p{N}]/u

/** Where a whole word begins that has an offset in it or at one of its ends; null when another one stands there. */
export function findWord(text: string, word: string, offset: number): number | null {
  const start = text.indexOf(word, offset - word.length)
  if (!word || start < 0 || start > offset) return null
  const isPart = BEFORE.test(text.slice(0, start)) || BEHIND.test(text.slice(start + word.length))
  return isPart ? null : start
}

/** Corrects the word at the caret; false when another one stands there by now. */
export function replaceCurrentWordInlineUnsafe(content: Content, word: string, replacement: string): boolean {
  const cursor = content.getCursor()
  const start = cursor && findWord(content.text, word, cursor.start.offset)
  if (start === null) return false
  content.text = content.text.slice(0, start) + replacement + content.text.slice(start + word.length)
  const end = start + replacement.length
  content.setCursor(end, end, true)
  return true
}
