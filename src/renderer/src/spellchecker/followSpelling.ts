/*
 * Ties one `SpellChecker` to the preferences and to two bus events. A changed preference switches
 * checking on or off; a language from the palette goes to the checker alone and leaves the
 * preferences as they are. Failures of both ways end in `reportFailure`.
 */
import { watch } from 'vue'
import { emitter, subscribe } from '../bus'
import { t } from '../i18n'
import { log } from '../log'
import { notification } from '../notification'
import { usePreferencesStore } from '../store/preferences'
import { isMac } from '../util'
import { SpellChecker } from './index'

/** Keeps spelling as the preferences and the palette ask for it, for as long as the calling component lives. */
export function followSpelling(): SpellChecker {
  const preferences = usePreferencesStore()
  // This only records the values. The watcher below first runs when one of them changes.
  const spellChecker = new SpellChecker(preferences.spellcheckerEnabled, preferences.spellcheckerLanguage)

  watch(
    [() => preferences.spellcheckerEnabled, () => preferences.spellcheckerLanguage],
    ([isOn, language]) => {
      spellChecker.lang = language
      if (isOn) spellChecker.activateSpellchecker(language).catch((error) => reportFailure(language, error))
      else spellChecker.deactivateSpellchecker()
    },
  )

  subscribe('switch-spellchecker-language', (languageCode) => {
    // While checking is off, `switchLanguage` answers false, which below would be reported as a
    // missing dictionary.
    if (!spellChecker.isEnabled) throw new Error(t('editor.spellcheck.disabledError'))
    spellChecker.switchLanguage(languageCode).then(
      (isSwitched) => {
        if (!isSwitched) notify('warning', t('editor.spellcheck.languageMissing', { languageCode }))
      },
      (error) => reportFailure(languageCode, error),
    )
  })

  subscribe('open-command-spellchecker-switch-language', () => {
    // On macOS no dictionaries are listed, so there is nothing to choose from.
    if (!isMac) emitter.emit('cmd::execute', 'spellchecker.switch-language')
  })
  return spellChecker
}

function reportFailure(languageCode: string, failure: unknown): void {
  log.error(t('editor.spellcheck.errorSwitchingLanguage', { languageCode }), failure)
  // An error with an empty message is shown by its name, such as "Error".
  const error = (failure instanceof Error && failure.message) || String(failure)
  notify('error', t('editor.spellcheck.switchError', { languageCode, error }))
}

function notify(type: 'warning' | 'error', message: string): void {
  void notification.notify({ title: t('editor.spellcheck.title'), type, message })
}
