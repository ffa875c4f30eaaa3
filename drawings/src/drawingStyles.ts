import { countOf, withoutBackslashes } from './drawingText'
import type { ReadingBudget } from './readingBudget'

/** Whatever follows an opening sign belongs to it, so that a text full of them is read once. */
const COMMENT_OR_STRING = /\/\*[\s\S]*?(?:\*\/|$)|"[^"]*(?:"|$)|'[^']*(?:'|$)/g
/** Some functions take an address as a mere string. */
const ADDRESS = /"([^"]*)|'([^']*)|url\(\s*([^"')\s][^)]*)/gi
/** Selectors that name their elements in another way than by words. */
const OTHER_SELECTOR = /[*[:&@\\]/

interface Rule {
  /** Of each element that it is for, one is the id, a class or the name; "*" is any element. */
  readonly words: readonly string[]
  readonly addresses: readonly string[]
}

/** The addresses in the text of a style. */
export function addressesIn(style: string, budget: ReadingBudget): readonly string[] {
  if (!/url\(|["'\\]/i.test(style)) return []
  const text = withoutBackslashes(style, budget)
  return Array.from(text.matchAll(ADDRESS), ([, doubleQuoted, quoted, bare = '']) => {
    budget.spend(1)
    return (doubleQuoted ?? quoted ?? bare).trim()
  })
}

/** The rules of a style sheet that name addresses. */
export function rulesWithAddresses(sheet: string, budget: ReadingBudget): readonly Rule[] {
  budget.spend(countOf('\\', sheet) + countOf('"', sheet) + countOf("'", sheet) + countOf('/*', sheet))
  const text = sheet
    // Written in this way, no sign in a string looks like its end.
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
    const opening = Math.max(0, rule.lastIndexOf('{'))
    const selector = rule.slice(0, opening)
    // Behind a rule within another one goes on what that says itself.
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
