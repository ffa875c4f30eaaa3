import type { PandocTarget } from '#common/pandocFormats'
import { ROW_HEIGHT, withoutDefinitions } from './formulaDefinitions'
import { readsTex } from './harmlessFormula'

/** Greek capitals that look like Latin ones. */
const LATIN_CAPITALS =
  'Alpha A Beta B Epsilon E Zeta Z Eta H Iota I Kappa K Mu M Nu N Omicron O Rho P Tau T Chi X'

/** Functions by their other names, as in Spain and in the East of Europe. */
const FUNCTIONS = ['arcctg', 'arctg', 'ch', 'cosec', 'cotg', 'ctg', 'cth', 'sh', 'tg', 'th']

/** Short names that the editor knows, and hardly another program. */
const SHORT_NAMES: ReadonlyMap<string, string> = new Map(
  Object.entries({
    ...Object.fromEntries(
      Array.from(LATIN_CAPITALS.matchAll(/(\w+) (\w)/g), ([, name, letter]) => [name, `\\mathrm{${letter}}`]),
    ),
    omicron: 'o',
    ...Object.fromEntries(FUNCTIONS.map((name) => [name, `\\operatorname{${name}}`])),
    plim: '\\operatorname*{plim}',
    Complex: '\\mathbb{C}',
    Reals: '\\mathbb{R}',
    N: '\\mathbb{N}',
    R: '\\mathbb{R}',
    Z: '\\mathbb{Z}',
    natnums: '\\mathbb{N}',
    reals: '\\mathbb{R}',
    lt: '<',
    gt: '>',
    isin: '\\in',
    exist: '\\exists',
    empty: '\\emptyset',
    infin: '\\infty',
    degree: '^\\circ',
    plusmn: '\\pm',
    sdot: '\\cdot',
    sub: '\\subset',
    sube: '\\subseteq',
    supe: '\\supseteq',
    lang: '\\langle',
    rang: '\\rangle',
    larr: '\\leftarrow',
    rarr: '\\rightarrow',
    harr: '\\leftrightarrow',
    lArr: '\\Leftarrow',
    rArr: '\\Rightarrow',
    hArr: '\\Leftrightarrow',
    bm: '\\boldsymbol',
    AA: 'Å',
    argmin: '\\operatorname*{argmin}',
    argmax: '\\operatorname*{argmax}',
  }),
)

/** Some raise the sign for a degree, which is raised by itself. */
const BEFORE_DEGREE = /\^\s*(?=\\degree(?![a-z]))/gi

/** What pandoc does not know when it typesets a formula, and the nearest that it does. */
const PLAINER_COMMANDS = Object.entries({
  cfrac: '\\frac',
  dbinom: '\\binom',
  tbinom: '\\binom',
  Big: '\\big',
  Bigl: '\\bigl',
  Bigr: '\\bigr',
  bigg: '\\big',
  biggl: '\\bigl',
  biggr: '\\bigr',
  Bigg: '\\big',
  Biggl: '\\bigl',
  Biggr: '\\bigr',
  thinspace: '\\,',
  enspace: '\\;',
  notag: '',
  bold: '\\mathbf',
  Bbb: '\\mathbb',
  frak: '\\mathfrak',
  S: '§',
  'bra#1': '\\left\\langle#1\\right|',
  'ket#1': '\\left|#1\\right\\rangle',
  'braket#1': '\\left\\langle#1\\right\\rangle',
  'set#1': '\\left\\{#1\\right\\}',
  Bra: '\\bra',
  Ket: '\\ket',
  Braket: '\\braket',
  Set: '\\set',
})
  .map(([command, plainer]) => `\\def\\${command}{${plainer}}`)
  .join('')
const PLAINER_FORMS: readonly (readonly [RegExp, string])[] = [
  [ROW_HEIGHT, ''],
  [/\\(?:text)?color\s*\{[^{}]*\}/g, ''],
  // The letters that follow, up to the end of the group or cell.
  [/\\(bf|cal|it|rm|sf|tt)(?![a-z])((?:[^{}&\\]|\\[^\\]|\{[^{}]*\})*)/g, '\\math$1{$2}'],
  [/\{([^{}]*)\\over(?![a-z])([^{}]*)\}/g, '\\frac{$1}{$2}'],
  [/\{([^{}]*)\\atop(?![a-z])([^{}]*)\}/g, '{\\substack{$1\\\\$2}}'],
  [/(?<=\\(?:begin|end)\{)[dr](?=cases\})/g, ''],
  [/\\operatorname\*?\s*(\{[^{}]*\\[^{}]*\})/g, '\\mathop{\\mathrm$1}'],
  // The number of an equation, which would be left out.
  [/\\tag\s*\{([^{}]*)\}/g, '\\qquad\\text{($1)}'],
  [/\\tag\*\s*\{([^{}]*)\}/g, '\\qquad\\text{$1}'],
]

/** Displays of their own, which compile in no other. */
const DISPLAYS: Readonly<Record<string, string>> = {
  align: 'aligned',
  alignat: 'alignedat',
  equation: 'gathered',
  flalign: 'aligned',
  gather: 'gathered',
  multline: 'gathered',
}
export const DISPLAY_TAG = new RegExp(
  String.raw`\\(begin|end)\{(${Object.keys(DISPLAYS).join('|')})\*?\}`,
  'g',
)

/** A formula in the commands that programs know which are to read it. */
export function withKnownCommands(formula: string, target: PandocTarget): string {
  const named = withNames(formula.replace(BEFORE_DEGREE, ''), SHORT_NAMES)
  const known = hasLines(named) ? `\\begin{gathered}${named}\\end{gathered}` : named
  if (target === 'org' || target === 'rst') return withInnerDisplays(known)
  if (readsTex(target)) return known
  const plainer = PLAINER_FORMS.reduce((text, [form, plain]) => text.replace(form, plain), known)
  return withoutDefinitions(plainer, PLAINER_COMMANDS)
}

/** Whether its lines are in nothing that would keep them apart. */
function hasLines(formula: string): boolean {
  let depth = 0
  for (const [sign] of formula.matchAll(/\\(?:begin|end)(?![a-z])|\\.|[{}]/gis)) {
    if (sign === '\\\\' && depth === 0) return true
    if (sign === '{' || sign === '\\begin') depth++
    else if (sign === '}' || sign === '\\end') depth--
  }
  return false
}

/** A formula that can stand within a display. */
export const withInnerDisplays = (formula: string): string =>
  formula.replace(DISPLAY_TAG, (_, tag: string, name: string) => `\\${tag}{${DISPLAYS[name]}}`)

const withNames = (formula: string, names: ReadonlyMap<string, string>): string =>
  formula.replace(/\\(?:([a-z]+)|.)/gis, (command: string, name = '') => names.get(name) ?? command)
