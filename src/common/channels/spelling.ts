/** The spell checker is one for all windows. */
export interface Requests {
  /** False when it could not be switched. */
  'lv::spellchecker-set-enabled'(enabled: boolean): boolean
  /** Rejects for a language that has no dictionary. */
  'lv::spellchecker-switch-language'(language: string): void
  'lv::spellchecker-get-available-dictionaries'(): readonly string[]
  'lv::spellchecker-get-custom-dictionary-words'(): readonly string[]
  /** True when the word was there. */
  'lv::spellchecker-remove-word'(word: string): boolean
}
