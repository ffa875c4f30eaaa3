import type { Desktop } from 'shell'
import { matchSupportedLanguage } from '../../common/i18n'
import { setLanguage } from '../i18n'
import type { Preference } from '../preferences'
import { log } from '../utils/logger'

/** Sets the stored language; at the first start the one that suits the system, which is stored then. */
export function initializeLanguage({ locale }: Pick<Desktop, 'locale'>, preferences: Preference): void {
  try {
    const language = preferences.getItem('language') || detectLanguage(locale, preferences)
    setLanguage(language)
    log.info(`Main process language initialized to: ${language}`)
  } catch (error) {
    log.error('Failed to initialize main process language:', error)
    setLanguage('en')
  }
}

function detectLanguage(locale: string, preferences: Preference): string {
  const language = matchSupportedLanguage(locale) ?? 'en'
  preferences.setItem('language', language)
  log.info(`Auto-detected and set language to: ${language} (system locale: ${locale})`)
  return language
}
