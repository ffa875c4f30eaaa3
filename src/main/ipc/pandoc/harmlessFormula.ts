import type { PandocTarget } from '#common/pandocFormats'
import { FORMULA_COMMANDS, FORMULA_ENVIRONMENTS } from './formulaCommands'
import { ROW_HEIGHT } from './formulaDefinitions'

/** What opens and closes, by the name of its environment, and what only looks so. */
const SIGNS = /\\(begin|end)\s*\{([^{}]*)\}|\\.|[{}]/gs
/** Inside of LaTeX, "@" is a letter. */
const COMMAND = /\\(?:(?:begin|end)\s*\{([^{}]*)\}|([a-z@]+)|[^a-z])/gi
/**
 * What LaTeX writes down where a place is named, and reads again by other rules: there, more could make up a name than
 * letters, digits and plain punctuation.
 */
const WRITTEN_DOWN =
  /\\(?:tag|label|(?:eq)?ref)(?![a-z])(?!\*?\s*\{[\p{L}\p{M}\p{N} .,:;!?'"()[\]*+/=_-]*\})/iu
/** Takes no room, or none once a program has failed to find it. LaTeX leaves labels out where it writes down a heading. */
const VANISHING = /(\\[\\^{}])|\\(?:label\s*\{[^{}]*\}|[a-z]+|.)|[^!-~]/gis
/**
 * Where nothing is left between its signs, "^^" and what follows are another character: here "\", "^", "{" or "}", a letter of
 * a name, or one that has swallowed the first half of "\\".
 */
const WRITTEN_SIGN = /(?<!\^)\^\^+(?:[;=\\]|0*(?:5[ce]|7[bd]))|\\\^\^/
/** Where Org could begin to run code, also in a formula. */
export const ORG_CODE = /@(?=@)|\b(?:elisp|shell)(?=[:+])|\b(?:src|call)(?=_\w+[[({])|%%(?=\()/gi

/**
 * What a formula would end with where it goes to LaTeX or another program as it is. In the formats with null, pandoc writes
 * it in another language, which can do nothing.
 */
const ENDS: Readonly<Record<PandocTarget, RegExp | null>> = {
  docx: null,
  odt: null,
  rtf: null,
  epub3: null,
  latex: /(?!)/,
  mediawiki: /<\s*\//,
  org: /\\[)\]]/,
  rst: /`/,
  textile: /<\s*\//,
}

/** Whether the programs for a format get a formula as it is written. */
export const readsTex = (target: PandocTarget): boolean => ENDS[target] !== null

/**
 * Whether all that a formula opens ends in it. LaTeX would go on to read what stands behind it, and run the commands in a block of
 * code.
 */
function isClosed(formula: string): boolean {
  const open: string[] = []
  for (const [sign, isEnd, name = '{'] of formula.matchAll(SIGNS)) {
    if (sign === '{' || isEnd === 'begin') open.push(name)
    else if ((sign === '}' || isEnd === 'end') && open.pop() !== name) return false
  }
  return open.length === 0
}

/**
 * Whether a formula reads and writes no files when it is compiled. That the window can draw it proves nothing: there its
 * names may mean something else.
 */
export function isHarmlessFormula(formula: string, target: PandocTarget): boolean {
  const end = ENDS[target]
  if (!end) return true
  if (end.test(formula) || (target === 'org' && formula.search(ORG_CODE) >= 0)) return false
  if (!isClosed(formula) || formula.includes('^^') || WRITTEN_SIGN.test(formula.replace(VANISHING, '$1')))
    return false
  for (const [, environment, name] of formula.replace(ROW_HEIGHT, ' ').matchAll(COMMAND)) {
    if (environment !== undefined && !FORMULA_ENVIRONMENTS.has(environment.replace(/\*$/, ''))) return false
    if (name !== undefined && !FORMULA_COMMANDS.has(name)) return false
  }
  return !formula.includes('\\label') || !WRITTEN_DOWN.test(formula)
}
