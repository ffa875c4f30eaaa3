interface WordCount {
  /** Words, each ideograph being one. */
  word: number
  /** Stretches of text between blank lines. */
  paragraph: number
  /** UTF-16 units that are no white space. */
  character: number
  all: number
}

const LINE_FEED = 0x0a
const SPACE = 0x20

function isWhitespace(code: number): boolean {
  if (code <= SPACE) return code === SPACE || (code >= 0x09 && code <= 0x0d)
  if (code < 0xa0) return false
  return (
    code === 0xa0 ||
    code === 0x1680 ||
    (code >= 0x2000 && code <= 0x200a) ||
    code === 0x2028 ||
    code === 0x2029 ||
    code === 0x202f ||
    code === 0x205f ||
    code === 0x3000 ||
    code === 0xfeff
  )
}

const isIdeograph = (code: number): boolean => code >= 0x4e00 && code <= 0x9fa5

/** Counts a text in one pass, since hosts ask after every change. An ideograph inside a word does not split it. */
export function wordCount(markdown: string): WordCount {
  const count: WordCount = { word: 0, paragraph: 0, character: 0, all: markdown.length }
  let insideWord = false
  let betweenParagraphs = true
  for (let index = 0; index < markdown.length; index++) {
    const code = markdown.charCodeAt(index)

    const isBlankLine =
      code === LINE_FEED &&
      (markdown.charCodeAt(index - 1) === LINE_FEED || markdown.charCodeAt(index + 1) === LINE_FEED)
    if (betweenParagraphs && !isBlankLine) count.paragraph++
    betweenParagraphs = isBlankLine

    if (isWhitespace(code)) {
      insideWord = false
      continue
    }
    count.character++
    if (isIdeograph(code)) {
      count.word++
    } else if (!insideWord) {
      count.word++
      insideWord = true
    }
  }
  return count
}
