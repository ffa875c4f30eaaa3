import { GRAMMARS } from './grammars'
import { highlighterFor, loadHighlighter } from './highlighter'
import { requirementsOf, transformAliasToOrigin } from './languages'

/** What became of the request for a language: it is no language, it was there already, or it is there now. */
interface LanguageStatus {
  readonly lang: string
  readonly status: 'noexist' | 'cached' | 'loaded'
}

const loads = new Map<string, Promise<void>>()

export const isLanguageLoaded = (language: string): boolean => highlighterFor(language) !== null

/** Loads grammars by the names or aliases of their languages, with those that they build on. */
export async function loadLanguage(names: string | readonly string[]): Promise<LanguageStatus[]> {
  if (Array.isArray(names) && names.length === 0)
    throw new Error('The first parameter should be a list of load languages or single language.')
  await loadHighlighter()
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
  const { languages } = await loadHighlighter()
  await Promise.all((requirementsOf(language) ?? []).map(load))
  await GRAMMARS[language]?.()
  // A percent sign behind a backslash is text.
  if (language === 'latex')
    languages.latex = Object.assign(languages.latex ?? {}, {
      comment: { pattern: /((?:^|[^\\])(?:\\\\)*)%.*/, lookbehind: true },
    })
}
