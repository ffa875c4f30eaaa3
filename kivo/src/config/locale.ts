import english from '../locales/en.json'

/** The engine's interface texts in one language, by their English wording. */
export interface LocaleDictionary {
  /** Language tag, such as "en" or "zh-CN". */
  readonly name: string
  readonly resource: Readonly<Record<string, string>>
}

export const ENGLISH: LocaleDictionary = { name: 'en', resource: english }
