import { inkOn } from './paletteSheet'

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

/** Added and removed lines keep the engine's backgrounds, light or dark with the page. There a colour needs its distance. */
const onDiffLine = (color: string) => `light-dark(oklch(from ${color} 0.5 c h), oklch(from ${color} 0.8 c h))`

/** `ground` is what the code lies on in the page. */
export function codeSheet({ codeBackgroundColor, ...inks }: CodePalette, ground: string): string {
  const readable = Object.fromEntries(Object.entries(inks).map(([name, ink]) => [name, inkOn(ground, ink)]))
  const palette = { ...inks, ...readable, codeBackgroundColor }
  return `${baseCodeSheet(palette)}.namespace { opacity: 0.7; }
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
.token.inserted { color: ${onDiffLine(palette.stringColor)}; }
.token.deleted { color: ${onDiffLine(palette.tagColor)}; }
.token.entity { cursor: help; }
`
}
