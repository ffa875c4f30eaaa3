import { CODE, GROUP, readableTables } from './readableTexTables'

/** What has a title below it, or code. */
const FIGURE = new RegExp(
  `${CODE}|\\\\begin\\{((?:wrap)?figure|listing|algorithm)(\\*?)\\}.*?\\\\end\\{\\2\\3\\}`,
  'gs',
)
const CAPTION = `\\\\caption(?<!(?<!\\\\)%[^\\n]*)\\*?\\s*(?:\\[[^\\]]*\\])?\\s*(${GROUP})`
const CAPTION_OR_CODE = new RegExp(`${CODE}|${CAPTION}`, 'gs')
const BESIDE_PICTURE = `(?:\\s|\\\\(?:begin|end|label|vspace)\\{[^{}]*\\}(?:\\[[^\\]]*\\])?|\\\\centering|${CAPTION})*`
const SINGLE_PICTURE = new RegExp(
  `^${BESIDE_PICTURE}\\\\includegraphics\\s*(?:\\[[^\\]]*\\])?\\s*\\{[^{}]*\\}${BESIDE_PICTURE}$`,
)
const TITLE_OF_CODE = new RegExp(
  `^\\\\begin\\{lstlisting\\}\\[[^\\]]*?(?:caption|title)\\s*=\\s*(${GROUP}|[^,\\]]*)`,
)
const ITEM = new RegExp(
  `${CODE}|\\\\(begin|end)\\{([a-z]+\\*?)\\}|\\\\item\\s*\\[((?:[^\\[\\]{}]|${GROUP})*)\\]`,
  'gs',
)

const COLOURED_CODE =
  /\\begin\{Shaded\}\s*\\begin\{Highlighting\}\[[^\]]*\]\n(.*?)\\end\{Highlighting\}\s*\\end\{Shaded\}/gs
const WORD_OF_CODE = /\\[A-Z][A-Za-z]*Tok\{((?:[^{}\\]|\\.|\{-?\})*)\}/gs
const SIGN_OF_CODE = /\\text([a-z]+)\{\}|\\([^a-z])(?:\{\})?|\{(-)\}/g
const NAMED_SIGNS: Readonly<Record<string, string>> = {
  asciicircum: '^',
  asciigrave: '`',
  asciitilde: '~',
  backslash: '\\',
  bar: '|',
  greater: '>',
  less: '<',
  quotesingle: "'",
}

/** Pandoc makes curved marks of these, also in code. Characters that no text holds stand for them until it has read it. */
const [QUOTE, GRAVE] = ['\ufdd5', '\ufdd6']

/** Signs that pandoc would leave out, as it does not know their names. */
const SIGNS = String.raw`
  texteuro € textcent ¢ textsterling £ textyen ¥ textcurrency ¤ textflorin ƒ textwon ₩ textdong ₫ textdollar \$
  textdegree ° textcelsius ℃ textohm Ω textmu µ textperthousand ‰ textnumero № textestimated ℮ textmho ℧
  texttimes × textdiv ÷ textpm ± textminus − textlnot ¬ textsurd √ textonehalf ½ textonequarter ¼ textthreequarters ¾
  textonesuperior ¹ texttwosuperior ² textthreesuperior ³ textordfeminine ª textordmasculine º textunderscore \_
  textcopyright © textregistered ® texttrademark ™ textsection § textparagraph ¶ textdagger † textdaggerdbl ‡
  textbullet • textopenbullet ◦ textperiodcentered · textasteriskcentered ∗ textreferencemark ※ textvisiblespace ␣
  textleftarrow ← textrightarrow → textuparrow ↑ textdownarrow ↓ textlangle ⟨ textrangle ⟩ textbar | textbardbl ‖
  textbrokenbar ¦ textbraceleft \{ textbraceright \} textellipsis … textendash – textemdash — textexclamdown ¡
  textquestiondown ¿ quotedblbase „ quotesinglbase ‚ guillemotleft « guillemotright » guilsinglleft ‹ guilsinglright ›
  glqq „ grqq “ glq ‚ grq ‘ flqq « frqq » flq ‹ frq ›
  textquotedbl " textquotesingle ${QUOTE} textasciigrave ${GRAVE}`
const NAMES_OF_SIGNS = SIGNS.replace(/\s*(\w+) (\S+)/g, '\\newcommand\\$1{$2}')

/** Boxes, which pandoc would leave out with their words. In a formula, what they are made of says that there was one. */
const BOXES = String.raw`
  \newcommand\wordsofbox[2][]{\/{#2}} \newcommand\makebox[1][]{\wordsofbox} \newcommand\fbox[1]{\/\/{#1}}
  \newcommand\framebox[1][]{\wordsofbox} \newcommand\raisebox[1]{\makebox} \newcommand\scalebox[1]{\wordsofbox}
  \newcommand\resizebox[2]{\wordsofbox} \newcommand\rotatebox[2][]{\wordsofbox}`.replace(/\s+/g, '')

const SOURCES = '\\begin{thebibliography}'
const NAME_OF_SOURCE = /^([ \t]*)\\bibitem\s*(?:\[[^\]]*\])?\s*\{([^{}]*)\}/gm

/**
 * Pandoc takes the code that it has coloured itself for text. It leaves out the names by which a text cites its sources, the
 * titles of most figures, and the words that stand before items.
 */
export const readableTex = (text: string): string =>
  NAMES_OF_SIGNS +
  BOXES +
  readableTables(text)
    .replace(FIGURE, (all: string, _code, figure = '') =>
      figure ? withCaption(all) : all.replace(TITLE_OF_CODE, '\n\n{$1}\n\n$&'),
    )
    .replace(COLOURED_CODE, (_, code: string) => `\\begin{verbatim}\n${plainCode(code)}\\end{verbatim}`)
    .replace(ITEM, withLabels())
    .split(SOURCES)
    .map((part, index) => (index > 0 ? withNamesOfSources(part) : part))
    .join(SOURCES)

/** Behind its beginning, a list of sources names the widest of their names, for the layout alone. */
const withNamesOfSources = (list: string): string =>
  list.replace(/^\s*\{[^{}]*\}/, '{}').replace(NAME_OF_SOURCE, '$1\n\n{[}$2] ')

/** What pandoc has read of such a text, as JSON. */
export const withStraightMarks = (read: string): string => read.replaceAll(QUOTE, "'").replaceAll(GRAVE, '`')

/** Rewrites the items of a text in turn: pandoc brings their own marks only where a list describes something. */
function withLabels() {
  const open: string[] = []
  return (all: string, _code?: string, side?: string, name = '', label = ''): string => {
    if (side === 'begin') open.push(name)
    else if (side === 'end') open.pop()
    const isWord = /[\p{L}\d]/u.test(label.replace(/\\[a-z]+(?:\{\d*\})?/gi, ''))
    return isWord && /^(?:itemize|enumerate)$/.test(open.at(-1) ?? '') ? `\\item {${label}} ` : all
  }
}

/** Pandoc brings the caption of a single picture, and no other one. */
const withCaption = (figure: string): string =>
  SINGLE_PICTURE.test(figure)
    ? figure
    : figure.replace(CAPTION_OR_CODE, (all: string, _code, caption = '') =>
        caption ? `\n\n${caption}\n\n` : all,
      )

const plainCode = (code: string): string =>
  code
    .replace(WORD_OF_CODE, '$1')
    .replace(SIGN_OF_CODE, (_, name = '', sign = '', hyphen = '') => NAMED_SIGNS[name] ?? sign + hyphen)
