/*
 * Picks the language at startup and keeps the main process and the desktop in step with later
 * changes. A preference change leads to `setLanguage`, while `language-changed` events update the
 * desktop.
 */
import type { Desktop } from 'shell'
import { matchSupportedLanguage } from '#common/i18n'
import { mainEvents } from '../events'
import { setLanguage } from '../i18n'
import type { Preference } from '../preferences'
import { log } from '../utils/logger'

/** Applies the stored language, or at the first start the one that suits the system, and follows its changes. */
export function initializeLanguage(
  desktop: Pick<Desktop, 'locale' | 'language'>,
  preferences: Preference,
): void {
  mainEvents.on('language-changed', (language) => {
    desktop.language = language
  })
  try {
    // Any empty stored value leads to detection, not just a missing one.
    const language = preferences.getItem('language') || detectLanguage(desktop.locale, preferences)
    setLanguage(language)
    log.info(`Main process language initialized to: ${language}`)
  } catch (error) {
    log.error('Failed to initialize main process language:', error)
    // This fallback is not written to the preferences.
    setLanguage('en')
  }
  mainEvents.on('broadcast-preferences-changed', ({ language }) => {
    if (language) setLanguage(language)
  })
}

function detectLanguage(locale: string, preferences: Preference): string {
  const language = matchSupportedLanguage(locale) ?? 'en'
  // Once stored, the choice wins over the system locale at later starts.
  preferences.setItem('language', language)
  log.info(`Auto-detected and set language to: ${language} (system locale: ${locale})`)
  return language
}
