/** The colours of highlighted code. */
interface CodePalette {
  readonly codeTextColor: string
  readonly codeBackgroundColor: string
  readonly commentColor: string
  readonly punctuationColor: string
  readonly tagColor: string
  readonly numberColor: string
  readonly stringColor: string
  readonly operatorColor: string
  readonly functionColor: string
  readonly keywordColor: string
  readonly variableColor: string
}

/** Added and removed lines keep the engine's backgrounds, which are light or dark with the page. */
export function codeSheet(palette: CodePalette): string {
  return `code[class*='language-'] { color: ${palette.codeTextColor}; tab-size: 4; white-space: pre; }
:not(pre) > code[class*='language-'] {
  background: ${palette.codeBackgroundColor};
  border-radius: 0.3em;
  padding: 0.1em;
  white-space: normal;
}
.token.comment, .token.prolog, .token.doctype, .token.cdata { color: ${palette.commentColor}; }
.token.punctuation { color: ${palette.punctuationColor}; }
.namespace { opacity: 0.7; }
.token.property, .token.tag, .token.constant, .token.symbol, .token.deleted { color: ${palette.tagColor}; }
.token.boolean, .token.number { color: ${palette.numberColor}; }
.token.selector, .token.attr-name, .token.string, .token.char, .token.builtin, .token.inserted {
  color: ${palette.stringColor};
}
.token.operator, .token.entity, .token.url, .language-css .token.string, .style .token.string {
  color: ${palette.operatorColor};
}
.token.atrule, .token.attr-value, .token.function, .token.class-name { color: ${palette.functionColor}; }
.token.keyword { color: ${palette.keywordColor}; }
.token.regex, .token.important, .token.variable { color: ${palette.variableColor}; }
.token.important, .token.bold { font-weight: bold; }
.token.italic { font-style: italic; }
.token.entity { cursor: help; }
`
}
