import { DIAGRAM_TYPES } from '../config/blockKinds'
import { highlighterFor } from '../utils/highlight/highlighter'
import { languageOfInfo } from '../utils/highlight/languages'

/** The HTML of code in a language whose grammar is loaded; null when the code stays as it is. */
export function highlight(code: string, lang: string): string | null {
  if (!lang || DIAGRAM_TYPES.some((type) => type === lang)) return null
  const highlighter = highlighterFor(languageOfInfo(lang))
  if (!highlighter) {
    console.warn(`Unable to find grammar for "${lang}".`)
    return null
  }
  return highlighter.prism.highlight(code, highlighter.grammar, lang)
}
