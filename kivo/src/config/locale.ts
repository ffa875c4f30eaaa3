import english from '../locales/en.json'

/** An interface text by its English wording, which decides what there is to translate. */
export type InterfaceText = keyof typeof english

/** The engine's interface texts in one language, by their English wording. */
export interface LocaleDictionary {
  /** Language tag, such as "en" or "zh-CN". */
  readonly name: string
  readonly resource: Readonly<Record<string, string>>
}

export const ENGLISH: LocaleDictionary = { name: 'en', resource: english }
