import { DIAGRAM_TYPES } from '../config/blockKinds'
import { escapeHTML } from '../utils/escape'
import { ColouredCode } from '../utils/highlight/colouredCode'
import { highlighterFor } from '../utils/highlight/highlighter'
import { languageOfInfo } from '../utils/highlight/languages'

/** Some grammars look through all of a text at each word. Longer code is read in steps, as in the editor. */
const LONGEST_AT_ONCE = 20_000

/** The HTML of code in a language whose grammar is loaded; null when the code stays as it is. */
export function highlight(code: string, lang: string): string | null {
  if (!lang || DIAGRAM_TYPES.some((type) => type === lang)) return null
  const language = languageOfInfo(lang)
  const highlighter = highlighterFor(language)
  if (!highlighter) {
    console.warn(`Unable to find grammar for "${lang}".`)
    return null
  }
  return code.length > LONGEST_AT_ONCE
    ? highlightInSteps(code, language)
    : highlighter.prism.highlight(code, highlighter.grammar, lang)
}

function highlightInSteps(code: string, language: string): string {
  const coloured = new ColouredCode(code)
  while (coloured.colour(language, Number.POSITIVE_INFINITY));
  let html = ''
  let start = 0
  for (const { length, classes } of coloured.lines.flatMap(({ runs }) => runs)) {
    const elements = classes ? classes.split('\n') : []
    const text = escapeHTML(code.slice(start, start + length))
    html += elements.reduceRight((inner, names) => `<span class="${names}">${inner}</span>`, text)
    start += length
  }
  return html
}
