/** Syntax beyond plain CommonMark and GFM that a document may use. */
export interface SyntaxOptions {
  /** Front matter at the start of the document. */
  frontMatter: boolean
  /** Emphasis next to Chinese, Japanese and Korean characters needs no blanks around it. */
  cjkEmphasis: boolean
  /** `^superscript^` and `~subscript~`. */
  superSubScript: boolean
  footnote: boolean
  /** `$…$`, and blocks between `$$` lines. */
  texMathDollars: boolean
  /** `` $`…`$ ``, and fenced code with the language "math". */
  texMathGfm: boolean
  /** `\(…\)` and `\[…\]`. */
  texMathSingleBackslash: boolean
  /** `\\(…\\)` and `\\[…\\]`. */
  texMathDoubleBackslash: boolean
  /** `==mark==`. */
  highlightSyntax: boolean
  /** `{+added+}` and `{-removed-}`, or the same in square brackets. */
  inlineDiff: boolean
  /** Quotes between `>>>` lines. */
  multilineBlockquote: boolean
  githubAlerts: boolean
  /** Ordered lists counted with letters, roman numerals or "#". */
  fancyLists: boolean
}
