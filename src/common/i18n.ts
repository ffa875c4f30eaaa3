import { shownName } from '@quirelle/primitives'
import type english from '../../static/locales/en.json'

/** The dotted keys of all texts in a catalogue. */
type KeysOf<Group> = {
  [Name in keyof Group & string]: Group[Name] extends string ? Name : `${Name}.${KeysOf<Group[Name]>}`
}[keyof Group & string]

/** The key of a text that a user reads. The English catalogue decides which there are. */
export type MessageKey = KeysOf<typeof english>

/** What may follow the name of a group in a key. */
export type KeyIn<Group extends string> =
  Extract<MessageKey, `${Group}.${string}`> extends `${Group}.${infer Name}` ? Name : never

/** Group names and message texts as a locale file holds them. */
export interface Catalogue {
  readonly [name: string]: string | Catalogue
}

export type MessageParameters = Readonly<Record<string, string | number>>

/** English comes first: it is the source of every other language and stands in for a missing one. */
const SUPPORTED_LANGUAGES = [
  'en',
  'zh-CN',
  'zh-TW',
  'es',
  'fr',
  'de',
  'it',
  'ja',
  'ko',
  'nl',
  'pl',
  'pt',
  'tr',
  'ru',
] as const

export type Language = (typeof SUPPORTED_LANGUAGES)[number]

const TRADITIONAL_CHINESE = ['tw', 'hk', 'mo', 'hant']

export function getSupportedLanguages(): string[] {
  return [...SUPPORTED_LANGUAGES]
}

export function isLanguageSupported(language: string): boolean {
  return SUPPORTED_LANGUAGES.some((tag) => tag === language)
}

/** The language that serves best for a locale of the operating system, or null. */
export function matchSupportedLanguage(locale: string | null | undefined): string | null {
  if (!locale) return null
  if (isLanguageSupported(locale)) return locale
  const [language = '', region = ''] = locale.toLowerCase().split('-')
  if (language === 'zh') return TRADITIONAL_CHINESE.includes(region) ? 'zh-TW' : 'zh-CN'
  return SUPPORTED_LANGUAGES.find((tag) => tag.split('-')[0] === language) ?? null
}

/** The text of a dotted key with its placeholders filled; the key itself where no text stands under it. */
export function findMessage(catalogue: Catalogue | null, key: string, parameters: MessageParameters): string {
  let found: string | Catalogue | undefined = catalogue ?? undefined
  for (const name of key.split('.')) {
    found = typeof found === 'object' && Object.hasOwn(found, name) ? found[name] : undefined
  }
  if (typeof found !== 'string') return key
  return found.replace(/\{(\w+)\}/g, (placeholder, name) =>
    Object.hasOwn(parameters, name) ? shownName(String(parameters[name])) : placeholder,
  )
}

/**
 * A text in which words are looked for, without the difference between capitals and small letters, and however its accents are
 * stored. In Turkish, "i" and "I" differ by a dot, too.
 */
export const foldCase = (text: string): string =>
  text
    .normalize()
    .toLowerCase()
    .replace(/i\u0307|ı/g, 'i')
