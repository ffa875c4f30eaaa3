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

type BasePalette = Pick<
  CodePalette,
  'codeTextColor' | 'codeBackgroundColor' | 'commentColor' | 'punctuationColor'
>

/** The rules that every theme's code has. The first four reach only elements of a document's own HTML. */
export function baseCodeSheet(palette: BasePalette): string {
  return `code[class*='language-'], pre.ag-paragraph {
  color: ${palette.codeTextColor};
  text-align: left;
  white-space: pre;
  word-spacing: normal;
  word-break: normal;
  word-wrap: normal;
  tab-size: 4;
  hyphens: none;
  overflow: visible;
}
pre.ag-paragraph { padding: 1em; margin: 1em 0; border-radius: 0.3em; }
:not(pre) > code[class*='language-'], pre.ag-paragraph { background: ${palette.codeBackgroundColor}; }
:not(pre) > code[class*='language-'] { padding: 0.1em; border-radius: 0.3em; white-space: normal; }
.token.comment, .token.prolog, .token.doctype, .token.cdata { color: ${palette.commentColor}; }
.token.punctuation { color: ${palette.punctuationColor}; }
`
}

/** The classes of the tokens that have a colour of the palette. Where two rules name one, the later holds. */
const TOKENS = {
  tagColor: ['property', 'tag', 'constant', 'symbol', 'deleted'],
  numberColor: ['boolean', 'number'],
  stringColor: ['selector', 'attr-name', 'string', 'char', 'builtin', 'inserted'],
  operatorColor: ['operator', 'entity', 'url'],
  functionColor: ['atrule', 'attr-value', 'function', 'class-name'],
  keywordColor: ['keyword'],
  variableColor: ['regex', 'important', 'variable'],
} as const satisfies Partial<Record<keyof CodePalette, readonly string[]>>

export function codeSheet(palette: CodePalette): string {
  const color = (name: keyof typeof TOKENS) =>
    `${TOKENS[name].map((token) => `.token.${token}`).join(', ')} { color: ${palette[name]}; }\n`
  return `${baseCodeSheet(palette)}.namespace { opacity: 0.7; }
${color('tagColor')}${color('numberColor')}${color('stringColor')}${color('operatorColor')}
.language-css .token.string, .style .token.string { color: ${palette.operatorColor}; }
${color('functionColor')}${color('keywordColor')}${color('variableColor')}
.token.important, .token.bold { font-weight: bold; }
.token.italic { font-style: italic; }
.token.entity { cursor: help; }
`
}

/** "dark" shows added and removed lines as on paper. */
export const PAPER_DIFF = `.token.inserted { color: #22863a; background: #f0fff4; }
.token.deleted { color: #b31d28; background: #ffeef0; }
`
