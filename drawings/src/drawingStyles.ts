import { countOf, withoutBackslashes } from './drawingText'
import type { ReadingBudget } from './readingBudget'

/** One that is never closed goes on to the end of the text. So a text with thousands of quotation marks is read only once. */
const COMMENT_OR_STRING = /\/\*[\s\S]*?(?:\*\/|$)|"[^"]*(?:"|$)|'[^']*(?:'|$)/g
/** An address stands in "url(…)" or in quotation marks alone, as in `image-set("a.png" 1x)`. */
const ADDRESS = /"([^"]*)|'([^']*)|url\(\s*([^"')\s][^)]*)/gi
/** A selector with one of these signs can mean elements that it does not name, as "[href]" does. */
const OTHER_SELECTOR = /[*[:&@\\]/
/** Each takes the element with the shadows that it has already, and so doubles the work. */
const SHADOW = /drop-shadow\(/i
const MOST_SHADOWS = 10
/** Within one another, columns multiply the work, too. Those of a grid do not, and "auto" stands for none. */
const COLUMNS = /(?<!template-|auto-)column(?:s|-count|-width)\s*[:/][^;{}]{0,50}[\d(/]/i

interface Rule {
  /** Each element that the rule is for has one of these words as its id, class or name. A "*" stands for any element. */
  readonly words: readonly string[]
  readonly addresses: readonly string[]
}

/** The addresses that declarations such as "fill: url(#a)" name. */
export function addressesIn(style: string, budget: ReadingBudget): readonly string[] {
  if (!/url\(|["'\\]/i.test(style)) return []
  const text = withoutBackslashes(style, budget)
  return Array.from(text.matchAll(ADDRESS), ([, doubleQuoted, quoted, bare = '']) => {
    budget.spend(1)
    return (doubleQuoted ?? quoted ?? bare).trim()
  })
}

/** Throws for declarations with which a few elements would stop the window. */
export function requireCheapStyle(style: string, budget: ReadingBudget): void {
  const text = withoutBackslashes(style, budget)
  if (text.split(SHADOW).length > MOST_SHADOWS + 1) throw new Error('A style has too many shadows')
  if (COLUMNS.test(text)) throw new Error('A style has columns')
}

/** The rules of a style sheet that name addresses. */
export function rulesWithAddresses(sheet: string, budget: ReadingBudget): readonly Rule[] {
  budget.spend(countOf('\\', sheet) + countOf('"', sheet) + countOf("'", sheet) + countOf('/*', sheet))
  const text = sheet
    // An escaped quotation mark gets its number in place of the sign, which would look like the end of the string.
    .replace(/\\(["'\\])/g, (_, sign: string) => `\\${sign.charCodeAt(0).toString(16)} `)
    .replace(COMMENT_OR_STRING, (part) => {
      if (part.startsWith('/*')) return ' '
      if (/[{}]/.test(part)) throw new Error('A text in a style looks like a rule')
      return part
    })
  const rules: Rule[] = []
  for (let start = 0; start < text.length; ) {
    budget.spend(1)
    const closing = text.indexOf('}', start)
    const end = closing < 0 ? text.length : closing
    const rule = text.slice(start, end)
    requireCheapStyle(rule, budget)
    const opening = Math.max(0, rule.lastIndexOf('{'))
    const selector = rule.slice(0, opening)
    // Rules can stand in one another. Before this selector there may be declarations of the rule around it.
    const outer = addressesIn(selector, budget)
    if (outer.length > 0) rules.push({ words: ['*'], addresses: outer })
    const addresses = addressesIn(rule.slice(opening), budget)
    if (addresses.length > 0) rules.push({ words: wordsOf(selector, budget), addresses })
    start = end + 1
  }
  return rules
}

function wordsOf(selector: string, budget: ReadingBudget): readonly string[] {
  if (OTHER_SELECTOR.test(selector)) return ['*']
  return selector.split(',').map((each) => {
    budget.spend(1)
    const elements = each.split(/[\s>+~|(){};]+/).filter(Boolean)
    return elements.at(-1)?.split(/[#.]/).at(-1) || '*'
  })
}
