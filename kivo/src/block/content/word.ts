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

/** Corrects the word at the caret; false when another one stands there by now. */
export function replaceCurrentWordInlineUnsafe(content: Content, word: string, replacement: string): boolean {
  const cursor = content.getCursor()
  const found = cursor && extractWord(content.text, cursor.start.offset)
  if (!found || found.word !== word) return false
  content.text = content.text.slice(0, found.left) + replacement + content.text.slice(found.right)
  const end = found.left + replacement.length
  content.setCursor(end, end, true)
  return true
}
