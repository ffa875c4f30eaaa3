import { Lexer, type Token } from 'marked'

/** The library's rule for paragraphs, from anywhere in the first line on. */
const REST_OF_PARAGRAPH = new RegExp(Lexer.rules.block.gfm.paragraph.source.replace('[^\\n]+', '[^\\n]*'))

/**
 * Tells where in a paragraph an extension's block may begin: at the first line below the first that `opener` matches.
 * Nothing beyond the paragraph is looked at, which keeps the reading of a document linear.
 */
export const startBelow = (opener: RegExp) => {
  const start = new RegExp(`\\n(?=${opener.source})`, 'm')
  return (src: string): number | undefined => {
    const paragraph = REST_OF_PARAGRAPH.exec(src)?.[0] ?? ''
    const lineEnd = paragraph.search(start)
    return lineEnd < 0 ? undefined : lineEnd + 1
  }
}

/** Reads the blocks inside an extension's block, and leaves the lexer as if nothing had been read. */
export function readInnerBlocks(lexer: Lexer, text: string): Token[] {
  const { top, lineColumn, lastToken } = lexer.state
  Object.assign(lexer.state, { top: true, lineColumn: undefined, lastToken: undefined })
  try {
    return lexer.blockTokens(text, [])
  } finally {
    Object.assign(lexer.state, { top, lineColumn, lastToken })
  }
}
