import { existsSync, readdirSync } from 'node:fs'
import { dirname, join } from 'node:path'

const PACKAGE = /^dictionary-([a-z]{2,3}(?:-[a-z0-9]+)*)$/

/**
 * The installed dictionaries, by language code: the folders of the `dictionary-*` packages that can be seen from a
 * folder of the application.
 */
export function findDictionaries(from: string): ReadonlyMap<string, string> {
  const found = new Map<string, string>()
  for (let folder = from; ; folder = dirname(folder)) {
    const packages = join(folder, 'node_modules')
    for (const name of existsSync(packages) ? readdirSync(packages) : []) {
      const language = PACKAGE.exec(name)?.[1]
      const code = language && codeOf(language)
      if (code && !found.has(code)) found.set(code, join(packages, name))
    }
    if (dirname(folder) === folder) return found
  }
}

/** Packages name regions in lower case, and the English of the United States has the plain name. */
function codeOf(language: string): string {
  if (language === 'en') return 'en-US'
  return Intl.getCanonicalLocales(language)[0] ?? language
}

/** The dictionary for a code: its own, or that of the language without its region. */
export function dictionaryFor(code: string, dictionaries: ReadonlyMap<string, string>): string | null {
  return dictionaries.get(code) ?? dictionaries.get(code.replace(/-.*/, '')) ?? null
}
