import { type Element, NO_ATTRIBUTES } from '#common/pandocTree'
import { DISPLAY_TAG, withInnerDisplays } from './formulas'
import { type DocumentTree, findAll, mapLists, plainText } from './tree'

/** Long lines of code would run out of the page. Not everybody has the package that breaks them. */
const BROKEN_LINES = String.raw`\IfFileExists{fvextra.sty}{\usepackage{fvextra}\fvset{breaklines,breakanywhere}%
\RecustomVerbatimEnvironment{verbatim}{Verbatim}{}}{}`

/** A picture with a width of its own would run out of the page, or out of its column. */
const FITTING_PICTURES = String.raw`\makeatletter
\define@key{Gin}{width}{\def\Gin@ewidth{\ifdim#1>\linewidth\linewidth\else#1\fi}}
\makeatother`

/** Commands that the editor knows and LaTeX in a package only. */
const PACKAGES: Readonly<Record<string, RegExp>> = {
  amscd: /\\begin\{CD\}/,
  braket: /\\(?:bra|ket|braket|[Ss]et)\b/,
  cancel: /\\[bx]?cancel\b/,
  mathrsfs: /\\mathscr\b/,
  mathtools:
    /colon|\\x(?!leftarrow|rightarrow)\w*(?:arrow|harpoon)|\\xmapsto|[dr]cases|matrix\*|\\math[lrc]lap/,
}

/** The usual program has no such 1, and would put another sign in its place. */
const INDICATOR = String.raw`\ifPDFTeX
\IfFileExists{dsfont.sty}{\usepackage{dsfont}}{\newcommand\mathds{\mathbf}}
\let\blackboard\mathbb\renewcommand\mathbb[1]{\ifx1#1\mathds1\else\blackboard{#1}\fi}
\fi`

/** Around what a sentence means. Not everybody has the package that draws them. */
const MEANING_BRACKETS = String.raw`\providecommand\llbracket{[\![}\providecommand\rrbracket{]\!]}`

interface Script {
  readonly letters: RegExp
  /** In these the text may be, usually in the first. */
  readonly languages: readonly string[]
  /** That people have, the best first. */
  readonly fonts: readonly string[]
  readonly options?: string
  readonly isRightToLeft?: boolean
  /** Joins its letters in LuaLaTeX. */
  readonly renderer?: string
  /** What the oldest kind of LaTeX needs, where it can write the script at all. */
  readonly encoding?: string
}

const TEXT_FONTS = ['Times New Roman', 'Liberation Serif', 'FreeSerif', 'DejaVu Serif', 'Noto Serif']
const CODE_FONTS = ['DejaVu Sans Mono', 'Menlo', 'Courier New', 'Liberation Mono', 'FreeMono']

/** The usual fonts of LaTeX hold Latin letters only. */
const SCRIPTS: readonly Script[] = [
  {
    letters: /\p{Script=Cyrillic}/gu,
    languages: ['ru', 'be', 'bg', 'kk', 'ky', 'mk', 'mn', 'sr', 'tg', 'uk'],
    fonts: TEXT_FONTS,
    encoding: '\\usepackage[T1,T2A]{fontenc}',
  },
  {
    letters: /\p{Script=Greek}/gu,
    languages: ['el'],
    fonts: TEXT_FONTS,
    encoding: '\\IfFileExists{textalpha.sty}{\\usepackage{textalpha}}{}',
  },
  {
    letters: /\p{Script=Arabic}/gu,
    languages: ['ar', 'ckb', 'fa', 'ps', 'sd', 'ug', 'ur'],
    fonts: ['Amiri', 'Times New Roman', 'FreeSerif', 'Noto Naskh Arabic'],
    options: 'Script=Arabic',
    isRightToLeft: true,
  },
  {
    letters: /\p{Script=Hebrew}/gu,
    languages: ['he', 'yi'],
    fonts: ['Times New Roman', 'Liberation Serif', 'FreeSerif', 'Noto Serif Hebrew'],
    options: 'Script=Hebrew',
    isRightToLeft: true,
  },
  {
    letters: /\p{Script=Devanagari}/gu,
    languages: ['hi', 'mr', 'ne', 'sa'],
    fonts: ['FreeSerif', 'Nirmala UI', 'Kohinoor Devanagari', 'Noto Serif Devanagari'],
    options: 'Script=Devanagari,ItalicFont=*,ItalicFeatures={FakeSlant=0.2}',
    renderer: 'HarfBuzz',
  },
]

/** Their lines break without blanks, for which there are packages. */
const EAST_ASIAN: readonly (readonly [letters: RegExp, fonts: readonly string[]])[] = [
  [
    /[\p{Script=Hiragana}\p{Script=Katakana}]/u,
    ['Noto Serif CJK JP', 'Hiragino Mincho ProN', 'Yu Mincho', 'MS Mincho', 'HaranoAjiMincho-Regular.otf'],
  ],
  [/\p{Script=Hangul}/u, ['Noto Serif CJK KR', 'AppleMyungjo', 'Batang', 'UnBatang', 'NanumMyeongjo']],
  [
    /\p{Script=Han}/u,
    ['Noto Serif CJK SC', 'Songti SC', 'SimSun', 'Noto Sans CJK SC', 'FandolSong-Regular.otf'],
  ],
]

/** Latin letters that the newer kinds of LaTeX have, as those of Vietnamese. */
const RARE_LETTERS = /[\u0180-\u0217\u021c-\u024f\u1e00-\u1eff]/

/** Signs and emoji, which the usual fonts for texts do not have. */
const SYMBOLS =
  /(?![€℃№™Ω℮←-↓])[\u0250-\u02ff\u2032-\u2034\u2070-\u20cf\u2100-\u2bff\u{1d400}-\u{1d7ff}]|(?=[\u{10000}-\u{10ffff}])\p{Extended_Pictographic}/gu
const SYMBOL_FONTS = ['DejaVu Sans', 'Segoe UI Emoji', 'Apple Color Emoji', 'Noto Emoji']
/** As formulas. */
const WRITTEN_BY_PANDOC = '☐☒'
/** What joins and colours emoji. */
const INVISIBLE = /[\u200d\ufe0e\ufe0f]|[\u{1f3fb}-\u{1f3ff}]/gu

/** Signs that are others in a form of their own, which each kind of LaTeX can give them. */
const FORMS: readonly (readonly [signs: RegExp, form: (plain: string) => string])[] = [
  [/[\u2070-\u207f]/, (plain) => `\\textsuperscript{${plain}}`],
  [/[\u2080-\u209f]/, (plain) => `\\textsubscript{${plain}}`],
  [/[\u2150-\u215e]/, (plain) => plain.replace('\u2044', '/')],
  [/[ℂℍℕℙℚℝℤ]/, (plain) => `\\ensuremath{\\mathbb{${plain}}}`],
  [/[\u2032-\u2034]/, (plain) => `\\ensuremath{^{${'\\prime'.repeat(plain.length)}}}`],
]

/** The usual program knows the signs of formulas by their commands, which stand in a list for the newer ones. */
const SIGNS_BY_COMMAND = String.raw`\ifPDFTeX
\providecommand\minus{-}
\providecommand\increment{\Delta}
\def\UnicodeMathSymbol#1#2#3#4{\ifnum#1>"A0 \ifdefined#2\ifdefined#3\ifx#3\mathaccent\else
  \DeclareUnicodeCharacter{\csname @gobble\endcsname#1}{\ensuremath{#2}}\fi\fi\fi\fi}
\InputIfFileExists{unicode-math-table.tex}{}{}
\DeclareUnicodeCharacter{00B0}{\ifmmode^\circ\else\textdegree\fi}
\def\TextSign#1#2{\DeclareUnicodeCharacter{#1}{\ifmmode\text{#2}\else#2\fi}}
\TextSign{20AC}\texteuro\TextSign{00A3}\textsterling\TextSign{00A5}\textyen\TextSign{00A7}\textsection
\TextSign{00B9}\textonesuperior\TextSign{00B2}\texttwosuperior\TextSign{00B3}\textthreesuperior
\TextSign{00BC}\textonequarter\TextSign{00BD}\textonehalf\TextSign{00BE}\textthreequarters
\IfFileExists{pmboxdraw.sty}{\usepackage{pmboxdraw}}{}
\fi`

/**
 * The newer ones leave out what the font of a text lacks: a sign then comes from the font of formulas, or from one for symbols.
 * None is left out without an error. In a formula it keeps the meaning that it has there, if that font has it; in the name of
 * a file it has none.
 */
const SIGN_OF_ANY_FONT = [
  '\\newcommand\\anysign[1]{\\begingroup\\lccode`\\~=`#1\\lowercase{\\endgroup',
  '\\ifdefined~\\expandafter\\let\\csname formula#1\\endcsname~\\else\\expandafter\\def\\csname formula#1\\endcsname{#1}\\fi',
  '\\protected\\def~}{\\ifincsname#1\\else\\ifmmode',
  '\\iffontchar\\textfont0`#1 \\csname formula#1\\endcsname\\else\\text{\\symbolfont#1}\\fi\\else\\iffontchar\\font`#1 #1\\else',
  '\\iffontchar\\textfont0`#1 \\ensuremath{#1}\\else{\\symbolfont\\iffontchar\\font`#1 #1\\else',
  '\\errmessage{No font has the character #1}\\fi}\\fi\\fi\\fi\\fi}\\catcode`#1=\\active}',
].join('%\n')

/** A document whose formulas compile, and that names what its letters and its code need. */
export function forLatex(document: DocumentTree): DocumentTree {
  const formulas = findAll(document.blocks, 'Math').map(({ c: [, formula] }) => formula)
  const { languages, program, fonts } = needsOf(lettersOf(document, formulas))
  // The usual program knows only the commands for signs in formulas.
  const isBeyondAscii = formulas.some((formula) => /[^\0-~]/.test(formula))
  const needed = program ?? (isBeyondAscii ? 'xelatex' : null)
  const setUp = [
    ...(needed ? [PROGRAM + needed, SIGNS_BY_COMMAND] : []),
    ...fonts,
    ...packagesFor(formulas),
    ...(formulas.some((formula) => /\\mathbb\s*\{?1/.test(formula)) ? [INDICATOR] : []),
    ...(formulas.some((formula) => /\\(?:ll|rr)bracket\b/.test(formula)) ? [MEANING_BRACKETS] : []),
    ...alphabetsFor(formulas),
    ...(findAll(document.blocks, 'CodeBlock').length > 0 ? [BROKEN_LINES] : []),
    ...(findAll(document.blocks, 'Image').some(({ c: [[, , sizes]] }) => sizes.length > 0)
      ? [FITTING_PICTURES]
      : []),
  ].join('\n')
  const { meta, ...rest } = mapLists(document, (list) => withLinesForPictures(list.map(compiling)))
  const isOther = languages && !languages.includes(plainText(meta.lang).replace(/-.*/, ''))
  return {
    ...rest,
    meta: {
      ...meta,
      ...(isOther && languages[0] && { lang: { t: 'MetaString', c: languages[0] } }),
      ...(setUp && { 'header-includes': { t: 'MetaBlocks', c: [{ t: 'RawBlock', c: ['latex', setUp] }] } }),
    },
  }
}

/** All that needs a font. Formulas have Greek letters of their own. */
function lettersOf({ meta, blocks }: DocumentTree, formulas: readonly string[]): string {
  const words = findAll([meta, blocks], 'Str').map(({ c }) => c)
  const code = [...findAll(blocks, 'CodeBlock'), ...findAll(blocks, 'Code')].map(({ c: [, text] }) => text)
  return [...words, ...code, ...formulas.map((formula) => formula.replace(/\p{Script=Greek}/gu, ''))].join(
    ' ',
  )
}

const packagesFor = (formulas: readonly string[]): readonly string[] =>
  Object.entries(PACKAGES)
    .filter(([, commands]) => formulas.some((formula) => commands.test(formula)))
    .map(([name]) => `\\IfFileExists{${name}.sty}{\\usepackage{${name}}}{}`)

/** In the newer kinds they are another sign, look for a bold font that hardly anybody has, or leave the letters as they are. */
const BETTER_COMMANDS = { setminus: 'smallsetminus', boldsymbol: 'symbfit', cal: 'mathcal' }

/** Where formulas have a font of their own, as in the newer kinds, these would take Greek letters from that of the text, and lose them. */
function alphabetsFor(formulas: readonly string[]): readonly string[] {
  const alphabets = ['mathrm', 'mathbf', 'mathsf', 'mathit'].filter((name) =>
    formulas.some((formula) => new RegExp(`\\\\${name}\\s*{[^{}]*\\\\[a-zA-Z]`).test(formula)),
  )
  const setUp = [
    ...(alphabets.length > 0 ? [`\\unimathsetup{${alphabets.map((name) => `${name}=sym`)}}`] : []),
    ...Object.entries(BETTER_COMMANDS)
      .filter(([name]) => formulas.some((formula) => new RegExp(`\\\\${name}\\b`).test(formula)))
      .map(([name, better]) => `\\AtBeginDocument{\\let\\${name}\\${better}}`),
  ]
  return setUp.length > 0 ? [`\\ifdefined\\unimathsetup\n${setUp.join('\n')}\n\\fi`] : []
}

const PROGRAM = '% !TeX program = '

/** Editors of LaTeX read in the first line what typesets a text. The usual program knows few letters. */
export function withProgram(text: string): string {
  const [line = ''] =
    new RegExp(`^${PROGRAM}.*\n`, 'm').exec(text.slice(0, text.indexOf('\\begin{document}'))) ?? []
  return line + text.replace(line, '')
}

/**
 * What LaTeX would print as other quotation marks, or two as one, and its commands for the marks as they are. Pandoc keeps
 * commands out of the names that a PDF has for its headings: characters that no text holds stand for them until it is done.
 */
const MARKS: readonly (readonly [mark: RegExp, character: string, command: string])[] = [
  [/"/g, '\ufdd0', '\\textquotedbl{}'],
  // Within a word it is an apostrophe, and printed as such.
  [/(?<!\p{L})'|'(?!\p{L})/gu, '\ufdd1', '\\textquotesingle{}'],
  [/`/g, '\ufdd2', '\\textasciigrave{}'],
  [/(?<=<)(?=<)|(?<=>)(?=>)/g, '\ufdd3', '{}'],
  // The narrow blanks before units, which the usual program does not know.
  [/[\u2006\u2009]/g, '\ufdd4', '\\,'],
]

export const withMarks = (tex: string): string =>
  MARKS.reduce((text, [, character, command]) => text.replaceAll(character, command), tex)

/** In a heading, a cell or bold text, LaTeX would run the commands in the code of a note. */
function asWords(element: Element): Element {
  if (element.t !== 'CodeBlock') return element
  const lines = element.c[1].split('\n').map((line): Element => ({ t: 'Code', c: [NO_ATTRIBUTES, line] }))
  return { t: 'Para', c: lines.flatMap((line, index) => (index > 0 ? [{ t: 'LineBreak' }, line] : [line])) }
}

/** Names, and letters that the font of formulas lacks: these would be missing on the page without an error. */
const NAMES_AND_WORDS =
  /\\(?:label|ref|eqref|text)\s*\{[^{}]*\}|(?:µ|(?![\p{Script=Greek}\p{Script=Common}\0-~])\p{L}\p{M}*)+/gu

const withWords = (tex: string): string =>
  tex.replace(NAMES_AND_WORDS, (part) => (part.startsWith('\\') ? part : `{\\text{${part}}}`))

function compiling(element: Element): Element {
  if (element.t === 'Str') {
    const text = MARKS.reduce((text, [mark, character]) => text.replace(mark, character), element.c)
    return { t: 'Str', c: text }
  }
  if (element.t === 'Note') return { t: 'Note', c: mapLists(element.c, (list) => list.map(asWords)) }
  if (element.t !== 'Math') return element
  const [kind, source] = element.c
  const tex = withWords(source)
  const tags = Array.from(tex.matchAll(DISPLAY_TAG), ([tag]) => tag)
  const [first = '', last = ''] = tags
  const isDisplay = tags.length === 2 && tex.startsWith(first) && tex.endsWith(last)
  if (kind.t === 'DisplayMath' && isDisplay) return { t: 'RawInline', c: ['latex', tex] }
  return { t: 'Math', c: [kind, withInnerDisplays(tex)] }
}

/** Behind words, a wide picture would run out of the page: LaTeX ends no line that is short, unless it can be filled. */
const withLinesForPictures = (list: readonly Element[]): readonly Element[] =>
  list.flatMap((element, index) =>
    index > 0 && isPicture(element)
      ? [{ t: 'RawInline', c: ['latex', '\\hfil\\allowbreak\\hfilneg{}'] }, element]
      : element,
  )

const isPicture = (element: Element | undefined): boolean =>
  element?.t === 'Image' || (element?.t === 'Link' && isPicture(element.c[1][0]))

interface Needs {
  /** Of a text mostly in another script: in its own language the lines of Arabic begin at the right. */
  readonly languages?: readonly string[] | undefined
  readonly program: 'lualatex' | 'xelatex' | null
  readonly fonts: readonly string[]
}

function needsOf(text: string): Needs {
  const count = (letters: RegExp) => text.match(letters)?.length ?? 0
  const [main] = SCRIPTS.filter(({ letters }) => count(letters) > 0).sort(
    (one, other) => count(other.letters) - count(one.letters),
  )
  const eastAsian = EAST_ASIAN.find(([letters]) => letters.test(text))
  const symbols = [...new Set(text.match(SYMBOLS))].filter((symbol) => !WRITTEN_BY_PANDOC.includes(symbol))
  const isMain = main && count(main.letters) > count(/\p{Script=Latin}/gu)
  const isKnown = !eastAsian && symbols.length === 0 && !RARE_LETTERS.test(text) && (!main || main.encoding)
  return {
    languages: isMain ? main.languages : undefined,
    program: main?.isRightToLeft ? 'lualatex' : isKnown ? null : 'xelatex',
    fonts: [
      ...(main ? [fontsOf(main)] : []),
      ...(eastAsian ? [eastAsianFonts(eastAsian[1])] : []),
      ...(symbols.length > 0 ? [symbolFonts(symbols, [...new Set(text.match(INVISIBLE))])] : []),
      ...(main || symbols.length > 0 ? [codeFont()] : []),
    ],
  }
}

const fontsOf = ({ fonts, options = '', renderer, encoding }: Script): string =>
  [
    ...(encoding ? ['\\ifPDFTeX', encoding, '\\else'] : ['\\ifPDFTeX\\else']),
    ...(renderer ? [`\\ifLuaTeX\\defaultfontfeatures+{Renderer=${renderer}}\\fi`] : []),
    firstOf(fonts, `\\setmainfont[${options}]`),
    '\\fi',
  ].join('\n')

const codeFont = (): string =>
  `\\ifPDFTeX\\else\n${firstOf(CODE_FONTS, '\\setmonofont[Scale=MatchLowercase]')}\n\\fi`

const eastAsianFonts = (fonts: readonly string[]): string => String.raw`\ifXeTeX
  \IfFileExists{xeCJK.sty}{\usepackage{xeCJK}${firstOf(fonts, '\\setCJKmainfont[AutoFakeBold,AutoFakeSlant]')}}{}
\fi
\ifLuaTeX
  \IfFileExists{luatexja-fontspec.sty}{\usepackage{luatexja-fontspec}${firstOf(fonts, '\\setmainjfont')}}{}
\fi`

function symbolFonts(symbols: readonly string[], invisible: readonly string[]): string {
  const formOf = (symbol: string) =>
    FORMS.find(([signs]) => signs.test(symbol))?.[1](symbol.normalize('NFKD')) ?? ''
  const others = symbols.filter((symbol) => !formOf(symbol))
  const definitions = [...symbols.filter(formOf), ...invisible].map(
    (sign) => `\\newunicodechar{${sign}}{\\ifincsname ${sign}\\else${formOf(sign)}\\fi}`,
  )
  return String.raw`\ifPDFTeX\else
${firstOf(SYMBOL_FONTS, '\\newfontfamily\\symbolfont')}
\providecommand\symbolfont{}
${SIGN_OF_ANY_FONT}
\AtBeginDocument{${others.map((symbol) => `\\anysign{${symbol}}`).join('')}}
\fi
\IfFileExists{newunicodechar.sty}{\usepackage{newunicodechar}}{\newcommand\newunicodechar[2]{}}
\AtBeginDocument{${definitions.join('\n')}}`
}

/** Sets the first font that exists where the text is typeset. */
const firstOf = (fonts: readonly string[], command: string): string =>
  fonts.reduceRight((others, font) => `\\IfFontExistsTF{${font}}{${command}{${font}}}{%\n${others}}`, '')
