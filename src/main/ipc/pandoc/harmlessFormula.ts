import type { PandocTarget } from '#common/pandocFormats'
import { FORMULA_COMMANDS, FORMULA_ENVIRONMENTS } from './formulaCommands'

const COMMAND = /\\(?:(?:begin|end)\s*\{([^{}]*)\}|([a-z]+)|[^a-z])/gi
const DEFINITION = /\\(?:def|(?:re|provide)?(?:newc|c)ommand)(?![a-z])/g
/** Gives a name to a text, and does nothing with what follows that name. */
const PLAIN_DEFINITION = new RegExp(
  String.raw`${DEFINITION.source}\*?\s*(?:\{\s*\\[a-zA-Z]+\s*\}|\\[a-zA-Z]+)\s*\{`,
  'g',
)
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
  org: /\\[)\]]|\n\*+\s/,
  rst: /`/,
  textile: /<\s*\//,
}

/** Whether the programs for a format get a formula as it is written. */
export const readsTex = (target: PandocTarget): boolean => ENDS[target] !== null

/**
 * Whether a formula reads and writes no files when it is compiled. That the window can draw it proves nothing: there its
 * names may mean something else.
 */
export function isHarmlessFormula(formula: string, target: PandocTarget): boolean {
  const end = ENDS[target]
  if (!end) return true
  if (end.test(formula) || (target === 'org' && formula.search(ORG_CODE) >= 0)) return false
  // Another way to write a sign, and lines that begin like an order.
  if (formula.includes('^^') || /^[^\S\r\n\u2028\u2029]*#/m.test(formula)) return false
  for (const [, environment, name] of formula.matchAll(COMMAND)) {
    if (environment !== undefined && !FORMULA_ENVIRONMENTS.has(environment.replace(/\*$/, ''))) return false
    if (name !== undefined && !FORMULA_COMMANDS.has(name)) return false
  }
  return !mayMoveNames(formula)
}

/** Whether a definition could put another name behind a `\begin`, in the formula itself or, once it has left that, in the next. */
function mayMoveNames(formula: string): boolean {
  const definitions = formula.match(DEFINITION)?.length ?? 0
  if (definitions === 0) return false
  const withoutSigns = formula.replace(/\\[^a-z]/gi, '')
  if (withoutSigns.includes('#'))
    return (
      /\\(?:begin|end|verb)|[$%]/.test(withoutSigns) || /\\[()[\]]/.test(formula) || !closes(withoutSigns)
    )
  return formula.includes('\\begin') && formula.match(PLAIN_DEFINITION)?.length !== definitions
}

/** Whether it closes all braces that it opens, and no other. */
function closes(formula: string): boolean {
  let depth = 0
  for (const [brace] of formula.matchAll(/[{}]/g)) {
    depth += brace === '{' ? 1 : -1
    if (depth < 0) return false
  }
  return depth === 0
}
