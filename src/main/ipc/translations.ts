/*
 * Lets pages load the texts of a language, list the supported languages and ask whether a given
 * one is among them.
 */
import type { Messages } from 'shell'
import { getSupportedLanguages, isLanguageSupported } from '#common/i18n'
import { loadTranslations } from '../i18n'

/** Pages carry the English texts only. */
export function registerI18nHandlers(messages: Messages): void {
  messages.handle('lv::i18n::load', (_, language: string) => loadTranslations(language))
  messages.handle('lv::i18n::supported', () => getSupportedLanguages())
  messages.handle('lv::i18n::is-supported', (_, language: string) => isLanguageSupported(language))
}
