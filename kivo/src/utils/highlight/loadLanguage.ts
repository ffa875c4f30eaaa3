import Prism from 'prismjs'
import { GRAMMARS } from './grammars'
import { requirementsOf, transformAliasToOrigin } from './languages'

/** What became of the request for a language: it is no language, it was there already, or it is there now. */
export interface LanguageStatus {
  readonly lang: string
  readonly status: 'noexist' | 'cached' | 'loaded'
}

// Otherwise the highlighter would look for code all over the page that loads it.
Prism.manual = true

const loads = new Map<string, Promise<void>>()

export const isLanguageLoaded = (language: string): boolean =>
  Object.hasOwn(Prism.languages, language) && typeof Prism.languages[language] === 'object'

/** Loads grammars by the names or aliases of their languages, with those that they build on. */
export async function loadLanguage(names: string | readonly string[]): Promise<LanguageStatus[]> {
  return Promise.all(
    transformAliasToOrigin([names].flat()).map(async (lang) => {
      if (requirementsOf(lang) === null) return { lang, status: 'noexist' }
      if (isLanguageLoaded(lang)) return { lang, status: 'cached' }
      await load(lang)
      return { lang, status: 'loaded' }
    }),
  )
}

/** Each grammar is fetched once; after a failure the next request tries again. */
function load(language: string): Promise<void> {
  let loading = loads.get(language)
  if (!loading) {
    loading = fetchGrammar(language)
    loads.set(language, loading)
    loading.catch(() => loads.delete(language))
  }
  return loading
}

async function fetchGrammar(language: string): Promise<void> {
  await Promise.all((requirementsOf(language) ?? []).map(load))
  // The modules add their grammars to a highlighter that they look for in the global scope.
  Object.assign(globalThis, { Prism })
  await GRAMMARS[language]?.()
  // A percent sign behind a backslash is text.
  if (language === 'latex')
    Prism.languages.latex = Object.assign(Prism.languages.latex ?? {}, {
      comment: { pattern: /((?:^|[^\\])(?:\\\\)*)%.*/, lookbehind: true },
    })
}
