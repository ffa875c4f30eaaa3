/*
 * Completes the tokens of marked in place: headings get their style and underline, code its style
 * or a new type as a formula, while a separate walk reaches nested blocks without entering inline
 * text.
 */
import type { Token } from 'marked'
import type { SyntaxOptions } from '../../config/options'

/**
 * For "Title\n---\n" it captures "---"; "# Title\n" has no such last line and counts as atx.
 */
const UNDERLINE = /\n {0,3}(=+|-+)[ \t]*\n*$/

/** Tells on every token what the library leaves to be found in its source. */
export const walkTokens =
  ({ texMathGfm }: Pick<SyntaxOptions, 'texMathGfm'>) =>
  (token: Token): void => {
    if (token.type === 'heading') {
      const marker = UNDERLINE.exec(token.raw)?.[1]
      Object.assign(token, { headingStyle: marker ? 'setext' : 'atx', marker: marker ?? '' })
    } else if (token.type === 'code') {
      if (token.codeBlockStyle === 'indented') token.lang = ''
      else if (texMathGfm && token.lang === 'math') becomeMath(token)
      else if (token.lang !== undefined) Object.assign(token, { codeBlockStyle: 'fenced' })
    }
  }

function becomeMath(token: Token): void {
  Object.assign(token, { type: 'multiplemath', mathStyle: 'gfm', displayMode: true })
  if ('lang' in token) delete token.lang
}

/** Visits all blocks, however deep they stand. */
export function walkBlocks(tokens: readonly Token[], visit: (token: Token) => void): void {
  for (const token of tokens) {
    // Visited before its children, so a type or `tokens` that `visit` changes decides where the
    // walk goes on.
    visit(token)
    if (token.type === 'list') walkBlocks(token.items, visit)
    else if ('tokens' in token && token.tokens && !TEXT_BLOCKS.has(token.type))
      walkBlocks(token.tokens, visit)
  }
}

const TEXT_BLOCKS = new Set(['paragraph', 'text', 'heading'])
