import components from 'prismjs/components.js'
import { firstWordOfInfo } from '../fence'

/** A name under which a language can be asked for: its own, or one of its aliases. */
export interface LanguageEntry {
  readonly name: string
  readonly title: string
  readonly alias: readonly string[]
}

/** Names that people write and the highlighter does not know. */
const FURTHER_ALIASES: Readonly<Record<string, readonly string[]>> = { cpp: ['c++', 'h++'] }

const listOf = (value: string | readonly string[] = []): readonly string[] => [value].flat()

export const LANGUAGES: ReadonlyMap<string, LanguageEntry & { readonly require: readonly string[] }> =
  new Map(
    Object.entries(components.languages)
      .filter(([name]) => name !== 'meta')
      .map(([name, { title, alias, require }]) => [
        name,
        {
          name,
          title,
          alias: [...listOf(alias), ...(FURTHER_ALIASES[name] ?? [])],
          require: listOf(require),
        },
      ]),
  )

const ORIGINS: ReadonlyMap<string, string> = new Map(
  [...LANGUAGES.values()].toReversed().flatMap(({ name, alias }) => alias.map((other) => [other, name])),
)

/** The name of a language for each name or alias; other words stay as they are. */
export const transformAliasToOrigin = (names: readonly string[]): string[] =>
  names.map((name) => (LANGUAGES.has(name) ? name : (ORIGINS.get(name) ?? name)))

/** The language that an info string names, by the highlighter's name for it; empty when it names none. */
export const languageOfInfo = (info: string): string =>
  transformAliasToOrigin([firstWordOfInfo(info)])[0] ?? ''

/** The languages that have to be there before this one; null for a name that is none. */
export const requirementsOf = (language: string): readonly string[] | null =>
  LANGUAGES.get(language)?.require ?? null
