/*
 * Checks the spell checker against `service`, which stands for the state of the main process: the
 * handlers write to it, and the tests compare it with what the page believes.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { usePreferencesStore } from '../store/preferences'
import { beginPage, main } from '../testing/fakeMain'
import { followSpelling } from './followSpelling'
import { getLanguageName, SpellChecker } from './index'

const service = { enabled: false, language: '' }

beforeEach(() => {
  beginPage()
  Object.assign(service, { enabled: false, language: '' })
  main.handlers = {
    'lv::spellchecker-set-enabled'(enabled: boolean) {
      service.enabled = enabled
      return true
    },
    'lv::spellchecker-switch-language'(language: string) {
      if (language === 'xx') throw new Error('No dictionary')
      service.language = language
    },
  }
})

test('spelling follows its preferences at once', async () => {
  // The scope takes the place of a component, so that the watcher can be stopped after the test.
  const scope = effectScope()
  scope.run(followSpelling)
  onTestFinished(() => scope.stop())
  // The steps build on each other, since each changes just one preference.
  for (const [change, state] of [
    [{ spellcheckerEnabled: true }, { enabled: true, language: 'en-US' }],
    [{ spellcheckerLanguage: 'de-DE' }, { enabled: true, language: 'de-DE' }],
    [{ spellcheckerEnabled: false }, { enabled: false }],
    [{ spellcheckerEnabled: true }, { enabled: true }],
  ] as const) {
    usePreferencesStore().SET_USER_PREFERENCE(change)
    await vi.waitFor(() => expect(service).toMatchObject(state), 60_000)
  }
})

test('a checker that fails to start, or is refused, stays off', async () => {
  const checker = new SpellChecker(false, 'en-US')
  // Switching on succeeds, but the language `xx` is rejected. The checker then switches the
  // service off again, so both sides agree.
  await expect(checker.activateSpellchecker('xx')).rejects.toThrow('No dictionary')
  expect([checker.isEnabled, checker.lang, service.enabled]).toEqual([false, '', false])
  main.handlers['lv::spellchecker-set-enabled'] = () => false
  expect([await checker.activateSpellchecker(), await checker.switchLanguage('de')]).toEqual([false, false])
  // An empty language is rejected even while checking is off, because that test comes first.
  await expect(checker.switchLanguage('')).rejects.toThrow('non-empty language')
})

// `qq` is well formed but has no name, while `x` is too short to be a code.
test.each([
  ['en-US', 'English (en-US)'],
  ['de-DE', 'Deutsch (de-DE)'],
  ['fr', 'Français (fr)'],
  ['qq-QQ', 'Unknown (qq-QQ)'],
  ['x', null],
])('the dictionary %s is listed as %s', (code, name) => {
  expect(getLanguageName(code)).toBe(name)
})
