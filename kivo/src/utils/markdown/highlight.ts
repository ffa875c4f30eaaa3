import Prism from 'prismjs'
import { DIAGRAM_TYPES } from '../../state/blockState'

// Otherwise the library would look for code all over the page that loads it.
Prism.manual = true

/** The HTML of code in a language whose grammar is loaded; null when the code stays as it is. */
export function highlight(code: string, lang: string): string | null {
  if (!lang || DIAGRAM_TYPES.some((type) => type === lang)) return null
  const grammar = Object.hasOwn(Prism.languages, lang) ? Prism.languages[lang] : undefined
  if (typeof grammar !== 'object') {
    console.warn(`Unable to find grammar for "${lang}".`)
    return null
  }
  return Prism.highlight(code, grammar, lang)
}
