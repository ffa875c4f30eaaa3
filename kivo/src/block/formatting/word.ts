import type { Content } from '../base/content'

interface Word {
  readonly left: number
  readonly right: number
  readonly word: string
}

/** White space and ASCII punctuation end a word, except inside numbers such as "-3.5". */
const WORD = /-?\d*\.\d\w*|[^\s!-/:-@[-^`{-~]+/g

/** The word that holds the character at `offset`; at the end of the text, the last word. */
export function extractWord(text: string, offset: number): Word | null {
  const place = Math.max(0, Math.min(offset, text.length - 1))
  WORD.lastIndex = text.lastIndexOf(' ', place - 1) + 1
  for (let match = WORD.exec(text); match && match.index <= place; match = WORD.exec(text)) {
    const right = match.index + match[0].length
    if (right > place) return { left: match.index, right, word: match[0] }
  }
  return null
}

const LETTER_BEFORE = /[\p{L}\p{M}\p{N}]$/u
const LETTER_BEHIND = /^[\p{L}\p{M}\p{N}]/u

/**
 * Where a whole word begins that has an offset in it or at one of its ends; null when another one stands there. The browser
 * takes "doesn't" for one word, and a click on the last letter puts the caret behind it.
 */
export function findWord(text: string, word: string, offset: number): number | null {
  const start = text.indexOf(word, offset - word.length)
  if (!word || start < 0 || start > offset) return null
  const isPart =
    LETTER_BEFORE.test(text.slice(0, start)) || LETTER_BEHIND.test(text.slice(start + word.length))
  return isPart ? null : start
}

/** Corrects the word at the caret; false when another one stands there by now. */
export function replaceCurrentWordInlineUnsafe(content: Content, word: string, replacement: string): boolean {
  const offset = content.getCursor()?.start.offset
  if (offset === undefined) return false
  const found = extractWord(content.text, offset)
  const start = found?.word === word ? found.left : findWord(content.text, word, offset)
  if (start === null) return false
  content.edit({ start, end: start + word.length, insert: replacement })
  const end = start + replacement.length
  content.setCursor(end, end, true)
  return true
}
