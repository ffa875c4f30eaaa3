import { request } from '../messages'
import { isMac } from '../util'

export { getLanguageName } from './languageNames'

/**
 * What a page knows of the spell checker, which the main process runs. On macOS the system finds out the language by
 * itself: none is sent there, and none is listed.
 */
export class SpellChecker {
  /** False after checking was switched off, or could not be switched on. */
  isProviderAvailable = true

  constructor(
    public enabled = true,
    public currentSpellcheckerLanguage = '',
  ) {}

  static async getAvailableDictionaries(): Promise<readonly string[]> {
    return isMac ? [] : request('lv::spellchecker-get-available-dictionaries')
  }

  get isEnabled(): boolean {
    return this.isProviderAvailable && this.enabled
  }

  /** Empty while nothing is checked. Writing it only records the language. */
  get lang(): string {
    return this.isEnabled ? this.currentSpellcheckerLanguage : ''
  }

  set lang(language: string) {
    this.currentSpellcheckerLanguage = language
  }

  /** False when the main process refuses, as it does after `--disable-spellcheck`. */
  async activateSpellchecker(language = ''): Promise<boolean> {
    this.enabled = true
    this.isProviderAvailable = true
    try {
      this.isProviderAvailable = await request('lv::spellchecker-set-enabled', true)
      return this.isEnabled && (await this.switchLanguage(language || this.currentSpellcheckerLanguage))
    } catch (error) {
      this.deactivateSpellchecker()
      throw error
    }
  }

  deactivateSpellchecker(): void {
    this.enabled = false
    this.isProviderAvailable = false
    request('lv::spellchecker-set-enabled', false).catch(() => {})
  }

  /** False while checking is off. Rejects for a language without a dictionary. */
  async switchLanguage(language: string): Promise<boolean> {
    if (isMac) return true
    if (!language) throw new Error('Expected non-empty language for spell checker.')
    if (!this.isEnabled) return false
    await request('lv::spellchecker-switch-language', language)
    this.lang = language
    return true
  }
}
